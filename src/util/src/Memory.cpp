#include "util/Memory.h"

#include <malloc.h>

namespace util {

void ReturnLargeBlocksToSystem() {
  // Once they are set, the allocator no longer raises them with each large block that is freed.
  mallopt(M_MMAP_THRESHOLD, 1 << 20);
  mallopt(M_TRIM_THRESHOLD, 16 << 20);
}

}  // namespace util

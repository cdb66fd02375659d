#pragma once

#include <sys/mman.h>

#include <cstddef>
#include <cstdlib>
#include <new>
#include <vector>

namespace oidn {

// Asks the system for memory in large pages: what the network needs for a picture comes and goes all the time, and
// setting up small pages would take a fifth of the whole time.
template <typename T>
struct LargePageAllocator {
  using value_type = T;

  LargePageAllocator() = default;
  template <typename Other>
  LargePageAllocator(const LargePageAllocator<Other>&) {}

  T* allocate(std::size_t count) {
    constexpr std::size_t kPage = std::size_t{2} << 20;
    const std::size_t size = count * sizeof(T), num_pages = (size + kPage - 1) / kPage;
    void* memory = size < kPage ? std::malloc(size) : std::aligned_alloc(kPage, num_pages * kPage);
    if (!memory) throw std::bad_alloc();
#ifdef MADV_HUGEPAGE
    if (size >= kPage) madvise(memory, num_pages * kPage, MADV_HUGEPAGE);
#endif
    return static_cast<T*>(memory);
  }
  void deallocate(T* memory, std::size_t) { std::free(memory); }

  friend bool operator==(LargePageAllocator, LargePageAllocator) { return true; }
};

template <typename T>
using LargeVector = std::vector<T, LargePageAllocator<T>>;

}  // namespace oidn

// Settings for the thread sanitizer, so that the tests of the render thread run with it as they are.
#ifdef __SANITIZE_THREAD__

#include <oneapi/tbb/global_control.h>

namespace {

// The installed TBB isn't instrumented: the sanitizer can't see how it orders the work of its threads.
const tbb::global_control s_one_thread(tbb::global_control::max_allowed_parallelism, 1);

}  // namespace

extern "C" const char* __tsan_default_options() { return "ignore_noninstrumented_modules=1"; }

#endif

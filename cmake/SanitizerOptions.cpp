// The options of the sanitizers, compiled into every program that is built with one. What the environment names in
// ASAN_OPTIONS, UBSAN_OPTIONS or TSAN_OPTIONS counts on top.

// Signals belong to the program's own crash handler, which the tests watch.
#define OWN_SIGNALS "use_sigaltstack=0:handle_segv=0:handle_abort=0:handle_sigbus=0:handle_sigfpe=0:handle_sigill=0:"

#ifdef __SANITIZE_ADDRESS__

// Ruby, GTK and the OpenGL driver leak.
extern "C" const char* __asan_default_options() { return OWN_SIGNALS "detect_leaks=0:allocator_may_return_null=1"; }

// A test is to fail when something is reported.
extern "C" const char* __ubsan_default_options() { return "halt_on_error=1:print_stacktrace=1"; }

#endif

#ifdef __SANITIZE_THREAD__

#include <oneapi/tbb/global_control.h>

// The installed TBB isn't instrumented: the sanitizer can't see how it orders the work of its threads.
static const tbb::global_control one_thread(tbb::global_control::max_allowed_parallelism, 1);

// The tests of crashes fork.
extern "C" const char* __tsan_default_options() {
  return OWN_SIGNALS "ignore_noninstrumented_modules=1:die_after_fork=0:allocator_may_return_null=1";
}

#endif

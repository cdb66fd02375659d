/*
 * Gives the calling thread an alternate stack for signal handlers, once, unless it already has
 * one.
 */
#include "util/SignalStack.h"

#include <signal.h>

#include <vector>

namespace util {

namespace {

class SignalStack {
 public:
  SignalStack() {
    stack_t present{};
    if (sigaltstack(nullptr, &present) != 0 || !(present.ss_flags & SS_DISABLE)) return;
    memory_.resize(64 * 1024);
    stack_t own{};
    own.ss_sp = memory_.data();
    own.ss_size = memory_.size();
    sigaltstack(&own, nullptr);
  }

  ~SignalStack() {
    stack_t none{};
    none.ss_flags = SS_DISABLE;
    // Detached before the vector frees it; with empty memory, nothing was installed here.
    if (!memory_.empty()) sigaltstack(&none, nullptr);
  }

 private:
  std::vector<char> memory_;
};

}  // namespace

void EnsureSignalStack() { thread_local const SignalStack stack; }

}  // namespace util

/*
 * Passes each message to the function set by log_init, or to stderr while none is set.
 */
#include "util/log.h"

#include <atomic>
#include <cstdio>

namespace ccl {
namespace {

std::atomic<LogFunction> s_log_function = nullptr;

}  // namespace

void log_init(LogFunction function) { s_log_function = function; }

void log_message(LogLevel level, std::string_view message) {
  // Read once, so a change by another thread can't come between test and call.
  if (const LogFunction function = s_log_function) return function(level, message);
  // A string_view need not end in a zero, so the length is passed.
  std::fprintf(stderr, "cycles: %.*s\n", static_cast<int>(message.size()), message.data());
}

}  // namespace ccl

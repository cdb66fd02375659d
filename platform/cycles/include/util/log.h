#pragma once

#include <string_view>

namespace ccl {

enum class LogLevel { kError, kWarning, kInfo };

using LogFunction = void (*)(LogLevel level, std::string_view message);

// Sends the library's messages to a function; without one they go to the standard error stream.
// Set once per process, before the first session.
void log_init(LogFunction function);

void log_message(LogLevel level, std::string_view message);

}  // namespace ccl

#pragma once

#include <fmt/format.h>

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

namespace detail {

[[noreturn]] void LogCheckAndAbort(std::string_view expression, std::string_view file, std::uint32_t line,
                                   const std::string& message);

}  // namespace detail

template <typename... Args>
[[noreturn]] void CheckFailed(std::string_view expression, std::string_view file, std::uint32_t line,
                              fmt::format_string<Args...> message, Args&&... args) {
  detail::LogCheckAndAbort(expression, file, line, fmt::format(message, std::forward<Args>(args)...));
}

// Guards an assumption that must hold: when it doesn't, logs the message (a format string and its arguments) with the
// place in the source and ends the process.
#define CHECK(condition, ...)                                                        \
  do {                                                                               \
    if (!(condition)) [[unlikely]] {                                                 \
      CheckFailed("CHECK FAILED: " #condition " ", __FILE__, __LINE__, __VA_ARGS__); \
    }                                                                                \
  } while (false)

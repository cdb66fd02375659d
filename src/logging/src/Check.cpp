/*
 * Logs a failed check and ends the process, draining the log first because abort would lose lines
 * still queued.
 */
#include "logging/Check.h"

#include <spdlog/spdlog.h>

#include <cstdlib>

#include "logging/Log.h"

namespace detail {

void LogCheckAndAbort(std::string_view expression, std::string_view file, std::uint32_t line,
                      const std::string& message) {
  spdlog::critical("{} [{}:{}] {}", expression, file, line, message);
  Log::Drain();
  std::abort();
}

}  // namespace detail

/*
 * Starts sokol with pools large enough for the interface, and sends its messages to the program's
 * log at a matching level.
 */
#include "graphics/sokol/Device.h"

#include <spdlog/spdlog.h>

#include <cstdlib>

namespace graphics::sokol {
namespace {

// The order is sokol's own numbering, from 0 for a panic to 3 for information.
enum LogLevel : uint32_t { kPanic, kError, kWarning, kInfo };

void LogMessage(const char* tag, uint32_t level, uint32_t /*item*/, const char* message_or_null, uint32_t line,
                const char* file_or_null, void* /*user_data*/) {
  // Sokol may leave out the message and the file, and formatting a null pointer as text isn't
  // allowed.
  const char* message = message_or_null ? message_or_null : "";
  const char* file = file_or_null ? file_or_null : "";
  switch (level) {
    case kPanic:
      spdlog::critical("Sokol [{}]: {} ({}:{})", tag, message, file, line);
      // Sokol can't go on after a panic and expects its logger not to return.
      std::abort();
    case kError:
      return spdlog::error("Sokol [{}]: {} ({}:{})", tag, message, file, line);
    case kWarning:
      return spdlog::warn("Sokol [{}]: {} ({}:{})", tag, message, file, line);
    case kInfo:
      return spdlog::info("Sokol [{}]: {}", tag, message);
    default:
      return;
  }
}

}  // namespace

bool StartDevice(const sg_environment& environment) {
  // Every texture of the interface is an image with a view, and there can be thousands of thumbnails.
  sg_setup({.image_pool_size = 16384,
            .sampler_pool_size = 2048,
            .view_pool_size = 16384,
            .logger = {.func = LogMessage},
            .environment = environment});
  // Setup returns nothing itself, so the state of the device tells whether it worked.
  return sg_isvalid();
}

}  // namespace graphics::sokol

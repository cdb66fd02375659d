/*
 * Starts and stops the log of the process, with a flag behind a mutex so that only the first
 * InitDll does the work.
 */
#include "application/InitDll.h"

#include <spdlog/spdlog.h>

#include <exception>
#include <mutex>

#include "config/AppGlobals.h"
#include "logging/Log.h"

namespace application {
namespace {

std::mutex mutex;  // guards is_initialized
bool is_initialized = false;

}  // namespace

void InitDll(bool debug) {
  // Held during Log::Init too, so a second caller returns only when the first has finished.
  const std::lock_guard lock(mutex);
  if (is_initialized) return;

  try {
    Log::Init(config::AppGlobals::GetLogFilePath(), debug, true);
  } catch (const std::exception& error) {
    // The host's user renders without one, too.
    spdlog::warn("There will be no log file: {}", error.what());
  }
  // Also reached when Log::Init threw, so it isn't tried again.
  is_initialized = true;
}

bool IsDllInitialized() {
  const std::lock_guard lock(mutex);
  return is_initialized;
}

void ShutdownDll() { Log::Shutdown(); }

}  // namespace application

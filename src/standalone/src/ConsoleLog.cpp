#include "ConsoleLog.h"

#include <spdlog/sinks/stdout_sinks.h>
#include <spdlog/spdlog.h>
#include <unistd.h>

#include <exception>
#include <memory>

#include "config/AppGlobals.h"
#include "logging/Log.h"

namespace standalone {

ConsoleLog::ConsoleLog() {
  const auto console = std::make_shared<spdlog::sinks::stderr_sink_mt>();
  console->set_level(spdlog::level::warn);
  // On a terminal a line of progress may stand there already.
  console->set_pattern(isatty(STDERR_FILENO) ? "\r\x1b[Klumentide: %v" : "lumentide: %v");

  try {
    Log::Init(config::AppGlobals::GetLogFilePath(), false, false);
    spdlog::default_logger()->sinks().push_back(console);
  } catch (const std::exception& error) {
    // A home folder that can't be written is no reason not to render.
    spdlog::set_default_logger(std::make_shared<spdlog::logger>("console", console));
    spdlog::warn("There will be no log file: {}", error.what());
  }
}

ConsoleLog::~ConsoleLog() { Log::Shutdown(); }

}  // namespace standalone

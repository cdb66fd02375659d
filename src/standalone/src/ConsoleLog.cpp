#include "ConsoleLog.h"

#include <spdlog/sinks/stdout_sinks.h>
#include <spdlog/spdlog.h>
#include <unistd.h>

#include <chrono>
#include <exception>
#include <memory>

#include "config/AppGlobals.h"
#include "logging/Log.h"

namespace standalone {
namespace {

// A failure is reported where it happens and again by each who waited for it. The first report names the cause; the
// others follow at once and stay in the log file.
class CauseSink final : public spdlog::sinks::stderr_sink_mt {
 public:
  void log(const spdlog::details::log_msg& message) override {
    if (message.level >= spdlog::level::err) {
      const auto since_last = message.time - last_error_;
      last_error_ = message.time;
      if (since_last < std::chrono::milliseconds(250)) return;
    }
    spdlog::sinks::stderr_sink_mt::log(message);
  }

 private:
  spdlog::log_clock::time_point last_error_;  // the logger writes from one thread
};

}  // namespace

ConsoleLog::ConsoleLog() {
  const auto console = std::make_shared<CauseSink>();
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

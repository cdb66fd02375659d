#include "ConsoleLog.h"

#include <spdlog/sinks/base_sink.h>
#include <spdlog/spdlog.h>
#include <unistd.h>

#include <cstdio>
#include <exception>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>

#include "config/AppGlobals.h"
#include "logging/Log.h"

namespace standalone {
namespace {

// Whether the line says what an earlier one did, at most without the folder of the file that it names.
bool Repeats(std::string_view line, std::string_view earlier) {
  if (line == earlier) return true;
  const std::size_t file = line.find('\'') + 1;
  return file > 0 && earlier.starts_with(line.substr(0, file)) &&
         earlier.ends_with("/" + std::string(line.substr(file)));
}

// Standard error, with each failure once. The log file has all lines.
class ConsoleSink final : public spdlog::sinks::base_sink<std::mutex> {
  void sink_it_(const spdlog::details::log_msg& message) override {
    const std::string_view line(message.payload.data(), message.payload.size());
    if (message.logger_name == Log::kFileOnly || Repeats(line, last_line_)) return;
    last_line_ = line;

    spdlog::memory_buf_t text;
    formatter_->format(message, text);
    std::fwrite(text.data(), 1, text.size(), stderr);
  }
  void flush_() override { std::fflush(stderr); }

  std::string last_line_;
};

}  // namespace

ConsoleLog::ConsoleLog() {
  const auto console = std::make_shared<ConsoleSink>();
  console->set_level(spdlog::level::warn);
  // On a terminal a line of progress may stand there already.
  console->set_pattern(isatty(STDERR_FILENO) ? "\r\x1b[Klumentide: %v" : "lumentide: %v");

  // Until the file is open. The library's own logger would write to standard output.
  spdlog::set_default_logger(std::make_shared<spdlog::logger>("console", console));
  try {
    Log::Init(config::AppGlobals::GetLogFilePath(), false, false);
    spdlog::default_logger()->sinks().push_back(console);
  } catch (const std::exception& error) {
    // A home folder that can't be written is no reason not to render.
    spdlog::warn("There will be no log file: {}", error.what());
  }
}

ConsoleLog::~ConsoleLog() { Log::Shutdown(); }

}  // namespace standalone

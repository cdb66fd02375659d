#include "logging/Log.h"

#include <spdlog/async.h>
#include <spdlog/sinks/base_sink.h>
#include <spdlog/sinks/basic_file_sink.h>
#include <spdlog/sinks/stdout_color_sinks.h>
#include <spdlog/spdlog.h>

#include <future>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "LogFile.h"

namespace Log {

namespace {

constexpr std::size_t kQueueSize = 8192;
// A log that can't be written (a terminal that hangs, say) must not keep a failing process alive.
constexpr std::chrono::seconds kDrainTimeout(5);

// Until the process ends: a crash report takes it along.
std::optional<LogFile> log_file;

// Tells when the logging thread has come to a flush.
class FlushSignal : public spdlog::sinks::base_sink<std::mutex> {
 public:
  std::future<void> GetFuture() { return flushed_.get_future(); }

 private:
  void sink_it_(const spdlog::details::log_msg&) override {}
  void flush_() override { flushed_.set_value(); }

  std::promise<void> flushed_;
};

}  // namespace

void Init(const std::filesystem::path& file, bool debug, bool console) {
  log_file.reset();
  log_file.emplace(file);

  std::vector<spdlog::sink_ptr> sinks;
  if (console) sinks.push_back(std::make_shared<spdlog::sinks::stdout_color_sink_mt>());
  sinks.push_back(std::make_shared<spdlog::sinks::basic_file_sink_mt>(log_file->GetPath().native()));

  spdlog::init_thread_pool(kQueueSize, 1);
  spdlog::set_default_logger(std::make_shared<spdlog::async_logger>(
      "async_logger", sinks.begin(), sinks.end(), spdlog::thread_pool(), spdlog::async_overflow_policy::block));

  spdlog::set_level(debug ? spdlog::level::debug : spdlog::level::info);
  // The log's own thread does it. A crash report takes the file as it is, and the last lines tell the most.
  spdlog::flush_on(spdlog::level::trace);
  spdlog::set_pattern("[%Y-%m-%d %H:%M:%S.%e] [%^%l%$] [%t] %v");
}

std::filesystem::path GetFile() { return log_file ? log_file->GetPath() : std::filesystem::path(); }

std::shared_ptr<spdlog::logger> FileOnly() { return spdlog::default_logger()->clone(std::string(kFileOnly)); }

void Shutdown() {
  if (!spdlog::thread_pool()) return;

  spdlog::info("Shutting down the application logger.");
  // The logger stays in place, silent: threads that end later may still log, and spdlog needs a logger for that.
  spdlog::set_level(spdlog::level::off);
  Drain();
  spdlog::details::registry::instance().set_tp(nullptr);
}

void Drain() {
  const auto pool = spdlog::thread_pool();
  if (!pool) {
    // Before the start of the log lines are written at once; after its end there are none.
    for (const auto& sink : spdlog::default_logger()->sinks()) sink->flush();
    return;
  }

  // The queue has one reader, so all that was logged before this flush is written when its signal comes.
  spdlog::default_logger()->flush();
  const auto signal = std::make_shared<FlushSignal>();
  const auto flushed = signal->GetFuture();
  const auto marker = std::make_shared<spdlog::async_logger>("drain", signal, pool);
  marker->flush();
  flushed.wait_for(kDrainTimeout);
}

}  // namespace Log

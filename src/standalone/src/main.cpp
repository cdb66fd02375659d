/*
 * Parses the command line, checks that a window can be opened if one is needed, and runs the
 * application until it ends or is interrupted. The log starts after the parse, so help and usage
 * errors need none. An interruption goes from the signal handler to the application as a request
 * to stop, and its number becomes the exit code.
 */
#include <fmt/format.h>
#include <spdlog/spdlog.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <exception>

#include "CommandLine.h"
#include "ConsoleLog.h"
#include "application/AppState.h"
#include "config/AppGlobals.h"
#include "util/Directories.h"

namespace {

constexpr int kNotStarted = 1;

// While it lives, the first interruption ends the run in order, and a second one at once. What can't end in time, such
// as the reading of a very large file, is cut off.
class InterruptionHandler {
 public:
  explicit InterruptionHandler(application::AppState& app) {
    // Set before the handlers are installed, because Stop uses it.
    app_ = &app;
    struct sigaction action {};
    action.sa_handler = Stop;
    // The system restores the default action once the handler is entered, so a repeat of the same
    // signal kills the process.
    action.sa_flags = static_cast<int>(SA_RESETHAND);
    for (const int signal : kSignals) sigaction(signal, &action, nullptr);
    // _exit skips destructors and may be called in a signal handler. After SIGINT, which is 2, the
    // code is 130.
    std::signal(SIGALRM, [](int) { _exit(128 + signal_); });
  }
  ~InterruptionHandler() {
    // A pending alarm is left running, so it also covers the destruction of the application that
    // follows.
    for (const int signal : kSignals) std::signal(signal, SIG_DFL);
  }
  InterruptionHandler(const InterruptionHandler&) = delete;
  InterruptionHandler& operator=(const InterruptionHandler&) = delete;

  // As a shell reports it; 0 without an interruption.
  int GetExitCode() const { return signal_ == 0 ? 0 : 128 + signal_; }

 private:
  static constexpr int kSignals[] = {SIGINT, SIGTERM};
  static constexpr unsigned kSecondsToEnd = 3;

  static void Stop(int signal) {
    // Stored before the alarm is set, as the alarm's handler builds the exit code from it.
    signal_ = signal;
    app_->RequestStop();
    alarm(kSecondsToEnd);
  }

  static inline application::AppState* app_ = nullptr;
  static inline volatile std::sig_atomic_t signal_ = 0;
};

bool HasScreen() {
  const auto is_set = [](const char* name) {
    const char* value = std::getenv(name);
    // A variable that is set but empty counts as missing.
    return value && *value;
  };
  return is_set("DISPLAY") || is_set("WAYLAND_DISPLAY");
}

int Run(const application::CommandLineOptions& options) {
  application::AppState app(
      {config::HostAppDescriptor::Type::kStandalone, "Lumentide", config::AppGlobals::GetVersionString()},
      PlatformUtils::GetModuleDirectory().value_or(util::Path()), options);
  // Declared after `app` and so destroyed before it: Stop can't reach an application that is gone.
  const InterruptionHandler interruptions(app);
  app.RunSync();
  // An interruption outranks the application's own exit code.
  const int interrupted = interruptions.GetExitCode();
  return interrupted != 0 ? interrupted : app.GetExitCode();
}

}  // namespace

int main(int argc, char** argv) {
  const standalone::CommandLine command_line = standalone::ParseCommandLine(argc, argv);
  if (!command_line.options) return command_line.exit_code;

  if (!command_line.options->hidden_window && !command_line.options->ui_capture && !HasScreen()) {
    fmt::print(stderr,
               "lumentide: There is no screen to open a window on. Render to a file with --output FILE, or start the "
               "program with xvfb-run.\n");
    return kNotStarted;
  }

  // Stands outside the try block so that the handler below can still log.
  const standalone::ConsoleLog log;
  try {
    return Run(*command_line.options);
  } catch (const std::exception& error) {
    spdlog::error("The renderer can't start: {}", error.what());
    return kNotStarted;
  }
}

#pragma once

#include <atomic>
#include <future>
#include <memory>
#include <optional>
#include <string>

#include "AppWorld.h"
#include "telemetry/SentryReporter.h"

namespace util {
class MainRunLoopTimer;
}

namespace application {

// Starts, steps and ends the runs of an AppState. A frame may run the host's main loop inside itself, for a dialog:
// whatever asks for another frame, for the end or for a new run from there has to wait until the frame has ended, and
// so this outlives its AppState if need be.
class AppLoop : public std::enable_shared_from_this<AppLoop> {
 public:
  AppLoop(const config::HostAppDescriptor& host, util::Path installation_dir, CommandLineOptions options);
  ~AppLoop();

  // With frames on the main loop of the process.
  void Start(std::weak_ptr<su::SketchUpSystem>& host_slot);
  // False when a frame is already running or there is no run.
  bool RunFrame();
  void End();
  // The host's side may be gone when a frame that is still running ends.
  void ForgetHost();

  // On the calling thread, until the end. Fulfils the promise when the run has started, or hands on what prevents it.
  void Run(std::promise<void>* started);

  std::atomic<bool> is_running = true;
  static_assert(std::atomic<bool>::is_always_lock_free, "signal handlers clear it");

  // Of the run that ended last.
  std::optional<std::string> scene_document;
  int exit_code = 0;

  AppWorld* GetRun() { return run_.get(); }

 private:
  std::unique_ptr<AppWorld> MakeRun();
  void StartNow();
  void EndNow();
  bool Step(AppWorld& run);
  void Finish(std::unique_ptr<AppWorld> run);

  config::HostAppDescriptor host_;
  util::Path installation_dir_;
  CommandLineOptions options_;
  SentryReporter crash_reporter_;

  std::weak_ptr<su::SketchUpSystem>* host_slot_ = nullptr;
  std::unique_ptr<AppWorld> run_;  // on the main loop; Run holds its own
  std::unique_ptr<util::MainRunLoopTimer> timer_;
  bool ends_after_frame_ = false;
  bool starts_after_frame_ = false;
};

}  // namespace application

#pragma once

#include <memory>
#include <optional>
#include <string>
#include <thread>

#include "application/CommandLineOptions.h"
#include "config/HostAppDescriptor.h"
#include "util/Path.h"

namespace su {
class SketchUpSystem;
}

namespace application {

class AppLoop;

// The renderer inside its host, or on its own. It runs from RunAsync (driven by the host's main loop) or RunSync and
// RunLoop (with a loop of its own) until its window is closed, a system asks for the end, or this object is destroyed.
class AppState {
 public:
  AppState(const config::HostAppDescriptor& host, util::Path installation_dir, CommandLineOptions options);
  // Ends the run. From inside a frame (a host may run its main loop there), the run ends with that frame.
  ~AppState();
  AppState(const AppState&) = delete;
  AppState& operator=(const AppState&) = delete;

  // Starts a run with frames on the main loop; `host_slot` follows its SketchUp system. Ends the present run first.
  // Called from inside a frame, it starts after that frame.
  void RunAsync(std::weak_ptr<su::SketchUpSystem>& host_slot);
  // One frame of that run, or its end. False when a frame is already running or there is no run.
  bool RunMainThreadFrame();
  void FinishMainThreadLoop();

  // A run with a loop of its own, until its end: on this thread, or on another one, where it has started when RunLoop
  // returns. Both throw what keeps the run from starting.
  void RunSync();
  void RunLoop(bool synchronous);

  // Ends the run after the present frame. Safe on any thread and in a signal handler.
  void RequestStop() noexcept;

  bool IsRenderWindowVisible() const;

  // Of the run that ended last: the scene as the text to store with the model, if there was one, and how it went.
  const std::optional<std::string>& GetSceneDocument() const;
  int GetExitCode() const;

 private:
  void EndLoopThread();

  std::shared_ptr<AppLoop> loop_;  // outlives this when a frame is running
  std::thread loop_thread_;
};

}  // namespace application

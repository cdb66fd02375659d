/*
 * Drives a run of the renderer frame by frame, in one of two ways. Start keeps the run in run_ and
 * lets a main loop timer call RunFrame, while Run holds its own and loops on the calling thread.
 * Both build it with MakeRun, advance it with Step and close it with Finish, which stores the exit
 * code and the scene document. An end or a new start that is asked for inside a frame is kept as a
 * flag, and RunFrame carries it out once that frame is over.
 */
#include "AppLoop.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <chrono>
#include <exception>
#include <thread>
#include <utility>

#include "apisketchup/SketchUpSystem.h"
#include "config/AppGlobals.h"
#include "util/MainRunLoop.h"
#include "world/Find.h"
#include "world/app/AppRequests.h"

namespace application {
namespace {

constexpr util::Seconds kFrameInterval{1.0 / 60};

// On this thread, of any AppLoop: there is one window and one GPU device in a process.
thread_local bool is_frame_running = false;

// Clears the flag on every way out of the scope, so an exception that leaves a frame can't block
// the later ones.
class FrameGuard {
 public:
  FrameGuard() { is_frame_running = true; }
  ~FrameGuard() { is_frame_running = false; }
};

void RecoverFromFailedFrame(AppWorld& run, const char* reason) {
  spdlog::error("A frame failed: {}", reason);
  run.systems.GetGui().RecoverFrame(run.world);
  // The next frame may do better, but a run that renders a file has nobody who would stop it if it doesn't.
  if (run.world.ctx().contains<world::ExitAfterRenderRequest>()) {
    run.world.ctx().emplace<world::ExitAppRequest>(world::kNoPictureExitCode);
  }
}

// An exception skips the remaining phases of this frame only; the run goes on with the next Step
// unless the recovery asked for the exit.
void RunPhases(AppWorld& run) {
  world::SystemsRunner& runner = run.systems.GetRunner();
  try {
    runner.PreUpdate(run.world);
    runner.OnUpdate(run.world);
    runner.PostUpdate(run.world);
  } catch (const std::exception& error) {
    RecoverFromFailedFrame(run, error.what());
  } catch (...) {
    RecoverFromFailedFrame(run, "an exception of an unknown type");
  }
}

// What the host still sent belongs into the document, and the host may wait for an answer.
void ApplyLastMessages(AppWorld& run) {
  try {
    run.systems.GetSketchUp()->OnUpdate(run.world);
  } catch (const std::exception& error) {
    spdlog::error("The host's last changes could not be applied: {}", error.what());
  }
}

}  // namespace

AppLoop::AppLoop(const config::HostAppDescriptor& host, util::Path installation_dir, CommandLineOptions options)
    : host_(host),
      installation_dir_(std::move(installation_dir)),
      options_(std::move(options)),
      crash_reporter_(host, config::AppGlobals::GetVersionNumber(), config::AppGlobals::GetAppDataFolder()) {}

AppLoop::~AppLoop() = default;

std::unique_ptr<AppWorld> AppLoop::MakeRun() {
  spdlog::debug("Starting GUI loop...");
  auto run = std::make_unique<AppWorld>(host_, installation_dir_, options_);
  if (host_slot_) *host_slot_ = run->systems.GetSketchUp();
  return run;
}

// One frame; false when the run is over.
bool AppLoop::Step(AppWorld& run) {
  if (!is_running || run.systems.GetGui().CloseWindow()) return false;

  {
    const FrameGuard guard;
    RunPhases(run);
  }

  // Looked at after the phases, so the frame that asks for the end is completed. This call still
  // returns true, and the next one returns false.
  if (const auto request = world::TakeRequest<world::ExitAppRequest>(run.world)) {
    run.exit_code = request->exit_code;
    is_running = false;
  }
  return true;
}

void AppLoop::Finish(std::unique_ptr<AppWorld> run) {
  const int gui_exit_code = run->systems.GetGui().GetExitCode();
  // A nonzero code from the interface wins over the one a system asked for: 0 and 4 give 4, 2 and
  // 4 give 2.
  exit_code = gui_exit_code != 0 ? gui_exit_code : run->exit_code;

  if (host_.GetType() == config::HostAppDescriptor::Type::kSketchUp) {
    ApplyLastMessages(*run);
    // Needs the systems alive, so it has to come before run.reset() below.
    scene_document = run->systems.GetSketchUp()->WriteSceneDocument();
  }
  if (host_slot_) host_slot_->reset();

  is_running = false;
  run.reset();
  spdlog::debug("Finished GUI loop.");
}

void AppLoop::Start(std::weak_ptr<su::SketchUpSystem>& host_slot) {
  // The old run's end would take the window and the GPU device of the new one down.
  End();

  host_slot_ = &host_slot;
  // End could only mark the old run in this case, because its frame is still on the stack. The new
  // run is then made by the first RunFrame after that frame.
  if (is_frame_running) {
    starts_after_frame_ = true;
  } else {
    StartNow();
  }
  // The timer holds a weak reference, so it doesn't keep this object alive, and a tick that comes
  // too late does nothing.
  timer_ = std::make_unique<util::MainRunLoopTimer>(kFrameInterval, [loop = weak_from_this()] {
    if (const auto living = loop.lock()) living->RunFrame();
  });
}

// is_running turns true only after MakeRun has succeeded, so a start that throws leaves it false.
void AppLoop::StartNow() {
  starts_after_frame_ = false;
  is_running = false;
  run_ = MakeRun();
  is_running = true;
}

bool AppLoop::RunFrame() {
  if (is_frame_running) return false;

  const auto keep_alive = shared_from_this();
  if (starts_after_frame_) {
    try {
      StartNow();
    } catch (const std::exception& error) {
      spdlog::error("The renderer can't start: {}", error.what());
      timer_.reset();
    }
  }
  if (!run_) return false;

  if (!Step(*run_) || ends_after_frame_) {
    // After a Start from inside the frame, both flags are set: the old run ends here, but the
    // timer has to stay, since its next tick starts the new run.
    if (!starts_after_frame_) timer_.reset();
    EndNow();
  }
  return true;
}

void AppLoop::End() {
  // An End that follows a Start within the same frame also cancels the run that was waiting to
  // start.
  starts_after_frame_ = false;
  if (is_frame_running && run_) {
    ends_after_frame_ = true;
    return;
  }
  timer_.reset();
  EndNow();
}

void AppLoop::EndNow() {
  ends_after_frame_ = false;
  // run_ is already null while Finish works, so an End called from in there can't finish the run
  // twice.
  if (run_) Finish(std::move(run_));
}

void AppLoop::ForgetHost() {
  // Dropping the pointer as well keeps a later Finish from writing to a slot that may no longer
  // exist.
  if (host_slot_) std::exchange(host_slot_, nullptr)->reset();
}

void AppLoop::Run(std::promise<void>* started) {
  std::unique_ptr<AppWorld> run;
  try {
    run = MakeRun();
  } catch (...) {
    is_running = false;
    if (!started) throw;
    return started->set_exception(std::current_exception());
  }
  if (host_.GetType() != config::HostAppDescriptor::Type::kSketchUp && options_.import_scene) {
    spdlog::info("Importing scene from command line: {}", *options_.import_scene);
    run->world.ctx().emplace<world::SceneImportRequest>(*options_.import_scene);
  }
  if (started) started->set_value();

  // Frames keep a steady pace; one that took too long delays those after it.
  constexpr auto kInterval = std::chrono::duration_cast<std::chrono::steady_clock::duration>(kFrameInterval);
  auto next_frame = std::chrono::steady_clock::now();
  while (Step(*run)) {
    // A frame begun at 100 ms would be followed by one at about 116.7 ms. If it takes until 130
    // ms, the next is due at 130 ms, so missed frames aren't made up for in a burst.
    next_frame = std::max(next_frame + kInterval, std::chrono::steady_clock::now());
    std::this_thread::sleep_until(next_frame);
  }
  Finish(std::move(run));
}

}  // namespace application

#include "application/AppState.h"

#include <spdlog/spdlog.h>

#include <atomic>
#include <chrono>
#include <exception>
#include <future>
#include <utility>

#include "AppWorld.h"
#include "ExitCodes.h"
#include "SentryReporter.h"
#include "apisketchup/SketchUpSystem.h"
#include "config/AppGlobals.h"
#include "util/MainRunLoop.h"
#include "world/AppRequests.h"
#include "world/SketchUpModel.h"
#include "world/SketchUpSerializer.h"

namespace application {
namespace {

constexpr util::Seconds kFrameInterval{1.0 / 60};

// A frame may run the host's main loop inside itself, for a dialog. Whatever asks for another frame, for the end or for
// a new run from there has to wait.
thread_local bool is_frame_running = false;

class FrameGuard {
 public:
  FrameGuard() { is_frame_running = true; }
  ~FrameGuard() { is_frame_running = false; }
};

void RunPhases(AppWorld& run) {
  world::SystemsRunner& runner = run.systems.GetRunner();
  try {
    runner.PreUpdate(run.world);
    runner.OnUpdate(run.world);
    runner.PostUpdate(run.world);
  } catch (const std::exception& error) {
    spdlog::error("A frame failed: {}", error.what());
    run.systems.GetGui().RecoverFrame(run.world);
    // The next frame may do better, but a run that renders a file has nobody who would stop it if it doesn't.
    if (run.world.ctx().contains<world::ExitAfterRenderRequest>()) {
      run.world.ctx().emplace<world::ExitAppRequest>(kRenderFailed);
    }
  }
}

// Never less than what is stored with the model already. Nothing when no model was there.
std::optional<std::string> WriteSceneDocument(const AppWorld& run) {
  const auto* model = run.world.ctx().find<world::SketchUpModel>();
  if (!model) return std::nullopt;
  if (run.systems.GetSketchUp()->IsLoadingDocument()) return model->json;
  return world::SketchUpSerializer::Serialize(run.world);
}

}  // namespace

struct AppState::State : std::enable_shared_from_this<State> {
  config::HostAppDescriptor host;
  util::Path installation_dir;
  CommandLineOptions options;
  SentryReporter crash_reporter{host, config::AppGlobals::GetVersionNumber(), config::AppGlobals::GetAppDataFolder()};

  std::optional<std::string> scene_document;
  int exit_code = 0;
  std::atomic<bool> is_running = true;
  static_assert(std::atomic<bool>::is_always_lock_free, "signal handlers clear it");

  std::weak_ptr<su::SketchUpSystem>* host_slot = nullptr;
  std::unique_ptr<AppWorld> run;  // on the main loop; a loop of its own holds it itself
  std::unique_ptr<util::MainRunLoopTimer> timer;
  bool stops_after_frame = false;
  bool starts_after_frame = false;

  State(const config::HostAppDescriptor& host, util::Path installation_dir, CommandLineOptions options)
      : host(host), installation_dir(std::move(installation_dir)), options(std::move(options)) {}

  std::unique_ptr<AppWorld> MakeRun();
  bool Step(AppWorld& run);
  void End(std::unique_ptr<AppWorld> run);

  void StartOnMainLoop();
  bool RunMainLoopFrame();
  void EndOnMainLoop();

  void RunLoop(std::promise<void>* started);
};

std::unique_ptr<AppWorld> AppState::State::MakeRun() {
  spdlog::debug("Starting GUI loop...");
  auto new_run = std::make_unique<AppWorld>(host, installation_dir, options);
  if (host_slot) *host_slot = new_run->systems.GetSketchUp();
  return new_run;
}

// One frame; false when the run is over.
bool AppState::State::Step(AppWorld& run) {
  if (!is_running || run.systems.GetGui().CloseWindow()) return false;

  {
    const FrameGuard guard;
    RunPhases(run);
  }

  if (const auto* request = run.world.ctx().find<world::ExitAppRequest>()) {
    run.exit_code = request->exit_code;
    run.world.ctx().erase<world::ExitAppRequest>();
    is_running = false;
  }
  return true;
}

void AppState::State::End(std::unique_ptr<AppWorld> run) {
  const int gui_exit_code = run->systems.GetGui().GetExitCode();
  exit_code = gui_exit_code != 0 ? gui_exit_code : run->exit_code;

  if (host.GetType() == config::HostAppDescriptor::Type::kSketchUp) {
    // What the host still sent belongs into the document, and the host may wait for an answer.
    run->systems.GetSketchUp()->OnUpdate(run->world);
    scene_document = WriteSceneDocument(*run);
  }
  if (host_slot) host_slot->reset();

  is_running = false;
  run.reset();
  spdlog::debug("Finished GUI loop.");
}

void AppState::State::StartOnMainLoop() {
  starts_after_frame = false;
  is_running = false;
  run = MakeRun();
  is_running = true;
}

bool AppState::State::RunMainLoopFrame() {
  if (is_frame_running) return false;

  // The host may destroy the application state in the frame.
  const auto keep_alive = shared_from_this();
  if (starts_after_frame) {
    try {
      StartOnMainLoop();
    } catch (const std::exception& error) {
      spdlog::error("The renderer could not start: {}", error.what());
      timer.reset();
    }
  }
  if (!run) return false;

  if (!Step(*run) || stops_after_frame) EndOnMainLoop();
  return true;
}

void AppState::State::EndOnMainLoop() {
  if (is_frame_running && run) {
    stops_after_frame = true;
    return;
  }

  stops_after_frame = false;
  if (!starts_after_frame) timer.reset();
  if (run) End(std::move(run));
}

void AppState::State::RunLoop(std::promise<void>* started) {
  std::unique_ptr<AppWorld> own_run;
  try {
    own_run = MakeRun();
  } catch (...) {
    is_running = false;
    if (!started) throw;
    return started->set_exception(std::current_exception());
  }
  if (host.GetType() != config::HostAppDescriptor::Type::kSketchUp && options.import_scene) {
    spdlog::info("Importing scene from command line: {}", *options.import_scene);
    own_run->world.ctx().emplace<world::SceneImportRequest>(*options.import_scene);
  }
  if (started) started->set_value();

  // Frames keep a steady pace; one that took too long delays those after it.
  constexpr auto kInterval = std::chrono::duration_cast<std::chrono::steady_clock::duration>(kFrameInterval);
  auto next_frame = std::chrono::steady_clock::now();
  while (Step(*own_run)) {
    next_frame = std::max(next_frame + kInterval, std::chrono::steady_clock::now());
    std::this_thread::sleep_until(next_frame);
  }
  End(std::move(own_run));
}

AppState::AppState(const config::HostAppDescriptor& host, util::Path installation_dir, CommandLineOptions options)
    : state_(std::make_shared<State>(host, std::move(installation_dir), std::move(options))) {}

AppState::~AppState() {
  EndLoopThread();

  state_->starts_after_frame = false;
  state_->EndOnMainLoop();
  // The host's side may be gone when a frame that is still running ends.
  if (state_->host_slot) std::exchange(state_->host_slot, nullptr)->reset();
}

void AppState::RunAsync(std::weak_ptr<su::SketchUpSystem>& host_slot) {
  // The window, the GPU device and the interface exist once in a process: the old run has to go first.
  FinishMainThreadLoop();

  state_->host_slot = &host_slot;
  if (is_frame_running) {
    state_->starts_after_frame = true;
  } else {
    state_->StartOnMainLoop();
  }
  state_->timer = std::make_unique<util::MainRunLoopTimer>(kFrameInterval, [state = std::weak_ptr(state_)] {
    if (const auto living = state.lock()) living->RunMainLoopFrame();
  });
}

bool AppState::RunMainThreadFrame() { return state_->RunMainLoopFrame(); }

void AppState::FinishMainThreadLoop() { state_->EndOnMainLoop(); }

void AppState::RunSync() {
  state_->is_running = true;
  state_->RunLoop(nullptr);
}

void AppState::RunLoop(bool synchronous) {
  if (synchronous) return RunSync();

  EndLoopThread();
  state_->is_running = true;
  std::promise<void> started;
  auto start = started.get_future();
  loop_thread_ = std::thread([state = state_, started = std::move(started)]() mutable { state->RunLoop(&started); });
  start.get();
}

void AppState::EndLoopThread() {
  state_->is_running = false;
  if (loop_thread_.joinable()) loop_thread_.join();
}

void AppState::RequestStop() noexcept { state_->is_running = false; }

bool AppState::IsRenderWindowVisible() const { return state_->is_running; }

const std::optional<std::string>& AppState::GetSceneDocument() const { return state_->scene_document; }

int AppState::GetExitCode() const { return state_->exit_code; }

}  // namespace application

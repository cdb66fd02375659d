/*
 * Passes the calls from outside on to an AppLoop and owns the thread on which RunLoop may run it.
 * The loop's atomic is_running links the two sides: it is set before a run and cleared to stop
 * one.
 */
#include "application/AppState.h"

#include <future>
#include <utility>

#include "AppLoop.h"
#include "util/Memory.h"

namespace application {

AppState::AppState(const config::HostAppDescriptor& host, util::Path installation_dir, CommandLineOptions options)
    : loop_(std::make_shared<AppLoop>(host, std::move(installation_dir), std::move(options))) {
  util::ReturnLargeBlocksToSystem();
}

AppState::~AppState() {
  EndLoopThread();
  loop_->End();
  loop_->ForgetHost();
}

void AppState::RunAsync(std::weak_ptr<su::SketchUpSystem>& host_slot) { loop_->Start(host_slot); }

bool AppState::RunMainThreadFrame() { return loop_->RunFrame(); }

void AppState::FinishMainThreadLoop() { loop_->End(); }

void AppState::RunSync() {
  loop_->is_running = true;
  loop_->Run(nullptr);
}

void AppState::RunLoop(bool synchronous) {
  if (synchronous) return RunSync();

  EndLoopThread();
  // Set before the thread exists; if the thread set it, it could overwrite a RequestStop that came
  // in between.
  loop_->is_running = true;
  std::promise<void> started;
  auto start = started.get_future();
  loop_thread_ = std::thread([loop = loop_, started = std::move(started)]() mutable { loop->Run(&started); });
  start.get();
}

void AppState::EndLoopThread() {
  // A thread whose run is over is still joinable. It has to be joined all the same, since
  // assigning to or destroying a joinable std::thread terminates the process.
  if (!loop_thread_.joinable()) return;
  loop_->is_running = false;
  loop_thread_.join();
}

void AppState::RequestStop() noexcept { loop_->is_running = false; }

bool AppState::IsRenderWindowVisible() const { return loop_->is_running; }

const std::optional<std::string>& AppState::GetSceneDocument() const { return loop_->scene_document; }

int AppState::GetExitCode() const { return loop_->exit_code; }

}  // namespace application

/*
 * Merges the reports of the engine's threads into one state under a mutex, from which readers get
 * copies. Each new snapshot starts a fresh state with its own update level, and reports of frames,
 * completion and failure are measured against that level. SetProgress derives the visible state
 * from the progress and the pause, and wakes those blocked in Wait.
 */
#include "EngineStatus.h"

#include <utility>

namespace engine {

world::EngineState EngineStatus::Get() const {
  std::lock_guard lock(mutex_);
  return state_;
}

world::RenderState EngineStatus::GetRenderState() const {
  std::lock_guard lock(mutex_);
  return state_.state;
}

std::uint32_t EngineStatus::GetPreProcessingCount() const {
  std::lock_guard lock(mutex_);
  return pre_processing_count_;
}

float EngineStatus::GetRenderTimeMs() const {
  const bool rendering = GetRenderState() == world::RenderState::kRendering;
  // Runs on only while rendering; in other states it stands at the last recorded time.
  const RenderTimer::Duration time = rendering ? timer_.GetElapsed(RenderTimer::Now()) : timer_.GetRecorded();
  return static_cast<float>(std::chrono::duration_cast<std::chrono::milliseconds>(time).count());
}

std::optional<OnFrameDoneData> EngineStatus::TakeOvertakenFrame() {
  std::lock_guard lock(mutex_);
  return std::exchange(overtaken_frame_, std::nullopt);
}

RenderCompletion EngineStatus::Wait(std::chrono::milliseconds time_out, std::stop_token stop) {
  // Fixed once, so that waking up early doesn't lengthen the wait.
  const auto deadline = std::chrono::steady_clock::now() + time_out;

  std::unique_lock lock(mutex_);
  // Relies on the order of the enum: the states before kIdle are those of a render that has ended.
  const bool ended = render_state_changed_.wait_until(lock, stop, deadline,
                                                      [this] { return state_.state < world::RenderState::kIdle; });

  // Tested first, so a requested stop wins even if the render has ended as well.
  if (stop.stop_requested()) return RenderCompletion::kStopped;
  if (!ended) return RenderCompletion::kTimedOut;
  return state_.state == world::RenderState::kFinished ? RenderCompletion::kDone : RenderCompletion::kFailed;
}

void EngineStatus::PreProcessingStart(const PreProcessingStartData& data) {
  std::lock_guard lock(mutex_);
  ++pre_processing_count_;
  // Must happen before the state is replaced. Without an image, an older frame that nobody has
  // taken yet is left in place.
  if (state_.frame.image) overtaken_frame_ = state_.frame;

  world::EngineState state;
  // Carried over because OnLoadingKernels compares with it to notice the end of loading; the old
  // frame, error and result are dropped.
  state.kernel_loading = state_.kernel_loading;
  state.update_level = data.update_level;
  state_ = std::move(state);

  paused_ = false;  // a restart of the engine ends a pause without a word
  // Comes after the new state is in place and the pause is cleared, since it writes into the one
  // and depends on the other.
  SetProgress(world::RenderState::kPreProcessing);
}

void EngineStatus::PreProcessingDone(const PreProcessingDoneData& data) {
  std::lock_guard lock(mutex_);
  state_.pre_processing = data;
}

void EngineStatus::RenderStart(const OnRenderStartData&) {
  std::lock_guard lock(mutex_);
  timer_.Start(RenderTimer::Now());
  // A render that starts during a pause must not count time until it's resumed.
  if (paused_) timer_.Pause(RenderTimer::Now());

  // A short render may be over by now.
  if (progress_ >= world::RenderState::kIdle) SetProgress(world::RenderState::kRendering);
}

void EngineStatus::OnFrameDone(const OnFrameDoneData& data) {
  std::lock_guard lock(mutex_);
  // With the state at level 3, a frame of level 2 is set aside and one of level 3 is shown.
  if (data.update_level < state_.update_level) {
    overtaken_frame_ = data;
    return;
  }
  state_.frame = data;
  timer_.Record(RenderTimer::Now());
}

void EngineStatus::RenderDone(const OnRenderDoneData& data) {
  std::lock_guard lock(mutex_);
  // Returns before the timer and the progress are touched, so a late report leaves the new render
  // running.
  if (data.update_level < state_.update_level) return;
  state_.render_done = data;
  timer_.Record(RenderTimer::Now());
  SetProgress(world::RenderState::kFinished);
}

void EngineStatus::OnRenderFailed(const OnRenderFailedData& data) {
  std::lock_guard lock(mutex_);
  if (data.update_level < state_.update_level) return;
  state_.error = data.message;
  timer_.Record(RenderTimer::Now());
  SetProgress(world::RenderState::kFailed);
}

void EngineStatus::OnLoadingKernels(const KernelLoadingData& data) {
  std::lock_guard lock(mutex_);
  // Preparing the kernels is not render time.
  if (state_.kernel_loading.loading && !data.loading) timer_.Restart(RenderTimer::Now());
  state_.kernel_loading = data;
}

void EngineStatus::ReportGpuMemoryUsage(const ReportGpuMemoryUsageData& data) {
  std::lock_guard lock(mutex_);
  state_.gpu_memory = data;
}

void EngineStatus::OnPause() {
  std::lock_guard lock(mutex_);
  timer_.Pause(RenderTimer::Now());
  paused_ = true;
  // The progress is unchanged; the call only works out the visible state again.
  SetProgress(progress_);
}

void EngineStatus::OnResume() {
  std::lock_guard lock(mutex_);
  timer_.Resume(RenderTimer::Now());
  paused_ = false;
  SetProgress(progress_);
}

// Call it with the mutex held. If a render finishes while paused, kPaused stays visible and
// progress_ holds kFinished; OnResume then shows that and wakes the waiting threads.
void EngineStatus::SetProgress(world::RenderState progress) {
  progress_ = progress;
  state_.state = paused_ ? world::RenderState::kPaused : progress_;
  render_state_changed_.notify_all();
}

}  // namespace engine

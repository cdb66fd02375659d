/*
 * Runs the thread that turns snapshots into renders. Push leaves a snapshot in a single slot; the
 * thread takes it once the previous one is answered by a frame or a failure, brings the picks and
 * the auto focus up to it and hands it to the session. mutex_ guards the slot, the session pointer
 * and the pause, while picking_mutex_ guards the picking kernel, so a slow pick doesn't block a
 * pause. Events of the session pass through here to the observers.
 */
#include "RenderThread.h"

#include <spdlog/spdlog.h>

#include <chrono>
#include <exception>
#include <utility>

#include "RenderSession.h"
#include "util/SignalStack.h"
#include "world/scene/PinholeCamera.h"

namespace engine {

namespace {

// How long a request to stop may go unnoticed.
constexpr std::chrono::milliseconds kPollInterval{5};

// How long the caller of GetReadyToPick may be held up by another user of the picking kernel.
constexpr std::chrono::milliseconds kLongestWaitForPicks{30};

}  // namespace

RenderThread::RenderThread(std::set<RenderDevice> devices, const Observers& observers)
    : devices_(std::move(devices)), observers_(observers) {}

// A std::thread that is destroyed while still joinable ends the program.
RenderThread::~RenderThread() { Stop(); }

void RenderThread::Start() {
  if (!IsRunning()) thread_ = std::thread(&RenderThread::Run, this);
}

void RenderThread::Stop() {
  if (!IsRunning()) return;
  // Nothing wakes the thread for this: it notices when its wait of kPollInterval runs out, or
  // after the snapshot it is working on.
  stop_ = true;
  thread_.join();
  // Reset after the join, or the next Start would end at once.
  stop_ = false;
}

void RenderThread::Push(std::uint32_t update_level, std::shared_ptr<const world::RenderData> snapshot) {
  {
    std::lock_guard lock(mutex_);
    // Only the newest snapshot matters. If 5, 6 and 7 arrive while the thread is busy, 7 stays and
    // two count as skipped.
    if (waiting_) ++skipped_updates_;
    waiting_ = {update_level, std::move(snapshot)};
  }
  wake_up_.notify_one();
}

void RenderThread::Pause() {
  std::lock_guard lock(mutex_);
  // Without a session there is nothing to pause, and the call has no effect.
  if (paused_ || !session_) return;
  session_->Pause();
  paused_ = true;
  // Observers are called with mutex_ held, here and in Resume, so they must not call back into
  // functions that lock it.
  Notify(&IRenderEngineObserver::OnPause);
}

void RenderThread::Resume() {
  {
    std::lock_guard lock(mutex_);
    if (!paused_) return;
    if (session_) session_->Resume();
    paused_ = false;
    Notify(&IRenderEngineObserver::OnResume);
  }
  // A snapshot that came during the pause was held back and can be taken now.
  wake_up_.notify_one();
}

bool RenderThread::IsPaused() const {
  std::lock_guard lock(mutex_);
  return paused_;
}

bool RenderThread::GetReadyToPick() {
  // True although no pick is possible: the request is then taken and gets an empty answer instead
  // of waiting for a start.
  if (!IsRunning()) return true;
  if (pick_preparation_.valid()) {
    // A wait of zero only asks whether the work is done.
    if (pick_preparation_.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return false;
    // Also when the scene has changed again: a pick during a drag must get its turn.
    pick_preparation_ = {};
    return true;
  }

  // The auto focus may be at the same work.
  const std::unique_lock lock(picking_mutex_, kLongestWaitForPicks);
  if (!lock) return false;
  if (picking_kernel_.CanPickQuickly()) return true;
  // The future has to be kept: the destructor of one from std::async waits for the work, which
  // would block the caller here. The new thread gets the kernel once this function returns and
  // releases its lock.
  pick_preparation_ = std::async(std::launch::async, [this] {
    const std::lock_guard preparing(picking_mutex_);
    picking_kernel_.Prepare();
  });
  return false;
}

std::optional<world::PickingResult> RenderThread::Pick(const cgmath::Tuple2<int>& pixel) const {
  if (!IsRunning()) return std::nullopt;
  std::lock_guard lock(picking_mutex_);
  return picking_kernel_.Pick(pixel);
}

cgmath::Size<int> RenderThread::GetPictureSize() const {
  std::lock_guard lock(picking_mutex_);
  return picking_kernel_.GetPictureSize();
}

void RenderThread::WriteShaderGraphsInDotFormat(const util::Path& folder) const {
  std::lock_guard lock(mutex_);
  if (session_) session_->WriteShaderGraphsInDotFormat(folder);
}

void RenderThread::Run() {
  util::EnsureSignalStack();
  spdlog::info("Starting render thread");
  for (const RenderDevice& device : devices_) spdlog::info("Using device: {}", GetLabel(device));

  while (!stop_) {
    if (const std::optional<Update> update = TakeNewestUpdate()) Render(*update);
  }

  EndSession();
  // No frame will come for the last level taken. Left unanswered, it would keep the thread from
  // taking a snapshot after the next start.
  answered_level_ = taken_level_.load();
  std::lock_guard lock(mutex_);
  paused_ = false;
}

std::optional<RenderThread::Update> RenderThread::TakeNewestUpdate() {
  std::unique_lock lock(mutex_);
  // Waits until the last snapshot taken has been answered, so that constant edits can't replace
  // each one before it shows a frame. With 5 taken and 6 waiting, 6 has to wait until
  // answered_level_ reaches 5. The time limit lets Run look at stop_.
  if (!wake_up_.wait_for(lock, kPollInterval,
                         [this] { return waiting_ && !paused_ && answered_level_ >= taken_level_; }))
    return std::nullopt;

  std::optional<Update> update = std::exchange(waiting_, std::nullopt);
  taken_level_ = update->level;
  if (const int skipped = std::exchange(skipped_updates_, 0))
    spdlog::debug("Skipping {} outdated scene updates", skipped);

  spdlog::debug("Pre-processing start update_level={}", update->level);
  // Still under the lock, so no pause or resume can be reported between taking the snapshot and
  // announcing it.
  Notify(&IRenderEngineObserver::PreProcessingStart, PreProcessingStartData{update->level});
  return update;
}

void RenderThread::Render(const Update& update) {
  const auto start = std::chrono::steady_clock::now();
  try {
    const std::shared_ptr<const world::RenderData> snapshot = UpdatePicks(update);

    PreProcessingDoneData done;
    // A failed session can't be used again, so it is replaced up front. The check after Update
    // catches a failure that came in between.
    if (!session_ || session_->HasFailed()) StartSession();
    if (!session_->Update(update.level, *snapshot, done)) {
      // The previous render failed in the meantime, and an error stays with its session.
      StartSession();
      session_->Update(update.level, *snapshot, done);
    }

    const std::chrono::duration<float, std::milli> time = std::chrono::steady_clock::now() - start;
    spdlog::debug("Pre-processing done time={} ms", static_cast<int>(time.count()));
    Notify(&IRenderEngineObserver::PreProcessingDone, done);
    Notify(&IRenderEngineObserver::RenderStart, OnRenderStartData{});
  } catch (const std::exception& error) {
    // The session holds half of the snapshot and would take it for the whole.
    EndSession();
    spdlog::error("Render failed: {}", error.what());
    // Takes the same way as a failure told by the session, so the level counts as answered and the
    // next snapshot can be tried.
    OnRenderFailed({update.level, error.what()});
  }
}

// Brings the picks to the snapshot and returns what is to be rendered: the snapshot, or one with a focused camera.
std::shared_ptr<const world::RenderData> RenderThread::UpdatePicks(const Update& update) {
  std::lock_guard lock(picking_mutex_);
  // Comes before Focus, which picks in the scene that was just set.
  picking_kernel_.Update(update.level, *update.snapshot);

  const std::shared_ptr<const world::Camera> camera = Focus(update.snapshot->camera);
  if (camera == update.snapshot->camera) return update.snapshot;

  // The snapshot is shared and const, so the focused camera goes into a copy.
  auto focused = std::make_shared<world::RenderData>(*update.snapshot);
  focused->camera = camera;
  return focused;
}

std::shared_ptr<const world::Camera> RenderThread::Focus(const std::shared_ptr<const world::Camera>& camera) {
  if (camera->projection_type != world::ProjectionType::kPerspective || !camera->perspective_auto_focus) return camera;

  // Compares pointers: another camera object drops the focus found for the previous one.
  if (scene_camera_ != camera) {
    scene_camera_ = camera;
    focused_camera_ = camera;
  }

  const cgmath::Size<int> resolution = GetRenderResolution(*camera);
  // The middle of the picture, so {960, 540} at 1920 x 1080.
  const std::optional<world::PickingResult> pick = picking_kernel_.Pick({resolution.width / 2, resolution.height / 2});
  // With nothing at the centre, the last focus found for this camera stays, or the camera's own
  // distance if there was none.
  if (!pick || !pick->hit) return focused_camera_;

  const float distance = world::GetViewDistance(*camera, pick->position);
  // A new camera is made only for a new distance, so an unchanged focus keeps returning the same
  // object.
  if (distance != focused_camera_->perspective_focal_distance) {
    auto focused = std::make_shared<world::Camera>(*camera);
    focused->perspective_focal_distance = distance;
    focused_camera_ = std::move(focused);
  }
  return focused_camera_;
}

void RenderThread::OnFrameDone(const OnFrameDoneData& data) {
  // The observers get the frame before the next snapshot may be taken.
  Notify(&IRenderEngineObserver::OnFrameDone, data);
  OnAnswered(data.update_level);
}

void RenderThread::OnRenderFailed(const OnRenderFailedData& data) {
  Notify(&IRenderEngineObserver::OnRenderFailed, data);
  // A failed session answers nothing any more.
  OnAnswered(taken_level_);
}

void RenderThread::OnAnswered(std::uint32_t update_level) {
  // A late frame of an older level doesn't release the thread, as it stays below taken_level_. A
  // notification that is missed costs no more than one kPollInterval.
  answered_level_ = update_level;
  wake_up_.notify_one();
}

void RenderThread::StartSession() {
  // The old session goes first, so that two never exist side by side.
  EndSession();
  auto session = std::make_unique<RenderSession>(devices_, *this);
  // Locked only after the session is built, so callers of Pause or IsPaused don't wait for that. A
  // pause still in force passes to the new session.
  std::lock_guard lock(mutex_);
  session_ = std::move(session);
  if (paused_) session_->Pause();
}

void RenderThread::EndSession() {
  std::unique_lock lock(mutex_);
  // Moved out under the lock, so that others find no session from here on, and destroyed at the
  // end of the function.
  const std::unique_ptr<RenderSession> session = std::move(session_);
  lock.unlock();  // the session waits for its threads when it goes
}

}  // namespace engine

#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <future>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <unordered_set>

#include "RenderObservers.h"
#include "pathtracing/RenderDevices.h"
#include "picking/PickingKernel.h"
#include "util/Path.h"
#include "world/rendering/Picking.h"
#include "world/rendering/RenderData.h"

namespace engine {

class RenderSession;

// Renders the newest snapshot it was given on a thread of its own. It outlives its thread: the snapshot waiting and the
// scene that picks look into survive a restart.
class RenderThread final : public IRenderSessionObserver {
 public:
  using Observers = std::unordered_set<IRenderEngineObserver*>;

  RenderThread(std::set<RenderDevice> devices, const Observers& observers);
  ~RenderThread() override;

  // Throws std::system_error when the system has no thread to give.
  void Start();
  void Stop();
  bool IsRunning() const { return thread_.joinable(); }

  const std::set<RenderDevice>& GetDevices() const { return devices_; }
  // Only while the thread is stopped.
  void SetDevices(std::set<RenderDevice> devices) { devices_ = std::move(devices); }

  // Replaces a snapshot that is still waiting. While the render is paused it goes on waiting.
  void Push(std::uint32_t update_level, std::shared_ptr<const world::RenderData> snapshot);

  void Pause();
  void Resume();
  bool IsPaused() const;

  bool GetReadyToPick();
  std::optional<world::PickingResult> Pick(const cgmath::Tuple2<int>& pixel) const;
  cgmath::Size<int> GetPictureSize() const;
  void WriteShaderGraphsInDotFormat(const util::Path& folder) const;

 private:
  struct Update {
    std::uint32_t level = 0;
    std::shared_ptr<const world::RenderData> snapshot;
  };

  void Run();
  std::optional<Update> TakeNewestUpdate();
  void Render(const Update& update);
  std::shared_ptr<const world::RenderData> UpdatePicks(const Update& update);
  std::shared_ptr<const world::Camera> Focus(const std::shared_ptr<const world::Camera>& camera);
  void StartSession();
  void EndSession();
  void OnAnswered(std::uint32_t update_level);

  void OnFrameDone(const OnFrameDoneData& data) override;
  void RenderDone(const OnRenderDoneData& data) override { Notify(&IRenderEngineObserver::RenderDone, data); }
  void OnRenderFailed(const OnRenderFailedData& data) override;
  void OnLoadingKernels(const KernelLoadingData& data) override {
    Notify(&IRenderEngineObserver::OnLoadingKernels, data);
  }

  template <class... Data>
  void Notify(void (IRenderEngineObserver::*event)(const Data&...), const Data&... data) const {
    for (IRenderEngineObserver* observer : observers_) (observer->*event)(data...);
  }

  std::set<RenderDevice> devices_;
  const Observers& observers_;

  std::thread thread_;
  std::atomic<bool> stop_ = false;

  // Guards the four members below. The pause and the start of pre-processing exclude each other, so that observers hear
  // of them in the order in which they took effect.
  mutable std::mutex mutex_;
  std::condition_variable wake_up_;
  std::optional<Update> waiting_;
  int skipped_updates_ = 0;
  bool paused_ = false;
  std::unique_ptr<RenderSession> session_;

  // The scene's camera and the copy of it that is focused on what stands in the middle of the picture. The copy stays
  // the same object while neither the camera nor the distance changes, or the session would take it for a new camera.
  std::shared_ptr<const world::Camera> scene_camera_;
  std::shared_ptr<const world::Camera> focused_camera_;

  // The next snapshot waits for the first frame of the last one. Otherwise edits that keep coming would leave the
  // session no time to show any.
  std::atomic<std::uint32_t> taken_level_ = 0;
  std::atomic<std::uint32_t> answered_level_ = 0;

  mutable std::timed_mutex picking_mutex_;
  PickingKernel picking_kernel_;
  std::future<void> pick_preparation_;  // ends before the kernel does
};

}  // namespace engine

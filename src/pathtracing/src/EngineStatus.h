#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <optional>
#include <stop_token>

#include "RenderObservers.h"
#include "RenderTimer.h"
#include "pathtracing/RenderCompletion.h"
#include "world/rendering/EngineState.h"

namespace engine {

// Collects the engine's reports on its threads and keeps the state they add up to for the thread that owns the world.
// Reports about a scene that has been replaced since are dropped, so that they can't end the render of the new one;
// its last frame is kept apart.
class EngineStatus final : public IRenderEngineObserver {
 public:
  world::EngineState Get() const;
  world::RenderState GetRenderState() const;
  // Counts every snapshot whose pre-processing began.
  std::uint32_t GetPreProcessingCount() const;
  float GetRenderTimeMs() const;

  // The newest frame of a scene that has been replaced, once.
  std::optional<OnFrameDoneData> TakeOvertakenFrame();

  // Blocks until the render has finished or failed.
  RenderCompletion Wait(std::chrono::milliseconds time_out, std::stop_token stop);

  void PreProcessingStart(const PreProcessingStartData& data) override;
  void PreProcessingDone(const PreProcessingDoneData& data) override;
  void RenderStart(const OnRenderStartData& data) override;
  void OnFrameDone(const OnFrameDoneData& data) override;
  void RenderDone(const OnRenderDoneData& data) override;
  void OnRenderFailed(const OnRenderFailedData& data) override;
  void OnLoadingKernels(const KernelLoadingData& data) override;
  void ReportGpuMemoryUsage(const ReportGpuMemoryUsageData& data) override;
  void OnPause() override;
  void OnResume() override;

 private:
  void SetProgress(world::RenderState progress);

  mutable std::mutex mutex_;
  std::condition_variable_any render_state_changed_;
  world::EngineState state_;
  // Where the render stands apart from the pause: one that ends in the moment of the pause is over when it's resumed.
  world::RenderState progress_ = world::RenderState::kIdle;
  std::optional<OnFrameDoneData> overtaken_frame_;
  bool paused_ = false;
  std::uint32_t pre_processing_count_ = 0;
  RenderTimer timer_;
};

}  // namespace engine

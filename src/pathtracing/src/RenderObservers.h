#pragma once

#include "world/rendering/RenderEvents.h"

namespace engine {

// Told by the render engine what happens to the render. Everything but OnPause and OnResume, which come from the thread
// that asked for them, arrives on threads of the engine.
class IRenderEngineObserver {
 public:
  virtual ~IRenderEngineObserver() = default;

  virtual void PreProcessingStart(const PreProcessingStartData& data) = 0;
  virtual void PreProcessingDone(const PreProcessingDoneData& data) = 0;
  virtual void RenderStart(const OnRenderStartData& data) = 0;
  virtual void OnFrameDone(const OnFrameDoneData& data) = 0;
  virtual void RenderDone(const OnRenderDoneData& data) = 0;
  virtual void OnRenderFailed(const OnRenderFailedData& data) = 0;
  virtual void OnLoadingKernels(const KernelLoadingData& data) = 0;
  virtual void ReportGpuMemoryUsage(const ReportGpuMemoryUsageData& data) = 0;
  virtual void OnPause() = 0;
  virtual void OnResume() = 0;
};

// Told by one render session; called on threads of the render library.
class IRenderSessionObserver {
 public:
  virtual ~IRenderSessionObserver() = default;

  virtual void OnFrameDone(const OnFrameDoneData& data) = 0;
  virtual void RenderDone(const OnRenderDoneData& data) = 0;
  virtual void OnRenderFailed(const OnRenderFailedData& data) = 0;
  virtual void OnLoadingKernels(const KernelLoadingData& data) = 0;
};

}  // namespace engine

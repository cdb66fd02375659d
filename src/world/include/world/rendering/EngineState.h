#pragma once

#include <cstdint>
#include <string>

#include "world/rendering/RenderEvents.h"

namespace world {

// Everything below kIdle is an end.
enum class RenderState : std::uint32_t {
  kFailed = 0,
  kFinished = 1,
  kIdle = 2,
  kPaused = 3,
  kPreProcessing = 4,
  kRendering = 5,
};

const char* ToString(RenderState state);

// Context value: what the render engine last reported, updated once per frame.
struct EngineState {
  RenderState state = RenderState::kIdle;
  std::uint32_t update_level = 0;  // of the snapshot whose pre-processing started last
  engine::PreProcessingDoneData pre_processing;
  engine::OnFrameDoneData frame;
  engine::OnRenderDoneData render_done;
  std::string error;
  engine::ReportGpuMemoryUsageData gpu_memory;
  engine::KernelLoadingData kernel_loading;
};

// Context value: the update level of the snapshot handed to the engine last. A frame with this level shows the scene
// as it is now.
struct SubmittedSceneUpdateLevel {
  std::uint32_t level = 0;
};

}  // namespace world

/*
 * Reads the state of the render and of file loading from the world context, without changing it.
 * The parts are looked up one by one and may be absent, in which case a default is used or their
 * keys are left out. GetRenderStatus joins them into the JSON that tools put in their answers.
 */
#include "tools/render/RenderStatus.h"

#include <cmath>

#include "tools/Values.h"
#include "world/World.h"
#include "world/app/AppRequests.h"
#include "world/rendering/PostProcessingResults.h"

namespace mcp {

world::RenderState GetRenderState(const world::World& world) {
  const auto* engine = world.ctx().find<world::EngineState>();
  return engine ? engine->state : world::RenderState::kIdle;
}

std::optional<std::string> GetLoadingFile(const world::World& world) {
  // A load that is running goes before an import that still waits. With neither, the result is
  // empty.
  if (const auto* running = world.ctx().find<world::DisplaySceneLoaderRequest>()) {
    return running->path.GetFileName().ToString();
  }
  const auto* waiting = world.ctx().find<world::SceneImportRequest>();
  return waiting ? std::optional(waiting->path.GetFileName().ToString()) : std::nullopt;
}

void RequireLoadedFile(const world::World& world) {
  if (const auto file = GetLoadingFile(world)) Fail("{} is still loading, try again in a few seconds.", *file);
}

json GetRenderStatus(const world::World& world) {
  // Without a tone mapped picture, samples stays 0 and keys such as target_samples and image_size
  // are missing.
  json status = {{"state", ToString(GetRenderState(world))}, {"samples", 0}};

  if (const auto* picture = world.ctx().find<world::ToneMappedResult>()) {
    status["samples"] = picture->stats.samples;
    status["target_samples"] = picture->stats.target_samples;
    status["denoising_pending"] = picture->stats.denoising_pending;
    // Seconds with one decimal: 12345 ms are 123.45 tenths, rounded to 123, which gives 12.3.
    status["render_seconds"] = std::round(picture->stats.render_time_ms / 100.0f) / 10.0f;
    status["gpu"] = picture->stats.gpu;
    status["image_size"] = ToJson(picture->output.size);
    if (const auto* submitted = world.ctx().find<world::SubmittedSceneUpdateLevel>()) {
      // The picture can lag behind the scene: with level 4 in the picture and level 5 submitted
      // this is false.
      status["showing_current_scene"] = picture->stats.scene_update_level >= submitted->level;
    }
  }

  if (const auto* engine = world.ctx().find<world::EngineState>()) {
    // The progress is optional even while kernels load, so preparing_gpu can appear without it.
    if (const auto& [loading, progress] = engine->kernel_loading; loading) {
      status["preparing_gpu"] = true;
      if (progress) status["preparing_gpu_progress"] = std::round(double{*progress} * 100) / 100;
    }
    if (engine->state == world::RenderState::kFailed) status["error"] = engine->error;
  }
  return status;
}

}  // namespace mcp

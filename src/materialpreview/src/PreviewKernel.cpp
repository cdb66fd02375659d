/*
 * Renders small scenes off screen, apart from the user's world. A scene starts as a copy of a
 * master that is built once per builder, the caller adapts it, and RenderPreviewWorld then
 * path-traces, denoises and tone-maps it. The path tracer leaves its picture in the scene's
 * context, where the later steps pick it up. How a render ended travels along with the picture,
 * since one that timed out may still have a usable one.
 */
#include "PreviewKernel.h"

#include <spdlog/spdlog.h>

#include <map>
#include <mutex>

#include "denoise/DenoiseSystem.h"
#include "imaging/ToneMapper.h"
#include "pathtracing/PathTracingSystem.h"
#include "world/CopyEntity.h"
#include "world/Find.h"
#include "world/images/ImageCache.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/rendering/PathTraceOutput.h"
#include "world/rendering/PostProcessing.h"
#include "world/rendering/RenderMethod.h"
#include "world/rendering/RenderRequests.h"
#include "world/scene/Camera.h"
#include "world/scene/Environment.h"
#include "world/scene/Light.h"
#include "world/scene/Mesh.h"
#include "world/scene/Object.h"

namespace materialpreview {

namespace {

// A render that has to end before its first sample gets a while for that one.
void WaitForFirstSample(engine::PathTracingSystem& system, world::World& scene) {
  // Polls in steps of 20 ms, as only OnUpdate publishes a new picture to the context. The empty
  // stop token keeps a stop that has already come from cutting this wait short.
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(10);
  while (!scene.ctx().get<world::PathTraceOutput>().image && std::chrono::steady_clock::now() < deadline) {
    if (system.WaitForRenderCompletion(std::chrono::milliseconds(20), {}) == engine::RenderCompletion::kFailed) break;
    system.OnUpdate(scene);
  }
}

// Leaves the picture in the scene's context.
engine::RenderCompletion PathTrace(world::World& scene, const PreviewRenderOptions& options, std::stop_token stop) {
  // The scene must already have a camera and render method data, whose resolution and sample count
  // are overwritten here.
  world::FindNewestEntity<world::Camera>(scene)->Get<world::Camera>().resolution = options.size;
  world::FindNewestEntity<world::RenderMethodData>(scene)->Get<world::RenderMethodData>().samples_per_pixel =
      options.samples;
  world::SetImageCache(scene, options.image_cache);
  scene.ctx().insert_or_assign(options.app_settings);
  scene.ctx().emplace<world::StartRenderingRequest>();
  // The engine sees only what is marked, and copies aren't.
  for (const entt::entity id : scene.view<util::UUID>()) scene.GetEntity(id).MarkDirty();

  engine::PathTracingSystem system;
  system.OnInit(scene);
  system.OnUpdate(scene);
  // The first update has taken in the whole scene. Without the marks, the updates below don't take
  // it for changed again.
  scene.clear<world::Dirty>();
  const engine::RenderCompletion completion = system.WaitForRenderCompletion(options.timeout, stop);
  system.OnUpdate(scene);  // publishes the last frame
  // A stopped render whose picture nobody needs ends right here, so that a cancelled job doesn't
  // hold its thread for up to ten seconds more.
  if (completion != engine::RenderCompletion::kStopped || options.is_needed_when_stopped) {
    WaitForFirstSample(system, scene);
  }
  system.OnDestroy(scene);
  return completion;
}

}  // namespace

PreviewRenderOptions MakePreviewRenderOptions(const world::World& world, cgmath::Size<int> size, int samples) {
  return {.size = size,
          .samples = samples,
          .image_cache = world::GetImageCache(world),
          .app_settings = world.ctx().get<config::AppSettings>()};
}

world::World CopyMasterWorld(world::World (*build)()) {
  using namespace world;
  static std::mutex mutex;
  static std::map<World (*)(), World> masters;

  // Held during the build and the copy alike: a second thread neither builds the same master twice
  // nor reads the map while it grows.
  const std::lock_guard lock(mutex);
  if (!masters.contains(build)) masters.emplace(build, build());
  const World& master = masters.at(build);

  World copy;
  for (const entt::entity id : master.view<const util::UUID>()) {
    // The component types are named one by one, so this list has to keep up with what the builders
    // put into their worlds.
    CopyEntity<Camera, EnvironmentData, ImageData, Light, LightToWorld, Material, Mesh, Object, RenderMethodData,
               SortKey, Texture, ToneMappingData>(copy, master.GetEntity(id));
  }
  return copy;
}

PreviewResult RenderPreviewWorld(world::World& scene, const PreviewRenderOptions& options, std::stop_token stop) {
  using enum engine::RenderCompletion;
  // Spares the setup of a renderer for a job that was cancelled while it waited.
  if (stop.stop_requested() && !options.is_needed_when_stopped) return {kStopped, nullptr};
  const engine::RenderCompletion completion = PathTrace(scene, options, stop);
  if (completion == kFailed || (completion == kStopped && !options.is_needed_when_stopped)) {
    return {completion, nullptr};
  }

  const auto noisy = scene.ctx().get<world::PathTraceOutput>().image;
  // A render that claims to be done but left no picture is reported as failed, so callers never
  // see kDone with a null image.
  if (!noisy) return {completion == kDone ? kFailed : completion, nullptr};
  const auto denoised = denoise::DenoiseSystem::Denoise(noisy);
  if (!denoised) spdlog::debug("Material preview denoising failed, using the noisy result instead.");

  const imaging::ToneMapper tone_mapper(*world::FindNewest<world::ToneMappingData>(scene));
  return {completion, tone_mapper.Apply(denoised ? denoised : noisy)};
}

}  // namespace materialpreview

#include "materialpreview/MaterialPreview.h"

#include <spdlog/spdlog.h>
#include <spdlog/stopwatch.h>

#include <chrono>
#include <utility>

#include "PreviewKernel.h"
#include "materials/MaterialPreviewScene.h"
#include "world/documents/MaterialSerializer.h"
#include "world/images/ImageData.h"

namespace materialpreview {

namespace {

void ResolveImages(world::World& world, const imaging::AggregateImageCache& cache) {
  for (const auto& [id, image] : world.view<world::ImageData>().each()) {
    image.image = cache.Get(image.GetCacheKey());
    if (std::holds_alternative<std::monostate>(image.image)) {
      spdlog::error("Failed to resolve image '{}' for material preview.", image.GetCacheKey());
    }
  }
}

PreviewImage Render(const world::World& source, const world::Material& material, const PreviewRenderOptions& options,
                    std::stop_token stop) {
  spdlog::debug("Starting material preview for {} samples/px", options.samples);
  const spdlog::stopwatch watch;
  world::World scene = MakeMaterialPreviewScene(source, material);
  const PreviewResult result = RenderPreviewWorld(scene, options, stop);

  switch (result.completion) {
    case engine::RenderCompletion::kDone:
      spdlog::debug("Finished material preview in {:0.2} seconds.", watch.elapsed().count());
      break;
    case engine::RenderCompletion::kTimedOut:
      spdlog::error("Material preview rendering timed out after {} seconds.",
                    std::chrono::duration_cast<std::chrono::seconds>(options.timeout).count());
      break;
    case engine::RenderCompletion::kStopped:
      spdlog::info("Material preview rendering was cancelled.");
      break;
    case engine::RenderCompletion::kFailed:
      spdlog::error("Rendering of the material preview failed.");
      break;
  }
  return result.image;
}

}  // namespace

PreviewRenderOptions MakeMaterialPreviewOptions(const world::World& world, world::ConstEntity material, int samples) {
  PreviewRenderOptions options = MakePreviewRenderOptions(world, kMaterialPreviewSize, samples);
  const auto shared = std::exchange(options.image_cache, imaging::AggregateImageCache::MakeCache());
  for (const util::UUID id : world::GetMaterialDependencies(world, material).image_ids) {
    const auto entity = world.GetByUUID(id);
    if (!entity || !entity->Has<world::ImageData>()) continue;
    const auto& image = entity->Get<world::ImageData>();
    const bool is_loaded = !std::holds_alternative<std::monostate>(image.image);
    options.image_cache->Put(image.GetCacheKey(), is_loaded ? image.image : shared->Get(image.GetCacheKey()));
  }
  return options;
}

PreviewImage RenderMaterialPreviewBlocking(const std::string& document, util::UUID material_id,
                                           const PreviewRenderOptions& options, std::stop_token stop) {
  spdlog::debug("Rendering material preview (material-id={}) with {} spp.", material_id, options.samples);
  world::World source;
  if (!world::MaterialSerializer::Deserialize(document, {}, options.image_cache, source)) {
    spdlog::error("Failed to deserialize scene data for material preview.");
    return nullptr;
  }
  ResolveImages(source, *options.image_cache);

  const auto entity = source.GetByUUID(material_id);
  if (!entity || !entity->Has<world::Material>()) {
    spdlog::error("Material entity (material-id={}) not found for preview rendering.", material_id);
    return nullptr;
  }

  PreviewImage image = Render(source, entity->Get<world::Material>(), options, stop);
  if (image) {
    spdlog::debug("Successfully rendered material preview (uuid={}).", material_id);
  } else {
    spdlog::error("Failed to render material preview.");
  }
  return image;
}

}  // namespace materialpreview

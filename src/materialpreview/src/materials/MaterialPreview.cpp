/*
 * Renders a material from a serialized document, in two phases. MakeMaterialPreviewOptions reads
 * the user's world and gathers the material's images into a cache of their own.
 * RenderMaterialPreviewBlocking then needs only the document and these options: it rebuilds a
 * small world, fills in the images, finds the material by its UUID and renders it in a scene that
 * suits it. A result without an image comes with the reason as text.
 */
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

MaterialPreview Fail(std::string error) {
  spdlog::error("{}", error);
  return {nullptr, std::move(error)};
}

void ResolveImages(world::World& world, const imaging::AggregateImageCache& cache) {
  for (const auto& [id, image] : world.view<world::ImageData>().each()) {
    // Images are looked up by their key. One that the cache lacks stays empty and is logged, but
    // the preview goes on without it.
    image.image = cache.Get(image.GetCacheKey());
    if (std::holds_alternative<std::monostate>(image.image)) {
      spdlog::error("Failed to resolve image '{}' for material preview.", image.GetCacheKey());
    }
  }
}

MaterialPreview Render(const world::World& source, const world::Material& material, const PreviewRenderOptions& options,
                       std::stop_token stop) {
  spdlog::debug("Starting material preview for {} samples/px", options.samples);
  const spdlog::stopwatch watch;
  world::World scene = MakeMaterialPreviewScene(source, material);
  const PreviewResult result = RenderPreviewWorld(scene, options, stop);
  // A picture is a success even if the time ran out or a stop came before the last sample; only
  // the log tells the difference. The error then stays empty.
  if (result.image) {
    const bool is_complete = result.completion == engine::RenderCompletion::kDone;
    spdlog::debug("Finished material preview in {:0.2} seconds{}.", watch.elapsed().count(),
                  is_complete ? "" : ", before its last sample");
    return {result.image, {}};
  }

  if (result.completion == engine::RenderCompletion::kStopped) {
    spdlog::info("Material preview rendering was cancelled.");
    return {nullptr, "Material preview rendering was cancelled."};
  }
  // Whole seconds, rounded down: the default timeout reads as 120, one of 1500 ms as 1.
  const auto seconds = std::chrono::duration_cast<std::chrono::seconds>(options.timeout).count();
  return Fail(result.completion == engine::RenderCompletion::kTimedOut
                  ? fmt::format("Material preview rendering timed out after {} seconds.", seconds)
                  : "Rendering of the material preview failed.");
}

}  // namespace

PreviewRenderOptions MakeMaterialPreviewOptions(const world::World& world, world::ConstEntity material, int samples) {
  PreviewRenderOptions options = MakePreviewRenderOptions(world, kMaterialPreviewSize, samples);
  // Puts a new, empty cache into the options and keeps hold of the world's own, which is still
  // needed for the lookups below.
  const auto shared = std::exchange(options.image_cache, imaging::AggregateImageCache::MakeCache());
  for (const util::UUID id : world::GetMaterialDependencies(world, material).image_ids) {
    const auto entity = world.GetByUUID(id);
    // A dependency may name an image that isn't in the world. It is passed over here and, if the
    // document refers to it, reported by ResolveImages.
    if (!entity || !entity->Has<world::ImageData>()) continue;
    const auto& image = entity->Get<world::ImageData>();
    const bool is_loaded = !std::holds_alternative<std::monostate>(image.image);
    // The entity's own image takes precedence, because the shared cache may hold another
    // material's picture under the same key. It is asked only for images that the entity hasn't
    // loaded.
    options.image_cache->Put(image.GetCacheKey(), is_loaded ? image.image : shared->Get(image.GetCacheKey()));
  }
  return options;
}

MaterialPreview RenderMaterialPreviewBlocking(const std::string& document, util::UUID material_id,
                                              const PreviewRenderOptions& options, std::stop_token stop) {
  spdlog::debug("Rendering material preview (material-id={}) with {} spp.", material_id, options.samples);
  world::World source;
  if (!world::MaterialSerializer::Deserialize(document, {}, options.image_cache, source)) {
    return Fail("Failed to deserialize scene data for material preview.");
  }
  // Has to come before the render, which copies the image components of this world into its scene.
  ResolveImages(source, *options.image_cache);

  // The document may be readable and still lack this UUID, or have something other than a material
  // under it.
  const auto entity = source.GetByUUID(material_id);
  if (!entity || !entity->Has<world::Material>()) {
    return Fail(fmt::format("Material entity (material-id={}) not found for preview rendering.", material_id));
  }

  MaterialPreview preview = Render(source, entity->Get<world::Material>(), options, stop);
  if (preview.image) {
    spdlog::debug("Successfully rendered material preview (uuid={}).", material_id);
  } else {
    spdlog::error("Failed to render material preview.");
  }
  return preview;
}

}  // namespace materialpreview

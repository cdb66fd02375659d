/*
 * Saves a world as a scene document and loads it again. On saving, each entity with a UUID becomes
 * a JSON object, in which image paths are then made relative to the model's folder and values
 * overridden by an animation are put back. Loading tries the node-based format first, then the
 * entity format, and finishes by updating old settings. The full path that is saved beside a
 * relative one serves on loading when the relative one leads to no file.
 */
#include "world/documents/SketchUpSerializer.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "documents/Document.h"
#include "documents/EntityJson.h"
#include "documents/LegacyDeserialize.h"
#include "world/Find.h"
#include "world/app/Animation.h"
#include "world/images/ImagePaths.h"
#include "world/sketchup/SketchUpModel.h"

namespace world {

namespace {

// Empty when the context holds no model.
util::Path GetModelFolder(const World& world) {
  const auto* model = world.ctx().find<SketchUpModel>();
  return model ? model->path.GetParent() : util::Path();
}

constexpr const char* kFullPath = "full_path";

// With a path that still leads to the image when the folder moves, where there is one, and with the full one for a
// model that is saved elsewhere.
nlohmann::json WriteImage(const ImageData& image, const util::Path& folder) {
  ImageData relative;
  relative.source = image.source;
  relative.dimensions_mm = image.dimensions_mm;
  NormalizeImageDataPaths(relative);

  auto* disk = std::get_if<DiskImageRef>(&relative.source);
  // Embedded images and disk paths without a root directory are written as they are.
  if (!disk || !disk->disk_path.HasRootDirectory()) return relative;
  const util::Path inside = GetPathInside(folder, disk->disk_path);
  if (inside.IsEmpty()) return relative;
  // For the folder "/a" and the image "/a/tex/b.png", disk_path becomes "tex/b.png" and full_path
  // keeps "/a/tex/b.png".
  const util::Path full_path = std::exchange(disk->disk_path, inside);
  nlohmann::json json = relative;
  // The full path is left out when disk->path already says the same.
  if (full_path != disk->path) json[kFullPath] = full_path;
  return json;
}

// Has to run after DeserializeEntity: the new entity has an ImageData only when its JSON has that
// key, and the lookup by key below relies on this.
void FollowFullPath(const nlohmann::json& entity_json, const util::Path& folder, Entity entity) {
  auto* image = entity.TryGet<ImageData>();
  auto* disk = image ? std::get_if<DiskImageRef>(&image->source) : nullptr;
  // A file at the expected place wins, even when the document also names a full path.
  if (!disk || GetExpectedPath(folder, disk->disk_path).ExistsAsFile()) return;
  const auto full_path = entity_json[KeyName<ImageData>::value].value(kFullPath, util::Path());
  if (full_path.ExistsAsFile()) disk->disk_path = full_path;
}

// Writes what the user had set in the place of what an animation has changed for a while.
void UndoAnimation(const AnimationRenderMode& animation, const World& world, const ConstEntity& entity,
                   nlohmann::json& json) {
  // Comparing addresses tells whether this entity owns the newest camera. Other cameras keep what
  // SerializeEntity wrote.
  if (const auto* used = FindNewest<Camera>(world); used && used == entity.TryGet<Camera>()) {
    Camera camera = *used;
    // The animation holds the user's values as optionals; an empty one means that the current
    // value stands.
    camera.look_at = animation.look_at.value_or(camera.look_at);
    camera.resolution = animation.resolution.value_or(camera.resolution);
    json[KeyName<Camera>::value] = camera;
  }
  if (const auto* used = FindNewest<RenderMethodData>(world); used && used == entity.TryGet<RenderMethodData>()) {
    RenderMethodData method = *used;
    method.samples_per_pixel = animation.samples_per_pixel.value_or(method.samples_per_pixel);
    json[KeyName<RenderMethodData>::value] = method;
  }
}

// Brings settings of older versions up to date.
void UpdateSettings(World& world) {
  for (const auto& [id, tone_mapping] : world.view<ToneMappingData>().each()) {
    auto& tone_map_operator = tone_mapping.tonemap_operator_type;
    if (tone_map_operator == ToneMappingOperator::kLinear || tone_map_operator == ToneMappingOperator::kReinhard) {
      tone_map_operator = ToneMappingOperator::kPbrNeutral;
    }
  }
  for (const auto& [id, bloom_glare] : world.view<BloomGlareData>().each()) {
    // A disabled effect gets powers of 0, so the powers alone now say that it is off.
    if (!bloom_glare.enable) bloom_glare.bloom_power = bloom_glare.glare_power = 0.0f;
  }
}

}  // namespace

std::string SketchUpSerializer::Serialize(const World& world) {
  const util::Path folder = GetModelFolder(world);
  nlohmann::json entities = nlohmann::json::array();
  std::unordered_set<util::UUID> written;
  for (const auto id : world.view<entt::entity>()) {
    const ConstEntity entity = world.GetEntity(id);
    const auto* uuid = entity.TryGet<util::UUID>();
    if (!uuid) continue;
    // Of several entities with the same UUID the first one met is written, which is the newest,
    // since the walk starts there.
    if (!written.insert(*uuid).second) {
      spdlog::warn("Entity {} already exists in the world, skipping copy.", *uuid);
      continue;
    }

    // This reference holds only until the next emplace_back, which may move the array's elements.
    // The two steps below replace values that SerializeEntity has just written, so they must
    // follow it.
    nlohmann::json& json = entities.emplace_back(SerializeEntity(entity, SerializedComponents()));
    if (const auto* image = entity.TryGet<ImageData>()) json[KeyName<ImageData>::value] = WriteImage(*image, folder);
    if (const auto* animation = world.ctx().find<AnimationRenderMode>()) UndoAnimation(*animation, world, entity, json);
  }
  // A world is walked from the newest entity to the oldest.
  std::ranges::reverse(entities);
  // The oldest entity now stands first. ReadDocument creates entities in the order of the text, so
  // the newest one is created last again.
  return WriteDocument(std::move(entities));
}

bool SketchUpSerializer::Deserialize(const std::string& json, const util::Path& path,
                                     const std::shared_ptr<imaging::AggregateImageCache>& image_cache, World& world) {
  // Here the path is that of the scene's file, and LegacyDeserialize takes its folder itself.
  if (LegacyDeserialize(json, path, ImageScope::kAnywhere, image_cache, world)) {
    UpdateSettings(world);
    spdlog::info("Successfully deserialized using the legacy deserializer.");
    return true;
  }

  const auto read_entity = [folder = path.GetParent()](const nlohmann::json& entity_json, Entity entity) {
    DeserializeEntity(entity_json, entity, SerializedComponents());
    // Runs while the paths are still as the document has them, before ResolveImagePaths below.
    FollowFullPath(entity_json, folder, entity);
  };
  // Unlike a material document, a scene may lack the version key.
  if (!ReadDocument(json, VersionKey::kOptional, world, read_entity)) return false;

  ResolveImagePaths(world, path, ImageScope::kAnywhere);
  UpdateSettings(world);
  spdlog::info("Successfully deserialized the scene.");
  return true;
}

}  // namespace world

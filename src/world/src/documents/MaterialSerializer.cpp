/*
 * Writes materials with their textures and images as a document, and reads such documents back.
 * Reading tries the node-based format first and then the entity format, which must name its
 * version here. When the document has a folder, the images' paths are then resolved against it and
 * confined to it.
 */
#include "world/documents/MaterialSerializer.h"

#include <utility>
#include <vector>

#include "documents/Document.h"
#include "documents/EntityJson.h"
#include "documents/LegacyDeserialize.h"
#include "logging/Check.h"
#include "world/images/ImagePaths.h"

namespace world {

namespace {

// Of the document's own path, or of its folder. Empty stays empty.
util::Path GetAbsoluteFolder(const util::Path& path) {
  // With an error code, a path that can't be made absolute comes back empty instead of throwing.
  std::error_code error;
  const util::Path absolute = std::filesystem::absolute(path, error).lexically_normal();
  return absolute.ExistsAsFile() ? absolute.GetParent() : absolute;
}

// Goes through the images of the whole world, including those that were there before the document
// was read.
void ConfineImagesToFolder(World& world, const util::Path& folder) {
  for (const auto& [id, image] : world.view<ImageData>().each()) {
    if (auto* disk = std::get_if<DiskImageRef>(&image.source)) {
      ConfineToFolder(folder, disk->path);
      ConfineToFolder(folder, disk->disk_path);
    } else {
      // A source that isn't a DiskImageRef is taken to be an EmbeddedImageRef; std::get would
      // throw for another kind.
      ConfineToFolder(folder, std::get<EmbeddedImageRef>(image.source).cache_key);
    }
  }
}

}  // namespace

std::string MaterialSerializer::Serialize(const World& world, std::span<const util::UUID> ids) {
  nlohmann::json entities = nlohmann::json::array();
  for (const util::UUID id : ids) {
    // An id without an entity is left out without an error.
    if (const auto entity = world.GetByUUID(id)) {
      entities.push_back(SerializeEntity(*entity, SerializedMaterialComponents()));
    }
  }
  return WriteDocument(std::move(entities));
}

std::string MaterialSerializer::Serialize(const World& world) {
  std::vector<util::UUID> ids;
  for (const auto& [entity, id] : world.view<util::UUID>().each()) ids.push_back(id);
  return Serialize(world, ids);
}

bool MaterialSerializer::Deserialize(const std::string& json, const util::Path& path,
                                     const std::shared_ptr<imaging::AggregateImageCache>& image_cache, World& world) {
  const util::Path folder = GetAbsoluteFolder(path);
  // Without a folder there is nothing to confine the images to, so they may lie anywhere.
  const ImageScope scope = folder.IsEmpty() ? ImageScope::kAnywhere : ImageScope::kFolder;
  // A false result leaves the world unchanged, so the same text can go to ReadDocument next.
  if (LegacyDeserialize(json, folder, scope, image_cache, world)) return true;

  const auto read_entity = [](const nlohmann::json& entity_json, Entity entity) {
    DeserializeEntity(entity_json, entity, SerializedMaterialComponents());
  };
  if (!ReadDocument(json, VersionKey::kRequired, world, read_entity)) return false;

  if (!folder.IsEmpty()) {
    ResolveImagePaths(world, folder, ImageScope::kFolder);
    // Confining comes after resolving, so that it works on the paths that resolving has left.
    ConfineImagesToFolder(world, folder);
  }
  return true;
}

std::string SerializeMaterialToJson(const World& world, ConstEntity material_entity) {
  CHECK(world.HasEntity(material_entity), "");
  const EntityDependencies dependencies = GetMaterialDependencies(world, material_entity);
  // The material goes first, then its textures, then their images, and the document keeps this
  // order.
  std::vector<util::UUID> ids = {dependencies.id};
  ids.insert(ids.end(), dependencies.texture_ids.begin(), dependencies.texture_ids.end());
  ids.insert(ids.end(), dependencies.image_ids.begin(), dependencies.image_ids.end());
  return MaterialSerializer::Serialize(world, ids);
}

}  // namespace world

/*
 * Opens material packs, which are zip archives with a definition, a thumbnail and images, and
 * applies them to materials in a scene. Open uses the unpacked folder if it is there. Otherwise
 * the archive is unzipped to a scratch folder, checked, moved into place and read again from
 * there. Configure deserializes the definition into a world of its own, decides whether the pack's
 * texture ids can be used in the scene, and then copies textures and images over before it
 * replaces the material.
 */
#include "assetlibrary/materialpack/MaterialPackAsset.h"

#include <spdlog/spdlog.h>
#include <zip.h>

#include <algorithm>
#include <filesystem>
#include <optional>
#include <system_error>
#include <unordered_map>
#include <utility>

#include "PlainName.h"
#include "ScratchPath.h"
#include "imaging/ImageLoader.h"
#include "materialpack/PackFormat.h"
#include "util/Files.h"
#include "world/CopyEntity.h"
#include "world/Find.h"
#include "world/documents/MaterialSerializer.h"
#include "world/images/ImageData.h"
#include "world/images/LoadImages.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/materials/TextureInputs.h"

namespace asslib {

namespace {

// Logs the first thing that is missing and returns nothing. It runs on the scratch folder before
// the move and on the final folder after it. `archive` serves the message alone.
std::optional<PackDefinition> ReadPack(const util::Path& archive, const util::Path& folder) {
  if (!folder.ExistsAsDirectory()) {
    spdlog::error("The directory {} does not exist.", folder);
  } else if (!(folder / kPackThumbnailFile).Exists()) {
    spdlog::error("Failed to find thumbnail file: {}", folder / kPackThumbnailFile);
  } else if (!(folder / kPackDefinitionFile).Exists()) {
    spdlog::error("Failed to find material definition: {}", archive);
  } else {
    return ReadPackDefinition(folder / kPackDefinitionFile);
  }
  return std::nullopt;
}

// A folder can't be renamed onto one that has content, so the old one is moved aside first. When
// there is no old folder, that first rename fails and the error is ignored. The scratch path has
// the same parent as the folder, which keeps the rename within one directory.
void ReplaceFolder(const util::Path& folder, const util::Path& replacement) {
  const ScratchPath old(folder.GetParent(), ".unpack");
  std::error_code error;
  std::filesystem::rename(folder, old.Get(), error);
  // This fails when another job has just put the same pack there, which serves as well.
  std::filesystem::rename(replacement, folder, error);
}

// The serializer has kept all paths inside the pack's folder, so every image is a file there.
void ReferToFiles(world::World& pack) {
  for (const auto& [id, image] : pack.view<world::ImageData>().each()) {
    const util::Path file = GetReferencePath(image);
    image.source = world::DiskImageRef{file, file};
  }
}

// Textures are edited in place. Those that the scene has under the pack's ids may no longer look like the pack's, and
// one that belongs to two materials would change both.
bool AreTextureIdsTaken(const world::World& pack, const world::World& scene, world::ConstEntity target) {
  // An id that the scene doesn't know, or knows with an equal texture, is no obstacle.
  for (const auto& [entity, id, texture] : pack.view<const util::UUID, const world::Texture>().each()) {
    const auto existing = scene.GetByUUID(id);
    if (existing && (!existing->Has<world::Texture>() || existing->Get<world::Texture>() != texture)) return true;
  }
  for (const entt::entity material : scene.view<const world::Material>()) {
    // The target gives up its textures anyway. Applying a pack again to the same material
    // therefore needs no copies, as long as the textures are unchanged.
    if (material == target.GetId()) continue;
    const auto used = world::GetMaterialDependencies(scene, scene.GetEntity(material)).texture_ids;
    if (std::ranges::any_of(used, [&](util::UUID id) { return pack.HasEntityUUID(id); })) return true;
  }
  return false;
}

// Afterwards `material` names the copies.
void CopyTexturesUnderNewIds(const world::World& pack, world::Material& material, world::World& scene) {
  std::unordered_map<util::UUID, world::Entity> copies;
  // All copies are made before any reference is changed, since textures can refer to each other.
  // If A uses B, the copy of A still names the old B until the loop at the end redirects it, and
  // by then the copy of B is sure to exist.
  for (const auto& [entity, id, texture] : pack.view<const util::UUID, const world::Texture>().each()) {
    copies.emplace(id, world::CreateTextureEntity(scene, texture));
  }
  const auto refer_to_copies = [&](auto& user) {
    for (util::UUID* slot : world::GetTextureSlots(user)) {
      // Slots whose id is not among the pack's textures keep their value.
      if (const auto copy = copies.find(*slot); copy != copies.end()) *slot = copy->second.Get<util::UUID>();
    }
  };
  refer_to_copies(material);
  for (const auto& [id, copy] : copies) {
    refer_to_copies(copy.Get<world::Texture>());
    copy.MarkDirty();
  }
}

// Relies on CopyEntity keeping the ids, because nothing rewrites the references to these entities
// afterwards.
template <class Component>
void CopyAll(const world::World& pack, world::World& scene) {
  for (const entt::entity id : pack.view<const Component>()) {
    world::CopyEntity<Component>(scene, pack.GetEntity(id)).MarkDirty();
  }
}

}  // namespace

// The definition's material stays a text here. Each Configure deserializes it anew, with the
// asset's folder as the base for its files.
MaterialPackAsset::MaterialPackAsset(util::Path archive, const util::Path& folder,
                                     const MaterialPackDescriptor& descriptor, std::string material)
    : Asset({.type = AssetType::kMaterial,
             .id = descriptor.id,
             .name = descriptor.material_name,
             .authors = {descriptor.author},
             .categories = {descriptor.category},
             .tags = descriptor.tags},
            folder),
      archive_(std::move(archive)),
      material_(std::move(material)),
      thumbnail_(std::make_shared<LocalFile>(folder / kPackThumbnailFile)) {}

MaterialPackAsset::Ptr MaterialPackAsset::CreateFromZip(const util::Path& archive, const util::Path& unpack_root) {
  if (!archive.ExistsAsFile()) {
    spdlog::error("Pack '{}' does not exist.", archive);
    return nullptr;
  }
  if (!unpack_root.ExistsAsDirectory()) {
    spdlog::error("Unpack root directory does not exist: {}", unpack_root);
    return nullptr;
  }

  // Unzipping goes to a scratch folder below the same root, so a half-unpacked archive never
  // stands under the pack's own name, and the later move is a mere rename.
  const ScratchPath unpacked(unpack_root, ".unpack");
  std::ignore = util::CreateDirectories(unpacked.Get());  // unzipping reports it
  // zip_extract returns 0 on success and a negative code on failure. The two null arguments are
  // the optional callback for each entry and its data.
  if (const int error = zip_extract(archive.ToString().c_str(), unpacked.Get().ToString().c_str(), nullptr, nullptr)) {
    spdlog::error("Failed to unzip '{}' to '{}', error-code: {}", archive, unpack_root / archive.GetStem(), error);
    return nullptr;
  }
  return CreateFromUnpacked(archive, unpacked.Get(), unpack_root);
}

MaterialPackAsset::Ptr MaterialPackAsset::CreateFromUnpacked(const util::Path& archive, const util::Path& unpacked,
                                                             const util::Path& unpack_root) {
  // The stem names the folder below the root: "oak.zip" goes to "oak".
  if (!IsPlainName(archive.GetStem().ToString())) {
    spdlog::error("The name of the pack '{}' can't be that of a folder.", archive);
    return nullptr;
  }
  // Checked before the move, so that an incomplete pack doesn't displace a folder that works.
  if (!ReadPack(archive, unpacked)) return nullptr;

  const util::Path folder = unpack_root / archive.GetStem();
  ReplaceFolder(folder, unpacked);
  // Reads the definition again from its final place, as the folder there may be the one another
  // job has put in.
  return CreateFromDirectory(archive, folder);
}

MaterialPackAsset::Ptr MaterialPackAsset::CreateFromDirectory(const util::Path& archive, const util::Path& folder) {
  std::optional<PackDefinition> definition = ReadPack(archive, folder);
  if (!definition) return nullptr;
  return Ptr(new MaterialPackAsset(archive, folder, definition->descriptor, std::move(definition->material)));
}

MaterialPackAsset::Ptr MaterialPackAsset::Open(const util::Path& archive, const util::Path& unpack_root) {
  const util::Path folder = unpack_root / archive.GetStem();
  // The definition file decides whether the pack counts as unpacked, and then the archive isn't
  // opened. A stem that is no plain name goes on to the zip path, where CreateFromUnpacked refuses
  // it.
  if (IsPlainName(archive.GetStem().ToString()) && (folder / kPackDefinitionFile).ExistsAsFile()) {
    spdlog::debug("Loading material pack from directory {}", folder);
    return CreateFromDirectory(archive, folder);
  }
  spdlog::debug("Loading material pack from zip {}", archive);
  return CreateFromZip(archive, unpack_root);
}

void MaterialPackAsset::LoadImages(const std::shared_ptr<imaging::AggregateImageCache>& image_cache) const {
  for (const util::Path& image : util::FindFiles(GetPath() / kPackImageFolder, "", false)) {
    // The result is dropped; the call is made for what the loader keeps in the cache, so that
    // Configure needn't wait for the disk.
    imaging::ImageLoader(image_cache).LoadFromCacheOrDisk(image);
  }
}

bool MaterialPackAsset::Configure(world::World& world, world::Entity entity,
                                  const std::shared_ptr<imaging::AggregateImageCache>& image_cache) const {
  spdlog::debug("Configuring material pack asset '{}' with entity '{}'", GetName(), entity);
  if (!entity.Has<world::Material>()) {
    spdlog::error("{} is no material.", entity);
    return false;
  }

  // Separate from the scene, so the failures below return without having changed anything there.
  world::World pack;
  if (!world::MaterialSerializer::Deserialize(material_, GetPath(), image_cache, pack)) {
    spdlog::error("Failed to deserialize material JSON.");
    return false;
  }
  const auto* material = world::FindNewest<world::Material>(pack);
  if (!material) {
    spdlog::error("Failed to find a material entity in the material data.");
    return false;
  }
  // Done before the copying, so that the scene receives images which refer to the pack's files.
  ReferToFiles(pack);

  // A copy, because CopyTexturesUnderNewIds changes its slots while the scene's material must keep
  // its value until the end.
  world::Material applied = *material;
  // Has to be asked before anything is copied: afterwards the scene would hold the pack's ids in
  // any case and the answer would mean nothing.
  if (AreTextureIdsTaken(pack, world, entity)) {
    CopyTexturesUnderNewIds(pack, applied, world);
  } else {
    CopyAll<world::Texture>(pack, world);
  }
  // Needed in both cases, since textures under new ids still name their images by the pack's ids.
  CopyAll<world::ImageData>(pack, world);
  // Comes after the copying, when the image entities are in the scene.
  world::LoadImages(world, image_cache);
  entity.Get<world::Material>() = applied;
  entity.MarkDirty();
  return true;
}

// Removes the archive and leaves the unpacked folder where it is. Failures are logged, and the
// caller isn't told.
void MaterialPackAsset::DeleteFromDisk() const {
  if (!archive_.Exists()) {
    spdlog::error("Material pack {} does not exist", archive_);
  } else if (!util::DeleteFile(archive_)) {
    spdlog::error("Failed to delete the material pack {}", archive_);
  }
}

}  // namespace asslib

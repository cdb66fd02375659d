/*
 * Follows the host's materials with entities in the world, found by the host's id through a shared
 * map. Adding or updating one stores the host's data at once, but the render material is built
 * later, in `Update`, for entities that carry the reload mark. Deleting one first copies its
 * settings, textures and images into a second world, from which `AddMaterial` restores them if the
 * same persistent id returns. Textures and images left behind are collected and cleared away at
 * the end of `Update`.
 */
#include "materials/SketchUpMaterialManager.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <span>
#include <utility>

#include "materials/CopyMaterial.h"
#include "materials/HostPictures.h"
#include "materials/RenderMaterial.h"
#include "util/Text.h"
#include "world/images/ImageCache.h"
#include "world/images/LoadImages.h"
#include "world/materials/UnusedTextures.h"
#include "world/sketchup/SketchUpPictures.h"

namespace su {
namespace {

std::span<const unsigned char> GetBytes(const imaging::Image<unsigned char>& image) {
  // This covers whole rows by their stride. Equal pictures with different strides have different
  // lengths and count as changed, which costs only a refresh.
  return {image.GetData(), image.GetStride() * static_cast<std::size_t>(image.GetSize().height)};
}

// The host sends its pixels anew with every change of a material.
bool AreSame(const world::SketchUpTexture& a, const world::SketchUpTexture& b) {
  // A missing image on either side counts as a change, so a picture that returns after a gap is
  // shown again.
  if (a.path != b.path || !a.image || !b.image) return false;
  return a.image == b.image ||
         (a.image->GetPixelFormat() == b.image->GetPixelFormat() && a.image->GetSize() == b.image->GetSize() &&
          std::ranges::equal(GetBytes(*a.image), GetBytes(*b.image)));
}

}  // namespace

SketchUpMaterialManager::SketchUpMaterialManager(world::World& world)
    : world_(world), materials_(world.ctx().emplace<world::SketchUpMaterialMap>()) {}

void SketchUpMaterialManager::AddMaterial(const world::SketchUpMaterial& material) {
  spdlog::debug("Add material with id {} persistent-id {} name=\"{}\"", material.id, material.persistent_id,
                material.name);
  // A second entity under the same id would replace the first in the map and leave it unreachable
  // by that id.
  if (FindMaterial(material.id)) {
    UpdateMaterial(material);
    return;
  }

  const world::Entity entity = world::CreateMaterialEntity(world_, material.name, {});
  entity.Emplace<world::SketchUpMaterial>(material);
  entity.Emplace<world::SketchUpMaterialId>(material.id);
  entity.Emplace<world::SketchUpPersistentMaterialId>(material.persistent_id);
  // `Restore` reads the persistent id and the host's textures from the entity, so they must be in
  // place. If it finds nothing, the mark makes `Update` build the material from the host's data.
  if (!Restore(entity)) entity.Emplace<world::ReloadSketchUpMaterial>();
  materials_.insert_or_assign(material.id, entity.Get<util::UUID>());
  world_.ctx().emplace<world::SketchUpMaterialsChanged>();
}

bool SketchUpMaterialManager::UpdateMaterial(const world::SketchUpMaterial& material) {
  spdlog::debug("Update material with id {}", material.id);
  const auto entity = FindMaterial(material.id);
  if (!entity) return false;
  // This compares with the stored textures, so it must run before `material` overwrites them, as
  // must the comparison of scales below.
  RefreshImages(*entity, material);
  // The name follows the host only while the material waits to be built; after that, a new name
  // from the host is left out. The sort key is the lower-case name and must change with it.
  if (entity->Has<world::ReloadSketchUpMaterial>()) {
    entity->Get<world::EntityName>().name = material.name;
    entity->Get<world::SortKey>().text = util::ToLowerCase(material.name);
  }
  const bool is_resized = entity->Get<world::SketchUpMaterial>().texture.scale != material.texture.scale;
  if (is_resized) entity->MarkDirty();
  entity->Get<world::SketchUpMaterial>() = material;
  world_.ctx().emplace<world::SketchUpMaterialsChanged>();
  return is_resized;
}

void SketchUpMaterialManager::DeleteMaterial(world::SketchUpMaterialId id) {
  spdlog::debug("Delete material with id {}", id);
  const auto entity = FindMaterial(id);
  if (!entity) return;
  // The copy reads the entity's components, so it must come before the deletion.
  KeepForUndo(*entity);
  world_.DeleteEntity(*entity);
  materials_.erase(id);
  world_.ctx().emplace<world::SketchUpMaterialsChanged>();
}

void SketchUpMaterialManager::SelectMaterial(world::SketchUpMaterialId id) {
  spdlog::debug("Selecting material with id {}", id);
  if (const auto entity = FindMaterial(id)) world::SelectMaterial(world_, entity->Get<util::UUID>());
}

void SketchUpMaterialManager::Update() {
  for (const auto id : world_.view<world::ReloadSketchUpMaterial, world::Material, world::SketchUpMaterial>()) {
    const world::Entity entity = world_.GetEntity(id);
    // From here on `UpdateMaterial` leaves the name alone and passes on only changed pictures.
    entity.Remove<world::ReloadSketchUpMaterial>();
    entity.Get<world::Material>() = MakeRenderMaterial(world_, entity.Get<world::SketchUpMaterial>());
    RememberPictures(entity);
    entity.MarkDirty();
  }
  DeleteAbandoned();
}

void SketchUpMaterialManager::Clear() {
  for (const auto id : world_.view<world::Material>()) world_.DeleteEntity(world_.GetEntity(id));
  materials_.clear();
  // Otherwise a material added later with a known persistent id would get settings from before the
  // clearing.
  deleted_ = {};
  abandoned_.clear();
}

std::optional<world::Entity> SketchUpMaterialManager::FindMaterial(world::SketchUpMaterialId id) const {
  const auto found = materials_.find(id);
  return found == materials_.end() ? std::nullopt : world_.GetByUUID(found->second);
}

// Wherever the render material still shows a texture that the host has changed, it shows the new one.
void SketchUpMaterialManager::RefreshImages(world::Entity entity, const world::SketchUpMaterial& material) {
  const auto old_textures = GetTextures(entity.Get<world::SketchUpMaterial>());
  const auto new_textures = GetTextures(material);
  PictureChanges changes;
  for (std::size_t i = 0; i < new_textures.size(); ++i) {
    const world::SketchUpTexture& after = *new_textures[i];
    // When the host has no image now, the old picture and its remembered path stay. A later image
    // in that place can thus still find what it replaces.
    if (!after.image || (i < old_textures.size() && AreSame(*old_textures[i], after))) continue;
    // The host may have had none for a while.
    auto& shown = entity.GetOrEmplace<world::SketchUpPictures>().paths;
    shown.resize(std::max(shown.size(), new_textures.size()));
    // If the place held "a.png" and the host now has "b.png", the images keyed "a.png" change and
    // "b.png" is remembered. An empty path means there is no picture to replace, so only the new
    // path is noted.
    if (!shown[i].IsEmpty()) changes.emplace(shown[i], &after);
    shown[i] = after.path;
  }
  if (!changes.empty()) ChangePictures(world_, entity, material, changes);
}

void SketchUpMaterialManager::KeepForUndo(world::Entity entity) {
  // Textures can be shared: the last material that goes knows best how they are.
  const world::EntityDependencies dependencies = world::GetMaterialDependencies(world_, entity);
  for (const util::UUID id : dependencies.texture_ids) {
    // `CopyDependency` does nothing when the id exists already, so an older copy has to go first.
    deleted_.DeleteEntityByUUID(id);
    CopyDependency<world::Texture>(world_, id, deleted_);
    abandoned_.push_back(id);
  }
  for (const util::UUID id : dependencies.image_ids) {
    deleted_.DeleteEntityByUUID(id);
    if (const auto image = CopyDependency<world::ImageData>(world_, id, deleted_)) {
      // The copy keeps the image's source but not its pixels, which is why `Restore` calls
      // `LoadImages`.
      image->Get<world::ImageData>().image = {};
    }
    abandoned_.push_back(id);
  }
  // One that nobody has seen yet is made anew.
  if (entity.Has<world::ReloadSketchUpMaterial>()) return;
  // The persistent id is the key for `Restore`, and the picture paths tell `CopyMaterial` what
  // came from the host.
  world::CopyEntity<world::Material, world::SketchUpPersistentMaterialId, world::SketchUpPictures>(deleted_, entity);
}

// False when the material isn't one that was deleted.
bool SketchUpMaterialManager::Restore(world::Entity entity) {
  using Id = world::SketchUpPersistentMaterialId;
  for (const auto& [id, persistent_id] : deleted_.view<Id>().each()) {
    // Materials without a valid persistent id can't be told apart, so they never match.
    if (persistent_id != entity.Get<Id>() || !persistent_id.IsValid()) continue;
    CopyMaterial(deleted_, deleted_.GetEntity(id), world_, entity);
    world::LoadImages(world_, world::GetImageCache(world_));
    // Deleting during the iteration works because the function returns at once. Only the material
    // goes: its textures and images stay, as other deleted materials may share them.
    deleted_.DeleteEntity(deleted_.GetEntity(id));
    return true;
  }
  return false;
}

void SketchUpMaterialManager::DeleteAbandoned() {
  if (abandoned_.empty()) return;
  // Waiting until the end of `Update` lets a material that was deleted and restored in the same
  // frame use its old textures again. The list is emptied as it is handed over.
  world::DeleteUnusedTexturesAndImages(world_, std::exchange(abandoned_, {}));
  world::ForgetUnusedImages(world_);
}

}  // namespace su

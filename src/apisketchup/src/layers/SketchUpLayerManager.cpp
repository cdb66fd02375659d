/*
 * Keeps the host's layers and folders as entities and works out which layers are really visible,
 * given the folders around them. The edit methods store what the host says and request relinking;
 * the ids of parents are what counts, while the lists of children, the root tags and the effective
 * visibility are derived from them in `Relink`. `UpdateVisibility` relinks if needed, gathers the
 * layers that were tagged as changed or were removed, and hands them out once. Messages may thus
 * come in an awkward order, as long as the records agree by the time of that call.
 */
#include "layers/SketchUpLayerManager.h"

#include <spdlog/spdlog.h>

#include <utility>

#include "world/World.h"

namespace su {
namespace {

using Layer = world::SketchUpLayer;
using Folder = world::SketchUpLayerFolder;

// `Relink` states the tag of each layer and folder anew, so asking for a state that already holds
// must change nothing.
template <class Tag>
void SetTag(world::Entity entity, bool is_set) {
  if (is_set) {
    entity.GetOrEmplace<Tag>();
  } else {
    entity.Remove<Tag>();
  }
}

}  // namespace

void SketchUpLayerManager::ActiveLayerChanged(world::SketchUpLayerId id) {
  const auto found = layers_.find(id);
  // For an unknown layer, the one active so far stays.
  if (found == layers_.end()) return;
  const world::Entity entity = found->second;
  world_.ctx().insert_or_assign(world::SketchUpActiveLayer{entity.Get<Layer>().name, id, entity.Get<util::UUID>()});
}

void SketchUpLayerManager::AddLayer(const Layer& layer) {
  if (layers_.contains(layer.id)) return UpdateLayer(layer);

  const world::Entity entity = world::CreateLayerEntity(world_, layer);
  entity.Get<Layer>().parent_folder_id = GetKnownParent(layer);
  // Tagged by hand, because `Relink` tags a layer only when its effective visibility changes. A
  // new layer is reported even if it doesn't.
  entity.Emplace<world::SketchUpLayerVisibilityChanged>();
  layers_.emplace(layer.id, entity);
  needs_relinking_ = true;
  spdlog::debug("Add layer '{}' with id {}, uuid {}.", layer.name, layer.id, entity.Get<util::UUID>());
}

void SketchUpLayerManager::UpdateLayer(const Layer& layer) {
  const auto found = layers_.find(layer.id);
  if (found == layers_.end()) return;
  const world::Entity entity = found->second;
  // The fields are copied one by one so that `effective_visible` keeps its old value, with which
  // `Relink` compares the new one.
  Layer& stored = entity.Get<Layer>();
  spdlog::debug("Update layer '{}' with id {}, uuid {}.", stored.name, layer.id, entity.Get<util::UUID>());
  stored.name = layer.name;
  stored.visible = layer.visible;
  stored.parent_folder_id = GetKnownParent(layer);
  entity.MarkDirty();
  needs_relinking_ = true;
}

void SketchUpLayerManager::RemoveLayer(world::SketchUpLayerId id) {
  const auto removed = layers_.extract(id);
  if (!removed) return;
  const world::Entity entity = removed.mapped();
  spdlog::debug("Delete layer '{}' with id {}, uuid {}", entity.Get<Layer>().name, id, entity.Get<util::UUID>());
  world_.DeleteEntity(entity);
  // The entity can't carry a tag any more, so the change is written down directly. A removed layer
  // is reported as visible, which lets a listener drop it from a set of hidden ones.
  changed_[id] = true;
  needs_relinking_ = true;
}

void SketchUpLayerManager::AddLayerFolder(const Folder& folder) {
  if (folders_.contains(folder.id)) return UpdateLayerFolder(folder);

  const world::Entity entity = world::CreateLayerFolderEntity(world_, folder);
  folders_.emplace(folder.id, entity);
  StoreFolder(entity, folder);
  spdlog::debug("Added layer folder '{}' with id {}, uuid {}, #layer_children={}, #folder_children={}", folder.name,
                folder.id, entity.Get<util::UUID>(), folder.layer_uuids.size(), folder.folder_uuids.size());
}

void SketchUpLayerManager::UpdateLayerFolder(const Folder& folder) {
  const auto found = folders_.find(folder.id);
  if (found == folders_.end()) return spdlog::warn("Layer folder with id '{}' not found.", folder.id);
  spdlog::debug("Update layer folder '{}' with id {}, uuid {}.", folder.name, folder.id,
                found->second.Get<util::UUID>());
  StoreFolder(found->second, folder);
}

void SketchUpLayerManager::RemoveLayerFolder(world::SketchUpLayerFolderId id) {
  const auto removed = folders_.extract(id);
  if (!removed) return spdlog::warn("Layer folder with id '{}' not found.", id);
  const world::Entity entity = removed.mapped();
  spdlog::debug("Delete layer folder '{}' with id {}, uuid {}.", entity.Get<Folder>().name, id,
                entity.Get<util::UUID>());
  world_.DeleteEntity(entity);
  // The children still name the removed folder. `Relink` makes them roots, unless a folder with
  // this id has come back by then.
  needs_relinking_ = true;
}

void SketchUpLayerManager::Clear() {
  for (const auto& [id, entity] : std::exchange(layers_, {})) world_.DeleteEntity(entity);
  for (const auto& [id, entity] : std::exchange(folders_, {})) world_.DeleteEntity(entity);
  world_.ctx().erase<world::SketchUpActiveLayer>();
  // Layers deleted here are not reported as changed.
  changed_.clear();
}

std::unordered_map<world::SketchUpLayerId, bool> SketchUpLayerManager::UpdateVisibility() {
  // Must come before the view is read, since `Relink` sets the tags that the loop collects.
  if (std::exchange(needs_relinking_, false)) Relink();
  for (const auto id : world_.view<world::SketchUpLayerVisibilityChanged, Layer>()) {
    const Layer& layer = world_.get<Layer>(id);
    changed_[layer.id] = layer.effective_visible;
  }
  world_.clear<world::SketchUpLayerVisibilityChanged>();
  return std::exchange(changed_, {});
}

// Null both for no id and for one that isn't known, so callers can treat either as the root.
Folder* SketchUpLayerManager::FindFolder(ParentId id) const {
  const auto found = id ? folders_.find(*id) : folders_.end();
  return found == folders_.end() ? nullptr : &found->second.Get<Folder>();
}

// A layer loses an unknown parent at once. If the folder arrives later, its own list of layers can
// still claim the layer in `StoreFolder`.
SketchUpLayerManager::ParentId SketchUpLayerManager::GetKnownParent(const Layer& layer) const {
  if (!layer.parent_folder_id || FindFolder(layer.parent_folder_id)) return layer.parent_folder_id;
  spdlog::warn("Layer '{}' with id {} references missing layer folder {}. Treating it as a root layer.", layer.name,
               layer.id, *layer.parent_folder_id);
  return std::nullopt;
}

void SketchUpLayerManager::StoreFolder(world::Entity entity, const Folder& folder) {
  Folder& stored = entity.Get<Folder>();
  stored.name = folder.name;
  stored.visible = folder.visible;
  stored.parent_folder_id = folder.parent_folder_id;
  // Unlike a layer, a folder keeps a parent that isn't known yet. If folder 2 names folder 1
  // before 1 has arrived, they are linked provided 1 is there at the next `Relink`.
  if (folder.parent_folder_id && !FindFolder(folder.parent_folder_id)) {
    spdlog::warn("Layer folder with id '{}' not found.", *folder.parent_folder_id);
  }
  entity.MarkDirty();

  // The host may say nothing more about what it put into the folder.
  for (const auto id : folder.layers) {
    // Layers that aren't known yet are skipped; they have to name this folder themselves when they
    // come.
    if (const auto child = layers_.find(id); child != layers_.end())
      child->second.Get<Layer>().parent_folder_id = folder.id;
  }
  for (const auto id : folder.folders) {
    if (Folder* child = FindFolder(id)) child->parent_folder_id = folder.id;
  }
  needs_relinking_ = true;
}

// A chain without a cycle has at most as many folders as there are, so the limit cuts nothing off.
// With A and B inside each other, both visible, the walk stops after two steps and the answer is
// true. A missing parent ends it as the root does.
bool SketchUpLayerManager::IsVisibleInside(ParentId id) const {
  // Between two messages, folders that change places lie inside each other.
  for (std::size_t steps = 0; steps < folders_.size(); ++steps) {
    const Folder* folder = FindFolder(id);
    if (!folder) break;
    if (!folder->visible) return false;
    id = folder->parent_folder_id;
  }
  return true;
}

void SketchUpLayerManager::Relink() {
  // Emptying needs a pass of its own: the next one writes into the parents' lists, and a parent
  // visited later would otherwise wipe its children again.
  for (const auto& [id, entity] : folders_) {
    Folder& folder = entity.Get<Folder>();
    folder.layers.clear();
    folder.layer_uuids.clear();
    folder.folders.clear();
    folder.folder_uuids.clear();
    folder.effective_visible = IsVisibleInside(id);
  }

  for (const auto& [id, entity] : folders_) {
    ParentId& parent_id = entity.Get<Folder>().parent_folder_id;
    if (Folder* parent = FindFolder(parent_id)) {
      parent->folders.insert(id);
      parent->folder_uuids.insert(entity.Get<util::UUID>());
    } else {
      // A parent still missing now is given up, and the folder becomes a root.
      parent_id.reset();
    }
    SetTag<world::SketchUpRootLayerFolder>(entity, !parent_id);
  }

  // Layers come last, as they read the effective visibility that the first pass gave the folders.
  for (const auto& [id, entity] : layers_) {
    Layer& layer = entity.Get<Layer>();
    Folder* parent = FindFolder(layer.parent_folder_id);
    if (parent) {
      parent->layers.insert(id);
      parent->layer_uuids.insert(entity.Get<util::UUID>());
    } else {
      layer.parent_folder_id.reset();
    }
    SetTag<world::SketchUpRootLayer>(entity, !parent);

    // The parent's value already takes in the folders above it: a visible layer in a visible
    // folder inside a hidden one comes out as hidden.
    const bool visible = layer.visible && (!parent || parent->effective_visible);
    // Stores the new value and compares the old one in one go. Layers that stay as they were are
    // neither tagged nor marked, so switching a folder inside a hidden one reports nothing.
    if (std::exchange(layer.effective_visible, visible) == visible) continue;
    entity.GetOrEmplace<world::SketchUpLayerVisibilityChanged>();
    entity.MarkDirty();
  }
}

}  // namespace su

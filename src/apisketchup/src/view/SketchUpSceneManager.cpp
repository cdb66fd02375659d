/*
 * Keeps the list of host scenes, the id of the active one and the page options in a single
 * world::SketchUpScenes object in the world's context, which the methods reach through GetScenes.
 */
#include "view/SketchUpSceneManager.h"

#include <spdlog/spdlog.h>

#include <algorithm>

#include "world/World.h"

namespace su {

SketchUpSceneManager::SketchUpSceneManager(world::World& world) : world_(world) {
  world.ctx().emplace<world::SketchUpScenes>();
}

void SketchUpSceneManager::UpsertScene(const world::SketchUpScene& scene) {
  // A known id is overwritten in place, so an update doesn't move the scene within the list.
  if (world::SketchUpScene* known = FindScene(scene.id)) {
    *known = scene;
  } else {
    GetScenes().scenes.push_back(scene);
  }
}

void SketchUpSceneManager::RemoveScene(world::SketchUpSceneId id) {
  if (std::erase_if(GetScenes().scenes, [&](const auto& scene) { return scene.id == id; }) == 0) {
    spdlog::warn("Attempted to remove unknown SketchUp scene id={}", id);
  }
  // Runs even when nothing was erased, because SetActiveScene may have stored an id that was never
  // tracked.
  if (GetScenes().active_scene_id == id) GetScenes().active_scene_id.reset();
}

void SketchUpSceneManager::SetActiveScene(std::optional<world::SketchUpSceneId> id) {
  if (id && !FindScene(*id)) {
    spdlog::warn("Setting active SketchUp scene to id={} that is not yet tracked, storing anyway.", *id);
  }
  GetScenes().active_scene_id = id;
}

// The result points into the list itself, so it must not be kept across a push_back or an erase.
world::SketchUpScene* SketchUpSceneManager::FindScene(world::SketchUpSceneId id) {
  const auto found = std::ranges::find(GetScenes().scenes, id, &world::SketchUpScene::id);
  return found == GetScenes().scenes.end() ? nullptr : &*found;
}

world::SketchUpScenes& SketchUpSceneManager::GetScenes() const { return world_.ctx().get<world::SketchUpScenes>(); }

}  // namespace su

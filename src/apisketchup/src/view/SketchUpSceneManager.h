/*
 * Adds, updates and removes host scenes by id and records which one is active; the data lives in
 * the world's context, and the world must outlive this object.
 */
#pragma once

#include <optional>

#include "world/Forward.h"
#include "world/sketchup/SketchUpScenes.h"

namespace su {

// Keeps the host's scenes, in the order in which they came.
class SketchUpSceneManager {
 public:
  explicit SketchUpSceneManager(world::World& world);

  void UpsertScene(const world::SketchUpScene& scene);
  void RemoveScene(world::SketchUpSceneId id);
  void SetActiveScene(std::optional<world::SketchUpSceneId> id);
  void SetPageOptions(const world::PageOptions& options) { GetScenes().page_options = options; }
  // Drops the active id and the page options too, not just the scenes.
  void Clear() { GetScenes() = {}; }

 private:
  world::SketchUpScenes& GetScenes() const;
  world::SketchUpScene* FindScene(world::SketchUpSceneId id);

  world::World& world_;
};

}  // namespace su

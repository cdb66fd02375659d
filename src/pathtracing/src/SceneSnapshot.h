#pragma once

#include <memory>

#include "world/Forward.h"
#include "world/rendering/RenderData.h"

namespace engine {

// Keeps the newest snapshot of a world's scene. What did not change is shared with the snapshots before.
class SceneSnapshot {
 public:
  // Copies the kinds of entities of which one was marked dirty or deleted, and takes the notices of deletions out of
  // the world. Tells whether anything had to be copied.
  bool Capture(world::World& world);

  std::shared_ptr<const world::RenderData> Get() const { return std::make_shared<world::RenderData>(data_); }

 private:
  bool CaptureCamera(world::World& world);

  world::RenderData data_;
  bool has_camera_ = false;
};

}  // namespace engine

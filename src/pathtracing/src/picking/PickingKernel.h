#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "cgmath/Tuple.h"
#include "picking/PickScene.h"
#include "util/Path.h"
#include "world/rendering/Picking.h"
#include "world/rendering/RenderData.h"
#include "world/scene/PinholeCamera.h"

namespace engine {

using Camera = world::PinholeCamera;

// Tells what the picture shows at a pixel, by a ray of its own. Scattered copies are looked through. It has no lock of
// its own: its owner sees to it that calls don't overlap.
class PickingKernel {
 public:
  void Update(std::uint32_t scene_update_level, const world::RenderData& snapshot);

  // The first pick after a change of the geometry builds what it needs, unless Prepare has.
  bool CanPickQuickly() const { return scene_.IsQuicklyPrepared(); }
  void Prepare() const { scene_.Prepare(); }

  // That of the scene may have changed since, e.g. while the render is paused.
  cgmath::Size<int> GetPictureSize() const {
    return {static_cast<int>(camera_.width), static_cast<int>(camera_.height)};
  }

  // Looks through the top left corner of the pixel, which may lie outside the picture.
  std::optional<world::PickingResult> Pick(const cgmath::Tuple2<int>& pixel) const;

  // For a developer who doubts the picks: gives every material a colour of its own and marks a pixel.
  void WriteDebugImage(const util::Path& path, std::optional<cgmath::Tuple2<int>> marker = std::nullopt) const;

 private:
  std::uint32_t scene_update_level_ = 0;
  std::shared_ptr<const world::Camera> scene_camera_;  // that `camera_` was made from
  Camera camera_;
  mutable PickScene scene_;  // gets ready when it is asked
};

}  // namespace engine

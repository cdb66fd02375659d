/*
 * Answers a pick with the pixel asked for and the level of the last update, which ties the result
 * to a scene.
 */
#include "PickingKernel.h"

namespace engine {

void PickingKernel::Update(std::uint32_t scene_update_level, const world::RenderData&) {
  scene_update_level_ = scene_update_level;
}

std::optional<world::PickingResult> PickingKernel::Pick(const cgmath::Tuple2<int>& pixel) const {
  world::PickingResult result;
  result.pixel = pixel;
  result.scene_update_level = scene_update_level_;
  return result;
}

}  // namespace engine

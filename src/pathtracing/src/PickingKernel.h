#pragma once

#include <cstdint>
#include <optional>

#include "cgmath/Tuple.h"
#include "world/Picking.h"
#include "world/RenderData.h"

namespace engine {

// Tells what the picture shows at a pixel. It has no lock of its own: its owner sees to it that calls don't overlap.
class PickingKernel {
 public:
  void Update(std::uint32_t scene_update_level, const world::RenderData& snapshot);

  std::optional<world::PickingResult> Pick(const cgmath::Tuple2<int>& pixel) const;

 private:
  std::uint32_t scene_update_level_ = 0;
};

}  // namespace engine

#pragma once

#include <utility>
#include <vector>

#include "util/UUID.h"
#include "world/rendering/RenderData.h"

namespace engine {

// Everything that a material's graph is made of. Equal snapshots make equal graphs.
struct MaterialSnapshot {
  world::Material material;
  std::vector<std::pair<util::UUID, world::Texture>> textures;  // each one that the material reaches, once
  std::vector<std::pair<util::UUID, world::ImageData>> images;

  friend bool operator==(const MaterialSnapshot&, const MaterialSnapshot&) = default;
};

MaterialSnapshot MakeSnapshot(const world::RenderData& render_data, const world::Material& material);

}  // namespace engine

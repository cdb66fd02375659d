#pragma once

#include "scene/shader_graph.h"
#include "world/materials/Material.h"

namespace engine {

// Builds the surface of water, which refracts and reflects, moves in waves and swallows light on its way. Returns the
// input that takes a normal map.
ccl::ShaderInput* BuildWater(ccl::ShaderGraph& graph, const world::WaterMaterial& material);

}  // namespace engine

#pragma once

#include <memory>

#include "scene/shader_graph.h"
#include "world/rendering/RenderData.h"

namespace ccl {
class Scene;
}

namespace engine {

// The surface of a material: what is particular to its kind.
struct MaterialGraph {
  std::unique_ptr<ccl::ShaderGraph> graph;
  ccl::ShaderInput* normal_input = nullptr;  // takes a normal map
};

MaterialGraph BuildMaterialGraph(const world::Material& material, const world::RenderData& render_data,
                                 ccl::Scene& scene);

}  // namespace engine

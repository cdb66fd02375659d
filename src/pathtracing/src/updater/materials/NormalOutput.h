#pragma once

#include "scene/shader_nodes.h"

namespace engine {

// Surfaces write their geometric normal under this name, and the background zero, while the render method shows
// normals.
inline constexpr const char* kNormalOutputName = "GeometricNormal";

inline void AddNormalOutput(ccl::ShaderGraph& graph, ccl::ShaderOutput* normal) {
  auto* output = graph.create_node<ccl::OutputAOVNode>();
  output->set("name", kNormalOutputName);
  graph.connect(normal, output->input("Color"));
}

}  // namespace engine

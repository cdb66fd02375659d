#pragma once

#include <vector>

#include "util/types.h"
#include "world/scene/Mesh.h"

namespace engine {

// Computes the tangent frames that normal maps need, and gives the mesh back in the form in which the render library
// takes it: corners that agree in everything, the tangent included, share a vertex.
class TangentSpaceGenerator {
 public:
  struct Output {
    std::vector<ccl::float3> positions;  // one a vertex
    std::vector<ccl::float3> normals;
    std::vector<int> indices;  // from here on three a triangle
    std::vector<ccl::float2> uvs;
    std::vector<ccl::float3> tangents;
    std::vector<float> tangent_signs;  // +1 or -1: the bitangent is sign * cross(normal, tangent)
  };

  // The mesh must outlive the generator; its indices must be valid.
  explicit TangentSpaceGenerator(const world::TriangleMesh& mesh) : mesh_(mesh) {}

  // Fills an empty output. False, with a message and the output still empty, for a mesh without normals or texture
  // coordinates.
  bool Generate(Output& output) const;

 private:
  const world::TriangleMesh& mesh_;
};

}  // namespace engine

#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "openskp/Bytes.h"

// What both kinds of scene are made of. Scenes are in metres with y up: (x, y, z) of the file becomes (x, z, -y).
// They hold what is hidden too.
namespace openskp {

// Triangles of one material.
struct SubMesh {
  std::vector<float> positions, normals;  // three a vertex
  std::vector<float> uvs;                 // two a vertex
  std::vector<std::uint32_t> indices;     // three a triangle
  std::size_t material_index = 0;
};

struct SceneMaterial {
  std::string name, label;  // for the caller to fill
  std::array<double, 4> base_color = {};
  double metallic = 0;
  double roughness = 0.8;
  std::optional<std::size_t> texture_index;
  bool double_sided = false;
};

struct SceneTexture {
  ByteBuffer data;
  std::string mime_type;
  std::string file_name;
};

}  // namespace openskp

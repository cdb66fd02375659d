#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "pbrtParser/Scene.h"

namespace pbrt {

// The surface in a PLY file. Lists of what the file doesn't have are empty.
struct Ply {
  std::vector<vec3f> vertex, normal;
  std::vector<vec2f> texcoord;
  std::vector<int> face_size;          // corners of each face
  std::vector<int> corner;             // the vertices of all faces; -1 for what can't be one
  std::vector<vec2f> corner_texcoord;  // where a vertex has others in each face
  std::string texture;                 // an image file
};

// Reads the content of a file, text or binary. Throws std::runtime_error with the reason.
Ply ReadPly(std::string_view data);

}  // namespace pbrt

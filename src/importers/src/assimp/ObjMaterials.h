#pragma once

#include <assimp/IOStream.hpp>
#include <memory>

namespace importer {

// Assimp crashes on a texture that stands before the first material of an OBJ file's material library. Such a library
// gets one in front; any other comes back as it was.
std::unique_ptr<Assimp::IOStream> MendObjMaterials(std::unique_ptr<Assimp::IOStream> library);

}  // namespace importer

#pragma once

#include <assimp/Importer.hpp>

namespace importer {

// Assimp's own reader of PLY files crashes on damaged ones. This puts another one in its place.
void ReplacePlyReader(Assimp::Importer& importer);

}  // namespace importer

#pragma once

#include "assimp/gltf/GltfFile.h"

namespace importer {

// Throws where a damaged file would have Assimp read memory that isn't the file's, which may take the process along.
void CheckGltf(const Gltf& gltf);

}  // namespace importer

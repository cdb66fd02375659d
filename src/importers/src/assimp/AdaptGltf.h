#pragma once

#include "assimp/GltfFile.h"

namespace importer {

// Rewrites what Assimp 5.2 would read as something else.
void AdaptGltf(Gltf& gltf);

}  // namespace importer

#pragma once

#include "assimp/gltf/GltfFile.h"

namespace importer {

// Rewrites what Assimp 5.2 would read as something else, in a file that CheckGltf has passed.
void AdaptGltf(Gltf& gltf);

}  // namespace importer

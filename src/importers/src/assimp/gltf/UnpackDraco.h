#pragma once

#include "assimp/gltf/GltfFile.h"

namespace importer {

// Unpacks the meshes that Draco has compressed. Assimp does it too, but loses 32-bit indices, and damage of them
// crashes it.
void UnpackDraco(Gltf& gltf);

}  // namespace importer

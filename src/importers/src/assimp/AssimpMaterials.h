#pragma once

#include "assimp/AssimpImportContext.h"

namespace importer {

// Makes the material entity and its textures.
util::UUID ConvertMaterial(AssimpImportContext& context, unsigned index);

}  // namespace importer

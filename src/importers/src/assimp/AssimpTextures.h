#pragma once

#include <initializer_list>

#include "assimp/AssimpImportContext.h"

namespace importer {

// The image entity of the first of the types that the material has a texture of.
std::optional<util::UUID> LoadMaterialTexture(AssimpImportContext& context, const aiMaterial& material,
                                              std::initializer_list<aiTextureType> types);

}  // namespace importer

#pragma once

#include "assimp/AssimpImportContext.h"

namespace importer {

void ConvertLights(AssimpImportContext& context);

// Takes the file's first camera, or places one that sees the whole scene.
void CreateCamera(const AssimpImportContext& context);

}  // namespace importer

#pragma once

#include "assimp/AssimpImportContext.h"

namespace importer {

void ConvertLights(AssimpImportContext& context);

// Takes the file's first camera, or places one that sees the whole scene.
void CreateCamera(const AssimpImportContext& context);

// The environment, the render method and the tone mapping of an imported scene.
void CreateSceneDefaults(world::World& world);

}  // namespace importer

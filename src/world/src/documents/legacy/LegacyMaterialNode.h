#pragma once

#include "documents/legacy/LegacyConversion.h"
#include "scenegraph/Node.h"
#include "world/materials/Material.h"

namespace world {

// Makes the textures and images that the material refers to; inputs that the node doesn't have stay without one.
// Throws for a node that is no material.
Material ConvertLegacyMaterialNode(const scenegraph::Node& node, LegacyConversion& conversion);

}  // namespace world

#pragma once

#include <optional>
#include <string>
#include <vector>

#include "SketchUpAPI/sketchup.h"
#include "cgmath/Affine3d.h"
#include "world/sketchup/SketchUpComponents.h"

// Definitions, and the instances and groups that place them. Transforms have the edit transform undone.
namespace api {

std::string GetComponentDefinitionName(SUComponentDefinitionRef definition);
std::string GetComponentDefinitionDescription(SUComponentDefinitionRef definition);

std::vector<SUComponentInstanceRef> GetComponentInstances(SUEntitiesRef entities);
std::vector<SUGroupRef> GetGroups(SUEntitiesRef entities);

// Nothing for an instance that is none of the program's own light components.
std::optional<world::SketchUpInstanceLight> GetLightInfo(SUComponentInstanceRef instance);

world::SketchUpInstanceOrGroup ConvertInstance(SUComponentInstanceRef instance,
                                               const cgmath::Transform3d& edit_transform);
world::SketchUpInstanceOrGroup ConvertGroup(SUGroupRef group, const cgmath::Transform3d& edit_transform);
// With its instances and groups, but without its faces.
world::SketchUpComponentDefinition ConvertDefinition(SUComponentDefinitionRef definition,
                                                     const cgmath::Transform3d& edit_transform);

}  // namespace api

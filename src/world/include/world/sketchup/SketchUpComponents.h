#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "cgmath/Affine3d.h"
#include "cgmath/Tuple.h"
#include "util/UUID.h"
#include "world/Forward.h"
#include "world/scene/Light.h"
#include "world/sketchup/SketchUpIds.h"

// The components and groups of the host's model, as the host reported them.
namespace world {

// Set on an instance that is one of the program's own light components.
struct SketchUpInstanceLight {
  LightType type = LightType::kPoint;
  std::int64_t persistent_id = -1;
};

struct SketchUpInstanceOrGroup {
  SketchUpComponentDefinitionId definition_id;                        // what it places
  std::optional<SketchUpComponentDefinitionId> parent_definition_id;  // what holds it; empty at the top of the model
  SketchUpInstanceOrGroupId id;
  std::optional<SketchUpLayerId> layer_id;
  bool visible = true;
  std::string name;
  cgmath::Affine3d transform = cgmath::kIdentityTransform;  // relative to what holds it
  std::optional<SketchUpMaterialId> material_id;            // painted on the instance
  std::optional<cgmath::Tuple2<float>> texture_scale;       // there when `material_id` is
  std::optional<SketchUpInstanceLight> light;
  std::int64_t persistent_id = -1;  // -1 in the records of a definition
};

struct SketchUpComponentDefinition {
  SketchUpComponentDefinitionId id;
  std::string name;
  std::string description;
  std::vector<SketchUpInstanceOrGroup> instances;  // directly inside
  std::int64_t persistent_id = -1;
};

// Only what lies at the top of the model is an entity; beside its record it has these two components.
struct SketchUpComponentDefinitionEntityRef {
  util::UUID id{0};  // of the definition's entity
};
struct ObjectTreeRoot {
  util::UUID id{0};  // of the object that shows the definition's own faces, or of the light
};

Entity CreateComponentDefinitionEntity(World& world, const SketchUpComponentDefinition& definition);
Entity CreateComponentInstanceEntity(World& world, const SketchUpInstanceOrGroup& instance);
Entity CreateGroupEntity(World& world, const SketchUpInstanceOrGroup& group);

}  // namespace world

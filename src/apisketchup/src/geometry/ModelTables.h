#pragma once

#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "world/Entity.h"
#include "world/sketchup/SketchUpComponents.h"
#include "world/sketchup/SketchUpMesh.h"

namespace su {

using DefinitionId = world::SketchUpComponentDefinitionId;
using DefinitionIds = std::unordered_set<DefinitionId>;

// What the ids in the host's records stand for.
struct ModelTables {
  const world::SketchUpMaterialMap& materials;
  std::unordered_map<DefinitionId, world::Entity> definitions{};
  std::unordered_set<world::SketchUpLayerId> hidden_layers{};  // by their own switch or a folder's

  std::optional<world::Entity> FindDefinition(DefinitionId id) const {
    const auto found = definitions.find(id);
    return found == definitions.end() ? std::nullopt : std::optional(found->second);
  }

  // The material of an instance's unpainted faces: its own paint, or else that of what is around it.
  std::optional<util::UUID> GetMaterial(const world::SketchUpInstanceOrGroup& instance,
                                        std::optional<util::UUID> inherited) const {
    if (!instance.material_id) return inherited;
    const auto found = materials.find(*instance.material_id);
    return found == materials.end() ? std::nullopt : std::optional(found->second);
  }

  // The one rule for what is drawn: neither it nor its tag is hidden.
  bool IsDrawn(const world::SketchUpInstanceOrGroup& instance) const {
    return instance.visible && !(instance.layer_id && hidden_layers.contains(*instance.layer_id));
  }
};

}  // namespace su

#pragma once

#include <string_view>
#include <vector>

#include "tools/FieldSettings.h"
#include "world/materials/MaterialFields.h"

namespace mcp {

// Agents see a material as flat settings: the fields of the material, of its kind and of its emission. Calls a function
// with each of them and its value.
template <class Material, class Function>
void ForEachSetting(Material& material, Function function) {
  using enum world::MaterialType;
  const auto type = static_cast<world::MaterialType>(material.data.index());
  ForEachField(material, [&](const auto& field, auto& value) {
    const bool applies = type == kPBR || type == kGlass || (type == kMetal && field.name == "opacity");
    if (applies) function(field, value);
  });
  std::visit([&](auto& kind) { ForEachField(kind, function); }, material.data);
  ForEachField(material.emission, function);
}

struct MaterialSetting {
  std::string key;
  json schema;
  std::vector<world::MaterialType> types;  // that have it

  bool AppliesTo(world::MaterialType type) const;
};

// In the order in which they are read.
const std::vector<MaterialSetting>& GetMaterialSettings();

}  // namespace mcp

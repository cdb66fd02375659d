#pragma once

#include <functional>
#include <string_view>
#include <variant>
#include <vector>

#include "tools/Tool.h"
#include "world/materials/Material.h"

namespace mcp {

// A setting whose value is a texture; its plain form is a constant one.
struct TextureSlot {
  util::UUID* id = nullptr;
  bool is_color = false;
};

// Where a material holds the value of a setting.
using SettingPlace = std::variant<TextureSlot, float*, int*, bool*, cgmath::RgbColor<float>*>;

// Agents see a material as flat settings. A row of their table is all that get_material and set_material need.
struct MaterialSetting {
  std::string_view key;
  std::vector<world::MaterialType> types;  // that have it
  json schema;
  std::function<SettingPlace(world::Material&)> locate;  // in a material of one of these types

  bool AppliesTo(world::MaterialType type) const;
};

const std::vector<MaterialSetting>& GetMaterialSettings();

}  // namespace mcp

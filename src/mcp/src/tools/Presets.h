#pragma once

#include <algorithm>
#include <string_view>
#include <vector>

#include "tools/Tool.h"
#include "world/materials/MaterialPresets.h"
#include "world/scene/SkyPresets.h"

namespace mcp {

// The names under which agents know the presets of one kind, in the order of their values from 1 on.
template <class Type>
struct PresetNames {
  std::vector<std::string_view> names;

  std::string_view GetName(Type preset) const {
    return preset == Type::kCustom ? "Custom" : names.at(static_cast<std::size_t>(preset) - 1);
  }

  // The preset that an argument names; kCustom, which changes nothing when it is applied, if it isn't given.
  Type Read(const json& arguments, std::string_view argument) const {
    const auto name = std::ranges::find(names, arguments.value(argument, std::string()));
    return name == names.end() ? Type::kCustom : static_cast<Type>(name - names.begin() + 1);
  }
};

inline const PresetNames<world::SkyPresets::Type> kSkyPresets{
    {"Clear", "Hazy", "Overcast", "SoftLight", "GoldenHour", "Sunset", "BlueHour"}};
inline const PresetNames<world::StandardPresets::Type> kFinishPresets{
    {"Matte", "Satin", "Glossy", "Lacquered", "Fabric", "Mirror"}};
inline const PresetNames<world::MetalPresets::Type> kMetalPresets{
    {"Aluminium", "Brass", "Chrome", "Copper", "Gold", "Iron", "Nickel", "Platinum", "Silver", "Titanium"}};
inline const PresetNames<world::WaterPresets::Type> kWaterPresets{
    {"Pool", "Pond", "Lake", "Windy", "Tropical", "ReflectingPool", "Spa"}};

}  // namespace mcp

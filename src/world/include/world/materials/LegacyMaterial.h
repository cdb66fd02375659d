#pragma once

#include <cstdint>
#include <nlohmann/json_fwd.hpp>

#include "util/UUID.h"
#include "world/EnumNames.h"
#include "world/materials/Material.h"

// The simple material kinds of earlier versions, which are special cases of the PBR material now.
namespace world {

enum class LegacyMaterialType : std::uint32_t { kCoated = 0, kDiffuse = 1, kMirror = 2, kPlastic = 3 };

constexpr auto GetEnumNames(LegacyMaterialType) {
  using enum LegacyMaterialType;
  return std::to_array<EnumName<LegacyMaterialType>>(
      {{kCoated, "Coated"}, {kDiffuse, "Diffuse"}, {kMirror, "Mirror"}, {kPlastic, "Plastic"}});
}

// An id of 0 names no texture.
struct LegacyMaterialSettings {
  util::UUID roughness_id{0};
  util::UUID glossy_color_id{0};
  float ior = 1.5f;
};

// Creates the single-value textures that the result refers to.
PBRMaterial ConvertLegacyMaterial(LegacyMaterialType type, const LegacyMaterialSettings& settings, World& world);

// Rewrites the materials of these kinds in a document that is about to be read, adds the textures that they need to it,
// and returns the number of materials.
int ConvertLegacyMaterials(nlohmann::json& document);

}  // namespace world

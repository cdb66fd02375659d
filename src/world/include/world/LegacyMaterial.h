#pragma once

#include <cstdint>

#include "util/UUID.h"
#include "world/Material.h"

// The simple material kinds of earlier versions, which are special cases of the PBR material now.
namespace world {

enum class LegacyMaterialType : std::uint32_t { kCoated = 0, kDiffuse = 1, kMirror = 2, kPlastic = 3 };

// An id of 0 names no texture.
struct LegacyMaterialSettings {
  util::UUID roughness_id{0};
  util::UUID glossy_color_id{0};
  float ior = 1.5f;
};

// Creates the single-value textures that the result refers to.
PBRMaterial ConvertLegacyMaterial(LegacyMaterialType type, const LegacyMaterialSettings& settings, World& world);

}  // namespace world

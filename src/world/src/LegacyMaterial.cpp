/*
 * Maps a legacy material type and its settings to a PBRMaterial, adding constant textures to the
 * world for values that the type fixes.
 */
#include "world/LegacyMaterial.h"

#include "world/Texture.h"
#include "world/World.h"

namespace world {

PBRMaterial ConvertLegacyMaterial(LegacyMaterialType type, const LegacyMaterialSettings& settings, World& world) {
  // Each call creates another texture entity, so a coated material adds two with the value 1.
  const auto constant = [&](float value) { return CreateFloatConstantTextureEntity(world, value).Get<util::UUID>(); };
  // What a case doesn't set keeps the default of PBRMaterial.
  PBRMaterial pbr;
  switch (type) {
    case LegacyMaterialType::kCoated:
      pbr.roughness_id = constant(1);
      pbr.clearcoat_id = constant(1);
      pbr.clearcoat_roughness_id = settings.roughness_id;
      break;
    case LegacyMaterialType::kDiffuse: pbr.roughness_id = constant(1); break;
    case LegacyMaterialType::kMirror:
      pbr.metallic_id = constant(1);
      pbr.roughness_id = constant(0);
      break;
    case LegacyMaterialType::kPlastic:
      pbr.roughness_id = settings.roughness_id;
      pbr.specular_tint_id = settings.glossy_color_id;
      pbr.specular_ior = settings.ior;
      break;
  }
  return pbr;
}

}  // namespace world

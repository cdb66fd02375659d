/*
 * Reads the metallic, roughness and normal channels of a material. Nothing comes back for a
 * classic material, or for any material where the API has no such channels.
 */
#include "SketchUpAPI/versioned.h"
#include "readers/HostCall.h"
#include "readers/Materials.h"

namespace api {

#if SU_HAS_PBR_MATERIALS

std::optional<world::SketchUpPbrMaterial> ReadPbrMaterial(SUMaterialRef material) {
  // A workflow that can't be read counts as classic.
  const auto workflow = TryGet(SUMaterialGetWorkflow, material).value_or(SUMaterialWorkflow_Classic);
  if (workflow == SUMaterialWorkflow_Classic) return std::nullopt;

  const auto is_on = [&](auto getter) { return TryGet(getter, material).value_or(false); };
  // A factor that can't be read becomes 1, which leaves what it multiplies unchanged.
  const auto factor = [&](auto getter) { return static_cast<float>(TryGet(getter, material).value_or(1)); };
  world::SketchUpPbrMaterial pbr;
  // A channel that is off, or whose switch can't be read, keeps the defaults of the record, and
  // its texture isn't read.
  if (is_on(SUMaterialIsMetalnessEnabled)) {
    pbr.metallic = {factor(SUMaterialGetMetallicFactor), ReadTexture(SUMaterialGetMetallicTexture, material)};
  }
  if (is_on(SUMaterialIsRoughnessEnabled)) {
    pbr.roughness = {factor(SUMaterialGetRoughnessFactor), ReadTexture(SUMaterialGetRoughnessTexture, material)};
  }
  if (is_on(SUMaterialIsNormalEnabled)) {
    // Any other style, also one that can't be read, is taken as OpenGL.
    const bool is_directx = TryGet(SUMaterialGetNormalStyle, material) == SUMaterialNormalStyle_DirectX;
    pbr.normal = {.enabled = true,
                  .type = is_directx ? world::NormalMapType::kDirectX : world::NormalMapType::kOpenGL,
                  .scale = factor(SUMaterialGetNormalScale),
                  .texture = ReadTexture(SUMaterialGetNormalTexture, material)};
  }
  return pbr;
}

#else

std::optional<world::SketchUpPbrMaterial> ReadPbrMaterial(SUMaterialRef) { return std::nullopt; }

#endif

}  // namespace api

/*
 * Converts one material node of an old scene to a Material. ConvertKind chooses the variant by the
 * node's type, and the public function then adds what the kinds have in common: color, opacity,
 * normal map and emission. Texture inputs go through ConvertLegacyTextureInput with the shared
 * conversion, while plain numbers and switches are copied from the node.
 */
#include "documents/legacy/LegacyMaterialNode.h"

#include "documents/legacy/LegacyTextures.h"
#include "world/materials/LegacyMaterial.h"

namespace world {

namespace {

using scenegraph::InputId;
using scenegraph::Node;
using scenegraph::NodeTypeId;
using enum InputId;

// Coated, diffuse, mirror and plastic nodes go through ConvertLegacyMaterial, which is given only
// the inputs that differ between them. Glass and metal are built here directly. The color is not
// handled here, as the caller sets it for all kinds alike.
MaterialData ConvertKind(const Node& node, LegacyConversion& conversion) {
  const auto texture = [&](InputId input) { return ConvertLegacyTextureInput(node, input, conversion); };
  switch (node.GetTypeId()) {
    case NodeTypeId::kCoatedMaterial:
      return ConvertLegacyMaterial(LegacyMaterialType::kCoated, {.roughness_id = texture(kRoughness)},
                                   conversion.world);
    case NodeTypeId::kDiffuseMaterial:
      return ConvertLegacyMaterial(LegacyMaterialType::kDiffuse, {}, conversion.world);
    case NodeTypeId::kMirrorMaterial:
      return ConvertLegacyMaterial(LegacyMaterialType::kMirror, {}, conversion.world);
    case NodeTypeId::kPlasticMaterial:
      return ConvertLegacyMaterial(LegacyMaterialType::kPlastic,
                                   {.roughness_id = texture(kRoughness),
                                    .glossy_color_id = texture(kGlossyColor),
                                    .ior = node.GetFloatInputValue(kIndexOfRefraction)},
                                   conversion.world);
    case NodeTypeId::kGlassMaterial:
      return GlassMaterial{.roughness_id = texture(kRoughness),
                           .ior = node.GetFloatInputValue(kIndexOfRefraction),
                           .thin = node.GetBoolInputValue(kThin),
                           .transparent_shadows = node.GetBoolInputValue(kTransparentShadows)};
    case NodeTypeId::kMetalMaterial:
      return MetalMaterial{.roughness_id = texture(kRoughness),
                           .metallic_ior = node.GetFloat3InputValue(kMetallicIor),
                           .absorption_coefficient = node.GetFloat3InputValue(kAbsorptionCoefficient)};
    // Every node type without a case of its own is read as a PBR material, so a new kind of node
    // needs a case above to be treated differently.
    default:
      return PBRMaterial{.metallic_id = texture(kMetallic),
                         .roughness_id = texture(kRoughness),
                         .specular_tint_id = texture(kSpecularTint),
                         .anisotropic_id = texture(kAnisotropic),
                         .sheen_id = texture(kSheen),
                         .sheen_tint_id = texture(kSheenTint),
                         .clearcoat_id = texture(kClearcoat),
                         .clearcoat_roughness_id = texture(kClearcoatGloss),  // as it stands, not inverted
                         .specular_ior = node.GetFloatInputValue(kIndexOfRefraction)};
  }
}

NormalMap ConvertLegacyNormalMap(const Node* node, LegacyConversion& conversion) {
  // No node and the explicit node for none mean the same. Returning here also avoids asking for a
  // texture that a disabled map would not need.
  if (!node || node->GetTypeId() == NodeTypeId::kNoNormalMap) return {.enabled = false};

  // The old switch for green becomes a choice of convention: flipped is kOpenGL, not flipped is
  // kDirectX. Red has no such counterpart and stays a switch.
  return {.strength = node->GetFloatInputValue(kStrength),
          .flip_red = node->GetBoolInputValue(kFlipRed),
          .type = node->GetBoolInputValue(kFlipGreen) ? NormalMapType::kOpenGL : NormalMapType::kDirectX,
          .swap_red_and_green = node->GetBoolInputValue(kSwapRedAndGreen),
          .normal_id = ConvertLegacyTextureInput(*node, kTexture, conversion)};
}

Emission ConvertLegacyEmission(const Node* node) {
  // Without emission the result is a default Emission, whose power and color are not taken from
  // the node.
  if (!node || node->GetTypeId() == NodeTypeId::kDisableEmission) return {};

  Emission emission = {.enabled = node->GetBoolInputValue(kOn), .power = node->GetFloatInputValue(kPower)};
  // Only a diffuse emission has a color to take over. Any other kind gives its temperature and
  // leaves the mode at its default.
  if (node->GetTypeId() == NodeTypeId::kDiffuseEmission) {
    emission.mode = EmissionMode::kColor;
    emission.color = GetLegacyColor(*node);
  } else {
    emission.temperature_K = node->GetFloatInputValue(kTemperature);
  }
  return emission;
}

}  // namespace

Material ConvertLegacyMaterialNode(const Node& node, LegacyConversion& conversion) {
  // The data comes first because the type on the next line is derived from the index of its
  // alternative. MaterialType must therefore list the kinds in the order of the variant.
  Material material = {.data = ConvertKind(node, conversion)};
  material.type = MaterialType(material.data.index());
  // A node without a color input leaves color_id at its default.
  if (node.HasInput(kColor)) material.color_id = ConvertLegacyTextureInput(node, kColor, conversion);
  material.opacity_id = ConvertLegacyTextureInput(node, kOpacity, conversion);
  // Normal map and emission are nodes of their own, and both converters accept null for an input
  // that is not connected.
  material.normal_map = ConvertLegacyNormalMap(node.GetInputNode(kNormalMap), conversion);
  material.emission = ConvertLegacyEmission(node.GetInputNode(kEmission));
  return material;
}

}  // namespace world

/*
 * Builds the catalogue entries for surface materials and for the two kinds of node that plug into
 * them, normal maps and emissions. Rows used by more than one entry are made first as local
 * constants and then copied into the entries. Each entry that outputs kMaterial has a normal map
 * socket and an emission socket, and both default to a node that switches the effect off, so a
 * plain material neither perturbs its normals nor emits light. The remaining entries output
 * kNormalMap or kEmission and are the matching nodes for those sockets. Nothing is kept between
 * calls.
 */
#include "node-types/NodeTypes.h"
#include "node-types/Rows.h"

namespace scenegraph {

// Returns a separate vector to each caller, built from constants alone. The using-enum declaration
// makes a bare name an InputId, and the other enums stay qualified. This is easy to misread for
// normal maps, where kNormalMap is the slot on a material, InputTypeId::kNormalMap is the type of
// link that slot accepts, and NodeTypeId::kNormalMap is the node that can fill it. The shared rows
// have to be declared before the return statement, which copies them by name.
std::vector<NodeInfo> MakeMaterialNodeInfos() {
  using enum InputId;
  // Listed by all seven material entries. The default is kNoNormalMap, a node without inputs,
  // instead of an absent node, so the off state is an ordinary node with the same output type as a
  // real normal map. If the default is replaced, the new node must also output kNormalMap, or it
  // won't fit the type this socket declares.
  const InputInfo normal_map = Socket(kNormalMap, "Normal Map", InputTypeId::kNormalMap, NodeTypeId::kNoNormalMap,
                                      "Perturbs the shading normals of the surface to which the material is applied.");
  // Listed by all seven material entries. The default of 1 is the fully opaque end of the scale,
  // so a material that doesn't touch this row hides what is behind it. A default of 0 would make
  // untouched materials fully transparent. FloatTexture takes no range argument, unlike Float, so
  // the meaning of 0 and 1 is given only in the description.
  const InputInfo opacity = FloatTexture(kOpacity, "Opacity", 1,
                                         "Controls the opacity or transparency of the material. 0 makes the material "
                                         "fully transparent, and 1 makes the material fully opaque.");
  // Listed by all seven material entries, and it follows the same pattern as the normal map:
  // kDisableEmission is a node without inputs that stands for no light. To make a surface glow,
  // the socket takes one of the other two nodes that output kEmission, the blackbody or the
  // diffuse emission. The power and the on switch belong to those nodes, not to the material.
  const InputInfo emission = Socket(kEmission, "Emission", InputTypeId::kEmission, NodeTypeId::kDisableEmission,
                                    "Controls the light emitted by the geometry to which the material is applied.");
  // Shared by three materials: the principled one, glass and plastic. It is a single number, not a
  // texture, so it can't vary across a surface. The lower limit of 1 is the index of vacuum, where
  // light isn't bent, and 1.5 is typical of common glass. Metal doesn't use this row; it has a
  // three-component index with a range of its own.
  const InputInfo index_of_refraction =
      Float(kIndexOfRefraction, "Index of Refraction", 1.5f, {1, 2.7f}, "Index of refraction (ior) of the material.");
  // This row and the next two belong to the emission nodes, not to the materials, and are shared
  // by the blackbody and diffuse emission entries. It starts as true, so choosing one of those
  // nodes is enough to enable emission. Switching it off keeps the node and its other settings in
  // place, unlike swapping in kDisableEmission.
  const InputInfo on = Switch(kOn, "On", true, "Turns emission on or off.");
  // Built as a socket that defaults to a kBool node, whereas the switches around it carry their
  // true or false directly. No starting value is visible in this row, because it only names the
  // node type. The description of the diffuse emission entry relies on this option, since that
  // node emits from the front side alone unless it is used.
  const InputInfo two_sided =
      Socket(kTwoSided, "Two Sided", InputTypeId::kBool, NodeTypeId::kBool, "Emission on both sides of the surface.");
  // The default of false means that an emissive surface counts as a real light in the scene.
  // Turning it on trades that for speed: the surface still looks bright, but it no longer lights
  // its surroundings. Both emission entries get a copy, so the default and the wording stay the
  // same for the two.
  const InputInfo fake_emission =
      Switch(kFakeEmission, "Fake Emission", false,
             "Gives the material the brightness of an emitter, but the geometry this material is applied to won't "
             "actually acts as a light in the scene. Using this option can reduce the render times.");

  // Input ids are reused between entries but not within one, so kRoughness has its own default per
  // material: 0.15 for metal and 0 for the others that have it. Check each entry when changing
  // such a row, as it isn't shared. The metal rows use one range for three components, so 3.97,
  // 2.38 and 1.6 must each lie within 0 to 10. The normal map's texture is a plain socket
  // defaulting to kConstantTexture, without the fallback colour that Texture rows are given.
  // Adjacent string literals are joined as they stand, so a split description needs its space
  // inside the quotes.
  return {
      {
          .type = NodeTypeId::kCoatedMaterial,
          .name = "Coated Material",
          .description = "Material that models a diffuse base layer with a glossy coating. This material can be used "
                         "to model laminated flooring, glossy paint, car paint, etc.",
          .output = InputTypeId::kMaterial,
          .inputs =
              {
                  Texture(kColor, "Color", {0.8f, 0, 0}, "Reflection for the diffuse base layer."),
                  Texture(kCoatingColor, "Coating Color", {0.8f, 0, 0}, "Reflection color for the glossy top coating."),
                  FloatTexture(kRoughness, "Roughness", 0, "Roughness of the material."),
                  normal_map,
                  opacity,
                  emission,
              },
      },
      {
          .type = NodeTypeId::kDiffuseMaterial,
          .name = "Diffuse Material",
          .description = "Diffuse reflection and transmission.",
          .output = InputTypeId::kMaterial,
          .inputs =
              {
                  Texture(kColor, "Color", {0.8f, 0, 0}, "Diffuse reflection color."),
                  normal_map,
                  opacity,
                  emission,
              },
      },
      {
          .type = NodeTypeId::kDisneyMaterial,
          .name = "Disney Material",
          .description =
              "The physical material, based on Disney's principled material, can create a broad variety of effects "
              "with only one material. This material is also known as PBR shader in other render engines.",
          .output = InputTypeId::kMaterial,
          .inputs =
              {
                  Texture(kColor, "Color", {0.8f, 0, 0},
                          "Controls the base surface color of the material. This is usually supplied via a texture."),
                  FloatTexture(kMetallic, "Metallic", 0,
                               "Controls how much the material looks like a metal. 0 is a dielectric, 1 means fully "
                               "metallic. A PBR metal map can be used as the input."),
                  FloatTexture(kRoughness, "Roughness", 0,
                               "Defines the surface roughness between the diffuse and specular responses. A PBR "
                               "Roughness map can be used for this input."),
                  normal_map,
                  opacity,
                  emission,
                  FloatTexture(kSpecularTint, "Specular Tint", 0,
                               "Controls how much the base color tints the specular highlight's color."),
                  index_of_refraction,
                  FloatTexture(kAnisotropic, "Anisotropic", 0,
                               "Controls the amount of anisotropy for specular highlights. Higher values elongate the "
                               "highlights along the tangent direction."),
                  FloatTexture(kSheen, "Sheen", 0,
                               "Controls the 'sheen' term for retro-reflection at the object's edges. Helpful in "
                               "modeling cloth."),
                  FloatTexture(kSheenTint, "Sheen Tint", 0, "Amount of tint sheen toward base color.").Hidden(),
                  FloatTexture(kClearcoat, "Clearcoat", 0,
                               "Adds a clearcoat layer on your material, for example, such as adding varnish on "
                               "floors. 0 disables the clearcoat layer, and 1 configures it at full strength."),
                  FloatTexture(kClearcoatGloss, "Clearcoat Gloss", 0,
                               "Controls the glossiness of the clearcoat layer. A value of zero produces blurry "
                               "highlights, one produces sharp highlights."),
                  Socket(kThin, "Thin", InputTypeId::kBool, NodeTypeId::kBool, "Material model for thin surfaces."),
                  FloatTexture(kSpecularTransmission, "Specular Transmission", 0,
                               "Controls contribution of glossy specular transmission"),
                  FloatTexture(kDiffuseTransmission, "Diffuse Transmission", 0,
                               "Controls how much of the diffuse scattering is reflected versus transmitted. Zero "
                               "causes only diffuse reflection and no diffuse transmission, 0.5 gives an even split "
                               "between both, and 1 gives only diffuse transmission."),
                  FloatTexture(kFlatness, "Flatness", 0,
                               "Controls a fake sub-surface effect, which flattens out the diffuse highlight to fake "
                               "some subsurface scattering and translucency.")
                      .Hidden(),
              },
      },
      {
          .type = NodeTypeId::kGlassMaterial,
          .name = "Glass Material",
          .description = "Glass material with reflection and transmission (a.k.a. refraction). Suited for materials "
                         "like glass, water, diamond, etc.",
          .output = InputTypeId::kMaterial,
          .inputs =
              {
                  Texture(kColor, "Color", {1, 1, 1}, "Color of the material's reflection."),
                  Texture(kTransmissionColor, "Transmission Color", {1, 1, 1}, "Color of the material's transmission."),
                  index_of_refraction,
                  FloatTexture(kRoughness, "Roughness", 0,
                               "Roughness texture of the specular material. Lower values mean a smoother material, and "
                               "higher values mean a rougher material."),
                  Socket(kThin, "Thin", InputTypeId::kBool, NodeTypeId::kBool,
                         "Assumes the glass as a thin sheet, without internal refraction. Use this option if glass is "
                         "modeled as single planes. Roughness is ignored for thin glass. Looks strange on curved "
                         "surfaces because there's no refraction."),
                  Socket(kTransparentShadows, "Transparent Shadows", InputTypeId::kBool, NodeTypeId::kBool,
                         "Make this glass transparent for shadow rays. This mode can speed up the rendering of indoor "
                         "scenes because it allows direct light to enter through the glass."),
                  normal_map,
                  opacity,
                  emission,
              },
      },
      {
          .type = NodeTypeId::kMetalMaterial,
          .name = "Metal Material",
          .description = "Metal material modeling metallic reflections.",
          .output = InputTypeId::kMaterial,
          .inputs =
              {
                  Float3(kMetallicIor, "Metallic IOR", {0.14282006f, 0.37414363f, 1.4394444f}, {0, 10},
                         "Index of refraction (eta) texture of the metal."),
                  Float3(kAbsorptionCoefficient, "Absorption Coefficient", {3.9747183f, 2.3806598f, 1.5998104f},
                         {0, 10}, "Absorption coefficient (k) texture of the metal."),
                  FloatTexture(kRoughness, "Roughness", 0.15f,
                               "Roughness texture of the metal. Lower values means a smoother metal, higher values "
                               "means a rougher metal."),
                  normal_map,
                  opacity,
                  emission,
              },
      },
      {
          .type = NodeTypeId::kMirrorMaterial,
          .name = "Mirror Material",
          .description = "Perfect mirror material.",
          .output = InputTypeId::kMaterial,
          .inputs =
              {
                  Texture(kColor, "Color", {1, 1, 1}, "Reflection color of the mirror."),
                  normal_map,
                  opacity,
                  emission,
              },
      },
      {
          .type = NodeTypeId::kPlasticMaterial,
          .name = "Plastic Material",
          .description = "Plastic material with diffuse and glossy Fresnel reflections.",
          .output = InputTypeId::kMaterial,
          .inputs =
              {
                  Texture(kColor, "Color", {0.8f, 0, 0}, "Diffuse reflectivity of the material."),
                  Texture(kGlossyColor, "Glossy Color", {0, 0.8f, 0}, "Glossy reflectivity of the material."),
                  FloatTexture(kRoughness, "Roughness", 0,
                               "Roughness of glossy reflections. Higher values mean a rougher material."),
                  index_of_refraction,
                  normal_map,
                  opacity,
                  emission,
              },
      },
      {
          .type = NodeTypeId::kNoNormalMap,
          .name = "No Normal Map",
          .description = "Disables normal mapping.",
          .output = InputTypeId::kNormalMap,
      },
      {
          .type = NodeTypeId::kNormalMap,
          .name = "Normal Map",
          .description = "Normal mapping gives the visual appearance of a bumpy surface by modifying the shading "
                         "normals. It doesn't modify the actual geometry.",
          .output = InputTypeId::kNormalMap,
          .inputs =
              {
                  Socket(kTexture, "Texture", InputTypeId::kTexture, NodeTypeId::kConstantTexture,
                         "Controls the shading normals of the surface the material is applied to. How the encoding is "
                         "interpreted depends on the space configuration."),
                  Float(kStrength, "Strength", 1, {0, 5}, "Controls the strength of the normal map effect."),
                  Choice(kSpace, "Space", "Tangent", {"Tangent"},
                         "Controls in which coordinate space the normals are defined.")
                      .Hidden(),
                  Switch(kFlipRed, "Flip Red", false, "Flips the red channel of the texture."),
                  Switch(kFlipGreen, "Flip Green", false, "Flips the green channel of the texture."),
                  Switch(kSwapRedAndGreen, "Swap Red and Green", false,
                         "Swaps the red and green channels of the texture."),
              },
      },
      {
          .type = NodeTypeId::kBlackbodyEmission,
          .name = "Blackbody Emission",
          .description = "Blackbody emitters are physically perfect emitters that radiate electromagnetic radiation "
                         "based on their temperature. At lower temperatures, light is emitted in the red wavelengths. "
                         "At higher temperatures, this shifts to the blue wavelengths.",
          .output = InputTypeId::kEmission,
          .inputs =
              {
                  on,
                  Float(kTemperature, "Temperature", 2000, {1500, 10000},
                        "Temperature of the blackbody in Kelvin (K)."),
                  Float(kPower, "Power", 1, {0, 1000}, "Power of the blackbody emission, expressed in Watts."),
                  two_sided,
                  fake_emission,
              },
      },
      {
          .type = NodeTypeId::kDiffuseEmission,
          .name = "Diffuse Emission",
          .description = "Emits a constant color in all directions. Only emits on the front side of the surface, "
                         "unless the two-sided option is used",
          .output = InputTypeId::kEmission,
          .inputs =
              {
                  on,
                  Socket(kColor, "Color", InputTypeId::kColor, NodeTypeId::kColor, "Color used for emission."),
                  Float(kPower, "Power", 1, {0, 1000}, "Emission power, expressed in Watts."),
                  two_sided,
                  fake_emission,
              },
      },
      {
          .type = NodeTypeId::kDisableEmission,
          .name = "Disable Emission",
          .description = "Disable emission for this material",
          .output = InputTypeId::kEmission,
      },
  };
}

}  // namespace scenegraph

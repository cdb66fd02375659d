/*
 * Builds the table of texture node types in two families, color textures that output kTexture and
 * single-value textures that output kFloatTexture. The families mirror each other for checkers,
 * constant, image, mix and Perlin noise, and reuse the same input ids, but their sockets differ in
 * type, so a float texture does not fit a color input. Texture inputs default to a constant
 * texture, whose own input is a color or a float rather than another texture, so the chain of
 * default nodes ends there. Rows that both families need are made once and copied.
 */
#include "node-types/NodeTypes.h"
#include "node-types/Rows.h"

namespace scenegraph {

// The local rows are stored as InputInfo, so the chained methods of InputRow are no longer
// available on them. A setting such as Hidden() has to be applied in the row's initializer, and
// then holds for all entries that copy the row.
std::vector<NodeInfo> MakeTextureNodeInfos() {
  using enum InputId;
  // Used by the textures that are looked up by surface (u, v): checkers and image in both
  // families, and the UV texture. It leads to UV Mapping by default, which in turn takes a 2d
  // transformation.
  const InputInfo texture_mapping = Socket(kTextureMapping, "Texture Mapping", InputTypeId::kTextureMapping2d,
                                           NodeTypeId::kUvMapping, "2-dimensional texture (u, v) coordinate mapping.");
  // Shared by both image textures, the ones here that read an image with borders. The procedural
  // textures have no use for it.
  const InputInfo wrap_mode =
      Choice(kWrapMode, "Wrap Mode", "Repeat", {"Black", "Clamp", "Repeat"},
             "Behavior when the texture coordinates fall outside the image boundaries. Black means using a black texel "
             "color for texels outside the image boundaries. Clamp means use the texel value of the nearest border "
             "texel. Repeat tiles the texture.");
  // Written with Socket rather than Switch, so the row names a default node but carries no
  // constraint and no default value of its own.
  const InputInfo invert =
      Socket(kInvert, "Invert", InputTypeId::kBool, NodeTypeId::kBool, "Inverts the values of the texture.");
  // The choices are matched as text, so renaming one means changing the default as well if it is
  // the one named there.
  const InputInfo color_space = Choice(kColorSpace, "Color Space", "Auto", {"sRGB", "Linear", "Auto"},
                                       "Specifies the color space of the image. Lumentide needs to know this to "
                                       "correctly transfer the image to linear color space used for rendering.");
  // Shared by both Perlin noise textures, so a new noise function added to the choices is offered
  // for color and float alike.
  const InputInfo type =
      Choice(kType, "Type", "Fractal", {"Fractal", "Perlin", "Turbulence"}, "Type of the noise function to use.");
  // The bounds 0 and 1 apply to both Perlin noise textures, next to a Frequency that each of them
  // writes out itself.
  const InputInfo roughness = Float(kRoughness, "Roughness", 0.5f, {0, 1}, "Controls the roughness of the noise.");
  // Has the same input id and name as the 2d mapping above but takes another type, so a UV mapping
  // does not fit here. No entry may list both, as the id would then occur twice. The noise
  // textures use this one because they are evaluated at a point in space rather than at a (u, v)
  // coordinate.
  const InputInfo texture_mapping_3d =
      Socket(kTextureMapping, "Texture Mapping", InputTypeId::kTextureMapping3d, NodeTypeId::k3dTransformationMapping,
             "3-dimensional texture coordinate mapping.");

  // The image path is a param and not an input, so it is a value of the node itself and no other
  // node is plugged in for it; kSingle marks it as one path, not an array. Colors in Texture rows
  // are RGB from 0 to 1: an untouched Checkers Texture alternates between red {1, 0, 0} and green
  // {0, 1, 0}, and its float twin between 0 and 1. The paired entries are written separately, so a
  // change to the inputs of one family must be repeated in the other unless it is made in a shared
  // row.
  return {
      {
          .type = NodeTypeId::kCheckersTexture,
          .name = "Checkers Texture",
          .description = "Procedural checkboard pattern alternating between the even and odd texture.",
          .output = InputTypeId::kTexture,
          .inputs =
              {
                  Texture(kEvenTexture, "Even Texture", {1, 0, 0}, "Even checks texture."),
                  Texture(kOddTexture, "Odd Texture", {0, 1, 0}, "Odd checks texture."),
                  texture_mapping,
              },
      },
      {
          .type = NodeTypeId::kConstantTexture,
          .name = "Constant Texture",
          .description = "Constant color texture.",
          .output = InputTypeId::kTexture,
          .inputs = {Socket(kColor, "Color", InputTypeId::kColor, NodeTypeId::kColor, "RGB color value.")},
      },
      {
          .type = NodeTypeId::kImageTexture,
          .name = "Image Texture",
          .description = "Image color texture.",
          .output = InputTypeId::kTexture,
          .params = {{ParamId::kImagePath, "Image Path", ParamTypeId::kPath, kSingle,
                      "Absolute path to the image on disk, can be unset for in-memory textures."}},
          .inputs =
              {
                  wrap_mode,
                  texture_mapping,
                  invert,
                  color_space,
              },
      },
      {
          .type = NodeTypeId::kMixTexture,
          .name = "Mix Texture",
          .description = "Mixes the values of the input textures",
          .output = InputTypeId::kTexture,
          .inputs =
              {
                  Texture(kTextureA, "Texture A", {1, 0, 0}, "First input texture."),
                  Texture(kTextureB, "Texture B", {0, 1, 0}, "Second input texture."),
                  Float(kBlendAmount, "Blend Amount", 0.5f, {0, 1},
                        "Specifies the amount of blending between the input textures."),
              },
      },
      {
          .type = NodeTypeId::kPerlinNoiseTexture,
          .name = "Perlin Noise Texture",
          .description = "Procedural noise texture mixing the input textures.",
          .output = InputTypeId::kTexture,
          .inputs =
              {
                  type,
                  Texture(kColorA, "Color A", {1, 1, 1}, "First input texture."),
                  Texture(kColorB, "Color B", {0, 0, 0}, "Second input texture."),
                  Int(kFrequency, "Frequency", 8, {1, 16},
                      "Controls the frequency content of the noise. Higher values generate finer-grained noise"),
                  roughness,
                  texture_mapping_3d,
              },
      },
      {
          .type = NodeTypeId::kUvTexture,
          .name = "Uv Texture",
          .description = "Procedural texture that visualizes the UV coordinates of a surface, handy for debugging. The "
                         "u coordinates are in the red channel, and the v coordinates are in the green channel.",
          .output = InputTypeId::kTexture,
          .inputs = {texture_mapping},
      },
      {
          .type = NodeTypeId::kFloatCheckersTexture,
          .name = "Float Checkers Texture",
          .description = "Procedural check board pattern that alternates between the even and odd texture.",
          .output = InputTypeId::kFloatTexture,
          .inputs =
              {
                  FloatTexture(kEvenTexture, "Even Texture", 0, "Even checks texture."),
                  FloatTexture(kOddTexture, "Odd Texture", 1, "Odd checks texture."),
                  texture_mapping,
              },
      },
      {
          .type = NodeTypeId::kFloatConstantTexture,
          .name = "Float Constant Texture",
          .description = "Texture with a value in the range [0, 1].",
          .output = InputTypeId::kFloatTexture,
          .inputs = {Float(kValue, "Value", 1, {0, 1}, "Constant float texture value.")},
      },
      {
          .type = NodeTypeId::kFloatImageTexture,
          .name = "Float Image Texture",
          .description = "Monochrome floating point image texture.",
          .output = InputTypeId::kFloatTexture,
          .params = {{ParamId::kImagePath, "Image Path", ParamTypeId::kPath, kSingle,
                      "Absolute path to the image on disk, can be unset for in-memory textures."}},
          .inputs =
              {
                  Choice(kChannel, "Channel", "Luminance", {"Red", "Green", "Blue", "Alpha", "Luminance"},
                         "The channel(s) that is/are converted into a floating point value."),
                  wrap_mode,
                  texture_mapping,
                  invert,
                  color_space,
              },
      },
      {
          .type = NodeTypeId::kFloatMixTexture,
          .name = "Float Mix Texture",
          .description = "Mixes the values of the input textures",
          .output = InputTypeId::kFloatTexture,
          .inputs =
              {
                  FloatTexture(kTextureA, "Texture A", 0, "First input texture."),
                  FloatTexture(kTextureB, "Texture B", 1, "Second input texture."),
                  Float(kBlendAmount, "Blend Amount", 0.5f, {0, 1},
                        "Specifies the amount of blending between the 2 textures."),
              },
      },
      {
          .type = NodeTypeId::kFloatPerlinNoiseTexture,
          .name = "Float Perlin Noise Texture",
          .description = "Procedural texture implementing the Perlin noise function",
          .output = InputTypeId::kFloatTexture,
          .inputs =
              {
                  type,
                  FloatTexture(kInputA, "Input A", 0, "First input texture."),
                  FloatTexture(kInputB, "Input B", 0, "Second input texture."),
                  Int(kFrequency, "Frequency", 8, {1, 16},
                      "Controls the frequency content of the noise, higher values generate finer-grained noise"),
                  roughness,
                  texture_mapping_3d,
              },
      },
  };
}

}  // namespace scenegraph

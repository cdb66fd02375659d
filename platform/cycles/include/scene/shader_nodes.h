#pragma once

#include <string>

#include "scene/image.h"
#include "scene/shader_graph.h"

// Every node that a shader graph can have. Members are the values of unlinked inputs; colours are linear RGB, angles
// radians.
namespace ccl {

// What each node class declares for itself.
#define CCL_SHADER_NODE(name)         \
  static const NodeType& node_type(); \
  name() : ShaderNode(node_type()) {}
#define CCL_VALUE_NODE(name) \
  CCL_SHADER_NODE(name)      \
  ShaderValue compile_value(ShaderCompiler& compiler, std::size_t output) const override
#define CCL_CLOSURE_NODE(name) \
  CCL_SHADER_NODE(name)        \
  void compile_closure(ShaderCompiler& compiler, const ShaderValue& weight) const override

// ---- Where a graph ends ----

class OutputNode final : public ShaderNode {
 public:
  CCL_SHADER_NODE(OutputNode)
};

// Writes its colour into the pass whose name equals this node's.
class OutputAOVNode final : public ShaderNode {
 public:
  CCL_SHADER_NODE(OutputAOVNode)
  float3 color{0, 0, 0};
};

// ---- Closures ----

enum ClosureDistribution {
  CLOSURE_GGX = 11,
  CLOSURE_GGX_REFRACTION = 20,
  CLOSURE_GGX_GLASS = 23,
};

class BackgroundNode final : public ShaderNode {
 public:
  CCL_CLOSURE_NODE(BackgroundNode);
  float3 color{0.8f, 0.8f, 0.8f};
  float strength = 1;
};

// Shines to both sides.
class EmissionNode final : public ShaderNode {
 public:
  CCL_CLOSURE_NODE(EmissionNode);
  float3 color{0.8f, 0.8f, 0.8f};
  float strength = 10;
};

class DiffuseBsdfNode final : public ShaderNode {
 public:
  CCL_CLOSURE_NODE(DiffuseBsdfNode);
  float3 color{0.8f, 0.8f, 0.8f};
};

class TranslucentBsdfNode final : public ShaderNode {
 public:
  CCL_CLOSURE_NODE(TranslucentBsdfNode);
  float3 color{0.8f, 0.8f, 0.8f};
};

// Lets light straight through, tinted.
class TransparentBsdfNode final : public ShaderNode {
 public:
  CCL_CLOSURE_NODE(TransparentBsdfNode);
  float3 color{1, 1, 1};
};

class GlossyBsdfNode final : public ShaderNode {
 public:
  CCL_CLOSURE_NODE(GlossyBsdfNode);
  float3 color{0.8f, 0.8f, 0.8f};
  int distribution = CLOSURE_GGX;
  float roughness = 0.5f;
};

class RefractionBsdfNode final : public ShaderNode {
 public:
  CCL_CLOSURE_NODE(RefractionBsdfNode);
  float3 color{0.8f, 0.8f, 0.8f};
  int distribution = CLOSURE_GGX_REFRACTION;
  float roughness = 0;
  float ior = 0.3f;
};

// Reflects and refracts by Fresnel. An index of 1 lets light straight through.
class GlassBsdfNode final : public ShaderNode {
 public:
  CCL_CLOSURE_NODE(GlassBsdfNode);
  float3 color{0.8f, 0.8f, 0.8f};
  int distribution = CLOSURE_GGX_GLASS;
  float roughness = 0;
  float ior = 0.3f;
};

enum MetallicFresnel { METALLIC_F82_TINT = 10 };

class MetallicBsdfNode final : public ShaderNode {
 public:
  CCL_CLOSURE_NODE(MetallicBsdfNode);
  int distribution = CLOSURE_GGX;
  int fresnel_type = METALLIC_F82_TINT;
  float3 color{0.617f, 0.577f, 0.540f};      // reflectance seen straight on
  float3 edge_tint{0.695f, 0.726f, 0.770f};  // factor on Schlick's reflectance at about 82 degrees
  float roughness = 0.5f;
  float anisotropy = 0;
  float rotation = 0;  // of the anisotropy, in full turns
};

class PrincipledBsdfNode final : public ShaderNode {
 public:
  CCL_CLOSURE_NODE(PrincipledBsdfNode);
  float3 base_color{0.8f, 0.8f, 0.8f};
  float metallic = 0;
  float roughness = 0.5f;
  float ior = 1.5f;
  float alpha = 1;
  float specular_ior_level = 0.5f;  // 0.5 leaves the reflection to the index of refraction
  float3 specular_tint{1, 1, 1};
  float anisotropic = 0;
  float anisotropic_rotation = 0;  // in full turns
  float transmission_weight = 0;
  float sheen_weight = 0;
  float sheen_roughness = 0.5f;
  float3 sheen_tint{1, 1, 1};
  float coat_weight = 0;
  float coat_roughness = 0.03f;
  float3 emission_color{1, 1, 1};
  float emission_strength = 0;
};

class MixClosureNode final : public ShaderNode {
 public:
  CCL_CLOSURE_NODE(MixClosureNode);
  float fac = 0.5f;
};

class AddClosureNode final : public ShaderNode {
 public:
  CCL_CLOSURE_NODE(AddClosureNode);
};

// ---- What a ray met ----

class TextureCoordinateNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(TextureCoordinateNode);
};

class GeometryNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(GeometryNode);
};

class LightPathNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(LightPathNode);
};

enum TangentDirection { TANGENT_UV_MAP = 1 };
enum TangentAxis { TANGENT_AXIS_Z = 2 };

// The direction in which u grows. Zero, which stands for any, on meshes without tangents.
class TangentNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(TangentNode);
  int direction_type = TANGENT_UV_MAP;
  int axis = TANGENT_AXIS_Z;
};

class FresnelNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(FresnelNode);
  float ior = 1.45f;
};

// ---- Textures ----

enum ImageProjection { IMAGE_PROJECTION_FLAT, IMAGE_PROJECTION_BOX };

class ImageTextureNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(ImageTextureNode);
  ImageHandle handle;
  int extension = EXTENSION_REPEAT;
  ustring colorspace = u_colorspace_raw;
  int projection = IMAGE_PROJECTION_FLAT;
  float projection_blend = 0;   // how far the sides of a box fade into each other, 0 to 1
  float projection_aspect = 1;  // of the image on the sides of a box: its width through its height
};

enum EnvironmentProjection { ENVIRONMENT_EQUIRECTANGULAR };

class EnvironmentTextureNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(EnvironmentTextureNode);
  ImageHandle handle;
  int interpolation = INTERPOLATION_LINEAR;
  int projection = ENVIRONMENT_EQUIRECTANGULAR;
};

enum SkyType { SKY_MULTIPLE_SCATTERING = 3 };

class SkyTextureNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(SkyTextureNode);
  int sky_type = SKY_MULTIPLE_SCATTERING;
  float ground_albedo = 0.3f;
  bool sun_disc = true;
  float sun_size = 0.009512f;  // angular diameter
  float sun_intensity = 1;
  float sun_elevation = 0.261799f;
  float sun_rotation = 0;  // 0 is +y, turning to +x
  float altitude = 100;    // metres
  float air_density = 1;
  float aerosol_density = 1;
  float ozone_density = 1;
};

class CheckerTextureNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(CheckerTextureNode);
  float3 color1{0, 0, 0};
  float3 color2{0, 0, 0};
  float scale = 1;
};

enum NoiseType { NOISE_FBM = 1 };

class NoiseTextureNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(NoiseTextureNode);
  int noise_type = NOISE_FBM;
  bool use_normalize = true;
  float scale = 1;
  float detail = 2;  // octaves after the first
  float roughness = 0.5f;
  float distortion = 0;
};

// The candela of an IES file in the direction in which light leaves, as a factor on the light's strength.
class IESLightNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(IESLightNode);
  std::string ies;  // the text of the file
  float strength = 1;
};

// ---- Vectors ----

enum MappingType { MAPPING_POINT };

// Scales, then rotates about x, y and z, then moves.
class MappingNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(MappingNode);
  int mapping_type = MAPPING_POINT;
  float3 vector{0, 0, 0};
  float3 location{0, 0, 0};
  float3 rotation{0, 0, 0};
  float3 scale{1, 1, 1};
};

enum VectorRotateType { VECTOR_ROTATE_Z = 3 };

class VectorRotateNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(VectorRotateNode);
  int rotate_type = VECTOR_ROTATE_Z;
  float3 vector{0, 0, 0};
  float3 center{0, 0, 0};
  float angle = 0;
};

enum VectorMathType { VECTOR_MATH_DOT_PRODUCT = 7 };

class VectorMathNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(VectorMathNode);
  int math_type = VECTOR_MATH_DOT_PRODUCT;
  float3 vector1{0, 0, 0};
  float3 vector2{0, 0, 0};
};

class SeparateXYZNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(SeparateXYZNode);
  float3 vector{0, 0, 0};
};

enum NormalMapSpace { NORMAL_MAP_TANGENT };

// Its colours count along the texture coordinates, or along the images that a box shows on its sides. The projection of
// those, and how they were turned and scaled, has to be the same as at their nodes.

class NormalMapNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(NormalMapNode);
  int space = NORMAL_MAP_TANGENT;
  int projection = IMAGE_PROJECTION_FLAT;
  float projection_blend = 0;
  float3 projection_rotation{0, 0, 0};
  float3 projection_scale{1, 1, 1};
  float strength = 1;
  float3 color{0.5f, 0.5f, 1};
};

// Turns the normal as a surface raised by "Height" metres would have it.
class BumpNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(BumpNode);
  float strength = 1;
  float distance = 0.1f;
  float height = 1;
};

// ---- Colours ----

class ColorNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(ColorNode);
  float3 value{0, 0, 0};
};

class BlackbodyNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(BlackbodyNode);
  float temperature = 1200;  // kelvin
};

enum MixType { MIX_BLEND };

class MixNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(MixNode);
  int mix_type = MIX_BLEND;
  float fac = 0.5f;
  float3 color1{0, 0, 0};
  float3 color2{0, 0, 0};
};

class MixColorNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(MixColorNode);
  float fac = 0.5f;
  float3 a{0, 0, 0};
  float3 b{0, 0, 0};
};

class InvertNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(InvertNode);
  float fac = 1;
  float3 color{0, 0, 0};
};

class GammaNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(GammaNode);
  float3 color{0, 0, 0};
  float gamma = 1;
};

enum ColorModel { COLOR_RGB = 0, COLOR_HSL = 2 };

class SeparateColorNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(SeparateColorNode);
  int color_type = COLOR_RGB;
  float3 color{0, 0, 0};
};

class CombineColorNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(CombineColorNode);
  int color_type = COLOR_RGB;
  float r = 0;
  float g = 0;
  float b = 0;
};

class RGBToBWNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(RGBToBWNode);
  float3 color{0, 0, 0};
};

// ---- Numbers ----

class ValueNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(ValueNode);
  float value = 0;
};

enum MathType {
  MATH_ADD = 0,
  MATH_SUBTRACT = 1,
  MATH_MULTIPLY = 2,
  MATH_SINE = 4,
  MATH_MINIMUM = 12,
  MATH_MAXIMUM = 13,
  MATH_LESS_THAN = 15,
  MATH_WRAP = 34,
  MATH_MULTIPLY_ADD = 36,
};

class MathNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(MathNode);
  int math_type = MATH_ADD;
  bool use_clamp = false;  // the result to 0..1
  float value1 = 0.5f;
  float value2 = 0.5f;
  float value3 = 0.5f;
};

enum ClampType { CLAMP_MINMAX };

class ClampNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(ClampNode);
  int clamp_type = CLAMP_MINMAX;
  float value = 1;
  float min = 0;
  float max = 1;
};

class MixFloatNode final : public ShaderNode {
 public:
  CCL_VALUE_NODE(MixFloatNode);
  float fac = 0.5f;
  float a = 0;
  float b = 0;
};

#undef CCL_CLOSURE_NODE
#undef CCL_VALUE_NODE
#undef CCL_SHADER_NODE

}  // namespace ccl

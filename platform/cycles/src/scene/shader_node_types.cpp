// The sockets of every shader node: the name for values, the name for links, the member.

#include "scene/shader_nodes.h"

namespace ccl {
namespace {

using enum OutputKind;

// Shared by the node types that can take a normal from another node. It has no member behind it,
// so a normal can be linked but not stored in the node; with no link, kNormal says what to use
// instead. Nodes find it under the link name "Normal", so a change here reaches each type that
// lists it.
const SocketType kNormalInput{"normal", "Normal", {}, SocketDefault::kNormal};
// Works like the normal above, for the two types that stretch their highlights along a direction:
// MetallicBsdfNode and PrincipledBsdfNode. Both list it after the normal.
const SocketType kTangentInput{"tangent", "Tangent", {}, SocketDefault::kTangent};

}  // namespace

// Defines the function that describes a node class. The description is a local static: it is built
// on the first call, even if several threads make that call at once, and then stays at the same
// address. That matters because the inputs and outputs of every ShaderNode keep pointers to the
// sockets in it. Self lets the macros below name a member without repeating the class; types
// without members, such as AddClosureNode, leave it unused. The variable arguments carry the list
// of inputs and then the list of outputs, and that order must be kept.
#define CCL_NODE_TYPE(node, type_name, ...)             \
  const NodeType& node::node_type() {                   \
    using Self [[maybe_unused]] = node;                 \
    static const NodeType type{type_name, __VA_ARGS__}; \
    return type;                                        \
  }

// clang-format off
#define INPUTS(...) {__VA_ARGS__}
// Each entry is a link name and the kind of value that comes out, with the kinds written short
// thanks to the using enum above. Empty brackets give an empty list, as for the two output nodes,
// which feed nothing. The order sets the positions in a node's outputs: for LightPathNode, "Is
// Camera Ray" is 0 and "Ray Length" is 3, and dump_graph numbers its ports the same way.
#define OUTPUTS(...) {__VA_ARGS__}
// An input that can be linked and also has a member to hold a value. The first name is for values
// and the second for links, and they can differ by more than case: MixColorNode has "fac" and
// "Factor", CombineColorNode has "r" and "Red". ShaderNode::input compares the link name exactly,
// so "Fac" finds the input of a MixNode but gives null for a MixColorNode. The compiler checks the
// member, but a misspelt name shows up only when something looks for it.
#define VALUE(name, link_name, member) SocketType{name, link_name, Member(&Self::member)}
// A value that can't be linked. The empty link name is what makes the constructor of ShaderNode
// pass over it, so it is in the node type's list but not among the node's inputs. GlossyBsdfNode,
// for example, describes four sockets, but its nodes have three inputs: Color at 0, Roughness at 1
// and Normal at 2. Adding a setting therefore doesn't move the inputs that can be linked. The name
// may differ from the member, as "type" does from noise_type in NoiseTextureNode.
#define SETTING(name, member) SocketType{name, "", Member(&Self::member)}
// An input with no member, so there is no value to set. The last argument names the SocketDefault
// that applies without a link: ImageTextureNode falls back to kUv, while the environment, checker
// and noise textures use kGenerated. The kClosure given here belongs to SocketDefault; the one in
// OUTPUTS is a different constant, from OutputKind.
#define LINK(name, link_name, unlinked) SocketType{name, link_name, {}, SocketDefault::unlinked}

// Every graph starts with one of these, made by the constructor of ShaderGraph. Its three inputs
// are links only, and the default scene shader is attached through "Surface", so that name must
// stay as it is. Displacement has kValue as its default, unlike the other two, which take
// closures. The types that follow use the same pattern: each member named in a VALUE or SETTING
// must exist in the class, and the class must declare node_type.
CCL_NODE_TYPE(OutputNode, "output",
  INPUTS(LINK("surface", "Surface", kClosure), LINK("volume", "Volume", kClosure), LINK("displacement", "Displacement", kValue)),
  OUTPUTS())
CCL_NODE_TYPE(OutputAOVNode, "aov_output",
  INPUTS(VALUE("color", "Color", color), SETTING("name", name)),
  OUTPUTS())

CCL_NODE_TYPE(BackgroundNode, "background_shader",
  INPUTS(VALUE("color", "Color", color), VALUE("strength", "Strength", strength)),
  OUTPUTS({"Background", kClosure}))
CCL_NODE_TYPE(EmissionNode, "emission",
  INPUTS(VALUE("color", "Color", color), VALUE("strength", "Strength", strength)),
  OUTPUTS({"Emission", kClosure}))
CCL_NODE_TYPE(DiffuseBsdfNode, "diffuse_bsdf",
  INPUTS(VALUE("color", "Color", color), kNormalInput),
  OUTPUTS({"BSDF", kClosure}))
CCL_NODE_TYPE(TranslucentBsdfNode, "translucent_bsdf",
  INPUTS(VALUE("color", "Color", color), kNormalInput),
  OUTPUTS({"BSDF", kClosure}))
CCL_NODE_TYPE(TransparentBsdfNode, "transparent_bsdf",
  INPUTS(VALUE("color", "Color", color)),
  OUTPUTS({"BSDF", kClosure}))
CCL_NODE_TYPE(GlossyBsdfNode, "glossy_bsdf",
  INPUTS(VALUE("color", "Color", color), SETTING("distribution", distribution), VALUE("roughness", "Roughness", roughness), kNormalInput),
  OUTPUTS({"BSDF", kClosure}))
CCL_NODE_TYPE(RefractionBsdfNode, "refraction_bsdf",
  INPUTS(VALUE("color", "Color", color), SETTING("distribution", distribution), VALUE("roughness", "Roughness", roughness), VALUE("IOR", "IOR", ior), kNormalInput),
  OUTPUTS({"BSDF", kClosure}))
CCL_NODE_TYPE(GlassBsdfNode, "glass_bsdf",
  INPUTS(VALUE("color", "Color", color), SETTING("distribution", distribution), VALUE("roughness", "Roughness", roughness), VALUE("IOR", "IOR", ior), kNormalInput),
  OUTPUTS({"BSDF", kClosure}))
CCL_NODE_TYPE(MetallicBsdfNode, "metallic_bsdf",
  INPUTS(SETTING("distribution", distribution), SETTING("fresnel_type", fresnel_type), VALUE("color", "Base Color", color),
         VALUE("edge_tint", "Edge Tint", edge_tint), VALUE("roughness", "Roughness", roughness), VALUE("anisotropy", "Anisotropy", anisotropy),
         VALUE("rotation", "Rotation", rotation), kNormalInput, kTangentInput),
  OUTPUTS({"BSDF", kClosure}))
CCL_NODE_TYPE(PrincipledBsdfNode, "principled_bsdf",
  INPUTS(VALUE("base_color", "Base Color", base_color), VALUE("metallic", "Metallic", metallic), VALUE("roughness", "Roughness", roughness),
         VALUE("IOR", "IOR", ior), VALUE("alpha", "Alpha", alpha), VALUE("specular_ior_level", "Specular IOR Level", specular_ior_level),
         VALUE("specular_tint", "Specular Tint", specular_tint), VALUE("anisotropic", "Anisotropic", anisotropic),
         VALUE("anisotropic_rotation", "Anisotropic Rotation", anisotropic_rotation), VALUE("transmission_weight", "Transmission Weight", transmission_weight),
         VALUE("sheen_weight", "Sheen Weight", sheen_weight), VALUE("sheen_roughness", "Sheen Roughness", sheen_roughness), VALUE("sheen_tint", "Sheen Tint", sheen_tint),
         VALUE("coat_weight", "Coat Weight", coat_weight), VALUE("coat_roughness", "Coat Roughness", coat_roughness),
         VALUE("emission_color", "Emission Color", emission_color), VALUE("emission_strength", "Emission Strength", emission_strength),
         kNormalInput, kTangentInput),
  OUTPUTS({"BSDF", kClosure}))
CCL_NODE_TYPE(MixClosureNode, "mix_closure",
  INPUTS(VALUE("fac", "Fac", fac), LINK("closure1", "Closure1", kClosure), LINK("closure2", "Closure2", kClosure)),
  OUTPUTS({"Closure", kClosure}))
CCL_NODE_TYPE(AddClosureNode, "add_closure",
  INPUTS(LINK("closure1", "Closure1", kClosure), LINK("closure2", "Closure2", kClosure)),
  OUTPUTS({"Closure", kClosure}))

CCL_NODE_TYPE(TextureCoordinateNode, "texture_coordinate",
  INPUTS(),
  OUTPUTS({"Generated", kVector}, {"UV", kVector}, {"Object", kVector}))
CCL_NODE_TYPE(GeometryNode, "geometry",
  INPUTS(),
  OUTPUTS({"True Normal", kVector}, {"Incoming", kVector}, {"Backfacing", kFloat}))
CCL_NODE_TYPE(LightPathNode, "light_path",
  INPUTS(),
  OUTPUTS({"Is Camera Ray", kFloat}, {"Is Shadow Ray", kFloat}, {"Is Reflection Ray", kFloat}, {"Ray Length", kFloat}))
CCL_NODE_TYPE(TangentNode, "tangent",
  INPUTS(SETTING("direction_type", direction_type), SETTING("axis", axis)),
  OUTPUTS({"Tangent", kVector}))
CCL_NODE_TYPE(FresnelNode, "fresnel",
  INPUTS(VALUE("IOR", "IOR", ior), kNormalInput),
  OUTPUTS({"Fac", kFloat}))

CCL_NODE_TYPE(ImageTextureNode, "image_texture",
  INPUTS(SETTING("extension", extension), SETTING("colorspace", colorspace), SETTING("projection", projection),
         SETTING("projection_blend", projection_blend), SETTING("projection_aspect", projection_aspect), LINK("vector", "Vector", kUv)),
  OUTPUTS({"Color", kColor}, {"Alpha", kFloat}))
CCL_NODE_TYPE(EnvironmentTextureNode, "environment_texture",
  INPUTS(SETTING("interpolation", interpolation), SETTING("projection", projection), LINK("vector", "Vector", kGenerated)),
  OUTPUTS({"Color", kColor}, {"Alpha", kFloat}))
CCL_NODE_TYPE(SkyTextureNode, "sky_texture",
  INPUTS(SETTING("sky_type", sky_type), SETTING("ground_albedo", ground_albedo), SETTING("sun_disc", sun_disc), SETTING("sun_size", sun_size),
         SETTING("sun_intensity", sun_intensity), SETTING("sun_elevation", sun_elevation), SETTING("sun_rotation", sun_rotation),
         SETTING("altitude", altitude), SETTING("air_density", air_density), SETTING("aerosol_density", aerosol_density),
         SETTING("ozone_density", ozone_density)),
  OUTPUTS({"Color", kColor}))
CCL_NODE_TYPE(CheckerTextureNode, "checker_texture",
  INPUTS(LINK("vector", "Vector", kGenerated), VALUE("color1", "Color1", color1), VALUE("color2", "Color2", color2), VALUE("scale", "Scale", scale)),
  OUTPUTS({"Color", kColor}, {"Fac", kFloat}))
CCL_NODE_TYPE(NoiseTextureNode, "noise_texture",
  INPUTS(SETTING("type", noise_type), SETTING("use_normalize", use_normalize), LINK("vector", "Vector", kGenerated), VALUE("scale", "Scale", scale),
         VALUE("detail", "Detail", detail), VALUE("roughness", "Roughness", roughness), VALUE("distortion", "Distortion", distortion)),
  OUTPUTS({"Fac", kFloat}, {"Color", kColor}))
CCL_NODE_TYPE(IESLightNode, "ies_light",
  INPUTS(SETTING("ies", ies), VALUE("strength", "Strength", strength)),
  OUTPUTS({"Fac", kFloat}))

CCL_NODE_TYPE(MappingNode, "mapping",
  INPUTS(SETTING("mapping_type", mapping_type), VALUE("vector", "Vector", vector), VALUE("location", "Location", location),
         VALUE("rotation", "Rotation", rotation), VALUE("scale", "Scale", scale)),
  OUTPUTS({"Vector", kVector}))
CCL_NODE_TYPE(VectorRotateNode, "vector_rotate",
  INPUTS(SETTING("rotate_type", rotate_type), VALUE("vector", "Vector", vector), VALUE("center", "Center", center), VALUE("angle", "Angle", angle)),
  OUTPUTS({"Vector", kVector}))
CCL_NODE_TYPE(VectorMathNode, "vector_math",
  INPUTS(SETTING("math_type", math_type), VALUE("vector1", "Vector1", vector1), VALUE("vector2", "Vector2", vector2)),
  OUTPUTS({"Value", kFloat}))
CCL_NODE_TYPE(SeparateXYZNode, "separate_xyz",
  INPUTS(VALUE("vector", "Vector", vector)),
  OUTPUTS({"X", kFloat}, {"Y", kFloat}, {"Z", kFloat}))
CCL_NODE_TYPE(NormalMapNode, "normal_map",
  INPUTS(SETTING("space", space), SETTING("projection", projection), SETTING("projection_blend", projection_blend),
         SETTING("projection_rotation", projection_rotation), SETTING("projection_scale", projection_scale),
         VALUE("strength", "Strength", strength), VALUE("color", "Color", color)),
  OUTPUTS({"Normal", kVector}))
CCL_NODE_TYPE(BumpNode, "bump",
  INPUTS(VALUE("strength", "Strength", strength), VALUE("distance", "Distance", distance), VALUE("height", "Height", height), kNormalInput),
  OUTPUTS({"Normal", kVector}))

CCL_NODE_TYPE(ColorNode, "color",
  INPUTS(SETTING("value", value)),
  OUTPUTS({"Color", kColor}))
CCL_NODE_TYPE(BlackbodyNode, "blackbody",
  INPUTS(VALUE("temperature", "Temperature", temperature)),
  OUTPUTS({"Color", kColor}))
CCL_NODE_TYPE(MixNode, "mix",
  INPUTS(SETTING("mix_type", mix_type), VALUE("fac", "Fac", fac), VALUE("color1", "Color1", color1), VALUE("color2", "Color2", color2)),
  OUTPUTS({"Color", kColor}))
CCL_NODE_TYPE(MixColorNode, "mix_color",
  INPUTS(VALUE("fac", "Factor", fac), VALUE("a", "A", a), VALUE("b", "B", b)),
  OUTPUTS({"Result", kColor}))
CCL_NODE_TYPE(InvertNode, "invert",
  INPUTS(VALUE("fac", "Fac", fac), VALUE("color", "Color", color)),
  OUTPUTS({"Color", kColor}))
CCL_NODE_TYPE(GammaNode, "gamma",
  INPUTS(VALUE("color", "Color", color), VALUE("gamma", "Gamma", gamma)),
  OUTPUTS({"Color", kColor}))
CCL_NODE_TYPE(SeparateColorNode, "separate_color",
  INPUTS(SETTING("color_type", color_type), VALUE("color", "Color", color)),
  OUTPUTS({"Red", kFloat}, {"Green", kFloat}, {"Blue", kFloat}))
CCL_NODE_TYPE(CombineColorNode, "combine_color",
  INPUTS(SETTING("color_type", color_type), VALUE("r", "Red", r), VALUE("g", "Green", g), VALUE("b", "Blue", b)),
  OUTPUTS({"Color", kColor}))
CCL_NODE_TYPE(RGBToBWNode, "rgb_to_bw",
  INPUTS(VALUE("color", "Color", color)),
  OUTPUTS({"Val", kFloat}))

CCL_NODE_TYPE(ValueNode, "value",
  INPUTS(SETTING("value", value)),
  OUTPUTS({"Value", kFloat}))
CCL_NODE_TYPE(MathNode, "math",
  INPUTS(SETTING("math_type", math_type), SETTING("use_clamp", use_clamp), VALUE("value1", "Value1", value1), VALUE("value2", "Value2", value2),
         VALUE("value3", "Value3", value3)),
  OUTPUTS({"Value", kFloat}))
CCL_NODE_TYPE(ClampNode, "clamp",
  INPUTS(SETTING("clamp_type", clamp_type), VALUE("value", "Value", value), VALUE("min", "Min", min), VALUE("max", "Max", max)),
  OUTPUTS({"Result", kFloat}))
CCL_NODE_TYPE(MixFloatNode, "mix_float",
  INPUTS(VALUE("fac", "Factor", fac), VALUE("a", "A", a), VALUE("b", "B", b)),
  OUTPUTS({"Result", kFloat}))
// clang-format on

}  // namespace ccl

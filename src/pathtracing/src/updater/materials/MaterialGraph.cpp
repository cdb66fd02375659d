/*
 * Turns a material into a shader graph with its surface connected, and returns with it the input
 * that a normal map can later feed. BuildMaterialGraph starts an empty graph and lets std::visit
 * pick the SurfaceBuilder overload for the kind held in material.data. The overloads create their
 * BSDF, feed it textures through MaterialTextures and link the closure to the graph's output with
 * SetSurface; water goes to BuildWater. The graph owns the nodes, so the returned input is good
 * only as long as the graph lives.
 */
#include "updater/materials/MaterialGraph.h"

#include <variant>

#include "scene/shader_nodes.h"
#include "updater/ToCcl.h"
#include "updater/materials/F82TintConductor.h"
#include "updater/materials/MaterialTextures.h"
#include "updater/materials/MathNodes.h"
#include "updater/materials/WaterGraph.h"

namespace engine {

namespace {

void SetSurface(ccl::ShaderGraph& graph, ccl::ShaderOutput* closure) {
  graph.connect(closure, graph.output()->input("Surface"));
}

// Each kind builds its own nodes into an empty graph and returns the input for the normal.
struct SurfaceBuilder {
  const world::Material& material;
  ccl::ShaderGraph& graph;
  const MaterialTextures textures;

  ccl::ShaderInput* operator()(const world::GlassMaterial& glass) const {
    auto* bsdf = graph.create_node<ccl::GlassBsdfNode>();
    bsdf->set("distribution", ccl::CLOSURE_GGX_GLASS);
    // A thin pane gets the index of the air around it, so rays pass without bending, whatever
    // glass.ior says.
    bsdf->set("IOR", glass.thin ? 1.0f : glass.ior);
    // Kept in a variable because the transparent closure takes the same tint. Null leaves both
    // nodes at their default colours.
    ccl::ShaderOutput* color = textures.Convert(material.color_id, TextureUsage::kColor);
    if (color) graph.connect(color, bsdf->input("Color"));
    textures.Connect(glass.roughness_id, TextureUsage::kRoughness, bsdf->input("Roughness"));

    SetSurface(graph, glass.transparent_shadows ? LetLightThrough(bsdf->output("BSDF"), color) : bsdf->output("BSDF"));
    return bsdf->input("Normal");
  }

  ccl::ShaderInput* operator()(const world::MetalMaterial& metal) const {
    const auto [base_color, edge_tint] = ToF82TintConductor(metal.metallic_ior, metal.absorption_coefficient);

    auto* bsdf = graph.create_node<ccl::MetallicBsdfNode>();
    bsdf->set("distribution", ccl::CLOSURE_GGX);
    bsdf->set("fresnel_type", ccl::METALLIC_F82_TINT);
    // The tint scales the reflectance seen straight on and leaves the edge factor alone: a tint of
    // 0.5 halves a base of 0.9 to 0.45.
    bsdf->set("color", ToCcl(base_color) * ToCcl(metal.tint));
    bsdf->set("edge_tint", ToCcl(edge_tint));
    textures.Connect(metal.roughness_id, TextureUsage::kRoughness, bsdf->input("Roughness"));
    // Without a texture the whole block is skipped, the rotation included: round highlights have
    // no direction to turn.
    if (ccl::ShaderOutput* anisotropy = textures.Convert(metal.anisotropy_id, TextureUsage::kColor)) {
      ConnectAnisotropy(graph, *bsdf, anisotropy, metal.aniso_rotation_degrees, "Anisotropy", "Rotation");
    }

    SetSurface(graph, bsdf->first_output());
    return bsdf->input("Normal");
  }

  ccl::ShaderInput* operator()(const world::PBRMaterial& pbr) const {
    auto* bsdf = graph.create_node<ccl::PrincipledBsdfNode>();
    // A Specular IOR Level of 0.5 is neutral in the Principled BSDF, so specular_ior gives the
    // reflectance unscaled.
    const auto set = [&](std::string_view input, float value) {
      auto* node = graph.create_node<ccl::ValueNode>();
      node->set("value", value);
      graph.connect(node->output("Value"), bsdf->input(input));
    };
    set("IOR", pbr.specular_ior);
    set("Specular IOR Level", 0.5f);

    const auto connect = [&](util::UUID texture_id, TextureUsage usage, std::string_view input) {
      textures.Connect(texture_id, usage, bsdf->input(input));
    };
    connect(material.color_id, TextureUsage::kColor, "Base Color");
    connect(pbr.metallic_id, TextureUsage::kColor, "Metallic");
    connect(pbr.roughness_id, TextureUsage::kRoughness, "Roughness");
    connect(pbr.specular_tint_id, TextureUsage::kColor, "Specular Tint");
    connect(pbr.sheen_id, TextureUsage::kColor, "Sheen Weight");
    connect(pbr.sheen_tint_id, TextureUsage::kColor, "Sheen Tint");
    connect(pbr.sheen_roughness_id, TextureUsage::kRoughness, "Sheen Roughness");
    connect(pbr.clearcoat_id, TextureUsage::kColor, "Coat Weight");
    connect(pbr.clearcoat_roughness_id, TextureUsage::kRoughness, "Coat Roughness");
    connect(pbr.transmission_id, TextureUsage::kColor, "Transmission Weight");
    // Opacity goes in here, as AddOpacity leaves Principled surfaces alone.
    connect(material.opacity_id, TextureUsage::kOpacity, "Alpha");
    if (ccl::ShaderOutput* anisotropy = textures.Convert(pbr.anisotropic_id, TextureUsage::kColor)) {
      ConnectAnisotropy(graph, *bsdf, anisotropy, pbr.aniso_rotation_degrees, "Anisotropic", "Anisotropic Rotation");
    }

    SetSurface(graph, bsdf->output("BSDF"));
    return bsdf->input("Normal");
  }

  ccl::ShaderInput* operator()(const world::WaterMaterial& water) const { return BuildWater(graph, water); }

 private:
  // Light that shines through a window would need caustics to arrive. Shadow rays and reflected ones pass instead,
  // tinted by the glass.
  ccl::ShaderOutput* LetLightThrough(ccl::ShaderOutput* glass, ccl::ShaderOutput* color) const {
    auto* light_path = graph.create_node<ccl::LightPathNode>();
    auto* transparent = graph.create_node<ccl::TransparentBsdfNode>();
    if (color) graph.connect(color, transparent->input("Color"));

    auto* mix = graph.create_node<ccl::MixClosureNode>();
    graph.connect(glass, mix->input("Closure1"));
    graph.connect(transparent->output("BSDF"), mix->input("Closure2"));
    // The flags are 0 or 1, and a factor of 1 picks Closure2. A camera ray gives max(0, 0) = 0 and
    // sees the glass; a shadow ray gives max(1, 0) = 1 and passes straight through. The maximum
    // can't exceed 1, as a sum could if both flags were set.
    graph.connect(AddMath(graph, ccl::MATH_MAXIMUM,
                          {light_path->output("Is Shadow Ray"), light_path->output("Is Reflection Ray")}),
                  mix->input("Fac"));
    return mix->output("Closure");
  }
};

}  // namespace

MaterialGraph BuildMaterialGraph(const world::Material& material, const world::RenderData& render_data,
                                 ccl::Scene& scene) {
  MaterialGraph result{std::make_unique<ccl::ShaderGraph>()};
  const SurfaceBuilder builder{material, *result.graph, MaterialTextures(render_data, scene, *result.graph)};
  // The builder must have an overload for each kind in the variant, or this doesn't compile.
  result.normal_input = std::visit(builder, material.data);
  return result;
}

}  // namespace engine

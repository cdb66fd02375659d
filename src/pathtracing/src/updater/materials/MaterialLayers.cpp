/*
 * Adds the parts that don't depend on a material's kind to a graph whose surface is already
 * connected: the normal map, the emission and the opacity. AddNormalMap works on the normal input
 * that BuildMaterialGraph returned. AddEmission and AddOpacity start from the closure at the
 * graph's output, found by GetSurface, and tell by its node whether it is a Principled BSDF, which
 * takes emission and opacity itself, or needs a further closure beside it.
 */
#include "updater/materials/MaterialLayers.h"

#include <utility>

#include "cgmath/Angle.h"
#include "logging/Check.h"
#include "scene/shader_nodes.h"
#include "updater/ToCcl.h"
#include "updater/materials/MathNodes.h"

namespace engine {

namespace {

// Gives 1 - value: the full factor makes the node turn 0.2 into 0.8.
ccl::ShaderOutput* AddInvert(ccl::ShaderGraph& graph, ccl::ShaderOutput* value) {
  auto* invert = graph.create_node<ccl::InvertNode>();
  invert->set("fac", 1);
  graph.connect(value, invert->input("Color"));
  return invert->output("Color");
}

ccl::ShaderOutput* AddColor(ccl::ShaderGraph& graph, const cgmath::RgbColor<float>& rgb) {
  auto* color = graph.create_node<ccl::ColorNode>();
  color->set("value", ToCcl(rgb));
  return color->output("Color");
}

// What the graph shows: a closure, or several that are put together.
ccl::ShaderNode& GetSurface(const ccl::ShaderGraph& graph) {
  const ccl::ShaderOutput* closure = graph.output()->input("Surface")->link;
  // Holds only after a surface was linked, so layers can't go on a bare graph.
  CHECK(closure != nullptr, "No BSDF node found connected to the output of the graph.");
  return *closure->parent;
}

// It has inputs of its own for emission and opacity.
bool IsPrincipled(const ccl::ShaderNode& node) { return node.type->name == "principled_bsdf"; }

ccl::ShaderOutput* AddEmittedColor(const world::Material& material, const MaterialTextures& textures,
                                   ccl::ShaderGraph& graph) {
  switch (material.emission.mode) {
    case world::EmissionMode::kColor:
      break;
    case world::EmissionMode::kTemperature: {
      auto* blackbody = graph.create_node<ccl::BlackbodyNode>();
      blackbody->set("temperature", material.emission.temperature_K);
      return blackbody->output("Color");
    }
    case world::EmissionMode::kTexture:
      // A material without a usable colour texture falls back to the plain emission colour below.
      if (ccl::ShaderOutput* color = textures.Convert(material.color_id, TextureUsage::kColor)) return color;
      break;
  }
  return AddColor(graph, material.emission.color);
}

}  // namespace

void AddNormalMap(const world::NormalMap& normal_map, const MaterialTextures& textures, MaterialGraph& material_graph) {
  if (!normal_map.enabled || normal_map.strength == 0) return;
  ccl::ShaderOutput* normals = textures.Convert(normal_map.normal_id, TextureUsage::kNormalMap);
  if (!normals) return;
  // Convert has found the texture, so Find can't return null here.
  const world::Texture& texture = *textures.Find(normal_map.normal_id);
  ccl::ShaderGraph& graph = *material_graph.graph;

  auto* channels = graph.create_node<ccl::SeparateColorNode>();
  channels->set("color_type", ccl::COLOR_RGB);
  graph.connect(normals, channels->input("Color"));
  ccl::ShaderOutput* red = channels->output("Red");
  ccl::ShaderOutput* green = channels->output("Green");
  // Flips apply to the channels as the image stores them, so they come before the swap: with
  // flip_red and a swap, the inverted red ends up as green.
  if (normal_map.flip_red) red = AddInvert(graph, red);
  // Green is up for OpenGL. Texture coordinates run down an image, and those of a projection run up.
  const world::BoxMapping* const box = FindBoxMapping(texture);
  if (normal_map.type == (box ? world::NormalMapType::kDirectX : world::NormalMapType::kOpenGL)) {
    green = AddInvert(graph, green);
  }
  if (normal_map.swap_red_and_green) std::swap(red, green);

  auto* color = graph.create_node<ccl::CombineColorNode>();
  color->set("color_type", ccl::COLOR_RGB);
  graph.connect(red, color->input("Red"));
  graph.connect(green, color->input("Green"));
  graph.connect(channels->output("Blue"), color->input("Blue"));
  normals = color->output("Color");

  // Where the texture is turned, its slopes must turn back into the direction of the surface's coordinates.
  if (const float rotation = GetUvRotationDegrees(texture); rotation != 0) {
    auto* rotate = graph.create_node<ccl::VectorRotateNode>();
    rotate->set("rotate_type", ccl::VECTOR_ROTATE_Z);
    // Slopes are stored around 0.5, so that is the centre to turn about. For a texture turned by
    // 90 degrees, a stored (1, 0.5) is 0.5 off in red; turned by -90 degrees it becomes (0.5, 0).
    // Blue lies along the axis and stays.
    rotate->set("center", ccl::make_float3(0.5f));
    rotate->set("angle", cgmath::DegreesToRadians(-rotation));
    graph.connect(normals, rotate->input("Vector"));
    normals = rotate->output("Vector");
  }

  auto* normal = graph.create_node<ccl::NormalMapNode>();
  normal->set("space", ccl::NORMAL_MAP_TANGENT);
  normal->set("strength", normal_map.strength);
  // A box projection goes by the position on the object, not by texture coordinates, so the node
  // needs the projection to tell which way the slopes point.
  if (box) {
    normal->set("projection", ccl::IMAGE_PROJECTION_BOX);
    normal->set("projection_blend", box->blend);
    normal->set("projection_rotation", ToRadians(box->transform.rotation));
    normal->set("projection_scale", ToCcl(box->transform.scale));
  }
  graph.connect(normals, normal->input("Color"));
  graph.connect(normal->output("Normal"), material_graph.normal_input);
}

void AddEmission(const world::Material& material, const MaterialTextures& textures, ccl::ShaderGraph& graph) {
  const world::Emission& emission = material.emission;
  if (!emission.enabled || emission.power == 0) return;
  ccl::ShaderNode& surface = GetSurface(graph);

  auto* power = graph.create_node<ccl::ValueNode>();
  power->set("value", emission.power);
  ccl::ShaderOutput* strength = power->output("Value");
  ccl::ShaderOutput* color = AddEmittedColor(material, textures, graph);

  if (emission.fake_emission) {
    auto* light_path = graph.create_node<ccl::LightPathNode>();
    // Is Camera Ray is 1 for what the camera sees directly and 0 otherwise, so the surface looks
    // bright but lights nothing around it.
    strength = AddMath(graph, ccl::MATH_MULTIPLY, {strength, light_path->output("Is Camera Ray")});
  }
  if (!emission.two_sided) {
    // Backfacing is 0 on the front, which passes A, the strength. On the back it is 1 and passes
    // B, left at its default of 0.
    auto* front_only = graph.create_node<ccl::MixFloatNode>();
    graph.connect(graph.create_node<ccl::GeometryNode>()->output("Backfacing"), front_only->input("Factor"));
    graph.connect(strength, front_only->input("A"));
    strength = front_only->output("Result");
  }

  if (IsPrincipled(surface)) {
    graph.connect(color, surface.input("Emission Color"));
    graph.connect(strength, surface.input("Emission Strength"));
    return;
  }

  auto* light = graph.create_node<ccl::EmissionNode>();
  graph.connect(color, light->input("Color"));
  graph.connect(strength, light->input("Strength"));

  // Emitted light comes on top of what the surface reflects, hence a sum and not a mix, which
  // would dim both.
  auto* sum = graph.create_node<ccl::AddClosureNode>();
  graph.connect(light->first_output(), sum->input("Closure1"));
  graph.connect(surface.first_output(), sum->input("Closure2"));
  graph.connect(sum->first_output(), graph.output()->input("Surface"));
}

void AddOpacity(const world::Material& material, const MaterialTextures& textures, ccl::ShaderGraph& graph) {
  ccl::ShaderNode& surface = GetSurface(graph);
  // The surface builder has already fed the opacity to the Alpha input. Applying it a second time
  // would make 0.5 show as 0.25.
  if (IsPrincipled(surface)) return;
  ccl::ShaderOutput* opacity = textures.Convert(material.opacity_id, TextureUsage::kOpacity);
  if (!opacity) return;

  auto* transparent = graph.create_node<ccl::TransparentBsdfNode>();
  transparent->set("color", ccl::make_float3(1));

  // The opacity is the share of Closure2: 0 gives only the transparent closure, 1 only the
  // surface, 0.25 a quarter of the surface.
  auto* mix = graph.create_node<ccl::MixClosureNode>();
  graph.connect(transparent->output("BSDF"), mix->input("Closure1"));
  graph.connect(surface.first_output(), mix->input("Closure2"));
  graph.connect(opacity, mix->input("Fac"));
  graph.connect(mix->first_output(), graph.output()->input("Surface"));
}

}  // namespace engine

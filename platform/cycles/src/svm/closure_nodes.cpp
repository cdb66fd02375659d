// The steps that each node with a closure adds to a program.

#include "scene/shader_nodes.h"
#include "svm/compiler.h"

namespace ccl {

using enum Operation;

// Nodes that have no value, or no closure, are as good as not linked.
ShaderValue ShaderNode::compile_value(ShaderCompiler&, std::size_t) const { return 0.0f; }
void ShaderNode::compile_closure(ShaderCompiler&, const ShaderValue&) const {}

void BackgroundNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  c.AddClosure(kEmission, {weight, c.Vector(*this, "Color"), c.Float(*this, "Strength")});
}

void EmissionNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  c.AddClosure(kEmission, {weight, c.Vector(*this, "Color"), c.Float(*this, "Strength")});
}

void TransparentBsdfNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  c.AddClosure(kTransparent, {weight, c.Vector(*this, "Color")});
}

void DiffuseBsdfNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  c.AddClosure(kDiffuse, {weight, c.Vector(*this, "Color"), c.Vector(*this, "Normal")});
}

void TranslucentBsdfNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  c.AddClosure(kTranslucent, {weight, c.Vector(*this, "Color"), c.Vector(*this, "Normal")});
}

void GlossyBsdfNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  c.AddClosure(kGlossy, {weight, c.Vector(*this, "Color"), c.Vector(*this, "Normal"), c.Float(*this, "Roughness")});
}

void RefractionBsdfNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  c.AddClosure(kRefraction, {weight, c.Vector(*this, "Color"), c.Vector(*this, "Normal"), c.Float(*this, "Roughness"),
                             c.Float(*this, "IOR")});
}

void GlassBsdfNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  c.AddClosure(kGlass, {weight, c.Vector(*this, "Color"), c.Vector(*this, "Normal"), c.Float(*this, "Roughness"),
                        c.Float(*this, "IOR")});
}

void MetallicBsdfNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  const ShaderValue anisotropy = c.Float(*this, "Anisotropy");
  c.AddClosure(kMetallic,
               {weight, c.Vector(*this, "Base Color"), c.Vector(*this, "Normal"), c.Float(*this, "Roughness"),
                c.Vector(*this, "Edge Tint"), anisotropy, c.Float(*this, "Rotation"),
                anisotropy.is_constant(0) ? ShaderValue(float3{}) : c.Vector(*this, "Tangent")});
}

void PrincipledBsdfNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  const ShaderValue alpha = c.Float(*this, "Alpha");
  const ShaderValue emission_color = c.Vector(*this, "Emission Color");
  const ShaderValue emission_strength = c.Float(*this, "Emission Strength");
  const ShaderValue coat = c.Float(*this, "Coat Weight"), sheen = c.Float(*this, "Sheen Weight");

  const auto add_all = [&] {
    const ShaderValue anisotropic = c.Float(*this, "Anisotropic");
    c.AddClosure(kPrincipled, {weight,
                               c.Vector(*this, "Base Color"),
                               c.Float(*this, "Metallic"),
                               c.Float(*this, "Roughness"),
                               c.Float(*this, "IOR"),
                               alpha,
                               c.Vector(*this, "Normal"),
                               c.Float(*this, "Specular IOR Level"),
                               c.Vector(*this, "Specular Tint"),
                               anisotropic,
                               c.Float(*this, "Anisotropic Rotation"),
                               anisotropic.is_constant(0) ? ShaderValue(float3{}) : c.Vector(*this, "Tangent"),
                               c.Float(*this, "Transmission Weight"),
                               coat,
                               c.Float(*this, "Coat Roughness"),
                               sheen,
                               c.Float(*this, "Sheen Roughness"),
                               c.Vector(*this, "Sheen Tint"),
                               emission_color,
                               emission_strength});
  };

  // Without a layer over it, what the surface lets through and sends out doesn't depend on the rest.
  const bool has_glow = !alpha.is_constant(1) || !(emission_strength.is_constant(0) || emission_color.is_constant(0));
  if (!has_glow) return c.IfScattering(add_all);
  if (coat.is_constant(0) && sheen.is_constant(0)) {
    c.AddClosure(kPrincipledGlow, {weight, alpha, emission_color, emission_strength});
    c.IfScattering(add_all);
  } else {
    add_all();
  }
}

void MixClosureNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  const ShaderValue fac = c.Add(kClamp, 1, {c.Float(*this, "Fac"), 0.0f, 1.0f});
  c.MixedClosures(*this, c.Add(kMultiply, 1, {weight, c.Add(kSubtract, 1, {1.0f, fac})}),
                  c.Add(kMultiply, 1, {weight, fac}));
}

void AddClosureNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  c.Closure(*this, "Closure1", weight);
  c.Closure(*this, "Closure2", weight);
}

}  // namespace ccl

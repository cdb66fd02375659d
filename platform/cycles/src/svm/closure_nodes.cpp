// The steps that each node with a closure adds to a program.

#include <cstddef>

#include "scene/shader_nodes.h"
#include "svm/compiler.h"

namespace ccl {

using enum Operation;

// Nodes that have no value, or no closure, are as good as not linked.
ShaderValue ShaderNode::compile_value(ShaderCompiler&, std::size_t) const { return 0.0f; }
void ShaderNode::compile_closure(ShaderCompiler&, const ShaderValue&) const {}

namespace {

// Emission that is known to be zero returns before the note, so it leaves neither a note nor a
// closure. A linked colour or strength isn't constant and is kept, even if it turns out to be zero
// when rendering. The note says whether weight, colour and strength are all constant.
void AddEmission(ShaderCompiler& c, const ShaderNode& node, const ShaderValue& weight) {
  const ShaderValue color = c.Vector(node, "Color"), strength = c.Float(node, "Strength");
  if (color.is_constant(0) || strength.is_constant(0)) return;
  c.NoteEmission(weight.is_constant() && color.is_constant() && strength.is_constant());
  c.AddClosure(kEmission, {weight, color, strength});
}

}  // namespace

void BackgroundNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  AddEmission(c, *this, weight);
}

void EmissionNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  AddEmission(c, *this, weight);
}

void TransparentBsdfNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  c.NoteTransparency();
  c.AddClosure(kTransparent, {weight, c.Vector(*this, "Color")});
}

void DiffuseBsdfNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  c.AddClosure(kDiffuse, {weight, c.Vector(*this, "Color"), c.Normal(*this)});
}

void TranslucentBsdfNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  c.AddClosure(kTranslucent, {weight, c.Vector(*this, "Color"), c.Normal(*this)});
}

void GlossyBsdfNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  c.AddClosure(kGlossy, {weight, c.Vector(*this, "Color"), c.Normal(*this), c.Float(*this, "Roughness")});
}

void RefractionBsdfNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  c.AddClosure(kRefraction,
               {weight, c.Vector(*this, "Color"), c.Normal(*this), c.Float(*this, "Roughness"), c.Float(*this, "IOR")});
}

void GlassBsdfNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  c.AddClosure(kGlass,
               {weight, c.Vector(*this, "Color"), c.Normal(*this), c.Float(*this, "Roughness"), c.Float(*this, "IOR")});
}

void MetallicBsdfNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  // Read ahead of the list because the last operand depends on it. With a constant 0 the tangent
  // isn't asked for, and a zero vector takes its place so that the operation still gets eight
  // operands.
  const ShaderValue anisotropy = c.Float(*this, "Anisotropy");
  c.AddClosure(kMetallic, {weight, c.Vector(*this, "Base Color"), c.Normal(*this), c.Float(*this, "Roughness"),
                           c.Vector(*this, "Edge Tint"), anisotropy, c.Float(*this, "Rotation"),
                           anisotropy.is_constant(0) ? ShaderValue(float3{}) : c.Vector(*this, "Tangent")});
}

// Chooses between three ways. An opaque surface without emission only adds its values inside
// IfScattering. One with a coat or sheen that emits or may be transparent adds them
// unconditionally. Without such a layer, a small glow closure with alpha and emission comes first,
// for all rays, and the full set follows inside IfScattering.
void PrincipledBsdfNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  using P = PrincipledParameters;
  // These five decide which way is taken, so they are read before any branch, and add_all reuses
  // them. It reads the other inputs itself, so that they are only compiled where it is called.
  const ShaderValue alpha = c.Float(*this, "Alpha");
  const ShaderValue emission_color = c.Vector(*this, "Emission Color");
  const ShaderValue emission_strength = c.Float(*this, "Emission Strength");
  const ShaderValue coat = c.Float(*this, "Coat Weight"), sheen = c.Float(*this, "Sheen Weight");

  const auto add_all = [&] {
    const ShaderValue anisotropic = c.Float(*this, "Anisotropic");
    // Pairs the byte offset of a field in PrincipledParameters with its value. Fields of the
    // nested Anisotropy need both offsets added up, that of the struct and that of the field
    // within it.
    const PrincipledValue values[] = {
        {offsetof(P, base_color), c.Vector(*this, "Base Color")},
        {offsetof(P, metallic), c.Float(*this, "Metallic")},
        {offsetof(P, roughness), c.Float(*this, "Roughness")},
        {offsetof(P, ior), c.Float(*this, "IOR")},
        {offsetof(P, alpha), alpha},
        {offsetof(P, normal), c.Normal(*this)},
        {offsetof(P, specular_ior_level), c.Float(*this, "Specular IOR Level")},
        {offsetof(P, specular_tint), c.Vector(*this, "Specular Tint")},
        {offsetof(P, anisotropy) + offsetof(Anisotropy, amount), anisotropic},
        {offsetof(P, anisotropy) + offsetof(Anisotropy, rotation), c.Float(*this, "Anisotropic Rotation")},
        {offsetof(P, anisotropy) + offsetof(Anisotropy, tangent),
         anisotropic.is_constant(0) ? ShaderValue(float3{}) : c.Vector(*this, "Tangent")},
        {offsetof(P, transmission_weight), c.Float(*this, "Transmission Weight")},
        {offsetof(P, coat_weight), coat},
        {offsetof(P, coat_roughness), c.Float(*this, "Coat Roughness")},
        {offsetof(P, sheen_weight), sheen},
        {offsetof(P, sheen_roughness), c.Float(*this, "Sheen Roughness")},
        {offsetof(P, sheen_tint), c.Vector(*this, "Sheen Tint")},
        {offsetof(P, emission_color), emission_color},
        {offsetof(P, emission_strength), emission_strength},
    };
    c.AddPrincipled(weight, values);
  };

  // Only a constant zero rules emission out: a linked strength counts as emitting whatever it
  // yields later. Likewise a linked alpha counts as transparent below.
  const bool emits = !emission_strength.is_constant(0) && !emission_color.is_constant(0);
  if (!emits && alpha.is_constant(1)) return c.IfScattering(add_all);

  // Layers dim the emission below them, so with one of them every ray needs all values.
  const bool has_layer = !coat.is_constant(0) || !sheen.is_constant(0);
  if (!alpha.is_constant(1)) c.NoteTransparency();
  if (emits) {
    // A coat or sheen makes this false even if all the emission inputs are constant, since the
    // layer dims what comes from below. With constant inputs and both layers at 0 it is true.
    c.NoteEmission(!has_layer && weight.is_constant() && alpha.is_constant() && emission_color.is_constant() &&
                   emission_strength.is_constant());
  }
  if (has_layer) {
    c.NoteNormal();
    return add_all();
  }
  c.AddClosure(kPrincipledGlow, {weight, alpha, emission_color, emission_strength});
  c.IfScattering(add_all);
}

void MixClosureNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  // Clamped so that neither weight below can turn negative and the two add up to the incoming one:
  // a weight of 0.8 with a factor of 0.25 gives 0.6 to the first closure and 0.2 to the second.
  const ShaderValue fac = c.Add(kClamp, 1, {c.Float(*this, "Fac"), 0.0f, 1.0f});
  c.MixedClosures(*this, c.Add(kMultiply, 1, {weight, c.Add(kSubtract, 1, {1.0f, fac})}),
                  c.Add(kMultiply, 1, {weight, fac}));
}

// Both closures get the full weight, not a share as in a mix: 0.5 coming in makes 0.5 for each.
void AddClosureNode::compile_closure(ShaderCompiler& c, const ShaderValue& weight) const {
  c.Closure(*this, "Closure1", weight);
  c.Closure(*this, "Closure2", weight);
}

}  // namespace ccl

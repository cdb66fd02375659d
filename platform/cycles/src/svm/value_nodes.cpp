// The steps that each node with a value adds to a program.

#include "image/texture.h"
#include "scene/shader_nodes.h"
#include "svm/compiler.h"

namespace ccl {

using enum Operation;

// ---- What a ray met ----

ShaderValue TextureCoordinateNode::compile_value(ShaderCompiler& c, std::size_t output) const {
  // Any output not named "UV" gives the object position.
  return c.Add(outputs[output].socket->link_name == "UV" ? kUv : kObjectPosition, 3, {}, {c.change()});
}

ShaderValue GeometryNode::compile_value(ShaderCompiler& c, std::size_t output) const {
  const std::string_view name = outputs[output].socket->link_name;
  if (name == "Backfacing") return c.Add(kBackFacing, 1, {});
  // Whatever is neither "Backfacing" nor "Incoming" ends up as the true normal.
  return c.Add(name == "Incoming" ? kIncoming : kTrueNormal, 3, {});
}

ShaderValue LightPathNode::compile_value(ShaderCompiler& c, std::size_t output) const {
  const std::string_view name = outputs[output].socket->link_name;
  if (name == "Ray Length") return c.Add(kRayLength, 1, {});
  // The last case is also the fallback: a name that matches neither test counts as a reflection
  // ray.
  const int kind = name == "Is Camera Ray" ? kRayCamera : name == "Is Shadow Ray" ? kRayShadow : kRayReflection;
  return c.Add(kIsRay, 1, {}, {kind});
}

ShaderValue TangentNode::compile_value(ShaderCompiler& c, std::size_t) const { return c.Add(kTangent, 3, {}); }

ShaderValue FresnelNode::compile_value(ShaderCompiler& c, std::size_t) const {
  // The inputs are evaluated before Add is entered, so whatever they add to the program stands
  // ahead of this node's own operation. The other nodes rely on the same order.
  return c.Add(kFresnel, 1, {c.Float(*this, "IOR"), c.Vector(*this, "Normal")});
}

// ---- Textures ----

namespace {

// The outputs "Color" and "Alpha" of four registers.
ShaderValue ColorOrAlpha(const ShaderValue& pixel, std::size_t output) {
  // Registers 0 to 2 are the colour and register 3 is the alpha. Any output but the first is taken
  // as alpha.
  return output == 0 ? pixel.slice(0, 3) : pixel.slice(3, 1);
}

const ShaderValue& MissingImage() {
  // The span reads four floats from x on, so the parts of kMissingImage must lie next to each
  // other in memory. Being static, the value outlives the call and can be returned by reference.
  static const ShaderValue color{std::span(&kMissingImage.x, 4)};
  return color;
}

}  // namespace

ShaderValue ImageTextureNode::compile_value(ShaderCompiler& c, std::size_t output) const {
  const std::shared_ptr<const Texture> texture = GetTexture(handle);
  // Without a texture the result is a constant, and the "Vector" input is not compiled at all.
  if (!texture) return ColorOrAlpha(MissingImage(), output);

  const ShaderValue position = c.Vector(*this, "Vector");
  const int index = c.AddTexture(texture);
  // A flat image needs just the position and the texture's index. The box projection also takes
  // its blend and aspect as operands, and the box axis as a fixed number, with -1 when the
  // compiler has none set.
  if (projection == IMAGE_PROJECTION_FLAT) return ColorOrAlpha(c.Add(kImage, 4, {position}, {index}), output);
  return ColorOrAlpha(
      c.Add(kImageBox, 4, {position, projection_blend, projection_aspect}, {index, c.box_axis().value_or(-1)}), output);
}

ShaderValue EnvironmentTextureNode::compile_value(ShaderCompiler& c, std::size_t output) const {
  const std::shared_ptr<const Texture> texture = GetTexture(handle);
  if (!texture) return ColorOrAlpha(MissingImage(), output);
  const ShaderValue direction = c.Vector(*this, "Vector");
  // The direction goes both to the operation and to AddEnvironment, so the registered entry
  // belongs to this pair of texture and direction, not to the texture alone.
  return ColorOrAlpha(c.Add(kEnvironment, 4, {direction}, {c.AddEnvironment(texture, direction)}), output);
}

ShaderValue SkyTextureNode::compile_value(ShaderCompiler& c, std::size_t) const {
  return c.Add(kSky, 3, {}, {c.AddSky(*this)});
}

ShaderValue CheckerTextureNode::compile_value(ShaderCompiler& c, std::size_t output) const {
  const ShaderValue fac = c.Add(kChecker, 1, {c.Vector(*this, "Vector"), c.Float(*this, "Scale")});
  // The factor is an output of its own. The colours are compiled only when the colour output is
  // asked for.
  if (output == 1) return fac;
  // Color1 takes the place that Color2 has in MixNode, so the factor works the other way round:
  // the value at which MixNode gives Color2 gives Color1 here.
  return c.Add(kMixColor, 3, {fac, c.Vector(*this, "Color2"), c.Vector(*this, "Color1")});
}

ShaderValue NoiseTextureNode::compile_value(ShaderCompiler& c, std::size_t output) const {
  // Output 0 is a single number, any other a colour of three. Both read the same five inputs,
  // while use_normalize is fixed when the shader is compiled.
  return c.Add(output == 0 ? kNoise : kNoiseColor, output == 0 ? 1 : 3,
               {c.Vector(*this, "Vector"), c.Float(*this, "Scale"), c.Float(*this, "Detail"),
                c.Float(*this, "Roughness"), c.Float(*this, "Distortion")},
               {use_normalize});
}

ShaderValue IESLightNode::compile_value(ShaderCompiler& c, std::size_t) const {
  std::shared_ptr<const IESFile> file = c.resources().GetIes(ies);
  // A text that can't be loaded gives a constant 0, whatever "Strength" says, and adds no
  // operation.
  if (!file) return 0.0f;
  return c.Add(kIes, 1, {c.Float(*this, "Strength")}, {c.AddIes(std::move(file))});
}

// ---- Vectors ----

ShaderValue MappingNode::compile_value(ShaderCompiler& c, std::size_t) const {
  // The matrix is a value of its own, twelve numbers wide, which the second operation applies to
  // the point.
  const ShaderValue matrix =
      c.Add(kMappingMatrix, 12, {c.Vector(*this, "Location"), c.Vector(*this, "Rotation"), c.Vector(*this, "Scale")});
  return c.Add(kTransformPoint, 3, {c.Vector(*this, "Vector"), matrix});
}

ShaderValue VectorRotateNode::compile_value(ShaderCompiler& c, std::size_t) const {
  return c.Add(kRotateZ, 3, {c.Vector(*this, "Vector"), c.Vector(*this, "Center"), c.Float(*this, "Angle")});
}

ShaderValue VectorMathNode::compile_value(ShaderCompiler& c, std::size_t) const {
  return c.Add(kDotProduct, 1, {c.Vector(*this, "Vector1"), c.Vector(*this, "Vector2")});
}

ShaderValue SeparateXYZNode::compile_value(ShaderCompiler& c, std::size_t output) const {
  // Adds no operation of its own: output 0, 1 or 2 picks that component of the input, so the
  // outputs must stay in the order x, y, z.
  return c.Vector(*this, "Vector").slice(static_cast<int>(output), 1);
}

ShaderValue NormalMapNode::compile_value(ShaderCompiler& c, std::size_t) const {
  if (projection == IMAGE_PROJECTION_FLAT) {
    return c.Add(kNormalMap, 3, {c.Vector(*this, "Color"), c.Float(*this, "Strength")});
  }
  // The location is left at zero, so the matrix holds just the rotation and scale of the
  // projection.
  const ShaderValue matrix = c.Add(kMappingMatrix, 12, {float3{}, projection_rotation, projection_scale});
  // "Color" is compiled three times, once for each axis of the box, and one operation joins the
  // three results. The operands go in the order of the axes 0, 1, 2.
  return c.Add(kNormalMapBox, 3,
               {c.VectorOfBoxAxis(*this, "Color", 0), c.VectorOfBoxAxis(*this, "Color", 1),
                c.VectorOfBoxAxis(*this, "Color", 2), c.Float(*this, "Strength"), projection_blend, matrix});
}

ShaderValue BumpNode::compile_value(ShaderCompiler& c, std::size_t) const {
  // "Height" is compiled in place and again for two places aside, since a slope can only come from
  // differences between heights. The nodes behind that input can therefore cost up to three times
  // as much.
  return c.Add(kBump, 3,
               {c.Float(*this, "Height"), c.FloatAside(*this, "Height", 1), c.FloatAside(*this, "Height", 2),
                c.Vector(*this, "Normal"), c.Float(*this, "Strength"), c.Float(*this, "Distance")});
}

// ---- Colours ----

ShaderValue ColorNode::compile_value(ShaderCompiler&, std::size_t) const { return value; }

ShaderValue BlackbodyNode::compile_value(ShaderCompiler& c, std::size_t) const {
  return c.Add(kBlackbody, 3, {c.Float(*this, "Temperature")});
}

ShaderValue MixNode::compile_value(ShaderCompiler& c, std::size_t) const {
  // The same operation and operand order as in MixColorNode. Only the names of the inputs differ.
  return c.Add(kMixColor, 3, {c.Float(*this, "Fac"), c.Vector(*this, "Color1"), c.Vector(*this, "Color2")});
}

ShaderValue MixColorNode::compile_value(ShaderCompiler& c, std::size_t) const {
  return c.Add(kMixColor, 3, {c.Float(*this, "Factor"), c.Vector(*this, "A"), c.Vector(*this, "B")});
}

ShaderValue InvertNode::compile_value(ShaderCompiler& c, std::size_t) const {
  const ShaderValue fac = c.Float(*this, "Fac");
  // A factor known to be 0 leaves the colour as it is, so the operation is saved. A linked factor
  // that merely turns out as 0 while rendering still goes through kInvert.
  return fac.is_constant(0) ? c.Vector(*this, "Color") : c.Add(kInvert, 3, {fac, c.Vector(*this, "Color")});
}

ShaderValue GammaNode::compile_value(ShaderCompiler& c, std::size_t) const {
  return c.Add(kGamma, 3, {c.Vector(*this, "Color"), c.Float(*this, "Gamma")});
}

ShaderValue SeparateColorNode::compile_value(ShaderCompiler& c, std::size_t output) const {
  ShaderValue parts = c.Vector(*this, "Color");
  // For HSL the three numbers become hue, saturation and lightness before one is picked. Any other
  // colour type is split as it is, without an operation.
  if (color_type == COLOR_HSL) parts = c.Add(kRgbToHsl, 3, {parts});
  return parts.slice(static_cast<int>(output), 1);
}

ShaderValue CombineColorNode::compile_value(ShaderCompiler& c, std::size_t) const {
  const ShaderValue parts = c.Add(kPack, 3, {c.Float(*this, "Red"), c.Float(*this, "Green"), c.Float(*this, "Blue")});
  // In HSL mode the inputs "Red", "Green" and "Blue" carry hue, saturation and lightness, which
  // explains the conversion after packing.
  return color_type == COLOR_HSL ? c.Add(kHslToRgb, 3, {parts}) : parts;
}

ShaderValue RGBToBWNode::compile_value(ShaderCompiler& c, std::size_t) const {
  return c.Add(kLuminance, 1, {c.Vector(*this, "Color")});
}

// ---- Numbers ----

ShaderValue ValueNode::compile_value(ShaderCompiler&, std::size_t) const { return value; }

ShaderValue MathNode::compile_value(ShaderCompiler& c, std::size_t) const {
  // Inputs are compiled on demand, so one that the chosen operation doesn't use, such as "Value2"
  // for a sine, adds nothing to the program.
  const auto value = [&](std::string_view name) { return c.Float(*this, name); };
  const auto compute = [&]() -> ShaderValue {
    switch (math_type) {
      case MATH_ADD:
        return c.Add(kAdd, 1, {value("Value1"), value("Value2")});
      case MATH_SUBTRACT:
        return c.Add(kSubtract, 1, {value("Value1"), value("Value2")});
      case MATH_MULTIPLY:
        return c.Add(kMultiply, 1, {value("Value1"), value("Value2")});
      case MATH_SINE:
        return c.Add(kSine, 1, {value("Value1")});
      case MATH_MINIMUM:
        return c.Add(kMinimum, 1, {value("Value1"), value("Value2")});
      case MATH_MAXIMUM:
        return c.Add(kMaximum, 1, {value("Value1"), value("Value2")});
      case MATH_LESS_THAN:
        return c.Add(kLessThan, 1, {value("Value1"), value("Value2")});
      case MATH_WRAP:
        return c.Add(kWrap, 1, {value("Value1"), value("Value2"), value("Value3")});
      case MATH_MULTIPLY_ADD:
        return c.Add(kMultiplyAdd, 1, {value("Value1"), value("Value2"), value("Value3")});
      default:
        // A type without a case above becomes a constant 0, and none of its inputs are compiled.
        return 0.0f;
    }
  };
  // The clamp is a second operation on the result: 0.7 + 0.6 gives 1.3, which then becomes 1.
  return use_clamp ? c.Add(kClamp, 1, {compute(), 0.0f, 1.0f}) : compute();
}

ShaderValue ClampNode::compile_value(ShaderCompiler& c, std::size_t) const {
  // The limits are inputs like the value and may vary from point to point. They are passed on as
  // they come, without putting them in order.
  return c.Add(kClamp, 1, {c.Float(*this, "Value"), c.Float(*this, "Min"), c.Float(*this, "Max")});
}

ShaderValue MixFloatNode::compile_value(ShaderCompiler& c, std::size_t) const {
  return c.Add(kMix, 1, {c.Float(*this, "Factor"), c.Float(*this, "A"), c.Float(*this, "B")});
}

}  // namespace ccl

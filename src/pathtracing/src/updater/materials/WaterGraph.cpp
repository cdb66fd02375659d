/*
 * Builds the node graph of a water surface and links it to the graph's output. BuildWater clamps
 * the material, sets up refraction, reflection and Fresnel, and bends their normals with a bump
 * node fed by the height from AddHeight. MixClosures then layers haze and reflection on top, and a
 * last mix chooses by ray type between this surface and the absorbing one from AddAbsorption. No
 * picture is computed here: the functions create and link nodes, so the C++ arithmetic is fixed
 * while building and the rest runs per shading point.
 */
#include "updater/materials/WaterGraph.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <string_view>

#include "cgmath/Angle.h"
#include "scene/shader_nodes.h"
#include "updater/materials/MathNodes.h"

namespace engine {

namespace {

constexpr float kWaterIor = 1.33f;

// Waves of several directions and lengths, each one where its channel of a noise lets it be, make a surface that never
// repeats. All of them follow from the main swell.
struct Wave {
  float turn_degrees;
  float length;
  float slope;
  float phase;
  std::string_view mask_channel;
};
constexpr Wave kWaves[] = {
    {0, 1.0f, 1.0f, 0.0f, "Red"},      {21, 0.73f, 0.75f, 1.7f, "Green"}, {-29, 0.61f, 0.70f, 4.1f, "Blue"},
    {47, 0.47f, 0.50f, 2.6f, "Green"}, {-58, 0.38f, 0.40f, 5.3f, "Red"},  {9, 0.86f, 0.60f, 0.9f, "Blue"},
};
constexpr float kSteepestSwell = 0.1f * 1.1750938f;  // slope at full strength
constexpr float kSteepestRipples = 0.1f * 1.2f;

// The scale is the inverse of the size, so features of 0.5 m get a scale of 2. Normalizing keeps
// the result around 0.5 within 0 to 1, on which the offsets in AddHeight rely.
ccl::NoiseTextureNode* AddNoise(ccl::ShaderGraph& graph, ccl::ShaderOutput* position, float size, float detail,
                                float roughness = 0.5f) {
  auto* noise = graph.create_node<ccl::NoiseTextureNode>();
  noise->set("type", ccl::NOISE_FBM);
  noise->set("use_normalize", true);
  noise->set("scale", 1 / size);
  noise->set("detail", detail);
  noise->set("roughness", roughness);
  noise->set("distortion", 0);
  graph.connect(position, noise->input("Vector"));
  return noise;
}

// In metres.
ccl::ShaderOutput* AddHeight(ccl::ShaderGraph& graph, const world::WaterMaterial& water) {
  ccl::ShaderOutput* position = graph.create_node<ccl::TextureCoordinateNode>()->output("Object");
  ccl::ShaderOutput* phase_noise = AddNoise(graph, position, water.wave_size_m * 1.7f, 1)->output("Fac");
  auto* masks = graph.create_node<ccl::SeparateColorNode>();
  graph.connect(AddNoise(graph, position, water.wave_size_m * 1.9f, 0)->output("Color"), masks->input("Color"));

  // Starts as a constant and becomes a node output with the first wave. The returned output is
  // therefore set as long as kWaves has an entry.
  Operand height = 0.0f;
  for (const Wave& wave : kWaves) {
    const float frequency = 2 * std::numbers::pi_v<float> / (water.wave_size_m * wave.length);
    const float direction = cgmath::DegreesToRadians(water.wave_direction_deg + wave.turn_degrees);

    auto* travelled = graph.create_node<ccl::VectorMathNode>();
    travelled->set("math_type", ccl::VECTOR_MATH_DOT_PRODUCT);
    // The dot product projects the position onto the direction of travel and gives an angle in
    // radians. With z at 0, height does not move the waves.
    travelled->set("vector2", ccl::make_float3(frequency * std::cos(direction), frequency * std::sin(direction), 0));
    graph.connect(position, travelled->input("Vector1"));
    // Noise from 0 to 1 becomes a shift of -1.1 to 1.1 radians around the wave's own phase, which
    // bends the crests: 0.5 * 2.2 - 1.1 = 0 leaves them in place.
    ccl::ShaderOutput* phase = AddMath(graph, ccl::MATH_MULTIPLY_ADD, {phase_noise, 2.2f, wave.phase - 1.1f});
    ccl::ShaderOutput* x = AddMath(graph, ccl::MATH_ADD, {travelled->output("Value"), phase});

    // Steeper on one side than a plain sine.
    ccl::ShaderOutput* bent = AddMath(graph, ccl::MATH_MULTIPLY_ADD, {AddMath(graph, ccl::MATH_SINE, {x}), -0.4f, x});
    // The angle x - 0.4 sin x advances at a rate of 1 - 0.4 cos x. The rising flank at x = 0 thus
    // has slope 0.6 and the falling one at pi has 1.4, while crests still reach 1.
    ccl::ShaderOutput* swell = AddMath(graph, ccl::MATH_SINE, {bent});

    ccl::ShaderOutput* mask = AddMath(graph, ccl::MATH_MULTIPLY_ADD, {masks->output(wave.mask_channel), 4.0f, -1.5f});
    // The clamp sits on the node that owns the output. Noise up to 0.375 gives 0 and hides the
    // wave, 0.5 gives half of it, and from 0.625 on it has its full height. Without the clamp, low
    // noise would turn the wave upside down.
    mask->parent->set("use_clamp", true);

    // A sine of amplitude A and frequency f has slope A * f, so dividing by the frequency keeps
    // the steepness equal for long and short waves. At strength 1, a main swell of 2 m has f =
    // 3.14 and an amplitude of 0.1175 / 3.14 = 0.037 m.
    const float amplitude = water.wave_strength * kSteepestSwell * wave.slope / frequency;
    height =
        AddMath(graph, ccl::MATH_MULTIPLY_ADD, {AddMath(graph, ccl::MATH_MULTIPLY, {swell, mask}), amplitude, height});
  }

  if (water.wave_detail > 0) {
    // Ripples are a quarter of the swell, but between 3 and 15 cm: a swell of 0.4 m gives 0.1 m,
    // one of 1 m is held at 0.15 m.
    const float size = std::clamp(water.wave_size_m * 0.25f, 0.03f, 0.15f);
    auto* ripples = AddNoise(graph, position, size, water.wave_detail * 4 + 1, 0.55f);
    const float amplitude = size * water.wave_strength * kSteepestRipples * water.wave_detail;
    height = AddMath(graph, ccl::MATH_MULTIPLY_ADD, {ripples->output("Fac"), amplitude, height});
  }
  return height.output;
}

// A share of 0 shows the first closure, 1 the second. The share may be a node output, which is
// linked, or a constant, which is set on the node.
ccl::ShaderOutput* MixClosures(ccl::ShaderGraph& graph, ccl::ShaderOutput* first, ccl::ShaderOutput* second,
                               Operand share_of_second) {
  auto* mix = graph.create_node<ccl::MixClosureNode>();
  graph.connect(first, mix->input("Closure1"));
  graph.connect(second, mix->input("Closure2"));
  if (share_of_second.output) {
    graph.connect(share_of_second.output, mix->input("Fac"));
  } else {
    mix->set("fac", share_of_second.value);
  }
  return mix->output("Closure");
}

// Lets light through, tinted by the water that it has crossed on its way up to the surface.
ccl::ShaderOutput* AddAbsorption(ccl::ShaderGraph& graph, ccl::ShaderOutput* ray_length, ccl::float3 tint,
                                 float clarity_m) {
  auto* incoming = graph.create_node<ccl::SeparateXYZNode>();
  graph.connect(graph.create_node<ccl::GeometryNode>()->output("Incoming"), incoming->input("Vector"));
  // Incoming points from the surface back to where the ray came from, so a negative Z means that
  // the ray rose from below. The comparison yields 1 or 0, and the product below keeps the ray's
  // length or drops it.
  ccl::ShaderOutput* comes_from_below = AddMath(graph, ccl::MATH_LESS_THAN, {incoming->output("Z"), 0.0f});
  ccl::ShaderOutput* way = AddMath(graph, ccl::MATH_MULTIPLY, {comes_from_below, ray_length});

  auto* transmittance = graph.create_node<ccl::GammaNode>();
  transmittance->set("color", tint);
  // The tint is raised to the power of 2 * way / clarity_m. With a tint of 0.5 and a clarity of 4
  // m, a way of 2 m lets 0.5 through and one of 4 m 0.25. From above the power is 0, which gives
  // white and leaves the light unchanged.
  graph.connect(AddMath(graph, ccl::MATH_MULTIPLY, {way, 2 / clarity_m}), transmittance->input("Gamma"));

  auto* transparent = graph.create_node<ccl::TransparentBsdfNode>();
  graph.connect(transmittance->output("Color"), transparent->input("Color"));
  return transparent->output("BSDF");
}

}  // namespace

ccl::ShaderInput* BuildWater(ccl::ShaderGraph& graph, const world::WaterMaterial& material) {
  // Later steps must read this copy, not the argument, since wave_size_m and clarity_m are used as
  // divisors.
  const world::WaterMaterial water = world::Clamped(material);
  // No power of black lets any light through.
  const ccl::float3 tint{std::max(water.tint.r, 0.001f), std::max(water.tint.g, 0.001f),
                         std::max(water.tint.b, 0.001f)};

  auto* refraction = graph.create_node<ccl::RefractionBsdfNode>();
  refraction->set("distribution", ccl::CLOSURE_GGX_REFRACTION);
  refraction->set("IOR", kWaterIor);
  refraction->set("roughness", water.surface_roughness * 0.3f);
  refraction->set("color", ccl::make_float3(1));

  auto* reflection = graph.create_node<ccl::GlossyBsdfNode>();
  reflection->set("distribution", ccl::CLOSURE_GGX);
  reflection->set("roughness", water.surface_roughness);
  reflection->set("color", ccl::make_float3(1));

  auto* fresnel = graph.create_node<ccl::FresnelNode>();
  fresnel->set("IOR", kWaterIor);

  ccl::ShaderInput* normal_input = reflection->input("Normal");
  if (water.wave_strength > 0) {
    auto* waves = graph.create_node<ccl::BumpNode>();
    waves->set("strength", 1);
    // The height is in metres already, so distance and strength stay at 1 and do not scale it.
    waves->set("distance", 1);
    graph.connect(AddHeight(graph, water), waves->input("Height"));
    for (ccl::ShaderNode* node : std::initializer_list<ccl::ShaderNode*>{reflection, refraction, fresnel}) {
      graph.connect(waves->output("Normal"), node->input("Normal"));
    }
    // With waves, a normal map has to enter through the bump node, which adds the waves to it and
    // hands the result to all three nodes.
    normal_input = waves->input("Normal");
  }

  ccl::ShaderOutput* body = refraction->output("BSDF");
  if (water.turbidity > 0) {
    auto* haze = graph.create_node<ccl::TranslucentBsdfNode>();
    haze->set("color", tint);
    // Even at a turbidity of 1, a share of 0.15 stays refracted.
    body = MixClosures(graph, body, haze->output("BSDF"), water.turbidity * 0.85f);
  }
  // The setting caps the Fresnel share instead of scaling it. With a cap of 0.5, the 2 % seen from
  // straight above stay as they are, and only flat angles are cut to 0.5.
  ccl::ShaderOutput* reflected_share = AddMath(graph, ccl::MATH_MINIMUM, {fresnel->output("Fac"), water.reflection});
  ccl::ShaderOutput* surface = MixClosures(graph, body, reflection->output("BSDF"), reflected_share);

  // Only the camera sees a surface. Other rays pass it: light would hardly find its way through the refraction.
  auto* light_path = graph.create_node<ccl::LightPathNode>();
  ccl::ShaderOutput* absorption = AddAbsorption(graph, light_path->output("Ray Length"), tint, water.clarity_m);
  graph.connect(MixClosures(graph, absorption, surface, light_path->output("Is Camera Ray")),
                graph.output()->input("Surface"));
  return normal_input;
}

}  // namespace engine

/*
 * Runs a compiled shader as a list of steps over a flat array of float registers, and fills a
 * closure list with what the shaded point emits, reflects or lets through. EvaluateShader sets up
 * the registers, puts the constants in the last of them and hands the code to RunSteps, which
 * decodes one step after another. Steps pass values on by register number alone, so their order
 * matters: an operand has to be written before it is read. The helpers above RunSteps hold the
 * longer calculations, and the image and normal map steps for boxes share BoxWeights and
 * FindBoxSide so that both agree on the sides.
 */
#include "svm/evaluate.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <vector>

#include "image/texture.h"
#include "kernel/bsdf/fresnel.h"
#include "kernel/geometry/place_normal.h"
#include "sky/sky_texture.h"
#include "svm/color.h"
#include "svm/noise.h"
#include "svm/operation.h"
#include "util/ies.h"
#include "util/math.h"

namespace ccl {
namespace {

// Stands in for change 0, so that steps can add a change without asking whether there is one.
const ShadingPoint::Change kNoChange{};

const ShadingPoint::Change& ChangeAside(const ShadingPoint& point, int change) {
  return change == 1 ? point.dx : change == 2 ? point.dy : kNoChange;
}

// Within 1e-5 for the angles of waves and patterns.
float Sine(float x) {
  // Written as a negation so that what is no number also goes to std::sin. The limit keeps the
  // count of half turns below about 3200, well within an int.
  if (!(std::fabs(x) < 1e4f)) return std::sin(x);
  // Counts half turns, which leaves a rest between about -pi/2 and pi/2, where the short series is
  // accurate.
  const float turns = std::nearbyint(x * (1 / kPi));
  const auto rest = static_cast<float>(x - turns * 3.14159265358979);  // in double, so that nothing is lost
  const float r2 = rest * rest;
  const float series = -0.16666667f + r2 * (8.3333310e-3f + r2 * (-1.98407e-4f + r2 * 2.7525562e-6f));
  const float sine = rest + rest * r2 * series;
  // Each half turn flips the sign. For x = 4, turns is 1 and the rest 0.858, whose sine 0.757
  // becomes -0.757.
  return static_cast<int>(turns) & 1 ? -sine : sine;
}

// The end that counts stays in the range: (low, high] or [low, high), as the order of the ends says.
float Wrap(float value, float end1, float end2) {
  // The range is negative if end1 is the lower end, and this decides which end counts: end2
  // belongs to the range, end1 doesn't. With ends 1 and 0, a value of 1 gives 0; with ends 0 and
  // 1, a value of 0 gives 1. In both cases 2.25 gives 0.25.
  const float range = end1 - end2;
  // Equal ends would divide by zero, so they give that end itself.
  return range != 0 ? value - range * std::floor((value - end2) / range) : end2;
}

float3 Gamma(float3 color, float exponent) {
  // Zero and negative values pass unchanged, as a power of them can be infinite or no number.
  const auto raise = [&](float value) { return value > 0 ? std::pow(value, exponent) : value; };
  return {raise(color.x), raise(color.y), raise(color.z)};
}

bool Checker(float3 position, float scale) {
  // A surface that lies on the border of two cells belongs to one of them, whatever the rounding.
  const auto cell = [&](float value) {
    // The small shift and shrink move whole numbers off the border: 0 falls in cell 0, 1 also in
    // cell 0, and -1 in cell -1. The clamp keeps the value within what a long long can hold, as
    // the conversion is undefined beyond that.
    return static_cast<long long>(std::floor(std::clamp((value * scale + 1e-6f) * 0.999999f, -1e15f, 1e15f)));
  };
  // Has to come before the cells are computed, since the clamp lets through what is no number.
  if (!is_finite(position * scale)) return false;
  // The lowest bit of the combined cells is the parity of their sum, for negative cells too: cells
  // 2, -1 and 0 give true.
  return ((cell(position.x) ^ cell(position.y) ^ cell(position.z)) & 1) != 0;
}

// Scale, then turn about x, y and z, then move.
Transform MappingMatrix(float3 location, float3 rotation, float3 scale) {
  const float cx = std::cos(rotation.x), cy = std::cos(rotation.y), cz = std::cos(rotation.z);
  const float sx = std::sin(rotation.x), sy = std::sin(rotation.y), sz = std::sin(rotation.z);
  // The rotations multiplied as z * y * x, with each column scaled by one axis and the location as
  // the last column. With a scale of 2 on x and a quarter turn about z, the point (1, 0, 0) lands
  // on (0, 2, 0) before the move.
  return {{cy * cz * scale.x, (sx * sy * cz - cx * sz) * scale.y, (cx * sy * cz + sx * sz) * scale.z, location.x},
          {cy * sz * scale.x, (sx * sy * sz + cx * cz) * scale.y, (cx * sy * sz - sx * cz) * scale.z, location.y},
          {-sy * scale.x, sx * cy * scale.y, cx * cy * scale.z, location.z}};
}

float3 RotateZ(float3 vector, float3 center, float angle) {
  // Turns in radians from x towards y and leaves z as it is: (2, 0, 5) about (1, 0, 0) by pi/2
  // gives (1, 1, 5).
  const float3 from_center = vector - center;
  const float c = std::cos(angle), s = std::sin(angle);
  return float3{from_center.x * c - from_center.y * s, from_center.x * s + from_center.y * c, from_center.z} + center;
}

// How much each axis of a box counts, by the share that the normal has in it. Two sides fade into each other over the
// range of the blend around the edge between them, and all three around the corner.
std::array<float, 3> BoxWeights(float3 normal, float blend) {
  std::array<float, 3> shares{std::fabs(normal.x), std::fabs(normal.y), std::fabs(normal.z)};
  const float sum = shares[0] + shares[1] + shares[2];
  // A normal without length has no shares to divide up, so the z axis takes it all.
  if (!(sum > 0)) return {0, 0, 1};
  for (float& share : shares) share /= sum;

  // The weights are divided by the blend below, so it must stay above zero.
  blend = std::clamp(blend, 1e-4f, 1.0f);
  float& least = *std::ranges::min_element(shares);
  // True near a corner, where even the least share is large enough to count. The three results add
  // up to 1: with a blend of 0.5, three shares of 1/3 give (0.833 - 0.5) / 1 = 1/3 each.
  if (least * (3 - blend) > 1 - blend) {
    for (float& share : shares) share = (share * (3 - blend) - (1 - blend)) / (2 * blend);
  } else {
    // Must be taken before the least share is cleared, as that is a reference into the same array.
    // The other two are then measured against each other, and their weights add up to 1. For
    // shares 0.6, 0.3 and 0.1 with a blend of 0.5, others is 0.9 and the weights become 0.833,
    // 0.167 and 0.
    const float others = 1 - least;
    least = 0;
    for (float& share : shares) share = saturate((share / others - 0.5f * (1 - blend)) / blend);
  }
  return shares;
}

// Along which axes an image's coordinates grow on the side of a box that faces along one axis, as the normal does.
struct BoxSide {
  float3 u, v;
  bool is_reversed;  // u runs against its axis
};
BoxSide FindBoxSide(int axis, float3 normal) {
  // The tests differ by axis so that u, v and the outward direction are right-handed on all six
  // sides. Changing one of them alone would mirror the image on that side as seen from outside.
  const bool is_reversed = axis == 0 ? normal.x < 0 : axis == 1 ? normal.y > 0 : normal.z > 0;
  const float sign = is_reversed ? -1.0f : 1.0f;
  if (axis == 0) return {{0, sign, 0}, {0, 0, 1}, is_reversed};
  if (axis == 1) return {{sign, 0, 0}, {0, 0, 1}, is_reversed};
  return {{0, sign, 0}, {1, 0, 0}, is_reversed};
}

// The image from the six sides of a box, each shown where the surface faces it; or from the two on one axis alone.
float4 SampleBox(const Texture& texture, float3 p, float3 normal, float blend, float aspect, int only_axis) {
  const std::array<float, 3> weights = BoxWeights(normal, blend);
  float4 sum;
  for (int axis = 0; axis < 3; ++axis) {
    // A side without weight costs no texture lookup.
    if (!(weights[axis] > 0) || (only_axis >= 0 && only_axis != axis)) continue;
    const BoxSide side = FindBoxSide(axis, normal);
    // A reversed u runs from 0 to -1 over the unit box; adding 1 brings it back to 0..1, so 0.25
    // along the axis reads the image at 0.75.
    const float4 pixel = texture.Sample(dot(p, side.u) + (side.is_reversed ? 1 : 0), dot(p, side.v) * aspect);
    // A single side is returned unweighted, which suits kNormalMapBox: it takes one colour for
    // each axis and applies the weights itself.
    if (axis == only_axis) return pixel;
    const float weight = weights[axis];
    sum = {sum.x + pixel.x * weight, sum.y + pixel.y * weight, sum.z + pixel.z * weight, sum.w + pixel.w * weight};
  }
  return sum;
}

float3 BendNormal(const ShadingPoint& point, float3 outward, float strength) {
  // The map belongs to the outside of the surface; its inside shows the same relief from behind.
  const float3 mapped = safe_normalize(point.back_facing ? -outward : outward, point.normal);
  // Negative strengths count as 0, but there is no upper limit, so a strength above 1 bends
  // further than the map says.
  return safe_normalize(mix(point.normal, mapped, std::max(strength, 0.0f)), point.normal);
}

float3 ApplyNormalMap(const ShadingPoint& point, float3 color, float strength) {
  // Colours store directions from -1..1 as 0..1. The usual flat colour (0.5, 0.5, 1) becomes (0,
  // 0, 1) and leaves only the third axis of the map.
  const float3 bend = color * 2.0f - float3{1, 1, 1};
  return BendNormal(point, point.map_axes[0] * bend.x + point.map_axes[1] * bend.y + point.map_axes[2] * bend.z,
                    strength);
}

// For an image from the sides of a box: each bends the normal along its own u and v, as these lie on the surface.
float3 ApplyBoxNormalMap(const ShadingPoint& point, const std::array<float3, 3>& colors, float strength, float blend,
                         const Transform& object_to_image) {
  // The bend is worked out in object space, and without this matrix there is no way back to the
  // world.
  if (!point.object_to_world) return point.normal;
  const float3 normal = point.object_normal;
  const auto along_surface = [&](float3 image_axis) {
    // The transposed matrix gives the direction in object space in which this image coordinate
    // grows. Taking off its part along the normal lays it onto the surface; if nothing is left, it
    // is zero and bends nothing.
    const float3 direction = transform_direction_transposed(object_to_image, image_axis);
    return safe_normalize(direction - normal * dot(direction, normal), {});
  };

  // These weights match those of SampleBox only if both steps get the same blend.
  const std::array<float, 3> weights = BoxWeights(normal, blend);
  float3 outward;
  for (int axis = 0; axis < 3; ++axis) {
    if (!(weights[axis] > 0)) continue;
    const BoxSide side = FindBoxSide(axis, normal);
    const float3 bend = colors[axis] * 2.0f - float3{1, 1, 1};
    // The sum needn't have unit length, because BendNormal normalizes it.
    outward += (along_surface(side.u) * bend.x + along_surface(side.v) * bend.y + normal * bend.z) * weights[axis];
  }
  return BendNormal(point, PlaceNormal(*point.object_to_world, outward), strength);
}

// Mikkelsen, "Bump Mapping Unparametrized Surfaces on the GPU".
float3 ApplyBump(const ShadingPoint& point, const float heights[3], float3 normal, float strength, float distance) {
  const float3 right = cross(point.dy.position, normal), up = cross(normal, point.dx.position);
  const float area = dot(point.dx.position, right);
  // Without an area there is no slope to measure, for instance if the point has no changes or they
  // lie on one line.
  if (!(std::fabs(area) > 0)) return normal;

  // Differences of height towards dx and dy become a slope along the surface, still multiplied by
  // the area.
  const float3 slope = (right * (heights[1] - heights[0]) + up * (heights[2] - heights[0])) * distance;
  // Scaling the normal by the area avoids dividing the slope by it, and the sign corrects for dx
  // and dy that run the other way round. With unit steps along x and y, a normal along z and a
  // height that rises by 1 towards dx, the result is (-1, 0, 1) normalized, leaning 45 degrees
  // away from the rise.
  const float3 bumped = safe_normalize(normal * std::fabs(area) - slope * std::copysign(1.0f, area), normal);
  return KeepReflectionAbove(point, safe_normalize(mix(normal, bumped, saturate(strength)), normal));
}

}  // namespace

// Here code must point at the start of a step and end just behind the last one. Results are stored
// after the operands were read, so a step may write over its own operands.
void RunSteps(const std::uint16_t* code, const std::uint16_t* end, float* registers, const ShaderProgram& program,
              const ShadingPoint& point, ClosureList& closures) {
  // Operands of the current step, counted from the one behind the result.
  const auto number = [&](int i) -> float { return registers[code[2 + i]]; };
  // A vector operand takes one word in the code, the number of the first of three registers in a
  // row.
  const auto vector = [&](int i) -> float3 {
    const float* first = registers + code[2 + i];
    return {first[0], first[1], first[2]};
  };
  // Reads twelve registers row by row, the layout in which kMappingMatrix stores its result.
  const auto transform = [&](int i) -> Transform {
    const float* m = registers + code[2 + i];
    return {{m[0], m[1], m[2], m[3]}, {m[4], m[5], m[6], m[7]}, {m[8], m[9], m[10], m[11]}};
  };
  const auto set = [&](float value) { registers[code[1]] = value; };
  const auto set3 = [&](float3 value) { std::memcpy(registers + code[1], &value, sizeof(value)); };
  const auto set4 = [&](float4 value) { std::memcpy(registers + code[1], &value, sizeof(value)); };

  // Closures have no result: their operands begin one earlier. What isn't a number stays out of them.
  const auto closure_number = [&](int i) -> float {
    const float value = registers[code[1 + i]];
    return std::isfinite(value) ? value : 0;
  };
  const auto closure_vector = [&](int i) -> float3 {
    const float* first = registers + code[1 + i];
    const float3 value{first[0], first[1], first[2]};
    return is_finite(value) ? value : float3{0, 0, 0};
  };
  // A normal with a component that isn't finite has become zero by now, so it also falls back to
  // the point's own.
  const auto closure_normal = [&](int i) {
    const float3 normal = closure_vector(i);
    return is_zero(normal) ? point.normal : safe_normalize(normal, point.normal);
  };
  // Relies on the closures having their weight first and their colour second.
  const auto tinted_weight = [&] { return closure_vector(1) * closure_number(0); };

  while (code < end) {
    switch (static_cast<Operation>(code[0])) {
      case Operation::kAdd:
        set(number(0) + number(1));
        // The length of a step is the operation, the result and one word for each operand, here 1
        // + 1 + 2. A wrong length would make the loop read operands as operations.
        code += 4;
        break;
      case Operation::kSubtract:
        set(number(0) - number(1));
        code += 4;
        break;
      case Operation::kMultiply:
        set(number(0) * number(1));
        code += 4;
        break;
      case Operation::kSine:
        set(Sine(number(0)));
        code += 3;
        break;
      case Operation::kMinimum:
        set(std::min(number(0), number(1)));
        code += 4;
        break;
      case Operation::kMaximum:
        set(std::max(number(0), number(1)));
        code += 4;
        break;
      case Operation::kLessThan:
        set(number(0) < number(1) ? 1.0f : 0.0f);
        code += 4;
        break;
      case Operation::kWrap:
        set(Wrap(number(0), number(1), number(2)));
        code += 5;
        break;
      case Operation::kMultiplyAdd:
        set(number(0) * number(1) + number(2));
        code += 5;
        break;
      // The maximum is applied last and wins if the ends are swapped: 5 between 3 and 1 gives 1.
      case Operation::kClamp:
        set(std::min(std::max(number(0), number(1)), number(2)));
        code += 5;
        break;
      case Operation::kMix:
        set(mix(number(1), number(2), saturate(number(0))));
        code += 5;
        break;

      case Operation::kPack:
        set3({number(0), number(1), number(2)});
        code += 5;
        break;
      case Operation::kMixColor:
        set3(mix(vector(1), vector(2), saturate(number(0))));
        code += 5;
        break;
      case Operation::kInvert:
        // Unlike the factor of the mixing steps, this one isn't limited to 0..1.
        set3(mix(vector(1), float3{1, 1, 1} - vector(1), number(0)));
        code += 4;
        break;
      case Operation::kGamma:
        set3(Gamma(vector(0), number(1)));
        code += 4;
        break;
      case Operation::kRgbToHsl:
        set3(RgbToHsl(vector(0)));
        code += 3;
        break;
      case Operation::kHslToRgb:
        set3(HslToRgb(vector(0)));
        code += 3;
        break;
      case Operation::kLuminance:
        set(luminance(vector(0)));
        code += 3;
        break;
      case Operation::kAverage:
        set(reduce_add(vector(0)) / 3);
        code += 3;
        break;
      case Operation::kBlackbody:
        set3(BlackbodyColor(number(0)));
        code += 3;
        break;
      case Operation::kMappingMatrix: {
        const Transform matrix = MappingMatrix(vector(0), vector(1), vector(2));
        // Fills twelve registers from the result on, so the compiler has to reserve that many.
        std::memcpy(registers + code[1], &matrix, sizeof(matrix));
        code += 5;
        break;
      }
      case Operation::kTransformPoint:
        set3(transform_point(transform(1), vector(0)));
        code += 4;
        break;
      case Operation::kRotateZ:
        set3(RotateZ(vector(0), vector(1), number(2)));
        code += 5;
        break;
      case Operation::kDotProduct:
        set(dot(vector(0), vector(1)));
        code += 4;
        break;

      case Operation::kChecker:
        set(Checker(vector(0), number(1)) ? 1.0f : 0.0f);
        code += 4;
        break;
      case Operation::kNoise:
      case Operation::kNoiseColor: {
        // The flag in code[7] is a plain number in the code and not a register, as it can't vary
        // from point to point.
        const NoiseSettings settings{number(2), number(3), number(4), code[7] != 0};
        // Scaling comes before the noise distorts the position, so the distortion is measured in
        // the scaled space.
        const float3 position = vector(0) * number(1);
        if (static_cast<Operation>(code[0]) == Operation::kNoise) {
          set(FractalNoise(position, settings));
        } else {
          set3(FractalNoiseColor(position, settings));
        }
        code += 8;
        break;
      }

      case Operation::kImage: {
        const float3 position = vector(0);
        set4(program.textures[code[3]]->Sample(position.x, position.y));
        code += 4;
        break;
      }
      case Operation::kImageBox:
        // The axis is stored unsigned, so -1 stands in the code as 65535; the cast to 16 signed
        // bits brings it back.
        set4(SampleBox(*program.textures[code[5]], vector(0), point.object_normal, number(1), number(2),
                       static_cast<std::int16_t>(code[6])));
        code += 7;
        break;
      case Operation::kEnvironment:
        set4(program.textures[code[3]]->SampleDirection(vector(0)));
        code += 4;
        break;
      case Operation::kSky:
        set3(program.skies[code[2]]->Sample(point.position));
        code += 3;
        break;
      case Operation::kIes:
        set(number(0) * program.ies_files[code[3]]->evaluate(point.object_incoming));
        code += 4;
        break;

      case Operation::kNormal:
        set3(point.normal);
        code += 2;
        break;
      case Operation::kTrueNormal:
        set3(point.geometric_normal);
        code += 2;
        break;
      case Operation::kIncoming:
        set3(point.incoming);
        code += 2;
        break;
      case Operation::kTangent:
        set3(point.tangent);
        code += 2;
        break;
      case Operation::kUv: {
        // Changes 1 and 2 shift the coordinates to the neighbouring places, so that the same graph
        // can yield the three heights that kBump compares.
        const float2 uv = point.uv + ChangeAside(point, code[2]).uv;
        set3({uv.x, uv.y, 0});
        code += 3;
        break;
      }
      case Operation::kObjectPosition:
        set3(point.object_position + ChangeAside(point, code[2]).object_position);
        code += 3;
        break;
      case Operation::kBackFacing:
        set(point.back_facing ? 1.0f : 0.0f);
        code += 2;
        break;
      // One matching bit is enough if the step names several kinds of ray.
      case Operation::kIsRay:
        set(point.ray & code[2] ? 1.0f : 0.0f);
        code += 3;
        break;
      case Operation::kRayLength:
        set(point.ray_length);
        code += 2;
        break;

      case Operation::kNormalMap:
        set3(ApplyNormalMap(point, vector(0), number(1)));
        code += 4;
        break;
      case Operation::kNormalMapBox:
        set3(ApplyBoxNormalMap(point, {vector(0), vector(1), vector(2)}, number(3), number(4), transform(5)));
        code += 8;
        break;
      case Operation::kBump: {
        const float heights[3] = {number(0), number(1), number(2)};
        set3(ApplyBump(point, heights, vector(3), number(4), number(5)));
        code += 8;
        break;
      }
      case Operation::kFresnel: {
        // The lower limit keeps the reciprocal finite. From behind, light leaves the material, so
        // the ratio is turned round: 1.5 becomes 0.667.
        const float ior = std::max(number(0), 1e-5f);
        set(FresnelDielectric(std::fabs(dot(point.incoming, vector(1))), point.back_facing ? 1 / ior : ior));
        code += 4;
        break;
      }

      case Operation::kSkipIfZero:
        // The distance counts from the end of this step: 10 moves on by 13 words. A value that
        // isn't finite counts as zero and skips too. Registers that the skipped steps would have
        // written stay as they were, so later steps mustn't depend on them.
        code += closure_number(0) == 0 ? 3 + code[2] : 3;
        break;
      case Operation::kSkipUnlessScattering:
        // This step has no operand in a register, so the distance already stands in code[1].
        code += closures.wants_bsdf ? 2 : 2 + code[1];
        break;

      case Operation::kEmission:
        AddEmission(closures, tinted_weight() * closure_number(2));
        code += 4;
        break;
      case Operation::kTransparent:
        AddTransparent(closures, tinted_weight());
        code += 3;
        break;
      case Operation::kDiffuse:
        AddDiffuse(closures, point, tinted_weight(), closure_normal(2));
        code += 4;
        break;
      case Operation::kTranslucent:
        AddTranslucent(closures, point, tinted_weight(), closure_normal(2));
        code += 4;
        break;
      case Operation::kGlossy:
        AddGlossy(closures, point, tinted_weight(), closure_normal(2), closure_number(3));
        code += 5;
        break;
      case Operation::kRefraction:
        AddRefraction(closures, point, tinted_weight(), closure_normal(2), closure_number(3), closure_number(4));
        code += 6;
        break;
      case Operation::kGlass:
        AddGlass(closures, point, tinted_weight(), closure_normal(2), closure_number(3), closure_number(4));
        code += 6;
        break;
      case Operation::kMetallic:
        // The weight goes in without the colour, because the colour is an argument of its own
        // here, next to the edge tint.
        AddMetallic(closures, point, make_float3(closure_number(0)), closure_normal(2), closure_number(3),
                    closure_vector(1), closure_vector(4), {closure_number(5), closure_number(6), closure_vector(7)});
        code += 9;
        break;
      case Operation::kPrincipled: {
        // A copy, since the program is shared between threads and the replacements below hold for
        // this point alone.
        PrincipledParameters parameters = program.principled[code[2]];
        const int count = code[3];
        // Pairs of a place and a register follow the four fixed words.
        const std::uint16_t* changes = code + 4;
        for (int i = 0; i < count; ++i, changes += 2) {
          const float value = registers[changes[1]];
          const float number = std::isfinite(value) ? value : 0;
          // Places are counted in floats from the start of the parameters, and a pair replaces one
          // float, so a whole colour or vector takes three pairs. Reordering the members of
          // PrincipledParameters shifts what these places mean.
          std::memcpy(reinterpret_cast<char*>(&parameters) + changes[0] * sizeof(float), &number, sizeof(number));
        }
        // Must follow the replacements, as these may have set the normal.
        parameters.normal = is_zero(parameters.normal) ? point.normal : safe_normalize(parameters.normal, point.normal);
        AddPrincipled(closures, point, make_float3(closure_number(0)), parameters);
        // The length varies, and changes now points behind the last pair: three pairs make a step
        // of 4 + 6 = 10 words.
        code = changes;
        break;
      }
      case Operation::kPrincipledGlow:
        // When scattering is wanted, the step does nothing, so that glow isn't added on top of a
        // full kPrincipled.
        if (!closures.wants_bsdf) {
          // Whatever isn't set here keeps its default, since the operands carry just the alpha and
          // the emission.
          PrincipledParameters p;
          p.normal = point.normal;
          p.alpha = closure_number(1);
          p.emission_color = closure_vector(2);
          p.emission_strength = closure_number(3);
          AddPrincipled(closures, point, make_float3(closure_number(0)), p);
        }
        code += 5;
        break;
      case Operation::kAov:
        // Replaces the value instead of adding to it, so the last such step that runs decides.
        closures.aov = closure_vector(0);
        code += 2;
        break;
    }
  }
}

// Too large to be copied to every place that asks.
[[gnu::noinline]] void EvaluateShader(const ShaderProgram& program, const ShadingPoint& point, ClosureList& closures) {
  // Up to this count, 2 KiB of floats, the registers live on the stack and a shading call needs no
  // allocation for them.
  constexpr std::size_t kUsualRegisters = 512;
  // Starts without values, so a step may only read constants and what earlier steps have written.
  std::array<float, kUsualRegisters> usual_registers;
  std::vector<float> many_registers;
  float* registers = usual_registers.data();
  if (static_cast<std::size_t>(program.register_count) > kUsualRegisters) {
    many_registers.resize(static_cast<std::size_t>(program.register_count));
    registers = many_registers.data();
  }
  // The compiler numbers constants from the end: with 20 registers and 3 constants they fill 17,
  // 18 and 19. The register count must therefore include them.
  std::copy(program.constants.begin(), program.constants.end(),
            registers + program.register_count - program.constants.size());
  RunSteps(program.code.data(), program.code.data() + program.code.size(), registers, program, point, closures);
}

}  // namespace ccl

/*
 * Turns light data without triangles into a Lamp for sampling and an Emitter that sums up how it
 * looks from afar. MakeLamp has to run first, since the other functions read the frame, sizes and
 * scales that it leaves in the Lamp. SampleLamp picks a direction towards the lamp and
 * IntersectLamp finds the lamp along a given ray; both take the pdf from the same cone or visible
 * patch. LampRadiance turns the LampPoint that either one filled into light and runs the shader
 * program where the emission isn't constant.
 */
#include "kernel/light/lamp.h"

#include <algorithm>
#include <optional>

#include "kernel/geometry/shading_point.h"
#include "kernel/sampling/solid_angle.h"
#include "svm/program.h"
#include "util/ies.h"

namespace ccl {
namespace {

float Smoothstep(float x) {
  x = saturate(x);
  return x * x * (3 - 2 * x);
}

// The part of an area light that shines on a place, if any does. With a narrow spread only what is straight ahead does.
std::optional<VisiblePatch> VisiblePart(const Lamp& lamp, const Receiver& receiver) {
  // In the lamp's frame local.z is the height of the receiver above the face, and negative behind
  // it.
  const float3 local = lamp.frame.ToLocal(receiver.position - lamp.position);
  float x0 = -0.5f * lamp.size_u, x1 = -x0, y0 = -0.5f * lamp.size_v, y1 = -y0;
  if (lamp.tan_spread > 0 && !lamp.ellipse) {
    // Light leaves at most at tan_spread to the side, so only a square around the foot of the
    // receiver counts. With a width of 2, tan_spread 0.5 and a receiver at x 0.8 and height 1, x
    // runs from 0.3 to 1. Ellipses stay whole here; LampRadiance darkens what lies outside their
    // spread.
    const float reach = local.z * lamp.tan_spread;
    x0 = std::max(x0, local.x - reach), x1 = std::min(x1, local.x + reach);
    y0 = std::max(y0, local.y - reach), y1 = std::min(y1, local.y + reach);
  }
  // Behind the face, or so close to its plane that rounding decides the side, nothing is visible.
  // Crossed borders mean that the spread misses the lamp.
  if (local.z <= receiver.position_error || x0 >= x1 || y0 >= y1) return std::nullopt;
  return VisiblePatch(lamp.frame.ToWorld({x0 - local.x, y0 - local.y, -local.z}), lamp.frame.x * (x1 - x0),
                      lamp.frame.y * (y1 - y0), lamp.ellipse ? VisiblePatch::kEllipse : VisiblePatch::kRectangle);
}

// One minus the cosine of the radius under which a sphere is seen; from inside all directions lead to it.
float SphereCone(float radius, float distance) {
  if (distance <= radius) return 2;
  // sin² / (1 + cos) equals 1 - cos, but doesn't cancel out for small, distant spheres. Radius 1
  // at distance 2 gives 0.25 / 1.866 = 0.134.
  const float sine2 = sqr(radius / distance);
  return sine2 / (1 + safe_sqrt(1 - sine2));
}

// Distance to the near side of a sphere, or to the far side from within.
bool MeetSphere(float3 to_center, float radius, float3 direction, float& distance) {
  // The direction must have unit length: `along` is then the way to the point nearest the center,
  // and `reach` half the chord through the sphere.
  const float along = dot(to_center, direction);
  const float reach2 = sqr(radius) - len_squared(to_center - direction * along);
  if (reach2 < 0) return false;
  const float reach = std::sqrt(reach2);
  // With the center 3 ahead and radius 1 this gives 2, the near side. From within, with the center
  // 0.5 ahead, it gives 1.5, the far side. A sphere behind yields a negative distance and is
  // rejected.
  distance = along > reach ? along - reach : along + reach;
  return distance > 0;
}

// What the lamp's program sends from one of its places along the way to it.
float3 ProgramEmission(const Lamp& lamp, float3 position, const LampPoint& point, ClosureList& scratch) {
  ShadingPoint shading;
  shading.position = position;
  shading.object_position = transform_point(lamp.world_to_object, position);
  shading.incoming = -point.direction;
  // Only area lights have a face of their own; other lamps count as facing whoever looks at them.
  shading.normal = shading.geometric_normal = lamp.type == LightType::kArea ? lamp.frame.z : -point.direction;
  shading.object_incoming = safe_normalize(transform_direction(lamp.world_to_object, shading.incoming));
  shading.ray = kRayToLight;
  shading.ray_length = point.distance;
  scratch.Clear();
  scratch.wants_bsdf = false;
  EvaluateShader(*lamp.program, shading, scratch);
  return scratch.emission;
}

// Tells how the light of a lamp with a profile is spread. Other programs count as shining evenly.
void SpreadOut(const Transform& object_to_world, const Lamp& lamp, Emitter& emitter) {
  // These bounds replace those that MakeLamp took from the shape, and they stay unless a single
  // profile with a narrow beam is found below.
  emitter.cos_normals = -1;
  emitter.cos_emission = 0;
  if (lamp.program->ies_files.size() != 1) return;

  const IESFile::Beam& beam = lamp.program->ies_files[0]->beam();
  const auto to_world = [&](float3 direction) {
    return safe_normalize(transform_direction(object_to_world, direction), {0, 0, -1});
  };
  // What else the program multiplies the profile by doesn't depend on the direction.
  ClosureList scratch;
  // A LampPoint's direction leads towards the lamp, hence the minus: the program is asked for the
  // light that leaves along the brightest direction.
  const float3 emission = ProgramEmission(lamp, lamp.position, {.direction = -to_world(beam.brightest)}, scratch);
  const float highest = lamp.program->ies_files[0]->evaluate(beam.brightest);
  if (!(highest > 0)) {
    emitter.intensity = 0;
    return;
  }
  // Dividing by the profile's peak leaves the program's own factor. An emission of 50 where the
  // profile has 200 gives 0.25, which then scales the level inside the beam.
  const float scale = luminance(emission) / highest;
  emitter.intensity *= scale * beam.inside;
  if (beam.cos_spread <= 0) return;

  emitter.axis = to_world(beam.axis);
  emitter.cos_normals = 1;
  emitter.cos_emission = beam.cos_spread;
  emitter.stray = beam.outside / beam.inside;
}

}  // namespace

Emitter MakeLamp(const LightData& light, const ShaderProgram& program, Lamp& lamp) {
  const Transform& place = light.object_to_world;
  const float3 x = transform_column(place, 0), y = transform_column(place, 1);
  const float3 z = safe_normalize(transform_column(place, 2), {0, 0, 1});
  lamp.type = light.type;
  lamp.visibility = light.visibility;
  lamp.position = transform_column(place, 3);
  lamp.frame = FrameAround(-z);
  lamp.radiance = light.strength;
  lamp.world_to_object = transform_inverse(place);

  Emitter emitter;
  emitter.intensity = 1;
  switch (light.type) {
    case LightType::kBackground:
      return {};  // the background is always sampled by its brightness
    case LightType::kDistant: {
      lamp.frame = FrameAround(z);
      const float radius = std::clamp(0.5f * light.angle, 0.0f, 0.5f * kPi);
      // Below this radius one_minus_cos stays 0, and the lamp is a single direction whose radiance
      // holds the irradiance itself.
      if (radius > 1e-4f) {
        lamp.one_minus_cos = 2 * sqr(std::sin(0.5f * radius));
        // A cone of even radiance brings π sin²(radius) times that radiance as irradiance.
        // Dividing by it here and putting it into the intensity makes both come out at the light's
        // strength.
        lamp.radiance *= 1 / (kPi * sqr(std::sin(radius)));
        emitter.intensity = kPi * sqr(std::sin(radius));
      }
      break;
    }
    case LightType::kPoint:
    case LightType::kSpot:
      lamp.radiance *= 1 / (4 * kPi);
      if (light.size > 1e-5f) {
        lamp.radius = light.size;
        // From afar a sphere looks like a disk of area π r². The radiance is divided by that area
        // and the intensity multiplied by it, so the size changes how concentrated the light is
        // but not how strong.
        lamp.radiance *= 1 / (kPi * sqr(lamp.radius));
        emitter.intensity = kPi * sqr(lamp.radius);
      }
      if (light.type == LightType::kSpot) {
        lamp.cos_cone = std::cos(0.5f * std::clamp(light.spot_angle, 1e-3f, 2 * kPi));
        // Brightness is full where the cosine exceeds cos_cone by 1 / cone_scale. A spot_angle of
        // 120 degrees with spot_smooth 0.5 has cos_cone 0.5 and scale 4, so it is full from cosine
        // 0.75 on. The lower bound allows a spot_smooth of 0.
        lamp.cone_scale = 1 / std::max((1 - lamp.cos_cone) * light.spot_smooth, 1e-6f);
        emitter.axis = lamp.frame.z;
        emitter.cos_normals = 1;
        emitter.cos_emission = lamp.cos_cone;
      }
      emitter.box = {lamp.position - make_float3(lamp.radius), lamp.position + make_float3(lamp.radius)};
      break;
    case LightType::kArea: {
      lamp.size_u = std::max(std::abs(light.size_u) * len(x), 1e-5f);
      lamp.size_v = std::max(std::abs(light.size_v) * len(y), 1e-5f);
      lamp.ellipse = light.ellipse;
      emitter.intensity = lamp.size_u * lamp.size_v * (light.ellipse ? kPi / 4 : 1);
      // With `normalize` the area cancels out of the intensity: strength 12 on 2 by 3 metres gives
      // radiance 0.5 and, times the area, intensity 3.
      lamp.radiance *= light.normalize ? 0.25f / emitter.intensity : 0.25f;

      // The face is where the sides lie, whatever a skewed transform does to the third axis.
      const float3 face = safe_normalize(cross(x, y), z);
      // Of the two normals of the face the one against the third axis is taken, as lamps shine
      // along -z. If the sides span no plane, `face` is z itself and the frame still points to -z.
      lamp.frame = FrameAround(dot(face, z) > 0 ? -face : face, x);
      const float half_spread = 0.5f * std::max(light.spread, 0.01f);
      // Close to a half space the tangent grows without bound, so tan_spread stays 0, which
      // elsewhere means no limit.
      if (half_spread < 0.5f * kPi - 1e-3f) {
        lamp.tan_spread = std::tan(half_spread);
        // The falloff tan_spread - tan(angle), weighted by the cosine, integrates to π (tan h - h)
        // for half spread h. Dividing by tan h - h keeps the power of the full spread: at h = 45
        // degrees the scale is 4.66.
        lamp.spread_scale = 1 / (lamp.tan_spread - half_spread);
        emitter.cos_emission = std::cos(half_spread);
      }
      emitter.axis = lamp.frame.z;
      emitter.cos_normals = 1;
      for (const float u : {-0.5f, 0.5f}) {
        for (const float v : {-0.5f, 0.5f}) {
          emitter.box.Include(lamp.position + lamp.frame.x * (u * lamp.size_u) + lamp.frame.y * (v * lamp.size_v));
        }
      }
      break;
    }
  }

  if (program.is_constant_emission) lamp.radiance *= program.constant_emission;
  // So far the intensity held only the size; the radiance must be final before it is multiplied
  // in.
  emitter.intensity *= luminance(lamp.radiance);
  if (!program.is_constant_emission) {
    // The lamp keeps a pointer, so the program has to outlive it. SpreadOut evaluates it through
    // the lamp and needs world_to_object and position set by then.
    lamp.program = &program;
    SpreadOut(place, lamp, emitter);
  }
  if (!is_finite(lamp.radiance) || !is_finite(lamp.position)) emitter.intensity = 0;
  return emitter;
}

[[gnu::noinline]] bool SampleLamp(const Lamp& lamp, const Receiver& receiver, float2 u, LampPoint& point) {
  if (lamp.type == LightType::kDistant) {
    point = {lamp.frame.ToWorld(SquareToCone(u, lamp.one_minus_cos)), kFarAway, 0};
    if (lamp.one_minus_cos > 0) point.pdf = ConePdf(lamp.one_minus_cos);
    return true;
  }

  const float3 to_lamp = lamp.position - receiver.position;
  const float distance = len(to_lamp);
  // The negated test also turns away a distance that is not a number.
  if (!(distance > 0)) return false;
  if (lamp.type != LightType::kArea) {
    if (lamp.radius == 0) {
      point = {to_lamp * (1 / distance), distance, 0};
      return true;
    }
    // Directions are spread evenly over the cone that the sphere fills; within the sphere that is
    // every direction.
    const float cone = SphereCone(lamp.radius, distance);
    point.direction = FrameAround(to_lamp * (1 / distance)).ToWorld(SquareToCone(u, cone));
    point.pdf = ConePdf(cone);
    // At the rim of the cone rounding can make the ray miss the sphere; the distance of the center
    // stands in then.
    if (!MeetSphere(to_lamp, lamp.radius, point.direction, point.distance)) point.distance = distance;
    return true;
  }

  const std::optional<VisiblePatch> patch = VisiblePart(lamp, receiver);
  if (!patch) return false;
  const float3 offset = patch->Offset(patch->Sample(u));
  point.distance = len(offset);
  point.direction = safe_normalize(offset);
  point.pdf = patch->Pdf(point.direction);
  return point.distance > 0 && point.pdf > 0;
}

[[gnu::noinline]] bool IntersectLamp(const Lamp& lamp, const Receiver& receiver, float3 from, float3 direction,
                                     LampPoint& point) {
  point.direction = direction;
  switch (lamp.type) {
    case LightType::kBackground:
      return false;
    case LightType::kDistant:
      // For unit vectors the squared difference is 2 (1 - cos), so this compares angles without
      // losing small ones. A lamp with one_minus_cos 0 is never met, because the comparison is
      // strict.
      if (!(len_squared(direction - lamp.frame.z) < 2 * lamp.one_minus_cos)) return false;
      point.distance = kFarAway;
      point.pdf = ConePdf(lamp.one_minus_cos);
      return true;
    case LightType::kPoint:
    case LightType::kSpot:
      if (lamp.radius == 0 || !MeetSphere(lamp.position - from, lamp.radius, direction, point.distance)) return false;
      // The distance to the lamp starts at `from`, but the pdf belongs to the receiver, for whom
      // SampleLamp would have chosen.
      point.pdf = ConePdf(SphereCone(lamp.radius, len(lamp.position - receiver.position)));
      return true;
    case LightType::kArea: {
      const float cosine = -dot(direction, lamp.frame.z);
      if (cosine <= 0) return false;
      point.distance = dot(from - lamp.position, lamp.frame.z) / cosine;
      if (!(point.distance > 0)) return false;
      const float3 offset = from + direction * point.distance - lamp.position;
      // Scaled so that the edges lie at -1 and 1; MakeLamp keeps the sizes above 0.
      const float u = 2 * dot(offset, lamp.frame.x) / lamp.size_u, v = 2 * dot(offset, lamp.frame.y) / lamp.size_v;
      if (lamp.ellipse ? u * u + v * v > 1 : std::abs(u) > 1 || std::abs(v) > 1) return false;
      const std::optional<VisiblePatch> patch = VisiblePart(lamp, receiver);
      // The ray still meets the lamp when no part of it can be sampled from the receiver; a pdf of
      // 0 says so.
      point.pdf = patch ? patch->Pdf(direction) : 0;
      return true;
    }
  }
  return false;
}

[[gnu::noinline]] float3 LampRadiance(const Lamp& lamp, float3 from, const LampPoint& point, ClosureList& scratch) {
  float3 light = lamp.radiance;
  const float cosine = -dot(lamp.frame.z, point.direction);
  if (lamp.type == LightType::kSpot) {
    light *= Smoothstep((cosine - lamp.cos_cone) * lamp.cone_scale);
  } else if (lamp.type == LightType::kArea) {
    if (cosine <= 0) return {0, 0, 0};
    if (lamp.tan_spread > 0) {
      const float tangent = safe_sqrt(1 - cosine * cosine) / cosine;
      light *= std::max(lamp.tan_spread - tangent, 0.0f) * lamp.spread_scale;
    }
  }
  // Without a size the radiance is an intensity, which falls with the square of the distance: a
  // ninth at 3 metres. Distant lamps already hold an irradiance.
  if (!lamp.HasSize() && lamp.type != LightType::kDistant) light *= 1 / sqr(point.distance);
  if (!lamp.program || is_zero(light)) return light;

  // At kFarAway the position would overflow a float as soon as it is squared, so it is capped; the
  // ray length passed on is not.
  return light * ProgramEmission(lamp, from + point.direction * std::min(point.distance, 1e6f), point, scratch);
}

}  // namespace ccl

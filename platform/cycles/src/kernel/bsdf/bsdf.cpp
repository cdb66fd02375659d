/*
 * Evaluates and samples the closures of a list as one mixture, in which each is picked in
 * proportion to its sample_weight. SampleBsdf picks a closure and draws a direction from it, then
 * asks EvaluateBsdf about the whole list, so that value and pdf cover every closure that could
 * have led there. The density that the Evaluate functions report has to match how SampleBsdf draws
 * for that type. Mirrors go around this: they have no finite density and are weighted on their
 * own.
 */
#include "kernel/bsdf/bsdf.h"

#include <limits>

#include "kernel/bsdf/fresnel.h"
#include "kernel/bsdf/sheen.h"

namespace ccl {
namespace {

// What a microfacet does with light that meets it at an angle.
struct Split {
  float3 reflected, transmitted;
  float reflection_pick;  // chance that sampling reflects
};

// Starts from a surface that reflects everything. Refraction closures discard that; glass passes
// on, tinted, what is not reflected. With 0.04 reflected and a tint of 0.5, 0.48 gets through, and
// sampling reflects with a chance of 0.04 / 0.52, about 0.08.
Split SplitAtMicrofacet(const Closure& closure, float cosine) {
  Split split{{1, 1, 1}, {0, 0, 0}, 1};
  switch (closure.fresnel) {
    case FresnelType::kNone:
      break;
    case FresnelType::kF82:
      split.reflected = FresnelF82(cosine, closure.f0, closure.f82);
      break;
    case FresnelType::kSchlick:
      split.reflected = mix(closure.f0, float3{1, 1, 1}, FresnelShape(cosine, closure.ior));
      break;
  }
  if (closure.type == ClosureType::kRefraction) {
    split = {{0, 0, 0}, {1, 1, 1}, 0};
  } else if (closure.type == ClosureType::kGlass) {
    split.transmitted = (float3{1, 1, 1} - split.reflected) * closure.transmission_tint;
    const float reflected = average(split.reflected), sum = reflected + average(split.transmitted);
    split.reflection_pick = sum > 0 ? reflected / sum : 1;
  }
  return split;
}

// Softens the edge of the shadow that a bumped normal casts where the surface itself is still lit (Chiang et al.,
// "Taming the Shadow Terminator", 2019).
float BumpShadow(float3 surface_normal, float3 normal, float3 outgoing) {
  const float cosine = dot(surface_normal, outgoing);
  if (cosine <= 0) return 0;
  // 1 when the normals agree. Below 1 the curve g + g^2 - g^3 meets 1 without a kink: 0.5 gives
  // 0.625.
  const float g = cosine / std::max(dot(normal, outgoing) * dot(surface_normal, normal), 1e-6f);
  return g >= 1 ? 1 : g * (1 + g - g * g);
}

BsdfValue EvaluateDiffuse(const Closure& closure, const ShadingPoint& point, float3 outgoing) {
  const float cosine = dot(closure.frame.z, outgoing);
  if (cosine <= 0) return {};
  const float shadow = closure.frame.z == point.normal ? 1 : BumpShadow(point.normal, closure.frame.z, outgoing);
  return {closure.weight * (shadow * cosine / kPi), cosine / kPi};
}

BsdfValue EvaluateTranslucent(const Closure& closure, float3 outgoing) {
  const float cosine = -dot(closure.frame.z, outgoing);
  if (cosine <= 0) return {};
  return {closure.weight * (cosine / kPi), cosine / kPi};
}

BsdfValue EvaluateSheen(const Closure& closure, float3 outgoing) {
  const float cosine = dot(closure.frame.z, outgoing);
  if (cosine <= 0) return {};
  const float3 half = normalize(closure.incoming + closure.frame.ToLocal(outgoing));
  const float value =
      SheenReflection(closure.incoming.z, cosine, safe_sqrt(1 - half.z * half.z), closure.sheen_roughness);
  // SheenReflection includes the cosine; the pdf is constant because sampling spreads evenly over
  // the hemisphere.
  return {closure.weight * value, 0.5f / kPi};
}

BsdfValue EvaluateMicrofacets(const Closure& closure, float3 outgoing) {
  if (IsMirror(closure.alpha)) return {};
  const float3 out = closure.frame.ToLocal(outgoing), in = closure.incoming;
  const bool reflects = out.z > 0;
  if (out.z == 0 || closure.type == (reflects ? ClosureType::kRefraction : ClosureType::kReflection)) return {};

  // By Snell's law the sideways parts cancel when the far side is scaled by the relative index.
  // For 1.5 and a straight passage this gives 1 - 1.5 = -0.5, so the result may need turning
  // upwards.
  float3 half = reflects ? in + out : in + out * closure.ior;
  half = safe_normalize(half.z < 0 ? -half : half);
  const float in_cosine = dot(in, half), out_cosine = dot(out, half);
  // The microfacet has to face the viewer, and the light has to be on the same side of it as of
  // the surface as a whole.
  if (in_cosine <= 0 || (out_cosine > 0) != reflects) return {};

  const Split split = SplitAtMicrofacet(closure, in_cosine);
  // Turns the density of half vectors into one of outgoing directions; out_cosine is negative for
  // refraction, hence the minus.
  const float jacobian =
      reflects ? 1 / (4 * in_cosine) : sqr(closure.ior) * -out_cosine / sqr(in_cosine + closure.ior * out_cosine);
  // Density of the normals that SampleGgxNormal draws, those seen from the incoming direction. The
  // value shares it, so that value / pdf stays bounded even for sharp lobes.
  const float visible = GgxDistribution(half, closure.alpha) * in_cosine * closure.incoming_visible / in.z;
  const float pdf = visible * jacobian;
  return {closure.weight * (reflects ? split.reflected : split.transmitted) * (pdf * GgxVisible(out, closure.alpha)),
          pdf * (reflects ? split.reflection_pick : 1 - split.reflection_pick)};
}

BsdfValue Evaluate(const Closure& closure, const ShadingPoint& point, float3 outgoing) {
  switch (closure.type) {
    case ClosureType::kDiffuse:
      return EvaluateDiffuse(closure, point, outgoing);
    case ClosureType::kTranslucent:
      return EvaluateTranslucent(closure, outgoing);
    case ClosureType::kSheen:
      return EvaluateSheen(closure, outgoing);
    case ClosureType::kReflection:
    case ClosureType::kRefraction:
    case ClosureType::kGlass:
      return EvaluateMicrofacets(closure, outgoing);
  }
  return {};
}

bool IsGlossy(ClosureType type) {
  return type == ClosureType::kReflection || type == ClosureType::kRefraction || type == ClosureType::kGlass;
}

bool GoesThrough(ClosureType type) { return type == ClosureType::kTranslucent || type == ClosureType::kRefraction; }

bool IsAboveSurface(const ShadingPoint& point, float3 direction) {
  return dot(point.geometric_normal, direction) > 0 || (point.is_curved && dot(point.normal, direction) > 0);
}

float TotalSampleWeight(const ClosureList& list) {
  float total = 0;
  for (int i = 0; i < list.size; ++i) total += list.closures[i].sample_weight;
  return total;
}

}  // namespace

BsdfValue EvaluateBsdf(const ClosureList& list, const ShadingPoint& point, float3 outgoing) {
  // What the surface hides stays dark, whatever bump and normal maps say.
  const bool reflects = IsAboveSurface(point, outgoing);
  BsdfValue sum;
  float total = 0;
  for (int i = 0; i < list.size; ++i) {
    const Closure& closure = list.closures[i];
    // Counted before the test of the side, because SampleBsdf may pick the closures skipped here
    // as well; the pdf has to be divided by the same total.
    total += closure.sample_weight;
    if (closure.type != ClosureType::kGlass && GoesThrough(closure.type) == reflects) continue;
    const BsdfValue one = Evaluate(closure, point, outgoing);
    sum.value += one.value;
    sum.pdf += one.pdf * closure.sample_weight;
    if (IsGlossy(closure.type)) sum.glossy_pdf += one.pdf * closure.sample_weight;
  }
  if (sum.pdf > 0) sum.pdf /= total, sum.glossy_pdf /= total;
  return sum;
}

bool SampleBsdf(const ClosureList& list, const ShadingPoint& point, float pick, float2 u, BsdfSample& sample) {
  const float total = TotalSampleWeight(list);
  if (!(total > 0)) return false;

  int chosen = 0;
  // What is left of u.x after the pick is spread evenly again and serves as a new random number.
  // With weights 0.3 and 0.1, 0.9 becomes 0.36, leaves 0.06 for the second closure and ends as
  // 0.6.
  u.x *= total;
  while (chosen + 1 < list.size && u.x >= list.closures[chosen].sample_weight) {
    u.x -= list.closures[chosen++].sample_weight;
  }
  const Closure& closure = list.closures[chosen];
  // Rounding could reach 1; this is the largest float below it.
  u.x = std::min(u.x / closure.sample_weight, 0x1.fffffep-1f);

  sample.is_delta = false;
  bool reflects = !GoesThrough(closure.type);
  Split split{};
  switch (closure.type) {
    case ClosureType::kDiffuse:
    case ClosureType::kTranslucent: {
      const float3 normal = reflects ? closure.frame.z : -closure.frame.z;
      sample.outgoing = FrameAround(normal).ToWorld(SquareToCosineHemisphere(u));
      sample.ray = kRayDiffuse;
      break;
    }
    case ClosureType::kSheen:
      sample.outgoing = closure.frame.ToWorld(SquareToCone(u, 1));
      sample.ray = kRayDiffuse;
      break;
    case ClosureType::kReflection:
    case ClosureType::kRefraction:
    case ClosureType::kGlass: {
      sample.is_delta = IsMirror(closure.alpha);
      const float3 half = sample.is_delta ? float3{0, 0, 1} : SampleGgxNormal(closure.incoming, closure.alpha, u);
      const float cosine = dot(closure.incoming, half);
      split = SplitAtMicrofacet(closure, cosine);
      // A reflection_pick of 1 always reflects and one of 0 never does, given that `pick` is in
      // [0, 1).
      reflects = pick < split.reflection_pick;
      const float3 out = reflects ? Reflect(closure.incoming, half) : Refract(closure.incoming, half, closure.ior);
      // The albedo tables leave out the same samples, so energy compensation makes up for this
      // loss.
      if (reflects ? out.z <= 0 : out.z >= 0) return false;
      sample.outgoing = closure.frame.ToWorld(out);
      sample.ray = kRayGlossy;
      break;
    }
  }
  sample.ray |= reflects ? kRayReflection : kRayTransmission;
  if (IsAboveSurface(point, sample.outgoing) != reflects) return false;

  if (sample.is_delta) {
    // The direction is certain once closure and branch are picked, so only their chance divides
    // the weight, and the other closures are not evaluated.
    const float chance = (reflects ? split.reflection_pick : 1 - split.reflection_pick) * closure.sample_weight / total;
    sample.weight = closure.weight * (reflects ? split.reflected : split.transmitted) / chance;
    sample.pdf = std::numeric_limits<float>::infinity();
    return true;
  }
  const BsdfValue bsdf = EvaluateBsdf(list, point, sample.outgoing);
  if (!(bsdf.pdf > 0)) return false;
  sample.weight = bsdf.value / bsdf.pdf;
  sample.pdf = bsdf.pdf;
  return true;
}

}  // namespace ccl

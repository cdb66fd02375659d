/*
 * Turns the closures that shaders ask for into entries of a ClosureList, ready for evaluation and
 * sampling. The public functions work out weight, normal and roughness, claim a slot through Add
 * and fill it; emission and transparency are plain sums instead. AddPrincipled stacks layers from
 * the top down and scales the weight by what each one leaves before it adds the next, so their
 * order matters. With wants_bsdf off no slots are taken, but AddPrincipled still works out how
 * much its upper layers dim the emission.
 */
#include "kernel/bsdf/closure.h"

#include "kernel/bsdf/albedo.h"
#include "kernel/bsdf/fresnel.h"
#include "kernel/geometry/shading_point.h"

namespace ccl {
namespace {

constexpr float3 kWhite{1, 1, 1};

// The next free closure, or null when the weight adds nothing or the list is full.
Closure* Add(ClosureList& list, ClosureType type, float3 weight) {
  weight = max(weight, float3{0, 0, 0});
  const float mean = average(weight);
  // The negated test also rejects NaN. Once the list is full, further closures are dropped without
  // notice.
  if (!(mean > 1e-7f && mean < 1e20f) || list.size == ClosureList::kCapacity) return nullptr;
  Closure& closure = list.closures[list.size++];
  closure.type = type;
  closure.fresnel = FresnelType::kNone;
  closure.weight = weight;
  closure.sample_weight = mean;
  return &closure;
}

Roughness AlphaFrom(float roughness, float anisotropy, float min_alpha) {
  const float alpha = sqr(saturate(roughness)), aspect = std::sqrt(1 - 0.9f * saturate(anisotropy));
  // The product of both stays the square of alpha until a limit cuts in, and x is never the
  // smaller one, which the stretched albedo tables count on. Roughness 0.5 with full anisotropy
  // gives 0.25 / 0.316 = 0.79 and 0.25 * 0.316 = 0.079.
  return {std::clamp(alpha / aspect, min_alpha, 1.0f), std::max(alpha * aspect, min_alpha)};
}

void SetFrame(Closure& closure, const ShadingPoint& point, const Frame& frame) {
  closure.frame = frame;
  closure.incoming = frame.ToLocal(point.incoming);
  // Microfacet evaluation divides by this height, and bumped normals can bring it to 0 or below.
  closure.incoming.z = std::max(closure.incoming.z, 1e-4f);
}

void SetMicrofacets(Closure& closure, const ShadingPoint& point, const Frame& frame, Roughness alpha) {
  SetFrame(closure, point, frame);
  closure.alpha = alpha;
  closure.incoming_visible = GgxVisible(closure.incoming, alpha);
  // Callers that need another index or tint have to set them after this call, which resets both.
  closure.ior = 1;
  closure.transmission_tint = kWhite;
}

Frame TangentFrame(float3 normal, const Anisotropy& anisotropy) {
  if (anisotropy.amount <= 0) return FrameAround(normal);
  const Frame frame = FrameAround(normal, anisotropy.tangent);
  // The rotation is counted in full turns: 0.25 makes the old y axis the new x axis.
  const float angle = 2 * kPi * anisotropy.rotation, cosine = std::cos(angle), sine = std::sin(angle);
  return {frame.x * cosine + frame.y * sine, frame.y * cosine - frame.x * sine, normal};
}

// Factor for what a rough surface reflects once, so that light which bounces on between its microfacets, losing a bit
// to `mean_reflectance` each time, is not lost.
float3 MultipleScattering(float3 mean_reflectance, float albedo, Roughness alpha) {
  const float mean_albedo = GgxMeanAlbedo(alpha);
  // Sums the endless series of bounces: each time mean_albedo escapes, and the rest meets the
  // surface again and is dimmed once more. For a reflectance of 1 `bounced` is 1 and the factor 1
  // / albedo: an albedo of 0.8 gives 1.25, and nothing is lost.
  const float3 bounced = mean_reflectance * mean_albedo / (kWhite - mean_reflectance * (1 - mean_albedo));
  return kWhite + bounced * ((1 - albedo) / albedo);
}

// Without a change of speed nothing bends or reflects, however rough the surface is.
bool IsOne(float ior) { return std::abs(ior - 1) < 1e-4f; }

float RelativeIor(const ShadingPoint& point, float ior) {
  ior = std::max(ior, 1e-3f);
  // The index is that of the far side relative to the viewer's side, so from within it turns
  // around: 1.5 becomes 0.667.
  return point.back_facing ? 1 / ior : ior;
}

void AddEven(ClosureList& list, const ShadingPoint& point, ClosureType type, float3 weight, float3 normal) {
  Closure* closure = list.wants_bsdf ? Add(list, type, weight) : nullptr;
  if (!closure) return;
  closure->frame.z = KeepReflectionAbove(point, normal);
  list.albedo += closure->weight;
}

void AddPlainMicrofacets(ClosureList& list, const ShadingPoint& point, ClosureType type, float3 weight, float3 normal,
                         float roughness, float ior) {
  Closure* closure = list.wants_bsdf ? Add(list, type, weight) : nullptr;
  if (!closure) return;
  // Zero alphas make the closure a mirror, so light passes straight on whatever the roughness.
  // AddGlossy hands in an index of 1 too but reflects, hence the test of the type.
  const bool is_straight = type == ClosureType::kRefraction && IsOne(ior);
  const Roughness alpha = is_straight ? Roughness{0, 0} : AlphaFrom(roughness, 0, list.min_alpha);
  SetMicrofacets(*closure, point, FrameAround(KeepReflectionAbove(point, normal)), alpha);
  closure->ior = is_straight ? 1 : RelativeIor(point, ior);
  list.albedo += closure->weight;
}

// A dielectric's gloss. Returns the share of light that it reflects.
float AddDielectricLayer(ClosureList& list, const ShadingPoint& point, float3 weight, const Frame& frame,
                         Roughness alpha, float ior, float3 tint) {
  const float3 f0 = min(tint * ReflectanceAtNormal(ior), kWhite);
  const float3 incoming = frame.ToLocal(point.incoming);
  const float albedo = GgxAlbedo(incoming, alpha), shaped = GgxFresnelAlbedo(incoming, alpha, ior);
  // 1 / 21 is the mean of (1 - cosine)^5 over the hemisphere, weighted by the cosine: for an f0 of
  // 0.04 the mean reflectance is 0.04 + 0.96 / 21, about 0.086.
  const float3 factor = MultipleScattering(mix(f0, kWhite, 1.0f / 21), albedo, alpha);
  // Fresnel blends from f0 to white by its shape: `shaped` is the part of the albedo that is
  // white, the rest has f0.
  const float3 reflected = (f0 * (albedo - shaped) + make_float3(shaped)) * factor;

  if (Closure* closure = list.wants_bsdf ? Add(list, ClosureType::kReflection, weight * factor) : nullptr) {
    SetMicrofacets(*closure, point, frame, alpha);
    closure->fresnel = FresnelType::kSchlick;
    closure->ior = ior;
    closure->f0 = f0;
    closure->sample_weight = average(weight * reflected);
    list.albedo += weight * reflected;
  }
  // The strongest channel counts for all, so a tinted gloss does not colour what lies below.
  return saturate(reduce_max(reflected));
}

void AddMetal(ClosureList& list, const ShadingPoint& point, float3 weight, const Frame& frame, Roughness alpha,
              float3 base_color, float3 edge_tint, bool keeps_energy) {
  Closure* closure = Add(list, ClosureType::kReflection, weight);
  if (!closure) return;
  SetMicrofacets(*closure, point, frame, alpha);
  closure->fresnel = FresnelType::kF82;
  closure->f0 = min(max(base_color, float3{0, 0, 0}), kWhite);
  closure->f82 = F82Factor(closure->f0, min(max(edge_tint, float3{0, 0, 0}), kWhite));
  if (keeps_energy) {
    // Means over the hemisphere again: 1 / 21 for the rise towards the edge, 1 / 126 for the dip
    // cosine * (1 - cosine)^6 that f82 scales.
    const float3 mean = max(mix(closure->f0, kWhite, 1.0f / 21) - closure->f82 * (1.0f / 126), float3{0, 0, 0});
    closure->weight *= MultipleScattering(mean, GgxAlbedo(closure->incoming, alpha), alpha);
  }
  // Even black metal reflects at grazing angles, so the floor keeps some samples for it.
  closure->sample_weight *= std::max(average(closure->f0), 0.05f);
  list.albedo += weight * closure->f0;
}

// Returns the share of light that gets through to the layers below.
float AddSheen(ClosureList& list, const ShadingPoint& point, float3 weight, const Frame& frame,
               const PrincipledParameters& principled) {
  const float sheen = saturate(principled.sheen_weight);
  if (sheen == 0) return 1;
  const float roughness = saturate(principled.sheen_roughness);
  const float albedo = SheenAlbedo(dot(frame.z, point.incoming), roughness), shown = std::min(albedo, 1.0f);
  const float3 tint = min(max(principled.sheen_tint, float3{0, 0, 0}), kWhite);
  // The table can exceed 1; scaling by shown / albedo keeps the sheen from returning more than
  // arrives. An albedo of 1.25 gives a factor of 0.8.
  weight = weight * tint * (sheen * shown / albedo);
  if (Closure* closure = list.wants_bsdf ? Add(list, ClosureType::kSheen, weight) : nullptr) {
    SetFrame(*closure, point, frame);
    closure->sheen_roughness = roughness;
    closure->sample_weight *= albedo;
    list.albedo += weight * albedo;
  }
  return 1 - sheen * shown * reduce_max(tint);
}

// The level scales the reflectance at normal incidence, and the index of refraction follows.
float AdjustIor(float ior, float level) {
  ior = std::max(ior, 1e-3f);
  if (level == 0.5f) return ior;
  // Inverts ((ior - 1) / (ior + 1))^2. Level 1 doubles the 0.04 of an index of 1.5: the root of
  // 0.08 is 0.283, which gives about 1.79. Level 0 ends at an index of 1, which has no gloss at
  // all.
  const float root = std::sqrt(saturate(ReflectanceAtNormal(ior) * 2 * std::max(level, 0.0f)));
  const float denser = (1 + root) / std::max(1 - root, 1e-3f);
  return ior < 1 ? 1 / denser : denser;
}

void AddClearBody(ClosureList& list, const ShadingPoint& point, float3 weight, const Frame& frame,
                  const PrincipledParameters& principled, float ior) {
  Closure* closure = Add(list, ClosureType::kGlass, weight);
  if (!closure) return;
  const float3 color = max(principled.base_color, float3{0, 0, 0});
  const Roughness alpha = IsOne(ior) ? Roughness{0, 0} : AlphaFrom(principled.roughness, 0, list.min_alpha);
  SetMicrofacets(*closure, point, frame, alpha);
  closure->fresnel = FresnelType::kSchlick;
  closure->f0 = min(principled.specular_tint * ReflectanceAtNormal(ior), kWhite);
  // Light crosses two surfaces on its way through a body.
  closure->transmission_tint = {std::sqrt(color.x), std::sqrt(color.y), std::sqrt(color.z)};
  if (!IsOne(ior)) {
    closure->ior = RelativeIor(point, ior);
    // Makes up for what rough glass loses between its microfacets. Reads closure->ior, so that has
    // to be set first: it decides between the tables for outside and inside.
    closure->weight *= 1 / GgxGlassAlbedo(closure->incoming.z, alpha.x, closure->ior);
  }
  list.albedo += weight * color;
}

}  // namespace

float3 KeepReflectionAbove(const ShadingPoint& point, float3 normal) {
  const float incoming_height = dot(point.geometric_normal, point.incoming);
  // The real normal reflects at incoming_height, so a viewer above the surface can have a limit
  // below that met even at grazing angles: a height of 0.005 asks for 0.0045.
  const float least = std::min(0.9f * incoming_height, 0.01f);
  if (dot(Reflect(point.incoming, normal), point.geometric_normal) >= least) return normal;

  // In the plane of both normals the reflection turns by twice the angle: height * cos 2a + side * sin 2a = least.
  const float3 aside = safe_normalize(normal - point.geometric_normal * dot(normal, point.geometric_normal));
  const float incoming_side = dot(aside, point.incoming);
  const float length2 = std::max(sqr(incoming_height) + sqr(incoming_side), 1e-20f);
  // Of the two solutions for cos 2a, the one that stays closest to the wanted normal; the
  // half-angle formulas below turn it into the cosine and sine of a.
  const float cosine2 = (incoming_height * least - incoming_side * safe_sqrt(length2 - sqr(least))) / length2;
  return point.geometric_normal * safe_sqrt(0.5f * (1 + cosine2)) + aside * safe_sqrt(0.5f * (1 - cosine2));
}

void AddEmission(ClosureList& list, float3 weight) { list.emission += weight; }

void AddTransparent(ClosureList& list, float3 weight) { list.transparency += max(weight, float3{0, 0, 0}); }

void AddDiffuse(ClosureList& list, const ShadingPoint& point, float3 weight, float3 normal) {
  AddEven(list, point, ClosureType::kDiffuse, weight, normal);
}

void AddTranslucent(ClosureList& list, const ShadingPoint& point, float3 weight, float3 normal) {
  AddEven(list, point, ClosureType::kTranslucent, weight, normal);
}

void AddGlossy(ClosureList& list, const ShadingPoint& point, float3 weight, float3 normal, float roughness) {
  AddPlainMicrofacets(list, point, ClosureType::kReflection, weight, normal, roughness, 1);
}

void AddRefraction(ClosureList& list, const ShadingPoint& point, float3 weight, float3 normal, float roughness,
                   float ior) {
  AddPlainMicrofacets(list, point, ClosureType::kRefraction, weight, normal, roughness, ior);
}

void AddGlass(ClosureList& list, const ShadingPoint& point, float3 weight, float3 normal, float roughness, float ior) {
  const float cosine = std::max(dot(KeepReflectionAbove(point, normal), point.incoming), 0.0f);
  // Fresnel at the normal splits the light in advance between two closures, each with its own
  // slot. At total reflection the refraction's weight is 0, and Add turns it down.
  const float reflected = FresnelDielectric(cosine, RelativeIor(point, ior));
  AddGlossy(list, point, weight * reflected, normal, roughness);
  AddRefraction(list, point, weight * (1 - reflected), normal, roughness, ior);
}

void AddMetallic(ClosureList& list, const ShadingPoint& point, float3 weight, float3 normal, float roughness,
                 float3 base_color, float3 edge_tint, const Anisotropy& anisotropy) {
  if (!list.wants_bsdf) return;
  const Frame frame = TangentFrame(KeepReflectionAbove(point, normal), anisotropy);
  AddMetal(list, point, weight, frame, AlphaFrom(roughness, anisotropy.amount, list.min_alpha), base_color, edge_tint,
           false);
}

void AddPrincipled(ClosureList& list, const ShadingPoint& point, float3 weight,
                   const PrincipledParameters& principled) {
  const float opacity = saturate(principled.alpha);
  AddTransparent(list, weight * (1 - opacity));
  if (opacity == 0) return;
  weight = weight * opacity;

  const bool emits = principled.emission_strength != 0 && !is_zero(principled.emission_color);
  if (!emits && !list.wants_bsdf) return;

  // Many surfaces are just matt.
  const bool has_layers = principled.sheen_weight > 0 || principled.coat_weight > 0 || principled.metallic > 0 ||
                          principled.transmission_weight > 0 || std::abs(principled.ior - 1) > 1e-4f;
  // With an index of 1 there is no gloss at any level, so emission and diffuse are all that is
  // left, and no table is needed.
  if (!has_layers) {
    if (emits) AddEmission(list, weight * principled.emission_color * principled.emission_strength);
    AddDiffuse(list, point, weight * max(principled.base_color, float3{0, 0, 0}), principled.normal);
    return;
  }

  // Each layer takes its share of the light and leaves the rest to those below.
  const Frame frame = TangentFrame(KeepReflectionAbove(point, principled.normal), principled.anisotropy);
  weight *= AddSheen(list, point, weight, frame, principled);
  if (const float coat = saturate(principled.coat_weight); coat > 0) {
    const Roughness alpha = AlphaFrom(principled.coat_roughness, 0, list.min_alpha);
    weight *= 1 - coat * AddDielectricLayer(list, point, weight * coat, frame, alpha, 1.5f, kWhite);
  }
  // Placed here so that sheen and coat dim the glow, but metal and glass don't.
  if (emits) AddEmission(list, weight * principled.emission_color * principled.emission_strength);
  if (!list.wants_bsdf) return;

  const float3 base_color = max(principled.base_color, float3{0, 0, 0});
  const Roughness alpha = AlphaFrom(principled.roughness, principled.anisotropy.amount, list.min_alpha);
  if (const float metallic = saturate(principled.metallic); metallic > 0) {
    AddMetal(list, point, weight * metallic, frame, alpha, base_color, principled.specular_tint, true);
    weight *= 1 - metallic;
  }
  const float ior = AdjustIor(principled.ior, principled.specular_ior_level);
  if (const float transmission = saturate(principled.transmission_weight); transmission > 0) {
    AddClearBody(list, point, weight * transmission, frame, principled, ior);
    weight *= 1 - transmission;
  }
  if (!IsOne(ior) && reduce_max(weight) > 0) {
    weight *= 1 - AddDielectricLayer(list, point, weight, frame, alpha, ior, principled.specular_tint);
  }
  AddDiffuse(list, point, weight * base_color, frame.z);
}

}  // namespace ccl

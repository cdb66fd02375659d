#pragma once

#include <cstdint>

#include "kernel/bsdf/microfacet.h"
#include "kernel/sampling/warp.h"

namespace ccl {

struct ShadingPoint;

enum class ClosureType : uint8_t {
  kDiffuse,
  kTranslucent,
  kReflection,  // GGX
  kRefraction,  // GGX
  kGlass,       // GGX, reflection and refraction by the Fresnel equations for each microfacet
  kSheen,
};

// How much of the light a microfacet reflects.
enum class FresnelType : uint8_t {
  kNone,     // everything
  kF82,      // metal: Schlick's curve from f0, pulled down to the edge tint at 82 degrees
  kSchlick,  // Schlick's curve from f0 to white in the shape of the index of refraction's own
};

// One way of scattering light. Shader programs don't write closures: the functions below do.
struct Closure {
  ClosureType type;
  FresnelType fresnel;
  float3 weight;
  float sample_weight;  // share of the samples, not normalised

  Frame frame;             // z is the normal, x the axis of alpha.x
  float3 incoming;         // towards the viewer, in the frame
  float incoming_visible;  // GgxVisible of it
  Roughness alpha;         // GGX
  float ior;               // of the far side relative to the viewer's side
  float3 f0;               // reflectance at normal incidence
  float3 f82;              // see FresnelF82
  float3 transmission_tint;
  float sheen_roughness;
};

// What a shader program leaves behind. Large: one list serves a thread for all its paths.
struct ClosureList {
  static constexpr int kCapacity = 24;

  // In: without it only emission, transparency and aov matter, and the functions below skip the rest.
  bool wants_bsdf = true;
  // In: microfacet closures get at least this GGX alpha, since paths that have been blurred before can't show more.
  float min_alpha = 0;

  int size = 0;
  float3 emission{};      // radiance towards the viewer
  float3 transparency{};  // share of light that goes straight through
  float3 aov{};           // colour for the named output pass
  float3 albedo{};        // sum of what the closures reflect and let through, transparency excluded
  Closure closures[kCapacity];

  void Clear() {
    size = 0;
    emission = transparency = aov = albedo = {};
  }
};

// Normal maps and interpolated normals can mirror the viewer into the surface. Turns such a normal back towards the
// true one, just so far that the reflection grazes the surface instead.
float3 KeepReflectionAbove(const ShadingPoint& point, float3 normal);

// Each function takes the weight that mix and add closures leave for the node. Normals are unit and may point anywhere
// (normal maps): the functions keep reflections above the surface. A closure too many or without weight is dropped.
// Roughness is what people set, 0 to 1; tangents may be zero for "no preference".

void AddEmission(ClosureList& list, float3 weight);
void AddTransparent(ClosureList& list, float3 weight);
void AddDiffuse(ClosureList& list, const ShadingPoint& point, float3 weight, float3 normal);
void AddTranslucent(ClosureList& list, const ShadingPoint& point, float3 weight, float3 normal);

// The plain GGX closures lose the light that bounces between microfacets.
void AddGlossy(ClosureList& list, const ShadingPoint& point, float3 weight, float3 normal, float roughness);
void AddRefraction(ClosureList& list, const ShadingPoint& point, float3 weight, float3 normal, float roughness,
                   float ior);
void AddGlass(ClosureList& list, const ShadingPoint& point, float3 weight, float3 normal, float roughness, float ior);

struct Anisotropy {
  float amount = 0;    // 0 to 1
  float rotation = 0;  // 0 to 1 is a full turn
  float3 tangent{};
};

void AddMetallic(ClosureList& list, const ShadingPoint& point, float3 weight, float3 normal, float roughness,
                 float3 base_color, float3 edge_tint, const Anisotropy& anisotropy);

// The sockets of the principled surface, with their defaults.
struct PrincipledParameters {
  float3 base_color{0.8f, 0.8f, 0.8f};
  float metallic = 0;
  float roughness = 0.5f;
  float ior = 1.5f;
  float alpha = 1;
  float3 normal{};
  float specular_ior_level = 0.5f;
  float3 specular_tint{1, 1, 1};
  Anisotropy anisotropy;
  float transmission_weight = 0;
  float coat_weight = 0;
  float coat_roughness = 0.03f;
  float sheen_weight = 0;
  float sheen_roughness = 0.5f;
  float3 sheen_tint{1, 1, 1};
  float3 emission_color{1, 1, 1};
  float emission_strength = 0;
};

// Layers from the top: sheen, coat, emission, then metal, glass or a glossy dielectric over a diffuse base. No light is
// lost at any roughness.
void AddPrincipled(ClosureList& list, const ShadingPoint& point, float3 weight, const PrincipledParameters& principled);

}  // namespace ccl

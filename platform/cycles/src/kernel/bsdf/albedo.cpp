/*
 * Precomputes how much light GGX and sheen surfaces send back and interpolates in the results.
 * There are two sets of tables, each built in parallel at its first use and only read afterwards:
 * EvenTables for equal alphas, and StretchedTables, coarser but with axes for stretch and turn,
 * for unequal ones. Building the stretched set reads the even one, never the reverse. The
 * functions for the axes come in pairs, one for filling and its inverse for lookups, and have to
 * be changed together, as the tables store no coordinates.
 */
#include "kernel/bsdf/albedo.h"

#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>

#include <array>
#include <memory>

#include "kernel/bsdf/fresnel.h"
#include "kernel/bsdf/sheen.h"
#include "kernel/sampling/sampler.h"
#include "kernel/sampling/warp.h"

namespace ccl {
namespace {

// Nests the arrays with the first size outermost: Table<2, 3> is two rows of three floats.
template <std::size_t kFirst, std::size_t... kOthers>
struct TableOf {
  using Type = std::array<typename TableOf<kOthers...>::Type, kFirst>;
};
template <std::size_t kSize>
struct TableOf<kSize> {
  using Type = std::array<float, kSize>;
};
template <std::size_t... kSizes>
using Table = typename TableOf<kSizes...>::Type;

// Interpolates at places from 0 to 1 along the axes of a table.
float Look(float entry) { return entry; }
// Each call uses up one place for the outermost axis and calls itself for the two neighbouring
// rows, until the overload for a single float ends it; that one must be declared first to be
// found.
template <class Row, std::size_t kSize, class... Places>
float Look(const std::array<Row, kSize>& table, float place, Places... others) {
  const float scaled = saturate(place) * (kSize - 1);
  // At place 1 the cell is the last but one with a fraction of 1, so that cell + 1 stays inside.
  const std::size_t cell = std::min(static_cast<std::size_t>(scaled), kSize - 2);
  return mix(Look(table[cell], others...), Look(table[cell + 1], others...), scaled - static_cast<float>(cell));
}

float PlaceOf(std::size_t index, std::size_t size) { return static_cast<float>(index) / static_cast<float>(size - 1); }

// ---- Axes ----

constexpr std::size_t kCosines = 32, kRoughnesses = 24, kIors = 12;

// Finer steps where it is needed: towards grazing directions and smooth surfaces.
float CosineToPlace(float cosine) { return std::sqrt(std::max(cosine, 0.0f)); }
// Half of the nodes lie below a cosine of 0.25, as place 0.5 maps there. The floor keeps the first
// node above the horizon.
float PlaceToCosine(float place) { return std::max(sqr(place), 1e-3f); }
float AlphaToPlace(float alpha) { return std::sqrt(alpha); }
float PlaceToAlpha(float place) { return std::max(sqr(place), 1e-3f); }

// 0 for an index of refraction of 1, 1 for infinity, even steps for the eye.
float IorToPlace(float ior) { return std::sqrt((ior - 1) / (ior + 1)); }
// The inverse of IorToPlace: place 0.447 gives r = 0.2 and an index of 1.5. The cap makes the last
// node 199 instead of infinity.
float PlaceToIor(float place) {
  const float r = std::min(sqr(place), 0.99f);
  return (1 + r) / (1 - r);
}

template <std::size_t kCount>
std::array<float2, kCount> MakeSamples() {
  // The same points serve every entry of a set, so neighbouring entries err alike and interpolate
  // smoothly.
  std::array<float2, kCount> samples;
  for (std::size_t i = 0; i < kCount; ++i) samples[i] = Sampler(0, static_cast<uint32_t>(i)).Get(0)[0];
  return samples;
}

// Fills the tables for one place after the other of their first axis. Isolated, or a thread that waits here could take
// up a piece of a render that needs the tables itself.
template <class Fill>
void FillInParallel(std::size_t size, const Fill& fill) {
  tbb::this_task_arena::isolate([&] { tbb::parallel_for(std::size_t{0}, size, fill); });
}

// A turn's cosine of 1 puts the direction over the x axis, 0 over the y axis. One quadrant is
// enough, since the surfaces are symmetric in both.
float3 IncomingAt(float cosine, float cosine_of_turn) {
  const float sine = safe_sqrt(1 - cosine * cosine);
  return {sine * cosine_of_turn, sine * safe_sqrt(1 - cosine_of_turn * cosine_of_turn), cosine};
}

// ---- Evenly rough surfaces ----

struct EvenTables {
  Table<kRoughnesses, kCosines> ggx{}, sheen{};
  Table<kRoughnesses> ggx_mean{};
  Table<kIors, kRoughnesses, kCosines> fresnel{}, glass_outside{}, glass_inside{};

  EvenTables() {
    FillInParallel(kRoughnesses, [this](std::size_t r) {
      for (std::size_t c = 0; c < kCosines; ++c) {
        AddMicrofacets(r, c);
        AddSheen(r, c);
      }
      for (std::size_t c = 0; c + 1 < kCosines; ++c) {
        // The integral over all directions, each with its cosine.
        const float low = PlaceOf(c, kCosines), high = PlaceOf(c + 1, kCosines);
        // With the cosine being the place squared, 2 * cosine * d cosine becomes the difference
        // between the fourth powers of the places. These weights add up to 1, so a surface that
        // loses nothing has a mean of 1.
        ggx_mean[r] += 0.5f * (ggx[r][c] + ggx[r][c + 1]) * (sqr(sqr(high)) - sqr(sqr(low)));
      }
    });
  }

 private:
  // Sums over the microfacets that are seen from one direction.
  void AddMicrofacets(std::size_t r, std::size_t c) {
    const float even = PlaceToAlpha(PlaceOf(r, kRoughnesses));
    const Roughness alpha{even, even};
    const float3 incoming = IncomingAt(PlaceToCosine(PlaceOf(c, kCosines)), 1);
    for (const float2 u : samples_) {
      const float3 half = SampleGgxNormal(incoming, alpha, {u.x * 0.5f, u.y});  // the other half is its mirror image
      const float3 outgoing = Reflect(incoming, half);
      const float cosine_half = dot(incoming, half);
      // The normals are drawn as seen from `incoming`, which leaves only the visibility of the way
      // out as the weight; what goes below the surface counts as lost.
      const float reflected = outgoing.z > 0 ? GgxVisible(outgoing, alpha) / kSamples : 0;
      ggx[r][c] += reflected;
      for (std::size_t i = 0; i < kIors; ++i) {
        const float ior = PlaceToIor(PlaceOf(i, kIors));
        const float outside = FresnelDielectric(cosine_half, ior), inside = FresnelDielectric(cosine_half, 1 / ior);
        const auto refracted = [&](float relative_ior) {
          const float3 through = Refract(incoming, half, relative_ior);
          return through.z < 0 ? GgxVisible(through, alpha) / kSamples : 0;
        };
        fresnel[i][r][c] += FresnelShape(cosine_half, ior) * reflected;
        glass_outside[i][r][c] += outside * reflected + (1 - outside) * refracted(ior);
        glass_inside[i][r][c] += inside * reflected;
        if (inside < 1) glass_inside[i][r][c] += (1 - inside) * refracted(1 / ior);
      }
    }
  }

  void AddSheen(std::size_t r, std::size_t c) {
    const float3 incoming = IncomingAt(std::max(PlaceToCosine(PlaceOf(c, kCosines)), 1e-2f), 1);
    // Starts at kLeastSheenRoughness, as SheenAlbedo assumes when it turns roughness into a place.
    const float roughness = mix(kLeastSheenRoughness, 1.0f, PlaceOf(r, kRoughnesses));
    for (const float2 u : samples_) {
      const float3 outgoing = SquareToCone({u.x, u.y * 0.5f}, 1);
      const float3 half = normalize(incoming + outgoing);
      const float reflected = SheenReflection(incoming.z, outgoing.z, safe_sqrt(1 - half.z * half.z), roughness);
      sheen[r][c] += reflected * 2 * kPi / kSamples;
    }
  }

  static constexpr std::size_t kSamples = 128;
  const std::array<float2, kSamples> samples_ = MakeSamples<kSamples>();
};

const EvenTables& GetEvenTables() {
  static const auto tables = std::make_unique<const EvenTables>();
  return *tables;
}

// ---- Surfaces that are rougher along one tangent than along the other ----

constexpr std::size_t kStretches = 6, kTurns = 6;
constexpr float kLeastAspect = 0.1f;
constexpr float kUsualIor = 1.5f;

// Depend on the direction's turn around the normal too. How much more or less Fresnel adds than on an evenly rough
// surface hardly changes with the index of refraction, so one stands for all.
struct StretchedTables {
  Table<kStretches, kRoughnesses / 2, kCosines / 2, kTurns> ggx{}, fresnel_ratio{};

  StretchedTables() {
    FillInParallel(kRoughnesses / 2, [this](std::size_t r) {
      for (std::size_t s = 0; s < kStretches; ++s) {
        for (std::size_t c = 0; c < kCosines / 2; ++c) {
          for (std::size_t t = 0; t < kTurns; ++t) AddMicrofacets(s, r, c, t);
        }
      }
    });
  }

 private:
  void AddMicrofacets(std::size_t s, std::size_t r, std::size_t c, std::size_t t) {
    const float even = PlaceToAlpha(PlaceOf(r, kRoughnesses / 2));
    const Roughness alpha{even, even * mix(1.0f, kLeastAspect, PlaceOf(s, kStretches))};
    const float3 incoming = IncomingAt(PlaceToCosine(PlaceOf(c, kCosines / 2)), PlaceOf(t, kTurns));
    float fresnel = 0;
    for (const float2 u : samples_) {
      // Uses all of `u`: for a turned direction the two halves are not mirror images.
      const float3 half = SampleGgxNormal(incoming, alpha, u), outgoing = Reflect(incoming, half);
      if (outgoing.z <= 0) continue;
      const float reflected = GgxVisible(outgoing, alpha) / kSamples;
      ggx[s][r][c][t] += reflected;
      fresnel += FresnelShape(dot(incoming, half), kUsualIor) * reflected;
    }
    constexpr float kNothing = 1e-3f;  // what is below doesn't matter
    // Equal alphas keep this lookup in the even tables; unequal ones would enter LookStretched
    // again while its tables are still being built. The added constant pulls the ratio to 1 where
    // both are next to nothing.
    fresnel_ratio[s][r][c][t] = (fresnel + kNothing) / (GgxFresnelAlbedo(incoming, {even, even}, kUsualIor) + kNothing);
  }

  static constexpr std::size_t kSamples = 256;
  const std::array<float2, kSamples> samples_ = MakeSamples<kSamples>();
};

float LookStretched(decltype(StretchedTables::ggx) StretchedTables::*table, float3 incoming, Roughness alpha) {
  static const auto tables = std::make_unique<const StretchedTables>();
  // Expects alpha.x to be the larger one: 0.4 and 0.22 give (1 - 0.55) / 0.9 = 0.5. The other way
  // round it is negative, and Look clamps it to even roughness.
  const float stretch = (1 - alpha.y / alpha.x) / (1 - kLeastAspect);
  // Mirror images share an entry. Straight along the normal the floor avoids 0 / 0, and the turn
  // is 0.
  const float turn = std::abs(incoming.x) / std::sqrt(std::max(sqr(incoming.x) + sqr(incoming.y), 1e-12f));
  return Look((*tables).*table, stretch, AlphaToPlace(alpha.x), CosineToPlace(incoming.z), turn);
}

}  // namespace

float GgxAlbedo(float3 incoming, Roughness alpha) {
  if (alpha.x != alpha.y) return LookStretched(&StretchedTables::ggx, incoming, alpha);
  return Look(GetEvenTables().ggx, AlphaToPlace(alpha.x), CosineToPlace(incoming.z));
}

float GgxMeanAlbedo(Roughness alpha) {
  // One even roughness with the same product stands for both: 0.4 and 0.1 read as 0.2.
  return Look(GetEvenTables().ggx_mean, AlphaToPlace(std::sqrt(alpha.x * alpha.y)));
}

float GgxFresnelAlbedo(float3 incoming, Roughness alpha, float ior) {
  const float even = Look(GetEvenTables().fresnel, IorToPlace(std::max(ior, 1 / ior)), AlphaToPlace(alpha.x),
                          CosineToPlace(incoming.z));
  // The ratio was taken against an even surface of alpha.x, the same that `even` is for.
  return alpha.x == alpha.y ? even : even * LookStretched(&StretchedTables::fresnel_ratio, incoming, alpha);
}

float GgxGlassAlbedo(float cosine, float alpha, float ior) {
  // Entries for the inside are filed under the reciprocal, so both tables take an index of at
  // least 1.
  const auto& table = ior < 1 ? GetEvenTables().glass_inside : GetEvenTables().glass_outside;
  return Look(table, IorToPlace(std::max(ior, 1 / ior)), AlphaToPlace(alpha), CosineToPlace(cosine));
}

float SheenAlbedo(float cosine, float roughness) {
  const float place = (roughness - kLeastSheenRoughness) / (1 - kLeastSheenRoughness);
  return Look(GetEvenTables().sheen, place, CosineToPlace(cosine));
}

}  // namespace ccl

/*
 * Sums up, by sampling microfacets, how much light rough surfaces send back for a grid of
 * directions, roughnesses and indices of refraction, and answers queries by interpolating in it.
 * The first query builds the one Tables object through GetTables, in parallel over roughness;
 * after that it is only read. A task writes only the rows of its own roughness, so the sums need
 * no locks. Queries take the roughness, whose square is the alpha used for filling, along an axis
 * that ends at kMaxRoughness.
 */
#include "kernel/albedo.h"

#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>

#include <array>
#include <memory>

#include "kernel/fresnel.h"
#include "kernel/microfacet.h"
#include "kernel/sampler.h"
#include "kernel/sheen.h"
#include "kernel/warp.h"

namespace ccl {
namespace {

constexpr int kCosines = 32, kRoughnesses = 24, kIors = 12;
constexpr int kSamples = 128;
constexpr float kMaxRoughness = 1.2f;  // anisotropy stretches beyond 1

using Table2 = std::array<std::array<float, kCosines>, kRoughnesses>;
using Table3 = std::array<Table2, kIors>;

// The axis of the tables for the index of refraction: 0 for 1, 1 for infinity, even steps for the eye.
float IorToAxis(float ior) { return std::sqrt((ior - 1) / (ior + 1)); }
// The inverse of IorToAxis: an axis value of 0.447 gives r = 0.2 and an index of 1.5. The cap
// keeps the last node finite, at 1.99 / 0.01 = 199.
float AxisToIor(float axis) {
  const float r = std::min(sqr(axis), 0.99f);
  return (1 + r) / (1 - r);
}

float RoughnessAt(int index) { return kMaxRoughness * static_cast<float>(index) / (kRoughnesses - 1); }

// Share of what a microfacet sends on that the others don't hide.
float Visible(float incoming_lambda, float3 outgoing, Roughness alpha) {
  // Ratio of the masking for both directions together to that for the incoming one alone; 1 when
  // the outgoing direction has a lambda of 0.
  return (1 + incoming_lambda) / (1 + incoming_lambda + GgxLambda(outgoing, alpha));
}

float Refracted(float3 incoming, float incoming_lambda, float3 half, Roughness alpha, float ior) {
  const float3 outgoing = Refract(incoming, half, ior);
  return outgoing.z < 0 ? Visible(incoming_lambda, outgoing, alpha) : 0;
}

struct Tables {
  Table2 ggx{}, sheen{};
  std::array<float, kRoughnesses> ggx_mean{};
  Table3 fresnel{}, glass_outside{}, glass_inside{};

  Tables() {
    for (int i = 0; i < kSamples; ++i) points_[i] = Sampler(0, i).Get(0)[0];
    // Isolated, or a thread that waits here could take up a piece of a render that needs the tables itself.
    tbb::this_task_arena::isolate([this] {
      tbb::parallel_for(0, kRoughnesses, [this](int r) {
        for (int c = 0; c < kCosines; ++c) {
          AddMicrofacets(r, c);
          AddSheen(r, c);
        }
        // Twice the cosine is the weight of the mean and half the sum is the trapezoid's height,
        // so the factors cancel; a row of ones gives 1. Needs the finished row, hence a loop of
        // its own.
        for (int c = 0; c + 1 < kCosines; ++c) {
          const float middle = (c + 0.5f) / (kCosines - 1);
          ggx_mean[r] += (ggx[r][c] + ggx[r][c + 1]) * middle / (kCosines - 1);
        }
      });
    });
  }

 private:
  // Sums over the microfacets that are seen from one direction.
  void AddMicrofacets(int r, int c) {
    const float cosine = std::max(static_cast<float>(c) / (kCosines - 1), 1e-3f);
    const Roughness alpha{std::max(sqr(RoughnessAt(r)), 1e-3f), std::max(sqr(RoughnessAt(r)), 1e-3f)};
    const float3 incoming{safe_sqrt(1 - cosine * cosine), 0, cosine};
    const float lambda = GgxLambda(incoming, alpha);
    for (const float2 u : points_) {
      const float3 half = SampleGgxNormal(incoming, alpha, {u.x * 0.5f, u.y});  // the other half is its mirror image
      const float3 outgoing = Reflect(incoming, half);
      const float cosine_half = dot(incoming, half);
      // The normals are drawn as they are seen from `incoming`, so only the masking of the way out
      // is left as the weight of a sample. Directions that end below the surface count as lost.
      const float reflected = outgoing.z > 0 ? Visible(lambda, outgoing, alpha) / kSamples : 0;
      ggx[r][c] += reflected;
      for (int i = 0; i < kIors; ++i) {
        const float ior = AxisToIor(static_cast<float>(i) / (kIors - 1));
        const float outside = FresnelDielectric(cosine_half, ior), inside = FresnelDielectric(cosine_half, 1 / ior);
        fresnel[i][r][c] += FresnelShape(cosine_half, ior) * reflected;
        glass_outside[i][r][c] +=
            outside * reflected + (1 - outside) * Refracted(incoming, lambda, half, alpha, ior) / kSamples;
        glass_inside[i][r][c] += inside * reflected;
        // At total reflection there is no refracted direction to ask for.
        if (inside < 1) {
          glass_inside[i][r][c] += (1 - inside) * Refracted(incoming, lambda, half, alpha, 1 / ior) / kSamples;
        }
      }
    }
  }

  void AddSheen(int r, int c) {
    const float cosine = std::max(static_cast<float>(c) / (kCosines - 1), 1e-2f);
    const float3 incoming{safe_sqrt(1 - cosine * cosine), 0, cosine};
    for (const float2 u : points_) {
      // Covers half the turn around the normal, as the other half is mirrored here too. The
      // directions have a constant density, which is why the sum takes the factor 2 pi below.
      const float3 outgoing = SquareToCone({u.x, u.y * 0.5f}, 1);
      const float3 half = normalize(incoming + outgoing);
      const float reflected = SheenReflection(cosine, outgoing.z, safe_sqrt(1 - half.z * half.z), RoughnessAt(r));
      sheen[r][c] += reflected * 2 * kPi / kSamples;
    }
  }

  std::array<float2, kSamples> points_;
};

const Tables& GetTables() {
  static const auto tables = std::make_unique<const Tables>();
  return *tables;
}

// A position on an axis of the tables: a cell and how far into it.
struct Place {
  int cell;
  float fraction;
  Place(float value, int nodes) {
    const float scaled = saturate(value) * static_cast<float>(nodes - 1);
    // The last cell ends at the last node, so that cell + 1 stays in range: with 32 nodes, 1 gives
    // cell 30 and fraction 1, 0.5 gives cell 15 and fraction 0.5.
    cell = std::min(static_cast<int>(scaled), nodes - 2);
    fraction = scaled - static_cast<float>(cell);
  }
};

float Look(const Table2& table, Place cosine, Place roughness) {
  const auto& low = table[roughness.cell];
  const auto& high = table[roughness.cell + 1];
  return mix(mix(low[cosine.cell], low[cosine.cell + 1], cosine.fraction),
             mix(high[cosine.cell], high[cosine.cell + 1], cosine.fraction), roughness.fraction);
}

float Look(const Table3& table, float cosine, float roughness, float ior) {
  // `ior` must be at least 1 here, or the root in IorToAxis has a negative argument.
  const Place c(cosine, kCosines), r(roughness / kMaxRoughness, kRoughnesses), i(IorToAxis(ior), kIors);
  return mix(Look(table[i.cell], c, r), Look(table[i.cell + 1], c, r), i.fraction);
}

}  // namespace

float GgxAlbedo(float cosine, float roughness) {
  return Look(GetTables().ggx, {cosine, kCosines}, {roughness / kMaxRoughness, kRoughnesses});
}

float GgxMeanAlbedo(float roughness) {
  const Place r(roughness / kMaxRoughness, kRoughnesses);
  const auto& mean = GetTables().ggx_mean;
  return mix(mean[r.cell], mean[r.cell + 1], r.fraction);
}

float GgxFresnelAlbedo(float cosine, float roughness, float ior) {
  return Look(GetTables().fresnel, cosine, roughness, ior < 1 ? 1 / ior : ior);
}

float GgxGlassAlbedo(float cosine, float roughness, float ior) {
  // The table for the inside is filed under the reciprocal: an index of 1 / 1.5 is looked up at
  // 1.5.
  return ior < 1 ? Look(GetTables().glass_inside, cosine, roughness, 1 / ior)
                 : Look(GetTables().glass_outside, cosine, roughness, ior);
}

float SheenAlbedo(float cosine, float roughness) {
  return Look(GetTables().sheen, {cosine, kCosines}, {roughness / kMaxRoughness, kRoughnesses});
}

}  // namespace ccl

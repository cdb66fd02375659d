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
constexpr int kSamples = 256;
constexpr float kMaxRoughness = 1.2f;  // anisotropy stretches beyond 1

using Table2 = std::array<std::array<float, kCosines>, kRoughnesses>;
using Table3 = std::array<Table2, kIors>;

// The axis of the tables for the index of refraction: 0 for 1, 1 for infinity, even steps for the eye.
float IorToAxis(float ior) { return std::sqrt((ior - 1) / (ior + 1)); }
float AxisToIor(float axis) {
  const float r = std::min(sqr(axis), 0.99f);
  return (1 + r) / (1 - r);
}

float RoughnessAt(int index) { return kMaxRoughness * static_cast<float>(index) / (kRoughnesses - 1); }

// Averages f(half, outgoing, share of reflected light that is visible) over the microfacets seen from one direction.
template <typename Function>
float Average(int cosine_index, int roughness_index, Function f) {
  const float cosine = std::max(static_cast<float>(cosine_index) / (kCosines - 1), 1e-3f);
  const float alpha = std::max(sqr(RoughnessAt(roughness_index)), 1e-3f);
  const float3 incoming{safe_sqrt(1 - cosine * cosine), 0, cosine};
  float sum = 0;
  for (int i = 0; i < kSamples; ++i) {
    float2 u = Sampler(0, i).Get(0);
    u.x *= 0.5f;  // the other half is its mirror image
    sum += f(incoming, SampleGgxNormal(incoming, {alpha, alpha}, u), Roughness{alpha, alpha});
  }
  return sum / kSamples;
}

float Visible(float3 incoming, float3 outgoing, Roughness alpha) {
  const float in = GgxLambda(incoming, alpha), out = GgxLambda(outgoing, alpha);
  return (1 + in) / (1 + in + out);
}

float ReflectedShare(float3 incoming, float3 half, Roughness alpha) {
  const float3 outgoing = Reflect(incoming, half);
  return outgoing.z > 0 ? Visible(incoming, outgoing, alpha) : 0;
}

float GlassShare(float3 incoming, float3 half, Roughness alpha, float ior) {
  const float fresnel = FresnelDielectric(dot(incoming, half), ior);
  float share = fresnel * ReflectedShare(incoming, half, alpha);
  if (fresnel < 1) {
    const float3 outgoing = Refract(incoming, half, ior);
    if (outgoing.z < 0) share += (1 - fresnel) * Visible(incoming, outgoing, alpha);
  }
  return share;
}

struct Tables {
  Table2 ggx, sheen;
  std::array<float, kRoughnesses> ggx_mean;
  Table3 fresnel, glass_outside, glass_inside;

  Tables() {
    // Isolated, or a thread that waits here could take up a piece of a render that needs the tables itself.
    tbb::this_task_arena::isolate([this] { tbb::parallel_for(0, kRoughnesses, [this](int r) { Fill(r); }); });
  }

 private:
  void Fill(int r) {
    for (int c = 0; c < kCosines; ++c) {
      ggx[r][c] = Average(c, r, ReflectedShare);
      sheen[r][c] = Sheen(c, r);
      for (int i = 0; i < kIors; ++i) {
        const float ior = AxisToIor(static_cast<float>(i) / (kIors - 1));
        fresnel[i][r][c] = Average(c, r, [ior](float3 incoming, float3 half, Roughness alpha) {
          return FresnelShape(dot(incoming, half), ior) * ReflectedShare(incoming, half, alpha);
        });
        glass_outside[i][r][c] = Average(c, r, [ior](float3 incoming, float3 half, Roughness alpha) {
          return GlassShare(incoming, half, alpha, ior);
        });
        glass_inside[i][r][c] = Average(c, r, [ior](float3 incoming, float3 half, Roughness alpha) {
          return GlassShare(incoming, half, alpha, 1 / ior);
        });
      }
    }
    ggx_mean[r] = 0;
    for (int c = 0; c + 1 < kCosines; ++c) {
      const float middle = (c + 0.5f) / (kCosines - 1);
      ggx_mean[r] += (ggx[r][c] + ggx[r][c + 1]) * middle / (kCosines - 1);
    }
  }

  static float Sheen(int cosine_index, int roughness_index) {
    const float cosine = std::max(static_cast<float>(cosine_index) / (kCosines - 1), 1e-2f);
    const float roughness = RoughnessAt(roughness_index);
    const float3 incoming{safe_sqrt(1 - cosine * cosine), 0, cosine};
    float sum = 0;
    for (int i = 0; i < kSamples; ++i) {
      const float2 u = Sampler(0, i).Get(0);
      const float3 outgoing = SquareToCone({u.x, u.y * 0.5f}, 1);
      const float3 half = normalize(incoming + outgoing);
      sum += SheenReflection(cosine, outgoing.z, safe_sqrt(1 - half.z * half.z), roughness);
    }
    return sum / kSamples * 2 * kPi;
  }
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
  return ior < 1 ? Look(GetTables().glass_inside, cosine, roughness, 1 / ior)
                 : Look(GetTables().glass_outside, cosine, roughness, ior);
}

float SheenAlbedo(float cosine, float roughness) {
  return Look(GetTables().sheen, {cosine, kCosines}, {roughness / kMaxRoughness, kRoughnesses});
}

}  // namespace ccl

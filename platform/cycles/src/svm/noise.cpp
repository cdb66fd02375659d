#include "svm/noise.h"

#include <bit>
#include <cmath>
#include <cstdint>

#include "util/math.h"

namespace ccl {
namespace {

// A well mixed number for a cell of the lattice (after Jenkins' lookup3).
std::uint32_t HashCell(std::uint32_t x, std::uint32_t y, std::uint32_t z) {
  std::uint32_t a = 0xdeadbeef + (3 << 2) + 13, b = a + y, c = a + z;
  a += x;
  c ^= b, c -= std::rotl(b, 14);
  a ^= c, a -= std::rotl(c, 11);
  b ^= a, b -= std::rotl(a, 25);
  c ^= b, c -= std::rotl(b, 16);
  a ^= c, a -= std::rotl(c, 4);
  b ^= a, b -= std::rotl(a, 14);
  c ^= b, c -= std::rotl(b, 24);
  return c;
}

// The slope at a corner of a cell, towards one of the twelve edges of a cube, times the way from that corner.
float Slope(std::uint32_t hash, float x, float y, float z) {
  const std::uint32_t h = hash & 15;
  const float u = h < 8 ? x : y;
  const float v = h < 4 ? y : (h == 12 || h == 14 ? x : z);
  return (h & 1 ? -u : u) + (h & 2 ? -v : v);
}

float Fade(float t) { return t * t * t * (t * (t * 6 - 15) + 10); }

// Between about -1 and 1, zero at every whole position.
float GradientNoise(float3 p) {
  constexpr float kFarthest = 1e7f;  // beyond it floats have no fraction
  if (!(std::fabs(p.x) < kFarthest && std::fabs(p.y) < kFarthest && std::fabs(p.z) < kFarthest)) return 0;

  const float fx = std::floor(p.x), fy = std::floor(p.y), fz = std::floor(p.z);
  const auto cx = static_cast<std::uint32_t>(static_cast<std::int32_t>(fx));
  const auto cy = static_cast<std::uint32_t>(static_cast<std::int32_t>(fy));
  const auto cz = static_cast<std::uint32_t>(static_cast<std::int32_t>(fz));
  const float x = p.x - fx, y = p.y - fy, z = p.z - fz;
  const float u = Fade(x), v = Fade(y), w = Fade(z);

  const auto edge = [&](std::uint32_t dy, std::uint32_t dz) {
    const float y_way = y - static_cast<float>(dy), z_way = z - static_cast<float>(dz);
    return mix(Slope(HashCell(cx, cy + dy, cz + dz), x, y_way, z_way),
               Slope(HashCell(cx + 1, cy + dy, cz + dz), x - 1, y_way, z_way), u);
  };
  constexpr float kScale = 0.982f;  // brings the extremes to 1
  return kScale * mix(mix(edge(0, 0), edge(1, 0), v), mix(edge(0, 1), edge(1, 1), v), w);
}

// Anywhere far enough away has another noise.
constexpr float3 kElsewhere[] = {{107.3f, 151.7f, 191.1f}, {-213.9f, 131.2f, 170.6f}, {163.4f, -127.8f, 115.5f}};

float SumOctaves(float3 position, const NoiseSettings& settings) {
  const float detail = std::clamp(settings.detail, 0.0f, 15.0f);
  const float roughness = std::max(settings.roughness, 0.0f);
  const int whole = static_cast<int>(detail);

  float sum = 0, amplitude = 1, total = 0;
  for (int octave = 0; octave <= whole; ++octave) {
    sum += GradientNoise(position) * amplitude;
    total += amplitude;
    amplitude *= roughness;
    position *= 2.0f;
  }
  const auto scaled = [&](float value, float range) {
    return settings.normalize ? 0.5f * value / range + 0.5f : value;
  };
  const float rest = detail - static_cast<float>(whole);
  if (rest == 0) return scaled(sum, total);
  return mix(scaled(sum, total), scaled(sum + GradientNoise(position) * amplitude, total + amplitude), rest);
}

float3 Distort(float3 position, float distortion) {
  if (distortion == 0) return position;
  return position + float3{GradientNoise(position + kElsewhere[0]), GradientNoise(position + kElsewhere[1]),
                           GradientNoise(position + kElsewhere[2])} *
                        distortion;
}

}  // namespace

float FractalNoise(float3 position, const NoiseSettings& settings) {
  return SumOctaves(Distort(position, settings.distortion), settings);
}

float3 FractalNoiseColor(float3 position, const NoiseSettings& settings) {
  position = Distort(position, settings.distortion);
  return {SumOctaves(position, settings), SumOctaves(position + kElsewhere[0], settings),
          SumOctaves(position + kElsewhere[1], settings)};
}

}  // namespace ccl

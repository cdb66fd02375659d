#include "svm/noise.h"

#include <bit>
#include <cmath>
#include <cstdint>

#include "util/math.h"

namespace ccl {
namespace {

// Four corners of a cell of the lattice are worked on at once.
using Floats = float __attribute__((vector_size(16)));
using Words = std::uint32_t __attribute__((vector_size(16)));

Words Rotate(Words x, int bits) { return x << bits | x >> (32 - bits); }
Floats Select(Words condition, Floats yes, Floats no) {
  return std::bit_cast<Floats>((condition & std::bit_cast<Words>(yes)) | (~condition & std::bit_cast<Words>(no)));
}

// Well mixed numbers for places of the lattice (after Jenkins' lookup3).
Words HashPlaces(std::uint32_t x, Words y, Words z) {
  constexpr std::uint32_t kStart = 0xdeadbeef + (3 << 2) + 13;
  Words a = Words{} + (kStart + x), b = y + kStart, c = z + kStart;
  c ^= b, c -= Rotate(b, 14);
  a ^= c, a -= Rotate(c, 11);
  b ^= a, b -= Rotate(a, 25);
  c ^= b, c -= Rotate(b, 16);
  a ^= c, a -= Rotate(c, 4);
  b ^= a, b -= Rotate(a, 14);
  c ^= b, c -= Rotate(b, 24);
  return c;
}

// The slope at a corner, towards one of the twelve edges of a cube, times the way from that corner.
Floats Slope(Words hash, Floats x, Floats y, Floats z) {
  const Words h = hash & 15;
  const Floats u = Select(std::bit_cast<Words>(h < 8), x, y);
  const Floats v = Select(std::bit_cast<Words>(h < 4), y, Select(std::bit_cast<Words>((h | 2) == 14), x, z));
  const auto flip = [](Floats value, Words sign) { return std::bit_cast<Floats>(std::bit_cast<Words>(value) ^ sign); };
  return flip(u, hash << 31) + flip(v, (hash & 2) << 30);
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

  // The corners of the side x, then of x + 1, in the order (0, 0), (1, 0), (0, 1), (1, 1) of y and z.
  const Words corner_y{cy, cy + 1, cy, cy + 1}, corner_z{cz, cz, cz + 1, cz + 1};
  const Floats way_y{y, y - 1, y, y - 1}, way_z{z, z, z - 1, z - 1};
  const Floats left = Slope(HashPlaces(cx, corner_y, corner_z), Floats{} + x, way_y, way_z);
  const Floats right = Slope(HashPlaces(cx + 1, corner_y, corner_z), Floats{} + (x - 1), way_y, way_z);
  const Floats sides = left + (right - left) * Fade(x);

  constexpr float kScale = 0.982f;  // brings the extremes to 1
  const float v = Fade(y);
  return kScale * mix(mix(sides[0], sides[1], v), mix(sides[2], sides[3], v), Fade(z));
}

// Anywhere far enough away has another noise.
constexpr float3 kElsewhere[] = {{107.3f, 151.7f, 191.1f}, {-213.9f, 131.2f, 170.6f}, {163.4f, -127.8f, 115.5f}};

float SumOctaves(float3 position, const NoiseSettings& settings) {
  // In this order, what is no number counts as 0.
  const float detail = std::min(std::max(0.0f, settings.detail), 15.0f);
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
  // Measured in Blender's pictures, so that the colours are the same.
  constexpr float3 kGreen{165.44528f, 162.76819f, 193.40845f}, kBlue{155.58094f, 177.15466f, 138.14007f};
  return {SumOctaves(position, settings), SumOctaves(position + kGreen, settings),
          SumOctaves(position + kBlue, settings)};
}

}  // namespace ccl

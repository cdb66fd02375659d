/*
 * Computes the two images that light the preview worlds, without reading any file.
 * MakeEquirectangularImage walks over the pixels, turns each into a unit direction and asks a
 * radiance function for its colour. The studio adds softboxes to grey walls, and the sky mixes
 * noise clouds into a gradient and adds a sun. Nothing is random or cached, so a call repeats the
 * whole work and gives the same pixels.
 */
#include "worlds/PreviewEnvironments.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <vector>

#include "cgmath/Angle.h"
#include "cgmath/Vector.h"

namespace materialpreview {

namespace {

using cgmath::Vector3f;
using Rgb = cgmath::Vector3f;

constexpr float kPi = std::numbers::pi_v<float>;

// Goes from 0 to 1 with a flat slope at both ends, and stays there outside the range. For 0, 1 and
// 0.25 it gives 0.0625 * 2.5 = 0.15625. `from` and `to` must differ.
float Smoothstep(float from, float to, float x) {
  const float t = std::clamp((x - from) / (to - from), 0.0f, 1.0f);
  return t * t * (3 - 2 * t);
}

template <class T>
T Mix(const T& a, const T& b, float t) {
  return a + (b - a) * t;
}

// In radians, for unit vectors. Rounding can push the dot product slightly above 1, where acos
// would return NaN; hence the clamp.
float AngleBetween(const Vector3f& a, const Vector3f& b) { return std::acos(std::clamp(Dot(a, b), -1.0f, 1.0f)); }

float Gaussian(float x, float deviation) { return std::exp(-0.5f * x * x / (deviation * deviation)); }

// `radiance` gives the colour of a direction.
std::shared_ptr<const imaging::Image<float>> MakeEquirectangularImage(int width, Rgb (*radiance)(const Vector3f&)) {
  const int height = width / 2;
  // Four floats a pixel without padding: 1024 pixels make 16384 bytes. The writing loop relies on
  // this, as it runs through the buffer with one pointer.
  const std::size_t stride = width * 4 * sizeof(float);
  auto bytes = std::make_shared<std::vector<std::uint8_t>>(stride * height);
  auto* out = reinterpret_cast<float*>(bytes->data());

  // Sine and cosine of the columns are the same in all rows, so they are computed once.
  std::vector<Vector3f> horizon;
  for (int x = 0; x < width; ++x) {
    // Falls from almost +180 degrees on the left to almost -180 on the right. +Y, at 90 degrees,
    // lies a quarter of the way across. The 0.5 samples pixel centres.
    const float azimuth = 2 * kPi * (0.5f - (x + 0.5f) / width);
    horizon.push_back({std::cos(azimuth), std::sin(azimuth), 0});
  }
  for (int y = 0; y < height; ++y) {
    const float elevation = kPi * (0.5f - (y + 0.5f) / height);
    const float outwards = std::cos(elevation), upwards = std::sin(elevation);
    for (const Vector3f& heading : horizon) {
      const Rgb color = radiance(heading * outwards + Vector3f{0, 0, upwards});
      for (const float value : {color.x, color.y, color.z, 1.0f}) *out++ = value;
    }
  }
  return std::make_shared<const imaging::Image<float>>(std::move(bytes), cgmath::Size<int>{width, height}, stride,
                                                       imaging::PixelFormat::Channels::kRGBA);
}

// A rounded rectangle of light, measured on the plane at distance 1 along its direction.
struct Softbox {
  // Need not have unit length, but must not be vertical: the cross product with +Z would vanish.
  // The top box is tilted slightly for that reason.
  Vector3f direction;
  // A tangent, not an angle: 0.42 reaches about 23 degrees to either side.
  float half_width;
  float half_height;
  float intensity;
};

constexpr std::array<Softbox, 4> kSoftboxes = {{
    {{-0.62f, -0.55f, 0.56f}, 0.42f, 0.32f, 3.6f},  // key
    {{0.0f, -0.15f, 1.0f}, 0.9f, 0.6f, 1.4f},       // top
    {{0.8f, 0.52f, 0.3f}, 0.1f, 0.55f, 5.6f},       // rim
    {{0.78f, -0.6f, 0.15f}, 0.55f, 0.45f, 0.6f},    // fill
}};

float GetSoftboxRadiance(const Softbox& box, const Vector3f& direction) {
  const Vector3f normal = Normalize(box.direction);
  const float cosine = Dot(direction, normal);
  // Directions behind the box would be projected onto it as a mirror image, and a cosine of 0
  // would divide by zero.
  if (cosine <= 0) return 0;
  const Vector3f tangent = Normalize(Cross(normal, {0, 0, 1}));
  const float u = Dot(direction, tangent) / cosine, v = Dot(direction, Cross(tangent, normal)) / cosine;

  // The signed distance to the outline gives a soft edge.
  const float radius = 0.15f * std::min(box.half_width, box.half_height);
  // Both are measured from the rectangle shrunk by the corner radius. The distance below is
  // negative inside the outline, so the mask is 1 there, 0.5 on the outline and 0 from 0.006
  // outside.
  const float qx = std::abs(u) - box.half_width + radius, qy = std::abs(v) - box.half_height + radius;
  const float distance = std::hypot(std::max(qx, 0.0f), std::max(qy, 0.0f)) + std::min(std::max(qx, qy), 0.0f) - radius;
  const float mask = 1 - Smoothstep(-0.006f, 0.006f, distance);

  const float x = u / box.half_width, y = v / box.half_height;
  // From 1 in the centre to 0.875 at the middle of a side and 0.75 at the corners.
  const float fall_off = 1 - 0.25f * std::min(0.5f * (x * x + y * y), 1.0f);
  return box.intensity * mask * fall_off;
}

Rgb GetStudioRadiance(const Vector3f& direction) {
  // 0.12 at the horizon, 0.22 straight up, and 0.45 for directions steeply down, from z = -0.8.
  const float walls = 0.12f + 0.10f * Smoothstep(0, 1, direction.z) + 0.33f * Smoothstep(0, 0.8f, -direction.z);
  const float back_glow = 0.35f * Gaussian(AngleBetween(direction, {0, 0.9950372f, 0.0995037f}), 0.6f);
  float radiance = walls + back_glow;
  for (const Softbox& box : kSoftboxes) radiance += GetSoftboxRadiance(box, direction);
  return {radiance, radiance, radiance};
}

// A repeatable value from 0 to 1 for a grid point. The unsigned casts make negative coordinates
// wrap in a defined way.
float GetLatticeValue(int i, int j) {
  std::uint32_t hash = static_cast<std::uint32_t>(i) * 0x27D4EB2Fu + static_cast<std::uint32_t>(j) * 0x165667B1u;
  hash ^= hash >> 13;
  hash *= 0x4BF19F61u;
  hash ^= hash >> 16;
  return static_cast<float>(hash) * 0x1p-32f;
}

float GetValueNoise(float x, float y) {
  // floor rather than a plain cast, which would round -0.5 and 0.5 into the same cell.
  const int i = static_cast<int>(std::floor(x)), j = static_cast<int>(std::floor(y));
  const float fx = Smoothstep(0, 1, x - i), fy = Smoothstep(0, 1, y - j);
  return Mix(Mix(GetLatticeValue(i, j), GetLatticeValue(i, j + 1), fy),
             Mix(GetLatticeValue(i + 1, j), GetLatticeValue(i + 1, j + 1), fy), fx);
}

// Fractional Brownian motion on a plane above the eye.
float GetCloudDensity(const Vector3f& direction) {
  // Dividing by z projects the direction onto the plane. The lower limit of 0.02 keeps the
  // coordinates finite at the horizon.
  const float scale = 0.45f / std::max(direction.z, 0.02f);
  float x = direction.y * scale, y = direction.x * scale;
  float density = 0, weight = 0.5f;
  // The weights add up to 0.984375, which bounds the density. The factor 2.03 and the shifts keep
  // the grids of the octaves from lining up.
  for (int octave = 0; octave < 6; ++octave, weight *= 0.5f) {
    density += weight * GetValueNoise(x, y);
    x = 2.03f * x + 5.3f;
    y = 2.03f * y + 17.1f;
  }
  return density;
}

Rgb GetSkyRadiance(const Vector3f& direction) {
  constexpr Rgb kGround{0.10f, 0.10f, 0.09f}, kHorizon{0.36f, 0.41f, 0.47f}, kZenith{0.09f, 0.17f, 0.36f};
  constexpr Rgb kLightCloud{0.75f, 0.74f, 0.70f}, kDarkCloud{0.36f, 0.38f, 0.44f}, kSun{1.00f, 0.95f, 0.86f};
  constexpr Vector3f kSunDirection{0, 0.9271839f, 0.3746066f};
  // Also keeps negative values from the square root below.
  if (direction.z < 0) return kGround;

  // Clouds thin out towards the horizon, and the densest are the darkest.
  const float density = GetCloudDensity(direction);
  // No clouds below z = 0.02, and none where the density is under 0.52.
  const float cover = Smoothstep(0.02f, 0.20f, direction.z) * Smoothstep(0.52f, 0.68f, density);
  const Rgb cloud = Mix(kLightCloud, kDarkCloud, Smoothstep(0.62f, 0.85f, density));
  const Rgb sky = Mix(Mix(kHorizon, kZenith, std::sqrt(direction.z)), cloud, cover);

  const float degrees = cgmath::RadiansToDegrees(AngleBetween(direction, kSunDirection));
  // The disk has a radius of about 1.5 degrees, some 17 pixels across at a width of 2048. It is
  // added after the clouds, so they don't dim it.
  const float disk = 1393.2661f * (1 - Smoothstep(1.45f, 1.55f, degrees));
  return sky + kSun * (disk + 0.5f * Gaussian(degrees, 4));
}

}  // namespace

std::shared_ptr<const imaging::Image<float>> MakeStudioImage() {
  return MakeEquirectangularImage(1024, GetStudioRadiance);
}

// Twice the studio's width, for 32 MiB of pixels instead of 8.
std::shared_ptr<const imaging::Image<float>> MakeWaterSkyImage() {
  return MakeEquirectangularImage(2048, GetSkyRadiance);
}

}  // namespace materialpreview

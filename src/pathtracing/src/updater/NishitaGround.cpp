#include "updater/NishitaGround.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include "cgmath/Angle.h"
#include "sky_model.h"

namespace engine {

namespace {

using Xyz = std::array<double, 3>;

constexpr float kPi = std::numbers::pi_v<float>;
constexpr int kWidth = 64;
constexpr int kHeight = 128;  // the upper half of the rows lies above the horizon

// The sky model spends more rows near the horizon.
double GetRowElevation(double row) {
  const double share = std::clamp(row / (kHeight / 2) - 1, 0.0, 1.0);
  return share * share * kPi / 2;
}

// What the sky sends onto a horizontal plane.
Xyz IntegrateSky(const world::NishitaSky& sky, float sun_elevation) {
  std::vector<float> pixels(kWidth * kHeight * 3);
  SKY_multiple_scattering_precompute_texture(pixels.data(), 3, kWidth, kHeight, sun_elevation, sky.altitude,
                                             sky.air_density, sky.dust_density, sky.ozone_density);

  Xyz irradiance{};
  for (int y = kHeight / 2; y < kHeight; ++y) {
    const double lower = std::sin(GetRowElevation(y - 0.5));
    const double upper = std::sin(GetRowElevation(y + 0.5));
    const double weight = 0.5 * (upper * upper - lower * lower) * 2 * kPi / kWidth;
    for (int x = 0; x < kWidth; ++x) {
      const float* pixel = &pixels[(y * kWidth + x) * 3];
      for (int c = 0; c < 3; ++c) irradiance[c] += weight * pixel[c];
    }
  }
  return irradiance;
}

// What the disc of the sun sends onto a horizontal plane.
Xyz IntegrateSun(const world::NishitaSky& sky, float sun_elevation) {
  if (!sky.sun_disk || sun_elevation <= 0) return {};

  const float diameter = cgmath::DegreesToRadians(sky.sun_size_degrees);
  float bottom[3], top[3];
  SKY_multiple_scattering_precompute_sun(sun_elevation, diameter, sky.altitude, sky.air_density, sky.dust_density,
                                         sky.ozone_density, bottom, top);

  // The disc darkens towards its edge, to 0.8 on average.
  const double solid_angle = (1 - std::cos(diameter / 2)) * 2 * kPi;
  const double weight = solid_angle * sky.sun_intensity * 0.8 * std::sin(sun_elevation);
  Xyz irradiance;
  for (int c = 0; c < 3; ++c) irradiance[c] = weight * (bottom[c] + top[c]) / 2;
  return irradiance;
}

// CIE XYZ to linear sRGB (D65), without negative components.
cgmath::RgbColor<float> ToRgb(const Xyz& xyz) {
  const auto [x, y, z] = xyz;
  const auto component = [](double value) { return static_cast<float>(std::max(value, 0.0)); };
  return {component(3.2404542 * x - 1.5371385 * y - 0.4985314 * z),
          component(-0.969266 * x + 1.8760108 * y + 0.041556 * z),
          component(0.0556434 * x - 0.2040259 * y + 1.0572252 * z)};
}

}  // namespace

cgmath::RgbColor<float> CalcNishitaGroundRadiance(const world::NishitaSky& sky) {
  const float sun_elevation = cgmath::DegreesToRadians(sky.sun_elevation_degrees);
  const Xyz from_sky = IntegrateSky(sky, sun_elevation);
  const Xyz from_sun = IntegrateSun(sky, sun_elevation);

  // A diffuse surface spreads what it reflects over the half space.
  Xyz radiance;
  for (int c = 0; c < 3; ++c) radiance[c] = (from_sky[c] + from_sun[c]) * sky.ground_albedo / kPi;
  return ToRgb(radiance);
}

float CalcNishitaGroundElevation(const world::NishitaSky& sky) { return -SKY_earth_intersection_angle(sky.altitude); }

}  // namespace engine

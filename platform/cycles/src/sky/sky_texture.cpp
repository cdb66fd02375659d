/*
 * Turns the spectral sky model into a small RGB picture and looks it up by direction. The
 * constructor computes the pixels or shares those of another sky, then works out the sun's
 * direction and the colours at the bottom and top of its disc. Sample undoes the picture's mapping
 * of angles, blends four pixels and adds the disc. The picture has the sun at azimuth 0, so the
 * rotation is taken off in each lookup.
 */
#include "sky/sky_texture.h"

#include <cmath>

#include "sky_model.h"
#include "util/math.h"
#include "util/spectrum.h"

namespace ccl {

namespace {

// The sun may have turned, and shine in another way.
bool HaveSamePixels(const SkySettings& a, SkySettings b) {
  // What is copied here can't make the two differ. A new setting counts as changing the pixels
  // until it is copied here too.
  b.sun_rotation = a.sun_rotation;
  b.sun_size = a.sun_size;
  b.sun_intensity = a.sun_intensity;
  b.has_sun_disc = a.has_sun_disc;
  return a == b;
}

}  // namespace

SkyTexture::SkyTexture(const SkySettings& sky_settings, const SkyTexture* other) : settings(sky_settings) {
  const SkySettings& s = settings;
  if (other && HaveSamePixels(s, other->settings)) {
    pixels_ = other->pixels_;
  } else {
    std::vector<float3> pixels(kWidth * kHeight);
    // The model writes through a plain float pointer in steps of 3, so float3 has to be three
    // floats without padding.
    SKY_multiple_scattering_precompute_texture(&pixels.front().x, 3, kWidth, kHeight, s.sun_elevation, s.altitude,
                                               s.air_density, s.aerosol_density, s.ozone_density);
    for (float3& pixel : pixels) pixel = max(XyzToRgb(pixel), float3{0, 0, 0});
    pixels_ = std::make_shared<const std::vector<float3>>(std::move(pixels));
  }

  const float across = std::cos(s.sun_elevation);
  sun_direction_ = {std::sin(s.sun_rotation) * across, std::cos(s.sun_rotation) * across, std::sin(s.sun_elevation)};

  float bottom[3], top[3];
  SKY_multiple_scattering_precompute_sun(s.sun_elevation, s.sun_size, s.altitude, s.air_density, s.aerosol_density,
                                         s.ozone_density, bottom, top);
  // The intensity scales only the disc, not the pixels, which is why skies that differ in it can
  // share them.
  sun_bottom_ = max(XyzToRgb({bottom[0], bottom[1], bottom[2]}), float3{0, 0, 0}) * s.sun_intensity;
  sun_top_ = max(XyzToRgb({top[0], top[1], top[2]}), float3{0, 0, 0}) * s.sun_intensity;
}

float3 SkyTexture::Sample(float3 direction) const {
  const float elevation = std::asin(std::clamp(direction.z, -1.0f, 1.0f));
  const float azimuth = std::atan2(direction.x, direction.y) - settings.sun_rotation;

  // The inverse of the model's rows, which lie closer together near the horizon: an elevation of
  // pi/8 gives a = 0.5 and y = 96, and the model computes row 96 for just that elevation.
  const float a = std::copysign(std::sqrt(std::fabs(elevation) / (kPi / 2)), elevation);
  const float y = std::min((a + 1) / 2 * kHeight, kHeight - 1.0f);
  const float turn = azimuth / (2 * kPi);
  const float x = (turn - std::floor(turn)) * kWidth - 0.5f;

  const int y0 = std::clamp(static_cast<int>(y), 0, kHeight - 1), y1 = std::min(y0 + 1, kHeight - 1);
  const int left = static_cast<int>(std::floor(x));
  // x runs from -0.5 to 127.5, so left can be -1, which wraps to column 127, and the column after
  // 127 is 0.
  const int x0 = (left + kWidth) % kWidth, x1 = (left + 1) % kWidth;
  const float fx = x - static_cast<float>(left), fy = saturate(y - static_cast<float>(y0));
  const std::vector<float3>& pixels = *pixels_;
  const float3 sky = mix(mix(pixels[y0 * kWidth + x0], pixels[y0 * kWidth + x1], fx),
                         mix(pixels[y1 * kWidth + x0], pixels[y1 * kWidth + x1], fx), fy);
  return settings.has_sun_disc ? sky + SampleSun(direction) : sky;
}

float3 SkyTexture::SampleSun(float3 direction) const {
  // The distance on the sphere, in a form that is exact for small angles.
  const float angle = 2 * std::asin(std::min(len(direction - sun_direction_) / 2, 1.0f));
  const float half_angle = sun_half_angle();
  // Written as a negation so that NaN ends here too. A sun of size 0 also does, before the
  // divisions by its size.
  if (!(angle < half_angle)) return {0, 0, 0};

  const float from_center = angle / half_angle;
  // Dims the disc from 1 at its centre to 0.4 at its edge; at 0.8 of the way it is 0.76.
  const float darkening = 1 - 0.6f * (1 - safe_sqrt(1 - from_center * from_center));
  const float elevation = std::asin(std::clamp(direction.z, -1.0f, 1.0f));
  const float height = saturate((elevation - settings.sun_elevation) / settings.sun_size + 0.5f);
  return mix(sun_bottom_, sun_top_, height) * darkening;
}

}  // namespace ccl

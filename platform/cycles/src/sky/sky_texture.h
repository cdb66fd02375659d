#pragma once

#include <memory>
#include <vector>

#include "util/types.h"

namespace ccl {

struct SkySettings {
  float sun_elevation = 0;
  float sun_rotation = 0;  // 0 is +y, turning to +x
  float altitude = 0;
  float air_density = 1;
  float aerosol_density = 1;
  float ozone_density = 1;
  float sun_size = 0;  // angular diameter
  float sun_intensity = 1;
  bool has_sun_disc = true;
  friend bool operator==(const SkySettings&, const SkySettings&) = default;
};

// A picture of the sky to look up by direction, in linear RGB radiance, and the sun in front of it.
class SkyTexture {
 public:
  // Takes over what it can from another one, which may be null.
  SkyTexture(const SkySettings& settings, const SkyTexture* other);

  const SkySettings settings;

  float3 Sample(float3 direction) const;

  float3 sun_direction() const { return sun_direction_; }
  float sun_half_angle() const { return settings.sun_size / 2; }

 private:
  static constexpr int kWidth = 128, kHeight = 128;

  float3 SampleSun(float3 direction) const;

  std::shared_ptr<const std::vector<float3>> pixels_;
  float3 sun_direction_;
  float3 sun_bottom_, sun_top_;
};

}  // namespace ccl

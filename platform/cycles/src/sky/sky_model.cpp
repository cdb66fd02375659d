#include "sky_model.h"

#include <tbb/parallel_for.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <memory>
#include <mutex>
#include <vector>

#include "util/math.h"
#include "util/spectrum.h"

using ccl::float3;
using ccl::kEyeResponse;
using ccl::kPi;
using ccl::kWavelengthCount;
using ccl::kWavelengthStep;
using ccl::Spectrum;

namespace {

constexpr float kEarthRadius = 6371e3f;  // metres, as all lengths here
constexpr float kAtmosphereRadius = kEarthRadius + 60e3f;
constexpr float kAirScaleHeight = 8e3f;
constexpr float kDustScaleHeight = 1.2e3f;
constexpr float kDustExtinction = 2.22e-5f;  // a metre at sea level; nine tenths of it scatter
constexpr float kDustScattering = 2e-5f;
constexpr float kDustForward = 0.76f;  // mean cosine of the angle of scattering

// Sunlight outside the atmosphere, W / (m2 nm): a measured spectrum, calibrated so that the clear sky with the sun at
// 60 degrees lights a white floor as people know it from other renderers.
constexpr Spectrum kSunlight = {0.99f, 1.50f, 1.55f, 1.62f, 1.83f, 1.83f, 1.78f, 1.74f, 1.79f, 1.73f, 1.75f,
                                1.68f, 1.62f, 1.54f, 1.46f, 1.43f, 1.35f, 1.28f, 1.22f, 1.16f, 1.12f};

// Absorption of 300 Dobson units of ozone, straight through.
constexpr Spectrum kOzoneDepth = {0.0000f, 0.0001f, 0.0003f, 0.0010f, 0.0029f, 0.0058f, 0.0098f,
                                  0.0145f, 0.0226f, 0.0315f, 0.0380f, 0.0413f, 0.0331f, 0.0238f,
                                  0.0170f, 0.0113f, 0.0071f, 0.0040f, 0.0028f, 0.0023f, 0.0020f};

// Rayleigh scattering a metre at sea level.
Spectrum MakeAirScattering() {
  Spectrum scattering;
  for (int i = 0; i < kWavelengthCount; ++i) {
    const float micrometres = (380 + i * kWavelengthStep) * 1e-3f;
    scattering[i] = 1.24062e-6f / std::pow(micrometres, 4.0f);
  }
  return scattering;
}
const Spectrum kAirScattering = MakeAirScattering();

float3 ToXyz(const Spectrum& radiance) {
  float3 xyz;
  for (int i = 0; i < kWavelengthCount; ++i) xyz += kEyeResponse[i] * (radiance[i] * kWavelengthStep);
  return xyz;
}

// How much of each constituent there is: at a point relative to sea level, along a path in metres of sea-level density,
// for ozone in parts of the whole layer.
struct Amounts {
  float air = 0, dust = 0, ozone = 0;
  friend bool operator==(const Amounts&, const Amounts&) = default;
};
Amounts operator+(Amounts a, Amounts b) { return {a.air + b.air, a.dust + b.dust, a.ozone + b.ozone}; }
Amounts operator*(Amounts a, float s) { return {a.air * s, a.dust * s, a.ozone * s}; }

// A place in the atmosphere by its distance from the centre of the Earth, and a direction by its cosine to the
// vertical.
struct Ray {
  float radius;
  float cosine;

  float RadiusAt(float distance) const {
    return std::sqrt(radius * radius + distance * distance + 2 * radius * cosine * distance);
  }
  // To where the ray leaves a sphere that it starts in.
  float DistanceTo(float sphere) const {
    const float half = radius * cosine;
    return -half + ccl::safe_sqrt(half * half - (radius - sphere) * (radius + sphere));
  }
  // Negative if the ray misses the ground.
  float DistanceToGround() const {
    const float half = radius * cosine;
    const float discriminant = half * half - (radius - kEarthRadius) * (radius + kEarthRadius);
    return half < 0 && discriminant > 0 ? -half - std::sqrt(discriminant) : -1;
  }
};

class Atmosphere {
 public:
  Atmosphere(float air, float dust, float ozone)
      : density_{std::max(air, 0.0f), std::max(dust, 0.0f), std::max(ozone, 0.0f)} {}

  Amounts At(float radius) const {
    const float height = std::max(radius - kEarthRadius, 0.0f);
    // Most ozone is between 10 and 40 km; the layer's profile is a triangle around 25 km.
    const float ozone = std::max(0.0f, 1 - std::fabs(height - 25e3f) / 15e3f) / 15e3f;
    return {density_.air * std::exp(-height / kAirScaleHeight), density_.dust * std::exp(-height / kDustScaleHeight),
            density_.ozone * ozone};
  }

  // From a place to the edge of the atmosphere.
  Amounts Along(const Ray& ray) const {
    constexpr int kSteps = 40;
    const float length = ray.DistanceTo(kAtmosphereRadius);
    Amounts sum;
    // Shorter steps at the start, where it is densest.
    float previous = 0;
    for (int i = 1; i <= kSteps; ++i) {
      const float share = static_cast<float>(i) / kSteps;
      const float next = length * share * share;
      sum = sum + At(ray.RadiusAt((previous + next) / 2)) * (next - previous);
      previous = next;
    }
    return sum;
  }

 private:
  friend bool operator==(const Atmosphere&, const Atmosphere&) = default;

  Amounts density_;
};

// exp(x) for x <= 0 with an error below 1e-4, written so that the compiler can work on several wavelengths at once.
float FastExp(float x) {
  const float scaled = std::max(x * 1.44269504f, -126.0f);
  const int whole = static_cast<int>(scaled);  // towards zero: the rest is -1 to 0
  const float rest = scaled - static_cast<float>(whole);
  const float power = 1 + rest * (0.693139f + rest * (0.239960f + rest * (0.0541432f + rest * 0.00732979f)));
  return power * std::bit_cast<float>((whole + 127) << 23);
}

// How much is left of light that went past these amounts.
float Transmittance(Amounts amounts, int wavelength) {
  return FastExp(-(amounts.air * kAirScattering[wavelength] + amounts.dust * kDustExtinction +
                   amounts.ozone * kOzoneDepth[wavelength]));
}

// A function of height and of the cosine of the sun's angle to the vertical, as a table.
template <class Value, int kHeights, int kCosines>
class HeightTable {
 public:
  template <class Function>
  void Fill(const Function& function) {
    tbb::parallel_for(0, kHeights, [&](int h) {
      for (int c = 0; c < kCosines; ++c) {
        const float height = ccl::sqr(static_cast<float>(h) / (kHeights - 1));
        const float cosine = static_cast<float>(c) / (kCosines - 1) * 2 - 1;
        values_[h * kCosines + c] = function(kEarthRadius + height * (kAtmosphereRadius - kEarthRadius),
                                             std::copysign(cosine * cosine, cosine));
      }
    });
  }

  // The four entries around a place and their weights.
  template <class Visitor>
  void Visit(float radius, float cosine, const Visitor& visit) const {
    const float height = ccl::saturate((radius - kEarthRadius) / (kAtmosphereRadius - kEarthRadius));
    const float h = std::sqrt(height) * (kHeights - 1);
    const float c = (std::copysign(std::sqrt(std::fabs(cosine)), cosine) + 1) / 2 * (kCosines - 1);
    const int h0 = std::clamp(static_cast<int>(h), 0, kHeights - 2);
    const int c0 = std::clamp(static_cast<int>(c), 0, kCosines - 2);
    const float hf = ccl::saturate(h - h0), cf = ccl::saturate(c - c0);
    const Value* first = &values_[h0 * kCosines + c0];
    visit(first[0], (1 - hf) * (1 - cf));
    visit(first[1], (1 - hf) * cf);
    visit(first[kCosines], hf * (1 - cf));
    visit(first[kCosines + 1], hf * cf);
  }

 private:
  std::vector<Value> values_ = std::vector<Value>(kHeights * kCosines);
};

// Sunlight scattered towards an observer.
class ScatteredLight {
 public:
  explicit ScatteredLight(const Atmosphere& atmosphere) : atmosphere_(atmosphere) {
    to_sun_.Fill([&](float radius, float cosine) { return atmosphere_.Along({radius, cosine}); });
    repeated_.Fill([&](float radius, float cosine) { return ScatterRepeatedly(radius, cosine); });
  }

  const Atmosphere& atmosphere() const { return atmosphere_; }

  // Radiance seen along a ray, for sunlight of the spectrum 1.
  Spectrum Along(const Ray& ray, float sun_cosine, float view_sun_cosine) const {
    const float rayleigh = 3 / (16 * kPi) * (1 + view_sun_cosine * view_sun_cosine);
    constexpr float g = kDustForward;
    const float mie = 3 / (8 * kPi) * (1 - g * g) * (1 + view_sun_cosine * view_sun_cosine) /
                      ((2 + g * g) * std::pow(1 + g * g - 2 * g * view_sun_cosine, 1.5f));

    Spectrum radiance{};
    March<40>(ray, sun_cosine, view_sun_cosine, [&](Amounts here, Amounts path, float step, float radius, float sun) {
      const Amounts to_sun = PathToSun(radius, sun);
      Spectrum repeated{};
      repeated_.Visit(radius, sun, [&](const Spectrum& value, float weight) {
        for (int i = 0; i < kWavelengthCount; ++i) repeated[i] += value[i] * weight;
      });
      for (int i = 0; i < kWavelengthCount; ++i) {
        const float air = here.air * kAirScattering[i], dust = here.dust * kDustScattering;
        const float once = Transmittance(to_sun + path, i) * (air * rayleigh + dust * mie);
        radiance[i] += step * (once + Transmittance(path, i) * (air + dust) * repeated[i]);
      }
    });
    return radiance;
  }

 private:
  // Walks through the atmosphere or down to the ground, with steps that grow with the distance.
  template <int kSteps, class Visitor>
  void March(const Ray& ray, float sun_cosine, float view_sun_cosine, const Visitor& visit) const {
    const float ground = ray.DistanceToGround();
    const float length = ground >= 0 ? ground : ray.DistanceTo(kAtmosphereRadius);
    Amounts path;
    float previous = 0;
    for (int i = 1; i <= kSteps; ++i) {
      const float share = static_cast<float>(i) / kSteps;
      const float next = length * share * share;
      const float step = next - previous, middle = (previous + next) / 2;
      previous = next;

      const float radius = ray.RadiusAt(middle);
      const Amounts here = atmosphere_.At(radius);
      visit(here, path + here * (step / 2), step, radius,
            std::clamp((ray.radius * sun_cosine + middle * view_sun_cosine) / radius, -1.0f, 1.0f));
      path = path + here * step;
    }
  }

  // In the shadow of the Earth there is more than any light gets through.
  Amounts PathToSun(float radius, float cosine) const {
    if (Ray{radius, cosine}.DistanceToGround() >= 0) return {1e9f, 1e9f, 1e9f};
    Amounts sum;
    to_sun_.Visit(radius, cosine, [&](Amounts value, float weight) { sum = sum + value * weight; });
    return sum;
  }

  // Light that was scattered twice or more, as if it came from everywhere alike: what the surroundings send back once,
  // continued as a geometric series (Hillaire, "A Scalable and Production Ready Sky and Atmosphere Rendering
  // Technique").
  Spectrum ScatterRepeatedly(float radius, float sun_cosine) const {
    constexpr int kElevations = 8, kAzimuths = 4;
    const float sun_sine = ccl::safe_sqrt(1 - sun_cosine * sun_cosine);

    Spectrum second{}, returned{};
    for (int e = 0; e < kElevations; ++e) {
      const float cosine = (e + 0.5f) / kElevations * 2 - 1;
      const float sine = ccl::safe_sqrt(1 - cosine * cosine);
      for (int a = 0; a < kAzimuths; ++a) {
        const float azimuth = (a + 0.5f) / kAzimuths * kPi;
        const float view_sun = cosine * sun_cosine + sine * sun_sine * std::cos(azimuth);
        March<20>({radius, cosine}, sun_cosine, view_sun,
                  [&](Amounts here, Amounts path, float step, float r, float sun) {
                    const Amounts to_sun = PathToSun(r, sun);
                    for (int i = 0; i < kWavelengthCount; ++i) {
                      const float scattered =
                          step * Transmittance(path, i) * (here.air * kAirScattering[i] + here.dust * kDustScattering);
                      second[i] += scattered * Transmittance(to_sun, i) / (4 * kPi);
                      returned[i] += scattered;
                    }
                  });
      }
    }

    Spectrum all;
    for (int i = 0; i < kWavelengthCount; ++i) {
      constexpr float kDirections = kElevations * kAzimuths;
      all[i] = second[i] / kDirections / (1 - std::min(returned[i] / kDirections, 0.95f));
    }
    return all;
  }

  const Atmosphere atmosphere_;
  HeightTable<Amounts, 32, 256> to_sun_;
  HeightTable<Spectrum, 8, 16> repeated_;
};

// Keeps the last one: it takes half the time of a sky, and while somebody moves the sun the air stays the same.
std::shared_ptr<const ScatteredLight> GetScatteredLight(const Atmosphere& atmosphere) {
  static std::mutex mutex;
  static std::shared_ptr<const ScatteredLight> last;
  {
    const std::lock_guard lock(mutex);
    if (last && last->atmosphere() == atmosphere) return last;
  }
  auto light = std::make_shared<const ScatteredLight>(atmosphere);
  const std::lock_guard lock(mutex);
  return last = std::move(light);
}

float ObserverRadius(float altitude) {
  return kEarthRadius + std::clamp(altitude, 1.0f, kAtmosphereRadius - kEarthRadius - 1.0f);
}

}  // namespace

void SKY_multiple_scattering_precompute_texture(float* pixels, int stride, int width, int height, float sun_elevation,
                                                float altitude, float air_density, float aerosol_density,
                                                float ozone_density) {
  const auto light = GetScatteredLight({air_density, aerosol_density, ozone_density});
  const float sun_sine = std::sin(sun_elevation), sun_cosine = std::cos(sun_elevation);
  const float radius = ObserverRadius(altitude);

  tbb::parallel_for(0, height, [&](int y) {
    const float a = 2.0f * y / height - 1;
    const float elevation = a * std::fabs(a) * kPi / 2;
    const float sine = std::sin(elevation), cosine = std::cos(elevation);
    const auto pixel = [&](int x) { return pixels + (static_cast<std::size_t>(y) * width + x) * stride; };

    // The sky is the same on both sides of the sun.
    for (int x = 0; x < (width + 1) / 2; ++x) {
      const float azimuth = (x + 0.5f) / width * 2 * kPi;
      const float to_sun = sine * sun_sine + cosine * sun_cosine * std::cos(azimuth);
      Spectrum radiance = light->Along({radius, sine}, sun_sine, to_sun);
      for (int i = 0; i < kWavelengthCount; ++i) radiance[i] *= kSunlight[i];

      const float3 xyz = ToXyz(radiance);
      for (float* to : {pixel(x), pixel(width - 1 - x)}) {
        to[0] = xyz.x;
        to[1] = xyz.y;
        to[2] = xyz.z;
      }
    }
  });
}

void SKY_multiple_scattering_precompute_sun(float sun_elevation, float angular_diameter, float altitude,
                                            float air_density, float aerosol_density, float /*ozone_density*/,
                                            float bottom[3], float top[3]) {
  // Ozone tints the sky, not the disc: people raise it for a deep blue, and a low sun has to stay golden.
  const Atmosphere atmosphere(air_density, aerosol_density, 0);
  const float solid_angle = 2 * kPi * (1 - std::cos(std::max(angular_diameter, 1e-4f) / 2));
  const auto shine = [&](float elevation, float* xyz) {
    const Ray ray{ObserverRadius(altitude), std::sin(elevation)};
    Spectrum radiance{};
    if (ray.DistanceToGround() < 0) {
      const Amounts path = atmosphere.Along(ray);
      for (int i = 0; i < kWavelengthCount; ++i) radiance[i] = kSunlight[i] / solid_angle * Transmittance(path, i);
    }
    const float3 colour = ToXyz(radiance);
    xyz[0] = colour.x;
    xyz[1] = colour.y;
    xyz[2] = colour.z;
  };
  shine(sun_elevation - angular_diameter / 2, bottom);
  shine(sun_elevation + angular_diameter / 2, top);
}

float SKY_earth_intersection_angle(float altitude) {
  constexpr float kEarthRadiusKm = 6371;
  return kPi / 2 - std::asin(std::min(kEarthRadiusKm / (std::max(altitude, 0.0f) / 1000 + kEarthRadiusKm), 1.0f));
}

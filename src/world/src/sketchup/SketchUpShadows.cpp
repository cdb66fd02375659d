/*
 * Finds the direction towards the sun for SketchUp's shadow settings. GetSunDirection prefers the
 * stored direction and otherwise has CalculateSunDirection derive one from the day, time and
 * place. That calculation turns clock time into solar time and then an hour angle, from which
 * elevation and azimuth follow.
 */
#include "world/sketchup/SketchUpShadows.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace world {

namespace {

constexpr double kPi = std::numbers::pi;
constexpr double kSecondsPerDay = 86'400.0;
constexpr double kMinutesPerDay = 1'440.0;

double Radians(double degrees) { return degrees * kPi / 180.0; }

// By how many minutes a sundial is ahead of a clock.
double GetEquationOfTime(int day_of_year) {
  const double g = 2.0 * kPi * (day_of_year - 1) / 365.0;
  return 229.18 * (0.000075 + 0.001868 * std::cos(g) - 0.032077 * std::sin(g) - 0.014615 * std::cos(2.0 * g) -
                   0.040849 * std::sin(2.0 * g));
}

// The result lies in [0, 1440), with 720 at solar noon.
double GetTrueSolarMinutes(const SketchUpShadowInfo& info) {
  // fmod keeps the sign, so a negative time needs a day added: -3600 becomes 82800.
  double seconds = std::fmod(static_cast<double>(info.time), kSecondsPerDay);
  if (seconds < 0.0) seconds += kSecondsPerDay;

  // Four minutes for each degree east of the time zone's meridian: longitude 10 with an offset of
  // 1 hour gives 4 * (10 - 15) = -20, before the equation of time.
  const double offset = 4.0 * (info.longitude - 15.0 * info.tz_offset) + GetEquationOfTime(info.day_of_year);
  const double minutes = std::fmod(seconds / 60.0 + (info.daylight_savings ? 60.0 : 0.0) + offset, kMinutesPerDay);
  return minutes < 0.0 ? minutes + kMinutesPerDay : minutes;
}

}  // namespace

cgmath::Vector3f CalculateSunDirection(const SketchUpShadowInfo& info) {
  constexpr double kAxialTilt = 0.4092797095926703;
  // Swings between plus and minus the tilt and passes zero on day 81, where 81 + 284 = 365 makes a
  // full turn.
  const double declination = kAxialTilt * std::sin(2.0 * kPi * (info.day_of_year + 284) / 365.0);
  const double latitude = Radians(info.latitude);
  // Zero at solar noon, as 720 / 4 - 180 = 0, negative before it and positive after.
  const double hour_angle = Radians(GetTrueSolarMinutes(info) / 4.0 - 180.0);

  // Rounding may carry the sum just past 1, for which asin would give NaN.
  const double sin_elevation = std::clamp(
      std::sin(latitude) * std::sin(declination) + std::cos(latitude) * std::cos(declination) * std::cos(hour_angle),
      -1.0, 1.0);
  const double cos_elevation = std::cos(std::asin(sin_elevation));

  // From north towards east.
  const double azimuth =
      std::atan2(-std::cos(declination) * std::sin(hour_angle) / cos_elevation,
                 (std::sin(declination) - sin_elevation * std::sin(latitude)) / (std::cos(latitude) * cos_elevation));
  // A unit vector with x to the east, y to the north and z up.
  return {static_cast<float>(std::sin(azimuth) * cos_elevation), static_cast<float>(std::cos(azimuth) * cos_elevation),
          static_cast<float>(sin_elevation)};
}

cgmath::Vector3f GetSunDirection(const SketchUpShadows& shadows) {
  // A stored direction shorter than 0.001 counts as absent, which also keeps Normalize away from a
  // zero vector.
  const bool has_direction = cgmath::LengthSquared(shadows.sun_direction) >= 1e-6f;
  return has_direction ? cgmath::Normalize(shadows.sun_direction) : CalculateSunDirection(shadows.info);
}

}  // namespace world

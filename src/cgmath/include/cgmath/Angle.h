/*
 * Converts angles between degrees and radians in single precision: 180 degrees are about 3.14159
 * radians.
 */
#pragma once

#include <numbers>

namespace cgmath {

constexpr float DegreesToRadians(float degrees) { return degrees * (std::numbers::pi_v<float> / 180.0f); }
constexpr float RadiansToDegrees(float radians) { return radians * (180.0f / std::numbers::pi_v<float>); }

}  // namespace cgmath

#pragma once

#include <cstdint>

// Random numbers that depend on nothing but what they are for, so that any thread can draw them in any order.
namespace scatter {

// The finaliser and the increment of SplitMix64.
constexpr std::uint64_t Mix64(std::uint64_t z) {
  z = (z ^ (z >> 30)) * 0xbf58476d1ce4e5b9;
  z = (z ^ (z >> 27)) * 0x94d049bb133111eb;
  return z ^ (z >> 31);
}
inline constexpr std::uint64_t kGamma = 0x9e3779b97f4a7c15;

// From 0 up to, not including, 1.
constexpr float Unit(std::uint64_t z) { return static_cast<float>(z >> 40) * 0x1p-24f; }

// The start of all draws for a triangle.
constexpr std::uint64_t GetTriangleKey(std::uint32_t seed, std::uint64_t triangle_id) {
  return std::uint64_t{seed} << 32 ^ Mix64(triangle_id);
}

}  // namespace scatter

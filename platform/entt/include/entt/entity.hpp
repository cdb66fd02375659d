#pragma once

#include <cstdint>

namespace entt {

// Names an entity: the lower 20 bits are its index, the upper 12 count how often that index was given out, so that
// the name of a destroyed entity never means a living one.
enum class entity : std::uint32_t {};

inline constexpr std::uint32_t index_mask = 0xFFFFF;
inline constexpr std::uint32_t version_mask = 0xFFF;
inline constexpr std::uint32_t version_shift = 20;

// No entity. Neither its index nor its version is ever given out.
inline constexpr entity null{0xFFFFFFFF};

constexpr std::uint32_t to_integral(entity value) noexcept { return static_cast<std::uint32_t>(value); }
constexpr std::uint32_t to_entity(entity value) noexcept { return to_integral(value) & index_mask; }
constexpr std::uint32_t to_version(entity value) noexcept { return to_integral(value) >> version_shift; }

// The next name for the same index.
constexpr entity next_version(entity value) noexcept {
  const std::uint32_t version = (to_version(value) + 1) % version_mask;
  return entity{to_entity(value) | version << version_shift};
}

}  // namespace entt

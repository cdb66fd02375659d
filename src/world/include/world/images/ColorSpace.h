#pragma once

#include <cstdint>

#include "world/EnumNames.h"

namespace world {

// How the numbers of an image are meant; kAuto asks the image.
enum class ColorSpace : std::uint32_t { kAuto = 0, kLinear = 1, kSRGB = 2 };

constexpr auto GetEnumNames(ColorSpace) {
  using enum ColorSpace;
  return std::to_array<EnumName<ColorSpace>>({{kAuto, "Auto"}, {kLinear, "Linear"}, {kSRGB, "sRGB"}});
}

}  // namespace world

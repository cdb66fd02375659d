#pragma once

#include <cstdint>

namespace world {

// How the numbers of an image are meant; kAuto asks the image.
enum class ColorSpace : std::uint32_t { kAuto = 0, kLinear = 1, kSRGB = 2 };

}  // namespace world

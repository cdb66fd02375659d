/*
 * Casts a pick ray for each pixel of the camera's picture and writes what it meets to disk as an
 * RGBA image, black where it meets nothing. The colour comes from the material id alone, so it
 * stays the same from one image to the next. The marker is painted after the loop, or the pick at
 * that pixel would cover it.
 */
#include <spdlog/spdlog.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>

#include "imaging/Image.h"
#include "imaging/ImageWriter.h"
#include "picking/PickingKernel.h"

namespace engine {

namespace {

using Pixel = std::array<std::uint8_t, 4>;

// A full colour for every material, always the same one. Steps by the golden ratio keep the hues apart.
Pixel GetColor(util::UUID material) {
  // Id 1 gives 0.618 turns and hue 3.71, thus the colour (0, 74, 255). The floor below keeps the
  // fraction in [0, 1) for a negative number too.
  const auto number = static_cast<std::int32_t>(material.Value());
  const auto turns = static_cast<float>(number * 0.618033988749895);
  const float hue = 6 * (turns - std::floor(turns));

  const auto channel = [hue](float peak) {
    // Hue is a circle of length 6, so the distance to a peak is at most 3.
    const float distance = std::abs(std::remainder(hue - peak, 6.0f));
    return static_cast<std::uint8_t>(255 * std::clamp(2 - distance, 0.0f, 1.0f));
  };
  return {channel(0), channel(2), channel(4), 255};
}

}  // namespace

void PickingKernel::WriteDebugImage(const util::Path& path, std::optional<cgmath::Tuple2<int>> marker) const {
  const cgmath::Size<int> size{static_cast<int>(camera_.width), static_cast<int>(camera_.height)};
  const std::size_t stride = sizeof(Pixel) * size.width;
  const auto pixels = std::make_shared<std::vector<std::uint8_t>>(stride * size.height);

  const auto set = [&](const cgmath::Tuple2<int>& at, const Pixel& color) {
    std::ranges::copy(color, pixels->begin() + at.y * stride + at.x * sizeof(Pixel));
  };
  for (int y = 0; y < size.height; ++y) {
    for (int x = 0; x < size.width; ++x) {
      const std::optional<world::PickingResult> pick = Pick({x, y});
      set({x, y}, pick && pick->hit ? GetColor(pick->material) : Pixel{0, 0, 0, 255});
    }
  }
  // `set` doesn't check its range, so a marker outside the picture is dropped here.
  if (marker && marker->x >= 0 && marker->x < size.width && marker->y >= 0 && marker->y < size.height) {
    set(*marker, {255, 0, 0, 255});
  }

  const auto image =
      std::make_shared<imaging::Image<unsigned char>>(pixels, size, stride, imaging::PixelFormat::Channels::kRGBA);
  if (!imaging::ImageWriter().WriteByteImageToDisk(path, image)) {
    spdlog::error("Failed to write debug image to {}", path);
  }
}

}  // namespace engine

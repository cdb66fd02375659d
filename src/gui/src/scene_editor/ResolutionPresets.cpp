/*
 * Converts between pixel sizes and presets for the shape and the long side. Presets are recognised
 * from the pixels alone, and computed sizes go through Round, which brings each side into the
 * allowed range. ApplySize first asks ResolveAspectRatio for the exact shape, so that rounding
 * errors don't grow from one change to the next.
 */
#include "scene_editor/ResolutionPresets.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "world/scene/CameraFields.h"

namespace gui {
namespace {

using Pixels = cgmath::Size<int>;

// In the order of the enumerations, after kCustom.
constexpr auto kShapes = std::to_array<Pixels>({{16, 9}, {3, 2}, {4, 3}, {1, 1}, {4, 5}, {9, 16}, {2, 1}});
constexpr auto kLongSides = std::to_array({1280, 1920, 2560, 3840});

template <class T, std::size_t kCount, class Preset>
std::optional<T> Find(const std::array<T, kCount>& table, Preset preset) {
  // kCustom is 0, and 0 - 1 wraps to the largest std::size_t, so it fails the range check just
  // like a value past the end. The first preset, 1, gets index 0.
  const std::size_t index = static_cast<std::size_t>(preset) - 1;
  return index < kCount ? std::optional(table[index]) : std::nullopt;
}

int GetLongSide(const Pixels& size) { return std::max(size.width, size.height); }

Pixels Round(double width, double height) {
  const auto round = [](double side) {
    return static_cast<int>(
        std::clamp(std::round(side), world::kResolutionRange.minimum, world::kResolutionRange.maximum));
  };
  return {round(width), round(height)};
}

Pixels WithLongSide(const Pixels& shape, double long_side) {
  // At least 1, so that an empty shape doesn't cause a division by 0. 4:5 with a long side of 1920
  // gives 1920 * 4 / 5 = 1536 by 1920.
  const int shape_side = std::max(GetLongSide(shape), 1);
  return Round(long_side * shape.width / shape_side, long_side * shape.height / shape_side);
}

}  // namespace

ResolutionPresets::AspectRatio ResolutionPresets::ResolveAspectRatio(const Pixels& size) {
  const auto is_near = [](double a, double b) { return std::abs(a - b) <= 1; };
  for (std::size_t i = 0; i < kShapes.size(); ++i) {
    const Pixels exact = WithLongSide(kShapes[i], GetLongSide(size));
    // 1280 x 854 counts as 3:2, whose exact height is 853. If more than one shape fits, the first
    // in kShapes wins.
    if (is_near(exact.width, size.width) && is_near(exact.height, size.height)) return static_cast<AspectRatio>(i + 1);
  }
  return AspectRatio::kCustom;
}

bool ResolutionPresets::ApplyAspectRatio(Pixels& size, AspectRatio ratio) {
  const std::optional<Pixels> shape = Find(kShapes, ratio);
  if (shape) size = WithLongSide(*shape, GetLongSide(size));
  return shape.has_value();
}

ResolutionPresets::Size ResolutionPresets::ResolveSize(const Pixels& size) {
  const auto found = std::ranges::find(kLongSides, GetLongSide(size));
  return found == kLongSides.end() ? Size::kCustom : static_cast<Size>(found - kLongSides.begin() + 1);
}

bool ResolutionPresets::ApplySize(Pixels& size, Size preset) {
  const std::optional<int> long_side = Find(kLongSides, preset);
  // Scales the exact shape where there is one: 1280 x 854 becomes 3840 x 2560, not 3840 x 2562.
  // Other sizes serve as their own shape.
  if (long_side) size = WithLongSide(Find(kShapes, ResolveAspectRatio(size)).value_or(size), *long_side);
  return long_side.has_value();
}

Pixels ResolutionPresets::Scale(const Pixels& size, double factor) {
  const int short_side = std::min(size.width, size.height);
  if (short_side <= 0) return size;
  factor = std::min(factor, world::kResolutionRange.maximum / GetLongSide(size));
  // Applied second, so if both limits can't be met, the short side reaches the minimum and Round
  // cuts the long side, which changes the shape.
  factor = std::max(factor, world::kResolutionRange.minimum / short_side);
  return Round(factor * size.width, factor * size.height);
}

Pixels ResolutionPresets::Clamp(const Pixels& size) { return Round(size.width, size.height); }

}  // namespace gui

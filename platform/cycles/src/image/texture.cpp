/*
 * Looks up colours in an image by coordinates, by direction or by pixel. Sample and
 * SampleDirection bring the place into range for SampleBetween, which picks four pixels and their
 * weights. Blend then chooses the Interpolate that fits the stored channels and type, and that one
 * reads, sums and decodes. Pixel goes straight to Blend. Lookups don't change the texture.
 */
#include "image/texture.h"

#include <array>
#include <cmath>
#include <cstdint>
#include <type_traits>

#include "svm/color.h"
#include "util/math.h"

namespace ccl {
namespace {

// What encoded values from 0 to 1 stand for, in steps that are fine enough to interpolate between.
constexpr int kSrgbSteps = 1024;
using SrgbValues = std::array<float, kSrgbSteps + 2>;
// Entry 1024 stands for 1. The one after it lets DecodeSrgb read `below + 1` at the upper end as
// well.
const SrgbValues kSrgbValues = [] {
  SrgbValues values;
  for (std::size_t i = 0; i < values.size(); ++i) values[i] = SrgbToLinear(static_cast<float>(i) / kSrgbSteps);
  return values;
}();

float DecodeSrgb(float value) {
  // 0.3 gives step 307.2: a fifth of the way from entry 307 to entry 308.
  const float step = saturate(value) * kSrgbSteps;
  const int below = static_cast<int>(step);
  return mix(kSrgbValues[below], kSrgbValues[below + 1], step - static_cast<float>(below));
}

// One pixel as colour and alpha. Bytes stay encoded: they are decoded after the interpolation, as Blender does.
template <int kChannels, class Value>
float4 ReadPixel(const Value* pixel, bool is_srgb) {
  const auto value = [&](int channel) {
    if constexpr (std::is_same_v<Value, float>) return pixel[channel];
    if constexpr (!std::is_same_v<Value, float>) return static_cast<float>(pixel[channel]) * (1 / 255.0f);
  };
  const auto color = [&](int channel) {
    // Floats are decoded here, before the interpolation. Alpha goes through `value` instead and is
    // never decoded.
    return std::is_same_v<Value, float> && is_srgb ? SrgbToLinear(value(channel)) : value(channel);
  };
  if constexpr (kChannels <= 2) {
    const float grey = color(0);
    return {grey, grey, grey, kChannels == 2 ? value(1) : 1};
  } else {
    return {color(0), color(1), color(2), kChannels == 4 ? value(3) : 1};
  }
}

int Wrap(int index, int size, ExtensionType extension) {
  if (extension != EXTENSION_REPEAT) return std::clamp(index, 0, size - 1);
  // Adds or takes away one period at most, so the index must lie from -size to 2 * size - 1.
  // Callers bring repeated coordinates to 0 to 1 first, which gives -1 to size.
  return index < 0 ? index + size : index >= size ? index - size : index;
}

template <int kChannels, class Value>
float4 Interpolate(const Texture& texture, const std::size_t (&pixels)[4], const float (&weights)[4]) {
  const auto* first = reinterpret_cast<const Value*>(texture.pixels.get());
  float4 sum;
  for (int i = 0; i < 4; ++i) {
    const float4 pixel = ReadPixel<kChannels>(first + pixels[i] * kChannels, texture.is_srgb);
    sum = {sum.x + pixel.x * weights[i], sum.y + pixel.y * weights[i], sum.z + pixel.z * weights[i],
           sum.w + pixel.w * weights[i]};
  }
  // The counterpart to ReadPixel: bytes were summed while still encoded, so the sum is decoded,
  // without its alpha.
  if (!std::is_same_v<Value, float> && texture.is_srgb) {
    sum = {DecodeSrgb(sum.x), DecodeSrgb(sum.y), DecodeSrgb(sum.z), sum.w};
  }
  return sum;
}

float4 Blend(const Texture& texture, const std::size_t (&pixels)[4], const float (&weights)[4]) {
  switch (texture.channels) {
    case 1:
      return texture.is_float ? Interpolate<1, float>(texture, pixels, weights)
                              : Interpolate<1, std::uint8_t>(texture, pixels, weights);
    case 2:
      return texture.is_float ? Interpolate<2, float>(texture, pixels, weights)
                              : Interpolate<2, std::uint8_t>(texture, pixels, weights);
    case 3:
      return texture.is_float ? Interpolate<3, float>(texture, pixels, weights)
                              : Interpolate<3, std::uint8_t>(texture, pixels, weights);
    default:
      return texture.is_float ? Interpolate<4, float>(texture, pixels, weights)
                              : Interpolate<4, std::uint8_t>(texture, pixels, weights);
  }
}

float4 SampleBetween(const Texture& texture, float u, float v, ExtensionType extension_u, ExtensionType extension_v) {
  // Pixel centres lie at half steps, hence the 0.5. With width 4, u = 0.5 gives x = 1.5: columns 1
  // and 2, half each. At u = 0 x is -0.5, and columns -1 and 0 share the weight.
  const float x = u * static_cast<float>(texture.width) - 0.5f, y = v * static_cast<float>(texture.height) - 0.5f;
  const float left = std::floor(x), low = std::floor(y);
  const float fx = x - left, fy = y - low;
  const auto column = [&](int i) {
    return static_cast<std::size_t>(Wrap(static_cast<int>(left) + i, texture.width, extension_u));
  };
  // Gives the index of the row's first pixel, not the row number, so that adding a column is
  // enough.
  const auto row = [&](int i) {
    return static_cast<std::size_t>(Wrap(static_cast<int>(low) + i, texture.height, extension_v)) * texture.width;
  };
  const std::size_t x0 = column(0), x1 = column(1), y0 = row(0), y1 = row(1);
  const std::size_t pixels[4] = {y0 + x0, y0 + x1, y1 + x0, y1 + x1};
  float columns[2] = {1 - fx, fx}, rows[2] = {1 - fy, fy};
  // Wrap has clamped the outer indices to border pixels, so their weights have to go to 0. Alpha
  // fades along with the colour. Asking extension_u is enough, as clipping is passed for both axes
  // at once.
  if (extension_u == EXTENSION_CLIP) {
    // What lies beyond the border is black.
    const auto is_inside = [](float index, int size) { return index >= 0 && index < static_cast<float>(size); };
    for (int i = 0; i < 2; ++i) {
      if (!is_inside(left + static_cast<float>(i), texture.width)) columns[i] = 0;
      if (!is_inside(low + static_cast<float>(i), texture.height)) rows[i] = 0;
    }
  }
  const float weights[4] = {columns[0] * rows[0], columns[1] * rows[0], columns[0] * rows[1], columns[1] * rows[1]};

  return Blend(texture, pixels, weights);
}

}  // namespace

float4 Texture::Sample(float u, float v) const {
  // Written as a negation so that NaN, which fails both comparisons, ends here too. The result is
  // 0 in colour and alpha.
  if (!(std::fabs(u) < 1e9f && std::fabs(v) < 1e9f)) return {};
  switch (extension) {
    case EXTENSION_REPEAT:
      // -0.25 becomes 0.75. A tiny negative value can round to exactly 1, which Wrap still
      // handles.
      u -= std::floor(u);
      v -= std::floor(v);
      break;
    case EXTENSION_EXTEND:
      u = saturate(u);
      v = saturate(v);
      break;
    case EXTENSION_CLIP: {
      // The border fades out over half a pixel.
      const float u_margin = 0.5f / static_cast<float>(width), v_margin = 0.5f / static_cast<float>(height);
      if (u < -u_margin || u > 1 + u_margin || v < -v_margin || v > 1 + v_margin) return {};
      break;
    }
  }
  return SampleBetween(*this, u, v, extension, extension);
}

float4 Texture::SampleDirection(float3 direction) const {
  const float length = len(direction);
  if (!(length > 0 && length < 1e30f)) return {};
  const float2 place = DirectionToImagePlace(direction / length);
  // Columns wrap, so the picture has no seam where its left and right edges meet; rows stop at the
  // poles.
  return SampleBetween(*this, place.x, place.y, EXTENSION_REPEAT, EXTENSION_EXTEND);
}

float4 Texture::Pixel(int x, int y) const {
  // The place must lie inside the image; it isn't checked. The full weight on one pixel makes
  // Blend decode it just as Sample would.
  const std::size_t pixel = static_cast<std::size_t>(y) * width + x;
  return Blend(*this, {pixel, pixel, pixel, pixel}, {1, 0, 0, 0});
}

float2 DirectionToImagePlace(float3 direction) {
  // +x is in the middle at 0.5, +y at 0.25, and +z on the last row's edge at v = 1. The clamp is
  // for a z that rounding has pushed past 1, where asin would give NaN.
  return {0.5f - std::atan2(direction.y, direction.x) / (2 * kPi),
          0.5f + std::asin(std::clamp(direction.z, -1.0f, 1.0f)) / kPi};
}

float3 ImagePlaceToDirection(float2 place) {
  // Solves the two formulas above for the angles: (0.25, 0.5) gives azimuth pi / 2 and elevation
  // 0, which is +y again.
  const float azimuth = (0.5f - place.x) * 2 * kPi, elevation = (place.y - 0.5f) * kPi;
  return {std::cos(elevation) * std::cos(azimuth), std::cos(elevation) * std::sin(azimuth), std::sin(elevation)};
}

}  // namespace ccl

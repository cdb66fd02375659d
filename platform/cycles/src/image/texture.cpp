#include "image/texture.h"

#include <array>
#include <cmath>
#include <cstdint>

#include "svm/color.h"
#include "util/math.h"

namespace ccl {
namespace {

// What a byte stands for, as it is and decoded from sRGB.
using ByteValues = std::array<float, 256>;
ByteValues MakeByteValues(bool is_srgb) {
  ByteValues values;
  for (std::size_t i = 0; i < values.size(); ++i) {
    const float value = static_cast<float>(i) / 255;
    values[i] = is_srgb ? SrgbToLinear(value) : value;
  }
  return values;
}
const ByteValues kLinearBytes = MakeByteValues(false);
const ByteValues kSrgbBytes = MakeByteValues(true);

float4 Spread(const float* values, int channels) {
  switch (channels) {
    case 1:
      return {values[0], values[0], values[0], 1};
    case 2:
      return {values[0], values[0], values[0], values[1]};
    case 3:
      return {values[0], values[1], values[2], 1};
    default:
      return {values[0], values[1], values[2], values[3]};
  }
}

float4 ReadPixel(const Texture& texture, int x, int y) {
  const std::size_t first = (static_cast<std::size_t>(y) * texture.width + x) * texture.channels;
  const int colors = texture.channels <= 2 ? 1 : 3;
  float values[4] = {};
  if (texture.is_float) {
    const float* pixel = reinterpret_cast<const float*>(texture.pixels.get()) + first;
    for (int i = 0; i < texture.channels; ++i) {
      values[i] = texture.is_srgb && i < colors ? SrgbToLinear(pixel[i]) : pixel[i];
    }
  } else {
    const auto* pixel = reinterpret_cast<const std::uint8_t*>(texture.pixels.get()) + first;
    const ByteValues& color_values = texture.is_srgb ? kSrgbBytes : kLinearBytes;
    for (int i = 0; i < texture.channels; ++i) values[i] = (i < colors ? color_values : kLinearBytes)[pixel[i]];
  }
  return Spread(values, texture.channels);
}

int Wrap(int index, int size, ExtensionType extension) {
  if (extension != EXTENSION_REPEAT) return std::clamp(index, 0, size - 1);
  return index < 0 ? index + size : index >= size ? index - size : index;
}

float4 SampleBetween(const Texture& texture, float u, float v, ExtensionType extension_u, ExtensionType extension_v) {
  const float x = u * static_cast<float>(texture.width) - 0.5f, y = v * static_cast<float>(texture.height) - 0.5f;
  const float left = std::floor(x), low = std::floor(y);
  const float fx = x - left, fy = y - low;
  const int x0 = Wrap(static_cast<int>(left), texture.width, extension_u);
  const int x1 = Wrap(static_cast<int>(left) + 1, texture.width, extension_u);
  const int y0 = Wrap(static_cast<int>(low), texture.height, extension_v);
  const int y1 = Wrap(static_cast<int>(low) + 1, texture.height, extension_v);

  const float4 a = ReadPixel(texture, x0, y0), b = ReadPixel(texture, x1, y0);
  const float4 c = ReadPixel(texture, x0, y1), d = ReadPixel(texture, x1, y1);
  const float wa = (1 - fx) * (1 - fy), wb = fx * (1 - fy), wc = (1 - fx) * fy, wd = fx * fy;
  return {a.x * wa + b.x * wb + c.x * wc + d.x * wd, a.y * wa + b.y * wb + c.y * wc + d.y * wd,
          a.z * wa + b.z * wb + c.z * wc + d.z * wd, a.w * wa + b.w * wb + c.w * wc + d.w * wd};
}

}  // namespace

float4 Texture::Sample(float u, float v) const {
  if (!(std::fabs(u) < 1e9f && std::fabs(v) < 1e9f)) return {};
  switch (extension) {
    case EXTENSION_REPEAT:
      u -= std::floor(u);
      v -= std::floor(v);
      break;
    case EXTENSION_EXTEND:
      u = saturate(u);
      v = saturate(v);
      break;
    case EXTENSION_CLIP:
      if (u < 0 || u > 1 || v < 0 || v > 1) return {};
      break;
  }
  return SampleBetween(*this, u, v, extension, extension);
}

float4 Texture::SampleDirection(float3 direction) const {
  const float length = len(direction);
  if (!(length > 0 && length < 1e30f)) return {};
  const float u = 0.5f - std::atan2(direction.y, direction.x) / (2 * kPi);
  const float v = 0.5f + std::asin(std::clamp(direction.z / length, -1.0f, 1.0f)) / kPi;
  return SampleBetween(*this, u, v, EXTENSION_REPEAT, EXTENSION_EXTEND);
}

}  // namespace ccl

/*
 * Converts a linear float image of three or four channels to sRGB bytes of the same size and
 * channel order. A null image or another number of channels gives null.
 */
#include "imaging/LinearToLdrSrgb.h"

#include <cmath>
#include <cstddef>
#include <utility>
#include <vector>

#include "cgmath/SrgbCurve.h"

namespace imaging {
namespace {

// Halves go away from zero, and a NaN becomes 0.
unsigned char ToByte(float value) {
  // Written as a negation because every comparison with a NaN is false, so a NaN leaves here as
  // well.
  if (!(value > 0)) return 0;
  // For example, 0.5 gives 127.5 and so 128, while 3.0 is cut to 1 and gives 255.
  return static_cast<unsigned char>(std::lround(std::fmin(value, 1.0f) * 255));
}

}  // namespace

std::shared_ptr<const Image<unsigned char>> LinearToLdrSrgb(const std::shared_ptr<const Image<float>>& image) {
  if (!image) return nullptr;
  const PixelFormat& format = image->GetPixelFormat();
  const std::size_t num_channels = format.GetNumChannels();
  if (num_channels != 3 && num_channels != 4) return nullptr;

  const cgmath::Size<int> size = image->GetSize();
  // In bytes as well as in values, since each channel of the result takes one byte.
  const std::size_t stride = num_channels * static_cast<std::size_t>(size.width);
  auto bytes = std::make_shared<std::vector<std::uint8_t>>(stride * size.height);
  const float* values = image->GetData();
  for (std::size_t i = 0; i < bytes->size(); ++i) {
    const bool is_alpha = num_channels == 4 && i % 4 == 3;
    (*bytes)[i] = ToByte(is_alpha ? values[i] : cgmath::EncodeSrgb(values[i]));
  }
  return std::make_shared<const Image<unsigned char>>(std::move(bytes), size, stride, format.GetChannels());
}

}  // namespace imaging

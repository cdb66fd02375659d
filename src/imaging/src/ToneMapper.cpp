/*
 * Turns a linear image of half floats into sRGB bytes with alpha and reverses the order of the
 * rows. The constructor picks the operator once; for each pixel, Apply then decodes the halves,
 * scales by the exposure, composes with the backplate, darkens toward the corners, applies the
 * operator and encodes the result. The order matters: the backplate comes in after the exposure,
 * which therefore leaves the checkers alone, while the vignette and the operator act on them too.
 */
#include "imaging/ToneMapper.h"

#include <Imath/half.h>

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

#include "cgmath/SrgbCurve.h"
#include "logging/Check.h"

namespace imaging {
namespace {

using Color = cgmath::RgbColor<float>;

constexpr float kLargestHalf = 65504;
constexpr float kSmallestWhitePoint = 0.0001f;
constexpr float kSmallestAlpha = 1 / 510.0f;  // rounds to no alpha at all

std::unique_ptr<const ToneMapOperator> MakeOperator(const ToneMappingData& settings) {
  switch (settings.tonemap_operator_type) {
    case ToneMappingOperator::kLinear:
      // Leaves the switch instead of returning, so that a value outside the enumeration gets the
      // linear operator as well.
      break;
    case ToneMappingOperator::kReinhard:
    case ToneMappingOperator::kACES:
    case ToneMappingOperator::kFilmic:
      return std::make_unique<Reinhard>(settings.reinhard_white_point);
    case ToneMappingOperator::kPbrNeutral:
      return std::make_unique<PbrNeutral>();
  }
  return std::make_unique<Linear>();
}

// A NaN takes the given value, an infinity becomes the largest half.
float FromHalf(unsigned short bits, float in_place_of_nan) {
  const float value = imath_half_to_float(bits);
  // The NaN has to be caught first, because clamp would pass it through. Infinities are cut
  // because later steps would make NaNs of them, such as infinity divided by infinity in Reinhard.
  return std::isnan(value) ? in_place_of_nan : std::clamp(value, -kLargestHalf, kLargestHalf);
}

// Converting a float that does not fit the byte is undefined, so both ends are cut first; a NaN
// fails the comparison and gives 0. The fraction is dropped, so a caller that wants rounding adds
// 0.5 beforehand.
unsigned char ToByte(float value) { return value > 0 ? static_cast<unsigned char>(std::min(value, 255.0f)) : 0; }

const Color& CheckerColor(const ToneMappingData& settings, int x, int y) {
  // A size of 0 makes the whole picture one square of the even color.
  const auto square = [&](int position) { return settings.checkers_size != 0 ? position / settings.checkers_size : 0; };
  // With squares of 8, the pixel (10, 3) lies in square (1, 0), whose lowest bits differ, so it is
  // odd; (10, 9) lies in (1, 1) and is even.
  return ((square(x) ^ square(y)) & 1) == 0 ? settings.checkers_color_even : settings.checkers_color_odd;
}

// Composes the pixel with what lies behind it; alpha changes only where it vanishes.
void ApplyBackplate(const ToneMappingData& settings, int x, int y, Color& color, float& alpha) {
  switch (settings.backplate_type) {
    case BackplateType::kCheckers: {
      const Color& checker = CheckerColor(settings, x, y);
      color = {std::lerp(checker.r, color.r, alpha), std::lerp(checker.g, color.g, alpha),
               std::lerp(checker.b, color.b, alpha)};
      break;
    }
    case BackplateType::kNone:
      // The limit also keeps the division below from meeting an alpha of zero. At an alpha of 0.5
      // the color is doubled.
      if (alpha >= kSmallestAlpha) {
        color = color * (1 / alpha);
      } else {
        color = {};
        alpha = 0;
      }
      break;
  }
}

// The light that a lens loses toward the corners, as a factor.
float Vignette(float strength, cgmath::Size<int> size, int x, int y) {
  // At pixel (0, 0) both offsets are 1, so the factor is 1 - strength; at the center they are 0
  // and the factor is 1.
  const float center_x = size.width * 0.5f;
  const float center_y = size.height * 0.5f;
  const float dx = (center_x - x) / center_x;
  const float dy = (center_y - y) / center_y;
  return 1 - std::min(strength, 1.0f) * (dx * dx + dy * dy) * 0.5f;
}

}  // namespace

// The lower limit keeps Apply from dividing by zero when the white point is 0 or negative.
Reinhard::Reinhard(float white_point) : white_point_(std::max(kSmallestWhitePoint, white_point)) {}

Color Reinhard::Apply(const Color& color) const {
  const float luminance = 0.2126f * color.r + 0.7152f * color.g + 0.0722f * color.b;
  if (luminance == 0) return color;
  // One factor for all channels keeps their ratios. A luminance equal to the white point ends at
  // 1: for 2 and 2 the factor is (1 + 2 / 4) / (1 + 2) = 0.5.
  return color * ((1 + luminance / (white_point_ * white_point_)) / (1 + luminance));
}

Color PbrNeutral::Apply(const Color& color) const {
  constexpr float kStartCompression = 0.8f - 0.04f;
  constexpr float kDesaturation = 0.15f;

  const float x = std::min({color.r, color.g, color.b});
  // Both branches meet at 0.08, where 0.08 - 6.25 * 0.0064 is 0.04, so there is no visible step.
  const float offset = x < 0.08f ? x - 6.25f * x * x : 0.04f;
  Color result{color.r - offset, color.g - offset, color.b - offset};

  const float peak = std::max({result.r, result.g, result.b});
  if (peak < kStartCompression) return result;

  constexpr float d = 1 - kStartCompression;
  // Continues smoothly from the uncompressed range: a peak of 0.76 stays 0.76, a peak of 1 becomes
  // 0.88, and larger ones approach 1.
  const float new_peak = 1 - d * d / (peak + d - kStartCompression);
  result = result * (new_peak / peak);

  // The more the peak was lowered, the closer g comes to 1 and the further the color moves toward
  // a grey of the new peak.
  const float g = 1 - 1 / (kDesaturation * (peak - new_peak) + 1);
  return {std::lerp(result.r, new_peak, g), std::lerp(result.g, new_peak, g), std::lerp(result.b, new_peak, g)};
}

// Members are initialized in the order of their declaration, so settings_ must be declared before
// operator_, which is built from it.
ToneMapper::ToneMapper(ToneMappingData settings) : settings_(std::move(settings)), operator_(MakeOperator(settings_)) {}

std::shared_ptr<const Image<unsigned char>> ToneMapper::Apply(
    const std::shared_ptr<const Image<unsigned short>>& source) const {
  CHECK(source != nullptr, "No image to tone-map.");

  const cgmath::Size<int> size = source->GetSize();
  const std::size_t stride = static_cast<std::size_t>(size.width) * 4;
  auto bytes = std::make_shared<std::vector<std::uint8_t>>(stride * size.height);
  // Counted in shorts, one per channel. The loop reads in[0] to in[3], so the source needs at
  // least four channels, with alpha in fourth place.
  const std::size_t pixel_size = source->GetPixelFormat().GetNumChannels();
  // An exposure of 1 doubles the light, -1 halves it.
  const float scale = std::exp2(settings_.exposure);

  for (int y = 0; y < size.height; ++y) {
    // The stride is in bytes but the pointer advances in shorts, hence the division.
    const unsigned short* in = source->GetData() + y * source->GetStride() / sizeof(unsigned short);
    std::uint8_t* out = bytes->data() + (size.height - 1 - y) * stride;
    for (int x = 0; x < size.width; ++x, in += pixel_size, out += 4) {
      Color color = Color{FromHalf(in[0], 0), FromHalf(in[1], 0), FromHalf(in[2], 0)} * scale;
      float alpha = std::clamp(FromHalf(in[3], 1), 0.0f, 1.0f);
      if (alpha < 1) ApplyBackplate(settings_, x, y, color, alpha);
      if (settings_.vignette > 0) color = color * Vignette(settings_.vignette, size, x, y);
      color = operator_->Apply(color);

      out[0] = ToByte(cgmath::EncodeSrgb(color.r) * 255 + 0.5f);
      out[1] = ToByte(cgmath::EncodeSrgb(color.g) * 255 + 0.5f);
      out[2] = ToByte(cgmath::EncodeSrgb(color.b) * 255 + 0.5f);
      out[3] = ToByte(alpha * 255);
    }
  }
  return std::make_shared<const Image<unsigned char>>(std::move(bytes), size, stride, PixelFormat::Channels::kRGBA);
}

}  // namespace imaging

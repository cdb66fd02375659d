#pragma once

#include <cstdint>

#include "cgmath/Color.h"

namespace imaging {

enum class ToneMappingOperator : std::int32_t { kLinear = 0, kReinhard = 1, kACES = 2, kFilmic = 3, kPbrNeutral = 4 };

// What shows behind transparent pixels.
enum class BackplateType : std::int32_t { kCheckers = 0, kNone = 1 };

// How a linear render becomes the picture on the screen. The world keeps one as a component.
struct ToneMappingData {
  bool denoise = true;
  float exposure = 0;  // stops
  float vignette = 0;
  ToneMappingOperator tonemap_operator_type = ToneMappingOperator::kPbrNeutral;
  float reinhard_white_point = 1;
  float white_balance_temperature = 6500;  // kelvin
  float white_balance_tint = 0;
  float contrast = 0;
  BackplateType backplate_type = BackplateType::kNone;
  std::int32_t checkers_size = 24;  // pixels
  cgmath::RgbColor<float> checkers_color_even{0.3f, 0.3f, 0.3f};
  cgmath::RgbColor<float> checkers_color_odd{0.4f, 0.4f, 0.4f};

  friend bool operator==(const ToneMappingData&, const ToneMappingData&) = default;
};

}  // namespace imaging

#pragma once

#include <memory>

#include "cgmath/Color.h"
#include "imaging/Image.h"
#include "imaging/ToneMappingData.h"

namespace imaging {

// Brings linear colours of any brightness into the range that a screen can show.
class ToneMapOperator {
 public:
  virtual ~ToneMapOperator() = default;
  virtual cgmath::RgbColor<float> Apply(const cgmath::RgbColor<float>& color) const = 0;
};

class Linear final : public ToneMapOperator {
 public:
  cgmath::RgbColor<float> Apply(const cgmath::RgbColor<float>& color) const override { return color; }
};

// Reinhard's extended operator on luminance: the white point is the smallest luminance that becomes white.
class Reinhard final : public ToneMapOperator {
 public:
  explicit Reinhard(float white_point);
  cgmath::RgbColor<float> Apply(const cgmath::RgbColor<float>& color) const override;

 private:
  float white_point_;
};

// The Khronos PBR Neutral operator.
class PbrNeutral final : public ToneMapOperator {
 public:
  cgmath::RgbColor<float> Apply(const cgmath::RgbColor<float>& color) const override;
};

// Turns small renders into pictures without a GPU. White balance and contrast are left out, and ACES and Filmic are
// shown as Reinhard. The window has the same curves in postprocessing/src/shaders/ToneMap.h.
class ToneMapper {
 public:
  explicit ToneMapper(ToneMappingData settings);

  // From half-float RGBA with the bottom row first to sRGB bytes with the top row first.
  std::shared_ptr<const Image<unsigned char>> Apply(const std::shared_ptr<const Image<unsigned short>>& source) const;

 private:
  ToneMappingData settings_;
  std::unique_ptr<const ToneMapOperator> operator_;
};

}  // namespace imaging

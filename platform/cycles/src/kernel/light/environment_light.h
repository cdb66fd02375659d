#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "kernel/bsdf/closure.h"
#include "kernel/light/light_tree.h"
#include "kernel/scene_data.h"

namespace ccl {

// The light that comes from outside the scene. Directions are sampled in proportion to what stands out from the mean.
// The rest is found as well by the directions in which surfaces scatter: an even sky needs no light samples at all.
class EnvironmentLight {
 public:
  // Reuses `previous`, which may be null, when the shader is the same. Null when cancelled.
  static std::shared_ptr<const EnvironmentLight> Build(const SceneData& scene,
                                                       std::shared_ptr<const EnvironmentLight> previous,
                                                       const std::atomic<bool>& cancelled);

  // `result` takes the aov of the shader too.
  float3 Radiance(float3 direction, uint32_t ray, ClosureList& result) const;

  // About the irradiance that samples bring; 0 when there is nothing to find.
  float Importance(const Receiver& receiver) const;
  // Returns the pdf per solid angle, 0 for no sample.
  float Sample(const Receiver& receiver, float2 u, float3& direction) const;
  float Pdf(const Receiver& receiver, float3 direction) const;

  bool IsSampled() const { return map_importance_ + sun_irradiance_ > 0; }

 private:
  void BuildMap(const std::atomic<bool>& cancelled);
  float3 DirectionAt(float column, float row) const;
  // Solid angle of a pixel.
  float PixelSize(int row) const;

  // Irradiance that each way of sampling stands for.
  struct Shares {
    float sun, map;
    float Sum() const { return sun + map; }
  };
  Shares ShareOut(const Receiver& receiver) const;

  std::shared_ptr<const ShaderProgram> program_;  // null: black

  // Running sums of weights, and where to begin a search in them: at the entry for the last even step before a value.
  struct Sums {
    const float* sums;
    const uint16_t* guide;
    int count;

    void FillGuide(uint16_t* target) const;
    // Returns the element that holds a share of the total, and how far into it that is.
    int Find(float share, float& fraction) const;
  };
  Sums RowSums() const;
  Sums ColumnSums(int row) const;

  // Rows go from the top down, columns with the azimuth.
  int rows_ = 0, columns_ = 0;
  float pixel_angle_ = 0;  // radians, both ways
  std::vector<float> row_sums_, column_sums_;
  std::vector<uint16_t> row_guide_, column_guide_;
  float map_importance_ = 0;

  bool has_sun_ = false;
  Frame sun_;                    // z points to it
  float sun_one_minus_cos_ = 0;  // of its radius
  float sun_irradiance_ = 0;
};

}  // namespace ccl

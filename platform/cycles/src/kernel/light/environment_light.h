#pragma once

#include <atomic>
#include <memory>

#include "kernel/bsdf/closure.h"
#include "kernel/light/environment_map.h"
#include "kernel/light/light_tree.h"
#include "kernel/sampling/warp.h"
#include "kernel/scene_data.h"

namespace ccl {

// The light that comes from outside the scene. Directions are sampled in proportion to what stands out from the mean.
// The rest is found as well by the directions in which surfaces scatter: an even sky needs no light samples at all.
class EnvironmentLight {
 public:
  // Reuses what it can of `previous`, which may be null. Null when cancelled.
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
  void MakeImageMap(const EnvironmentLight* previous);
  // Without the sun, which is sampled by itself.
  void MakeSkyMap(const std::atomic<bool>& cancelled);

  // Irradiance that each way of sampling stands for.
  struct Shares {
    float sun, map;
    float Sum() const { return sun + map; }
  };
  Shares ShareOut(const Receiver& receiver) const;

  std::shared_ptr<const ShaderProgram> program_;  // null: black

  std::shared_ptr<const EnvironmentMap> map_;  // null: nothing stands out
  std::shared_ptr<const Texture> image_;       // that the map was made of, if it was
  // Between the scene and the map, which stays the same while an image is turned: a rotation that may mirror.
  Transform to_map_, from_map_;
  float map_importance_ = 0;

  bool has_sun_ = false;
  Frame sun_;                    // z points to it
  float sun_one_minus_cos_ = 0;  // of its radius
  float sun_irradiance_ = 0;
};

}  // namespace ccl

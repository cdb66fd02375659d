#pragma once

#include <vector>

#include "kernel/geometry/traced_geometry.h"

namespace ccl {

struct RenderScene;

// Glowing faces that lie in the plane of another one, like a panel that was drawn on a ceiling, or the face of a light
// box with letters on it. Which of the two a ray meets is a matter of rounding, while light samples find the glowing
// one every time. So the smaller one counts as lying in front.
class FlushLights {
 public:
  FlushLights() = default;
  // Looks at some places of all mesh lights of the scene.
  explicit FlushLights(const RenderScene& scene);

  // Replaces what a ray met by what lies on it, unless `filter` lets the ray through that.
  void PutInFront(const RenderScene& scene, const Ray& ray, uint32_t visibility, HitFilter& filter, Hit& hit) const {
    if (!covered_.empty()) Find(scene, ray, visibility, filter, hit);
  }

 private:
  bool IsCovered(const Hit& hit) const;
  void Find(const RenderScene& scene, const Ray& ray, uint32_t visibility, HitFilter& filter, Hit& hit) const;

  std::vector<uint64_t> covered_;  // instances and triangles on which a light lies, and lights with dark faces on them
};

}  // namespace ccl

#include "kernel/light/flush_lights.h"

#include <algorithm>

#include "kernel/integrator.h"
#include "svm/program.h"

namespace ccl {
namespace {

// At how many places of all lights together another face is looked for.
constexpr size_t kPlaces = 4096;

uint64_t KeyOf(const Hit& hit) { return uint64_t{hit.instance} << 32 | hit.triangle; }

// The piece of a ray around a place on it in which faces with this normal count as lying in one plane.
Ray Around(Ray ray, float distance, float3 normal) {
  const float cosine = std::abs(dot(normal, ray.direction)) / len(normal);
  const float error = PositionError(ray.origin + ray.direction * distance, distance) / std::max(cosine, 0.01f);
  ray.near_distance = std::max(distance - error, ray.near_distance);
  ray.far_distance = distance + error;
  return ray;
}

}  // namespace

FlushLights::FlushLights(const RenderScene& scene) {
  struct Collector final : HitFilter {
    explicit Collector(const RenderScene& asking) : scene(asking) {}
    bool LetsThrough(const Hit& hit) override {
      if (!scene.ProgramOf(hit.instance, hit.triangle).Emits()) found.push_back(KeyOf(hit));
      return true;
    }
    const RenderScene& scene;
    std::vector<uint64_t> found;
  } collector(scene);
  for (const auto& [position, normal] : scene.lights.mesh_lights().SurfacePoints(kPlaces)) {
    const float3 direction = safe_normalize(normal, {0, 0, 1});
    const float distance = 4 * PositionError(position, 0);
    const Ray ray = Around({position - direction * distance, direction}, distance, normal);
    scene.geometry->IsOccluded(ray, kSeenByOthers, &collector);
  }
  covered_ = std::move(collector.found);
  std::ranges::sort(covered_);
  const auto repeated = std::ranges::unique(covered_);
  covered_.erase(repeated.begin(), repeated.end());
}

[[gnu::noinline]] void FlushLights::Find(const RenderScene& scene, const Ray& ray, uint32_t visibility,
                                         HitFilter& filter, Hit& hit) const {
  if (!std::ranges::binary_search(covered_, KeyOf(hit))) return;
  struct OnlyLights final : HitFilter {
    OnlyLights(const RenderScene& asking, float3 along, HitFilter& also)
        : scene(asking), direction(along), next(also) {}
    bool LetsThrough(const Hit& found) override {
      const ShaderProgram& program = scene.ProgramOf(found.instance, found.triangle);
      const bool shines = dot(found.normal, direction) < 0 ? program.emits_in_front : program.emits_behind;
      return !shines || next.LetsThrough(found);
    }
    const RenderScene& scene;
    float3 direction;
    HitFilter& next;
  } lights(scene, ray.direction, filter);
  Hit light;
  if (scene.geometry->Intersect(Around(ray, hit.distance, hit.normal), visibility, light, &lights)) hit = light;
}

}  // namespace ccl

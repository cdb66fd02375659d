#include "kernel/light/flush_lights.h"

#include <algorithm>

#include "kernel/integrator.h"
#include "kernel/sampling/sampler.h"
#include "svm/program.h"

namespace ccl {
namespace {

// At how many places of all lights together another face is looked for, and at how many of one. Where small ones are
// found, more places tell what they are.
constexpr size_t kPlaces = 4096, kPlacesOfPatch = 256, kTimesMore = 16;

uint64_t KeyOf(const Hit& hit) { return uint64_t{hit.instance} << 32 | hit.triangle; }

// The piece of a ray around a place on it in which faces with this normal count as lying in one plane.
Ray Around(Ray ray, float distance, float3 normal) {
  const float cosine = std::abs(dot(normal, ray.direction)) / len(normal);
  const float error = PositionError(ray.origin + ray.direction * distance, distance) / std::max(cosine, 0.01f);
  ray.near_distance = std::max(distance - error, ray.near_distance);
  ray.far_distance = distance + error;
  return ray;
}

// Collects all that a ray meets.
struct Collector final : HitFilter {
  bool LetsThrough(const Hit& hit) override {
    found.push_back(hit);
    return true;
  }
  std::vector<Hit> found;
};

// Lets a ray through everything else.
template <class Condition>
struct Only final : HitFilter {
  Only(const Condition& condition, HitFilter& also) : is_wanted(condition), next(also) {}
  bool LetsThrough(const Hit& hit) override { return !is_wanted(hit) || next.LetsThrough(hit); }
  const Condition& is_wanted;
  HitFilter& next;
};

}  // namespace

FlushLights::FlushLights(const RenderScene& scene) {
  const auto emits = [&](const Hit& hit) { return scene.ProgramOf(hit.instance, hit.triangle).Emits(); };
  const std::vector<MeshLights::PlacedPatch> patches = scene.lights.mesh_lights().SomePatches(kPlaces);
  for (uint32_t number = 0; number < patches.size(); ++number) {
    const MeshLights::PlacedPatch& patch = patches[number];
    const float3 direction = safe_normalize(patch.normal, {0, 0, 1});
    const auto is_larger = [&](const Hit& hit) { return !emits(hit) && len(hit.normal) > 0.999f * len(patch.normal); };
    // Smaller dark faces lie on a light that is free, or on one that lies on a larger face, like a panel on a wall.
    std::vector<uint64_t> lights, small, on_larger;
    const size_t few = std::clamp<size_t>(kPlaces / patches.size(), 1, kPlacesOfPatch);
    size_t places = few, small_places = 0, free_places = 0;
    for (uint32_t i = 0; i < places; ++i) {
      const float3 position = patch.PointAt(Sampler(number, i).Get(0)[0]);
      const float distance = 4 * PositionError(position, 0);
      const Ray ray = Around({position - direction * distance, direction}, distance, patch.normal);
      Collector all;
      scene.geometry->IsOccluded(ray, kSeenByOthers, &all);

      const bool is_free = std::ranges::none_of(all.found, is_larger);
      const size_t small_before = small.size();
      for (const Hit& hit : all.found) {
        std::vector<uint64_t>& dark = is_larger(hit) ? covered_ : is_free ? small : on_larger;
        (emits(hit) ? lights : dark).push_back(KeyOf(hit));
      }
      free_places += is_free;
      small_places += small.size() > small_before;
      if (!small.empty() || !on_larger.empty()) places = std::min(kTimesMore * few, kPlacesOfPatch);
    }
    // Small faces lie on the light, unless there are so many of them that they make up a surface beneath it.
    const bool is_on_small = !small.empty() && 2 * small_places >= free_places;
    if (is_on_small) covered_.insert(covered_.end(), small.begin(), small.end());
    if (!on_larger.empty() || (!small.empty() && !is_on_small)) {
      covered_.insert(covered_.end(), lights.begin(), lights.end());
    }
  }
  std::ranges::sort(covered_);
  const auto repeated = std::ranges::unique(covered_);
  covered_.erase(repeated.begin(), repeated.end());
}

bool FlushLights::IsCovered(const Hit& hit) const { return std::ranges::binary_search(covered_, KeyOf(hit)); }

[[gnu::noinline]] void FlushLights::Find(const RenderScene& scene, const Ray& ray, uint32_t visibility,
                                         HitFilter& filter, Hit& hit) const {
  if (!IsCovered(hit)) return;
  const auto find_in_front = [&](const auto& is_in_front) {
    Only only(is_in_front, filter);
    Hit found;
    if (scene.geometry->Intersect(Around(ray, hit.distance, hit.normal), visibility, found, &only)) hit = found;
  };
  const auto program_of = [&](const Hit& found) -> const ShaderProgram& {
    return scene.ProgramOf(found.instance, found.triangle);
  };
  if (!program_of(hit).Emits()) {
    find_in_front([&](const Hit& found) {
      const ShaderProgram& program = program_of(found);
      return dot(found.normal, ray.direction) < 0 ? program.emits_in_front : program.emits_behind;
    });
  }
  if (program_of(hit).Emits() && IsCovered(hit)) {
    find_in_front([&, size = len(hit.normal)](const Hit& found) {
      return found.instance != ray.inside && len(found.normal) < 0.999f * size && !program_of(found).Emits() &&
             !IsCovered(found);
    });
  }
}

}  // namespace ccl

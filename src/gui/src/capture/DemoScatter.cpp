#include "capture/DemoScatter.h"

#include <algorithm>
#include <vector>

#include "cgmath/BoxCorners.h"
#include "world/World.h"
#include "world/scatter/Scatter.h"
#include "world/scatter/ScatterSelection.h"
#include "world/scatter/ScatterSources.h"
#include "world/scene/Mesh.h"
#include "world/scene/Object.h"

namespace gui {
namespace {

struct Candidate {
  util::UUID mesh_id;
  cgmath::Bounds3f bounds;
};

float GetDiagonal(const cgmath::Bounds3f& bounds) { return Length(bounds.max - bounds.min); }

// The smallest first.
std::vector<Candidate> FindCandidates(const world::World& world) {
  std::vector<Candidate> candidates;
  for (const auto [id, mesh] : world.view<const world::Mesh>().each()) {
    if (mesh.mesh->index.empty()) continue;
    Candidate& candidate = candidates.emplace_back(Candidate{world.get<util::UUID>(id)});
    for (const cgmath::Point3f& vertex : mesh.mesh->vertex) Extend(candidate.bounds, vertex);
  }
  std::ranges::stable_sort(candidates, {}, [](const Candidate& candidate) { return GetDiagonal(candidate.bounds); });
  return candidates;
}

std::optional<util::UUID> FindLargestObject(const world::World& world, const std::vector<Candidate>& candidates) {
  std::optional<util::UUID> largest;
  float longest = -1;
  for (const auto [id, object] : world.view<const world::Object>().each()) {
    const auto candidate = std::ranges::find(candidates, object.mesh_id, &Candidate::mesh_id);
    if (!object.visible || candidate == candidates.end()) continue;
    cgmath::Bounds3f bounds;
    for (const cgmath::Point3f& corner : GetCorners(candidate->bounds))
      Extend(bounds, TransformPoint(object.object_to_world, corner));
    const float diagonal = GetDiagonal(bounds);
    if (diagonal <= longest) continue;
    longest = diagonal;
    largest = world.get<util::UUID>(id);
  }
  return largest;
}

}  // namespace

bool CreateDemoScatter(world::World& world) {
  using enum world::ScatterInputRole;
  using enum world::ScatterRefType;

  const std::vector<Candidate> candidates = FindCandidates(world);
  const std::optional<util::UUID> surface = FindLargestObject(world, candidates);
  if (!surface || candidates.size() < 2) return false;

  const world::Scatter lawn{.density = 4,
                            .inputs = {{kSurface, {.type = kModelRoot, .name = "Ground"}},
                                       {kObject, {.type = kDefinition, .name = "Pebble"}},
                                       {kObject, {.type = kDefinition, .name = "Rock"}}},
                            .scale_min = 0.15f,
                            .scale_max = 0.3f};
  const world::Entity scatter = CreateScatterEntity(world, "Lawn", lawn);
  scatter.EmplaceOrReplace<world::ScatterSources>(world::ScatterSources{
      .inputs = lawn.inputs,
      .surfaces = {{.input_index = 0, .objects = {*surface}}},
      .objects = {{1, candidates[0].mesh_id, candidates[0].bounds}, {2, candidates[1].mesh_id, candidates[1].bounds}},
      .resolved = {true, true, true},
      .version = 1});
  world::SelectScatter(world, scatter.Get<util::UUID>());
  return true;
}

}  // namespace gui

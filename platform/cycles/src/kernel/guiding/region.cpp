#include "kernel/guiding/region.h"

#include <algorithm>

namespace ccl {
namespace {

// Every bin gives a share to each neighbour: light that came from one direction also comes from those next to it.
template <int kSide>
void Blur(typename DirectionMap<kSide>::Values& values) {
  constexpr float kShare = 0.05f;
  for (const bool along_rows : {true, false}) {
    const auto before = values;
    const int step = along_rows ? 1 : kSide;
    for (int bin = 0; bin < kSide * kSide; ++bin) {
      const int index = along_rows ? bin % kSide : bin / kSide;
      const float neighbours = before[index > 0 ? bin - step : bin] + before[index + 1 < kSide ? bin + step : bin];
      values[bin] = before[bin] * (1 - 2 * kShare) + neighbours * kShare;
    }
  }
}

// The chances that give the least variance, from the integrals of the squared light over each bin (Rath and others,
// "Variance-Aware Path Guiding", 2020). They add up to 1, or are all 0.
template <typename Map>
typename Map::Values BestChances(typename Map::Values moments) {
  Blur<Map::kSide>(moments);
  const auto& solid_angles = Map::SolidAngles();
  float sum = 0;
  for (int bin = 0; bin < Map::kBins; ++bin) sum += moments[bin] = std::sqrt(moments[bin] * solid_angles[bin]);
  for (float& chance : moments) chance = sum > 0 && std::isfinite(sum) ? chance / sum : 0;
  return moments;
}

template <typename Map>
std::unique_ptr<const Map> MakeMap(const typename Map::Values& moments) {
  const auto chances = BestChances<Map>(moments);
  if (!(std::ranges::max(chances) > 0)) return nullptr;
  auto map = std::make_unique<Map>();
  map->Set(chances);
  return map;
}

void LearnOpenings(std::span<const PathVertex> vertices, Region& region) {
  OpeningMap::Values moments{};
  float count = 0, escaped = 0, light = 0;
  for (const PathVertex& vertex : vertices) {
    if (!vertex.is_matte) continue;
    ++count;
    if (vertex.by_chance.light > 0) escaped += vertex.bsdf_pdf / vertex.pdf;
    for (const PathVertex::Sky& sky : {vertex.through_opening, vertex.by_chance}) {
      moments[sky.bin] += sqr(sky.light) * sky.pdf;
      light += sky.light;
    }
  }
  // Under the open sky scattered rays find it well enough.
  if (!(light > 0) || escaped > 0.85f * count) return;
  region.openings = MakeMap<OpeningMap>(moments);
  if (region.openings) region.sky_light = light / count;
}

// A map of noise is worse than none. So each half of the vertices is tried on the map of the other half, and the map is
// used as much as it would have helped there.
void LearnScatter(std::span<const PathVertex> vertices, Region& region) {
  const auto moment = [](const PathVertex& vertex) { return vertex.is_matte ? sqr(vertex.scattered) * vertex.pdf : 0; };
  ScatterMap::Values moments[2]{};
  for (size_t i = 0; i < vertices.size(); ++i) moments[i % 2][vertices[i].bin] += moment(vertices[i]);

  // What lies around a lamp is bright, and often too small to have been found by chance.
  float near_light = 0, total = 0;
  for (const PathVertex& vertex : vertices) near_light += vertex.near_light, total += moment(vertex);
  for (size_t i = 0; i < vertices.size() && near_light > 0; ++i) {
    moments[i % 2][vertices[i].near_light_bin] += 0.5f * total * vertices[i].near_light / near_light;
  }

  const ScatterMap::Values chances[2] = {BestChances<ScatterMap>(moments[0]), BestChances<ScatterMap>(moments[1])};

  constexpr std::array kShares{0.0f, 0.25f, 0.5f, 0.75f};
  const auto& solid_angles = ScatterMap::SolidAngles();
  std::array<float, kShares.size()> costs{};
  for (size_t i = 0; i < vertices.size(); ++i) {
    const PathVertex& vertex = vertices[i];
    if (!(moment(vertex) > 0)) continue;
    const float pdf = chances[1 - i % 2][vertex.bin] / solid_angles[vertex.bin];
    for (size_t s = 0; s < kShares.size(); ++s) costs[s] += moment(vertex) / mix(vertex.bsdf_pdf, pdf, kShares[s]);
  }
  const auto best = std::ranges::min_element(costs);
  if (best == costs.begin()) return;

  for (int bin = 0; bin < ScatterMap::kBins; ++bin) moments[0][bin] += moments[1][bin];
  region.scatter = MakeMap<ScatterMap>(moments[0]);
  if (region.scatter) region.guided_share = kShares[best - costs.begin()];
}

}  // namespace

Region LearnRegion(std::span<const PathVertex> vertices) {
  float light = 0, squares = 0, far_light = 0, near_light = 0, scattered = 0;
  for (const PathVertex& vertex : vertices) {
    light += vertex.Light();
    squares += sqr(vertex.Light());
    far_light += sqr(vertex.far_light);
    near_light += sqr(vertex.near_light);
    scattered += sqr(vertex.scattered);
  }
  const auto count = static_cast<float>(vertices.size());
  Region region;
  region.light = light / count;
  region.variance = std::max(squares / count - sqr(region.light), 0.0f);
  region.far_light = std::sqrt(far_light / count);
  region.near_light = std::sqrt(near_light / count);
  region.scattered = std::sqrt(scattered / count);
  LearnOpenings(vertices, region);
  LearnScatter(vertices, region);
  return region;
}

}  // namespace ccl

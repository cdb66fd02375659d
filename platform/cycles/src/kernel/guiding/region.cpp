#include "kernel/guiding/region.h"

#include <algorithm>
#include <numeric>

namespace ccl {
namespace {

using Values = DirectionMap::Values;

// Every bin gives a share to each neighbour: light that came from one direction also comes from those next to it.
void Blur(Values& values) {
  constexpr int kSide = DirectionMap::kSide;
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
Values BestChances(Values moments) {
  Blur(moments);
  const auto& solid_angles = DirectionMap::SolidAngles();
  float sum = 0;
  for (int bin = 0; bin < DirectionMap::kBins; ++bin) sum += moments[bin] = std::sqrt(moments[bin] * solid_angles[bin]);
  for (float& chance : moments) chance = sum > 0 && std::isfinite(sum) ? chance / sum : 0;
  return moments;
}

std::unique_ptr<const DirectionMap> MakeMap(const Values& moments) {
  const auto chances = BestChances(moments);
  if (!(std::ranges::max(chances) > 0)) return nullptr;
  auto map = std::make_unique<DirectionMap>();
  map->Set(chances);
  return map;
}

float ScatterMoment(const PathVertex& vertex) { return vertex.is_matte ? sqr(vertex.scattered) * vertex.pdf : 0; }

float Sum(const Values& values) { return std::accumulate(values.begin(), values.end(), 0.0f); }

}  // namespace

void RegionLearner::Add(const PathVertex& vertex) {
  light_ += vertex.Light();
  squares_ += sqr(vertex.Light());
  far_squares_ += sqr(vertex.far_light);
  near_squares_ += sqr(vertex.near_light);
  scattered_squares_ += sqr(vertex.scattered);
  near_light_[vertex.near_light_bin] += vertex.near_light;
  scatter_moments_[count_++ % 2][vertex.bin] += ScatterMoment(vertex);
  if (!vertex.is_matte) return;

  ++matte_count_;
  if (vertex.by_chance.light > 0) escaped_ += vertex.bsdf_pdf / vertex.pdf;
  for (const PathVertex::Sky& sky : {vertex.through_opening, vertex.by_chance}) {
    sky_moments_[sky.bin] += sqr(sky.light) * sky.pdf;
    sky_light_ += sky.light;
  }
}

Region RegionLearner::Finish(std::span<const PathVertex> first) const {
  const auto mean = [this](double sum) { return static_cast<float>(sum / static_cast<double>(count_)); };
  Region region;
  region.light = mean(light_);
  region.variance = std::max(mean(squares_) - sqr(region.light), 0.0f);
  region.far_light = std::sqrt(mean(far_squares_));
  region.near_light = std::sqrt(mean(near_squares_));
  region.scattered = std::sqrt(mean(scattered_squares_));
  LearnOpenings(region);
  LearnScatter(first, region);
  return region;
}

void RegionLearner::LearnOpenings(Region& region) const {
  const auto count = static_cast<double>(matte_count_);
  // Under the open sky scattered rays find it well enough.
  if (!(sky_light_ > 0) || escaped_ > 0.85 * count) return;
  region.openings = MakeMap(sky_moments_);
  if (region.openings) region.sky_light = static_cast<float>(sky_light_ / count);
}

// A map of noise is worse than none. So each half of the vertices is tried on the map of the other half, and the map is
// used as much as it would have helped there.
void RegionLearner::LearnScatter(std::span<const PathVertex> first, Region& region) const {
  Values moments[2] = {scatter_moments_[0], scatter_moments_[1]};

  // What lies around a lamp is bright, and often too small to have been found by chance.
  if (const float near_light = Sum(near_light_); near_light > 0) {
    const float scale = 0.25f * (Sum(moments[0]) + Sum(moments[1])) / near_light;
    for (Values& half : moments) {
      for (int bin = 0; bin < DirectionMap::kBins; ++bin) half[bin] += scale * near_light_[bin];
    }
  }

  const Values chances[2] = {BestChances(moments[0]), BestChances(moments[1])};
  constexpr std::array kShares{0.0f, 0.25f, 0.5f, 0.75f};
  const Values& solid_angles = DirectionMap::SolidAngles();
  std::array<float, kShares.size()> costs{};
  for (size_t i = 0; i < first.size(); ++i) {
    const PathVertex& vertex = first[i];
    const float moment = ScatterMoment(vertex);
    if (!(moment > 0)) continue;
    const float pdf = chances[1 - i % 2][vertex.bin] / solid_angles[vertex.bin];
    for (size_t s = 0; s < kShares.size(); ++s) costs[s] += moment / mix(vertex.bsdf_pdf, pdf, kShares[s]);
  }
  const auto best = std::ranges::min_element(costs);
  if (best == costs.begin()) return;

  for (int bin = 0; bin < DirectionMap::kBins; ++bin) moments[0][bin] += moments[1][bin];
  region.scatter = MakeMap(moments[0]);
  if (region.scatter) region.guided_share = kShares[best - costs.begin()];
}

}  // namespace ccl

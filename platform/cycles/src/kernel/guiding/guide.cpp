#include "kernel/guiding/guide.h"

#include <tbb/parallel_for.h>
#include <tbb/parallel_sort.h>

#include <algorithm>
#include <numeric>

#include "kernel/flush_to_zero.h"

namespace ccl {
namespace {

constexpr int kIndexBits = 24;
// From fewer there is nothing to learn.
constexpr size_t kLeastVertices = 128;

// Of about a thousand of the vertices.
template <typename Function>
float Median(std::span<const PathVertex> vertices, Function value) {
  std::vector<float> values;
  for (size_t i = 0; i < vertices.size(); i += vertices.size() / 1000 + 1) values.push_back(value(vertices[i]));
  const auto middle = values.begin() + std::ssize(values) / 2;
  std::ranges::nth_element(values, middle);
  return *middle;
}

// The keys that have this value in the three bits above `shift`. All agree in the bits above those.
std::span<const uint64_t> KeysWith(std::span<const uint64_t> keys, int shift, uint64_t value) {
  return std::ranges::equal_range(keys, value, {}, [shift](uint64_t key) { return key >> shift & 7; });
}

}  // namespace

Guide::Guide(const Experience& experience, const std::atomic<bool>& cancelled) {
  const auto vertices = experience.first.first(std::min(experience.first.size(), size_t{1} << kIndexBits));
  if (vertices.size() < kLeastVertices) return;
  Center(vertices);
  const std::vector<uint64_t> keys = Sort(vertices);

  // More vertices go half into smaller regions and half into better ones.
  const float size = 4 * std::sqrt(static_cast<float>(vertices.size()) / experience.growth);
  const auto most = std::max(static_cast<size_t>(size), 4 * kLeastVertices);
  std::vector<Keys> sources(1);
  for (int facing = 0; facing < kFacings; ++facing) {
    const Keys part = KeysWith(keys, kIndexBits + 3 * kLevels, facing);
    if (part.size() < kLeastVertices) continue;
    const uint32_t root = Divide(part, part, kLevels - 1, most, sources);
    nodes_[facing] = root;
  }

  const auto for_each_region = [&](const auto& function) {
    tbb::parallel_for(size_t{1}, sources.size(), [&](size_t i) {
      if (cancelled) return;
      const FlushToZero flush;
      std::vector<PathVertex> own;
      own.reserve(sources[i].size());
      for (const uint64_t key : sources[i]) own.push_back(vertices[key % (1 << kIndexBits)]);
      function(i, own);
    });
  };
  std::vector<RegionLearner> learners(sources.size());
  for_each_region([&](size_t i, std::span<const PathVertex> own) {
    for (const PathVertex& vertex : own) learners[i].Add(vertex);
  });
  for (std::vector<PathVertex> batch; !cancelled && experience.next_batch(batch);) DealOut(batch, learners);

  regions_.resize(sources.size());
  for_each_region([&](size_t i, std::span<const PathVertex> own) { regions_[i] = learners[i].Finish(own); });
  MeasurePicture(vertices);
}

void Guide::DealOut(std::span<const PathVertex> vertices, std::span<RegionLearner> learners) const {
  std::vector<uint32_t> regions(vertices.size());
  tbb::parallel_for(size_t{0}, vertices.size(),
                    [&](size_t i) { regions[i] = IndexOf(vertices[i].position, vertices[i].facing); });

  // A counting sort.
  std::vector<uint32_t> ends(learners.size()), order(vertices.size());
  for (const uint32_t region : regions) ++ends[region];
  std::exclusive_scan(ends.begin(), ends.end(), ends.begin(), 0u);
  for (uint32_t i = 0; i < vertices.size(); ++i) order[ends[regions[i]]++] = i;

  tbb::parallel_for(size_t{1}, learners.size(), [&](size_t region) {
    const FlushToZero flush;
    for (uint32_t i = ends[region - 1]; i < ends[region]; ++i) learners[region].Add(vertices[order[i]]);
  });
}

void Guide::MeasurePicture(std::span<const PathVertex> vertices) {
  float roots = 0, variances = 0, count = 0;
  for (size_t i = 0; i < vertices.size(); i += vertices.size() / 4000 + 1) {
    const Region& region = Find(vertices[i].position, vertices[i].facing);
    if (!vertices[i].is_first || &region == &regions_[0]) continue;
    roots += std::sqrt(region.light);
    if (region.light > 0) variances += region.variance / region.light;
    ++count;
  }
  if (!(roots > 0 && std::isfinite(roots + variances))) return;
  typical_light_ = sqr(roots / count);
  noise_ = std::sqrt(variances / count / typical_light_);
  Region& unknown = regions_[0];
  unknown.light = unknown.far_light = unknown.near_light = unknown.scattered = typical_light_;
}

void Guide::Center(std::span<const PathVertex> vertices) {
  center_ = {Median(vertices, [](const PathVertex& vertex) { return vertex.position.x; }),
             Median(vertices, [](const PathVertex& vertex) { return vertex.position.y; }),
             Median(vertices, [](const PathVertex& vertex) { return vertex.position.z; })};
  reach_ = 1e-6f + 3 * Median(vertices, [this](const PathVertex& vertex) { return len(vertex.position - center_); });
}

std::vector<uint64_t> Guide::Sort(std::span<const PathVertex> vertices) const {
  std::vector<uint64_t> keys(vertices.size());
  tbb::parallel_for(size_t{0}, keys.size(), [&](size_t i) {
    const Cell cell = CellOf(vertices[i].position);
    uint64_t key = vertices[i].facing;
    for (int level = kLevels - 1; level >= 0; --level) key = key << 3 | Octant(cell, level);
    keys[i] = key << kIndexBits | i;
  });
  tbb::parallel_sort(keys);
  return keys;
}

uint32_t Guide::Divide(Keys keys, Keys parent, int level, size_t most, std::vector<Keys>& sources) {
  if (keys.size() <= most || level < 0) {
    // A region with few vertices borrows from those next to it.
    const size_t size = std::max(keys.size(), std::min(most / 4, parent.size()));
    const size_t before = std::min(static_cast<size_t>(keys.data() - parent.data()), (size - keys.size()) / 2);
    sources.push_back(parent.subspan(std::min(keys.data() - parent.data() - before, parent.size() - size), size));
    return static_cast<uint32_t>(sources.size() - 1) | kIsRegion;
  }

  // Hardly any path will come where none has been.
  const auto first = static_cast<uint32_t>(nodes_.size());
  nodes_.resize(first + 8, kIsRegion);
  for (uint32_t octant = 0; octant < 8; ++octant) {
    const Keys part = KeysWith(keys, kIndexBits + 3 * level, octant);
    if (part.empty()) continue;
    const uint32_t child = Divide(part, keys, level - 1, most, sources);
    nodes_[first + octant] = child;
  }
  return first;
}

}  // namespace ccl

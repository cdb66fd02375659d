/*
 * Learns from path vertices how light arrives in the regions of a scene, and turns that into a
 * Guide. The constructor sorts the first vertices along an octree, divides it into regions of
 * limited size and feeds each region's learner; Add then sends further batches through the same
 * tree, and Finish makes the guide's regions and measures the picture's typical light and noise.
 * Region 0 stands for places where nothing was learned, so the loops over regions start at 1.
 */
#include "kernel/guiding/guide.h"

#include <tbb/parallel_for.h>
#include <tbb/parallel_sort.h>

#include <algorithm>
#include <numeric>

#include "kernel/flush_to_zero.h"

namespace ccl {
namespace {

// The low bits of a key hold the vertex's index, so at most 2^24 = 16,777,216 vertices are used;
// the constructor cuts off the rest.
constexpr int kIndexBits = 24;
// From fewer there is nothing to learn.
constexpr size_t kLeastVertices = 128;

// Of about a thousand of the vertices.
template <typename Function>
float Median(std::span<const PathVertex> vertices, Function value) {
  // There must be at least one vertex. Of 5,000, every sixth is taken, which makes 834 values.
  std::vector<float> values;
  for (size_t i = 0; i < vertices.size(); i += vertices.size() / 1000 + 1) values.push_back(value(vertices[i]));
  const auto middle = values.begin() + std::ssize(values) / 2;
  std::ranges::nth_element(values, middle);
  return *middle;
}

// The keys that have this value in the three bits above `shift`. All agree in the bits above those.
std::span<const uint64_t> KeysWith(std::span<const uint64_t> keys, int shift, uint64_t value) {
  // The binary search relies on that agreement: only then do the three bits rise along the sorted
  // keys.
  const auto digit = [shift](uint64_t key) { return key >> shift & 7; };
  return {std::ranges::lower_bound(keys, value, {}, digit), std::ranges::upper_bound(keys, value, {}, digit)};
}

}  // namespace

GuideLearner::GuideLearner(std::span<const PathVertex> first, float growth, const std::atomic<bool>& cancelled)
    : vertices_(first.first(std::min(first.size(), size_t{1} << kIndexBits))) {
  if (vertices_.size() < kLeastVertices) return;
  Center();
  Sort();

  // More vertices go half into smaller regions and half into better ones.
  const float size = 4 * std::sqrt(static_cast<float>(vertices_.size()) / growth);
  // A million vertices with a growth of 1 give regions of up to 4,000. Four times as many give
  // 8,000, so the regions double both in size and roughly in number.
  const auto most = std::max(static_cast<size_t>(size), 4 * kLeastVertices);
  for (int facing = 0; facing < Guide::kFacings; ++facing) {
    const Keys part = KeysWith(keys_, kIndexBits + 3 * Guide::kLevels, facing);
    if (part.size() < kLeastVertices) continue;
    const uint32_t root = Divide(part, part, Guide::kLevels - 1, most);
    tree_.nodes_[facing] = root;
  }

  learners_.resize(sources_.size());
  ForEachRegion(cancelled, [&](size_t i, std::span<const PathVertex> own) {
    for (const PathVertex& vertex : own) learners_[i].Add(vertex);
  });
}

template <typename Function>
void GuideLearner::ForEachRegion(const std::atomic<bool>& cancelled, const Function& function) const {
  // Regions run in parallel, so the function may write only to what belongs to region i. After
  // cancelling, the remaining ones are skipped.
  tbb::parallel_for(size_t{1}, sources_.size(), [&](size_t i) {
    if (cancelled) return;
    const FlushToZero flush;
    std::vector<PathVertex> own;
    own.reserve(sources_[i].size());
    for (const uint64_t key : sources_[i]) own.push_back(vertices_[key % (1 << kIndexBits)]);
    function(i, own);
  });
}

void GuideLearner::Add(std::span<const PathVertex> batch) {
  std::vector<uint32_t> regions(batch.size());
  tbb::parallel_for(size_t{0}, batch.size(),
                    [&](size_t i) { regions[i] = tree_.IndexOf(batch[i].position, batch[i].facing); });

  // A counting sort.
  std::vector<uint32_t> ends(learners_.size()), order(batch.size());
  for (const uint32_t region : regions) ++ends[region];
  // For regions 2, 1, 2 the counts 0, 1, 2 become the starts 0, 0, 1. Placing moves each start to
  // its region's end, giving 0, 1, 3, so a region begins where the one before it ends.
  std::exclusive_scan(ends.begin(), ends.end(), ends.begin(), 0u);
  for (uint32_t i = 0; i < batch.size(); ++i) order[ends[regions[i]]++] = i;

  // Each learner is fed by a single task, in the order of the batch. Vertices of region 0 are
  // dropped.
  tbb::parallel_for(size_t{1}, learners_.size(), [&](size_t region) {
    const FlushToZero flush;
    for (uint32_t i = ends[region - 1]; i < ends[region]; ++i) learners_[region].Add(batch[order[i]]);
  });
}

Guide GuideLearner::Finish(const std::atomic<bool>& cancelled) const {
  Guide guide;
  if (sources_.size() == 1) return guide;
  guide.center_ = tree_.center_;
  guide.reach_ = tree_.reach_;
  guide.nodes_ = tree_.nodes_;
  guide.regions_.resize(sources_.size());
  ForEachRegion(cancelled,
                [&](size_t i, std::span<const PathVertex> own) { guide.regions_[i] = learners_[i].Finish(own); });
  MeasurePicture(guide);
  return guide;
}

void GuideLearner::MeasurePicture(Guide& guide) const {
  float roots = 0, variances = 0, count = 0;
  for (size_t i = 0; i < vertices_.size(); i += vertices_.size() / 4000 + 1) {
    const Region& region = guide.Find(vertices_[i].position, vertices_[i].facing);
    if (!vertices_[i].is_first || &region == &guide.regions_[0]) continue;
    roots += std::sqrt(region.light);
    if (region.light > 0) variances += region.variance / region.light;
    ++count;
  }
  // A positive sum also means that `count` isn't zero. Otherwise the guide keeps its initial
  // values.
  if (!(roots > 0 && std::isfinite(roots + variances))) return;
  // Averaging roots tames bright outliers: lights of 1 and 9 give 4, not 5.
  guide.typical_light_ = sqr(roots / count);
  guide.noise_ = std::sqrt(variances / count / guide.typical_light_);
  Region& unknown = guide.regions_[0];
  unknown.light = unknown.far_light = unknown.near_light = unknown.scattered = guide.typical_light_;
}

void GuideLearner::Center() {
  const float3 center{Median(vertices_, [](const PathVertex& vertex) { return vertex.position.x; }),
                      Median(vertices_, [](const PathVertex& vertex) { return vertex.position.y; }),
                      Median(vertices_, [](const PathVertex& vertex) { return vertex.position.z; })};
  tree_.center_ = center;
  // Medians keep a few far-off vertices from stretching the octree. The small addend keeps the
  // reach positive when the vertices coincide.
  tree_.reach_ = 1e-6f + 3 * Median(vertices_, [&](const PathVertex& vertex) { return len(vertex.position - center); });
}

void GuideLearner::Sort() {
  keys_.resize(vertices_.size());
  tbb::parallel_for(size_t{0}, keys_.size(), [&](size_t i) {
    const Guide::Cell cell = tree_.CellOf(vertices_[i].position);
    uint64_t key = vertices_[i].facing;
    // The coarsest octant ends up highest, below the facing, so the vertices of any cell lie side
    // by side once sorted.
    for (int level = Guide::kLevels - 1; level >= 0; --level) key = key << 3 | Guide::Octant(cell, level);
    keys_[i] = key << kIndexBits | i;
  });
  tbb::parallel_sort(keys_);
}

// `keys` must be a part of `parent`, in the same memory, as its offset is taken from the pointers.
// At the deepest level a region may exceed `most`.
uint32_t GuideLearner::Divide(Keys keys, Keys parent, int level, size_t most) {
  if (keys.size() <= most || level < 0) {
    // A region with few vertices borrows from those next to it.
    const size_t size = std::max(keys.size(), std::min(most / 4, parent.size()));
    // Borrows evenly from both sides, as far as the parent reaches. With `most` 4,000, 200 keys at
    // 9,800 in a parent of 10,000 grow to 1,000: 400 before them would start at 9,400, which is
    // moved back to 9,000 to fit.
    const size_t before = std::min(static_cast<size_t>(keys.data() - parent.data()), (size - keys.size()) / 2);
    sources_.push_back(parent.subspan(std::min(keys.data() - parent.data() - before, parent.size() - size), size));
    return static_cast<uint32_t>(sources_.size() - 1) | Guide::kIsRegion;
  }

  // Hardly any path will come where none has been.
  const auto first = static_cast<uint32_t>(tree_.nodes_.size());
  // The eight children lie together, so a node needs just the first one's index. Empty octants
  // stay at region 0.
  tree_.nodes_.resize(first + 8, Guide::kIsRegion);
  for (uint32_t octant = 0; octant < 8; ++octant) {
    const Keys part = KeysWith(keys, kIndexBits + 3 * level, octant);
    if (part.empty()) continue;
    // Kept in a variable first, since the call enlarges nodes_ and may move its elements.
    const uint32_t child = Divide(part, keys, level - 1, most);
    tree_.nodes_[first + octant] = child;
  }
  return first;
}

}  // namespace ccl

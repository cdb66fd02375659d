#pragma once

#include <atomic>
#include <vector>

#include "kernel/guiding/region.h"

namespace ccl {

// Where light comes from, for every place that paths get to (after Müller, Gross and Novák, "Practical Path Guiding",
// 2017). Surfaces are told apart by the side of a cube that they face, and then by an octree, which is finest where
// most paths go.
class Guide {
 public:
  // Knows nothing.
  Guide() = default;

  static uint8_t Facing(float3 normal) {
    const float x = std::abs(normal.x), y = std::abs(normal.y), z = std::abs(normal.z);
    const int signs = (normal.x < 0) | (normal.y < 0) << 1 | (normal.z < 0) << 2;
    const int axis = (y > x) + (z > std::max(x, y)) * (2 - (y > x));
    return static_cast<uint8_t>(2 * axis + (signs >> axis & 1));
  }

  const Region& Find(float3 position, uint8_t facing) const { return regions_[IndexOf(position, facing)]; }

  // The light on a typical surface in the picture.
  float typical_light() const { return typical_light_; }
  // The deviation of one sample of the picture, relative to its light.
  float noise() const { return noise_; }

 private:
  static constexpr int kFacings = 6, kLevels = 12;
  static constexpr uint32_t kIsRegion = 1u << 31;

  // Cells grow with the distance from where most paths go, so that a room keeps its detail under a far horizon.
  using Cell = std::array<uint32_t, 3>;
  Cell CellOf(float3 position) const {
    const auto index = [this](float offset) {
      const float bounded = offset / (std::abs(offset) + reach_);
      return static_cast<uint32_t>(static_cast<int>((bounded + 1) * ((1 << kLevels) / 2 - 1)));
    };
    return {index(position.x - center_.x), index(position.y - center_.y), index(position.z - center_.z)};
  }
  static uint32_t Octant(const Cell& cell, int level) {
    return (cell[0] >> level & 1) | (cell[1] >> level & 1) << 1 | (cell[2] >> level & 1) << 2;
  }

  uint32_t IndexOf(float3 position, uint8_t facing) const {
    const Cell cell = CellOf(position);
    uint32_t node = nodes_[facing];
    for (int level = kLevels - 1; !(node & kIsRegion); --level) node = nodes_[node + Octant(cell, level)];
    return node & ~kIsRegion;
  }

  friend class GuideLearner;

  float3 center_;
  float reach_ = 1;
  // The roots, then children by eights. Each is the index of its first child, or of a region with kIsRegion.
  std::vector<uint32_t> nodes_ = std::vector<uint32_t>(kFacings, kIsRegion);
  std::vector<Region> regions_ = std::vector<Region>(1);  // the first knows nothing
  float typical_light_ = 1, noise_ = 1;
};

// Makes a guide from paths. There is no room for all the vertices that a large picture is worth: the first ones shape
// the tree; the others come in batches, and only improve its regions. The same vertices in the same order give the same
// guide, on any number of threads.
class GuideLearner {
 public:
  // `growth` says about how many times as many vertices there will be in all. The first ones must stay where they are.
  // Of no use when cancelled.
  GuideLearner(std::span<const PathVertex> first, float growth, const std::atomic<bool>& cancelled);

  void Add(std::span<const PathVertex> batch);
  // Of no use when cancelled.
  Guide Finish(const std::atomic<bool>& cancelled) const;

 private:
  using Keys = std::span<const uint64_t>;

  template <typename Function>
  void ForEachRegion(const std::atomic<bool>& cancelled, const Function& function) const;
  void Center();
  // A key for each vertex, in the order of the tree: facing, octants from the top down, and its index.
  void Sort();
  // Makes the node for some of its parent's keys.
  uint32_t Divide(Keys keys, Keys parent, int level, size_t most);
  void MeasurePicture(Guide& guide) const;

  std::span<const PathVertex> vertices_;
  std::vector<uint64_t> keys_;
  std::vector<Keys> sources_{1};  // by region: from which vertices it learns
  std::vector<RegionLearner> learners_;
  Guide tree_;  // without regions
};

}  // namespace ccl

#pragma once

#include <cstdint>
#include <vector>

#include "util/math.h"

namespace ccl {

struct Box {
  float3 low{1e30f, 1e30f, 1e30f}, high{-1e30f, -1e30f, -1e30f};

  void Include(float3 point) { low = min(low, point), high = max(high, point); }
  void Include(const Box& box) { low = min(low, box.low), high = max(high, box.high); }
};

// A light, or a group of them, as seen from afar.
struct Emitter {
  Box box;
  float3 axis{0, 0, 1};    // main direction of the surface normals
  float cos_normals = -1;  // how far normals stray from the axis: -1 for all directions
  float cos_emission = 0;  // how far from the normals light goes: 0 for a half space
  float intensity = 0;     // along the normals, per solid angle
};

// Who asks for light. A surface that lets light through takes it from both sides.
struct Receiver {
  float3 position;
  float3 normal;
  bool two_sided = false;
};

// Chooses among any number of emitters, about in proportion to what each sends to a place (Estevez and Kulla,
// "Importance Sampling of Many Lights with Adaptive Tree Splitting", 2018).
class LightTree {
 public:
  LightTree() = default;
  explicit LightTree(const std::vector<Emitter>& emitters);

  struct Choice {
    uint32_t emitter;
    float probability;  // 0 when nothing reaches the receiver
  };
  // `pick` is used up; what is left of it comes back evenly spread again.
  Choice Sample(const Receiver& receiver, float& pick) const;
  float Probability(const Receiver& receiver, uint32_t emitter) const;

  // About the irradiance from all emitters.
  float Importance(const Receiver& receiver) const;
  // Everything at once.
  const Emitter& All() const { return nodes_[0].emitter; }
  bool empty() const { return nodes_.empty(); }

  // Calls `visit(emitter)` for those whose box the ray touches.
  template <typename Visit>
  void VisitAlong(float3 origin, float3 direction, float far_distance, Visit visit) const {
    if (nodes_.empty()) return;
    const auto invert = [](float x) { return 1 / (std::abs(x) > 1e-20f ? x : 1e-20f); };
    const float3 inverse{invert(direction.x), invert(direction.y), invert(direction.z)};
    uint32_t stack[64], size = 1;
    stack[0] = 0;
    while (size > 0) {
      const Node& node = nodes_[stack[--size]];
      const float3 a = (node.emitter.box.low - origin) * inverse, b = (node.emitter.box.high - origin) * inverse;
      const float3 near = min(a, b), far = max(a, b);
      if (!(std::max(reduce_max(near), 0.0f) <= std::min({far.x, far.y, far.z, far_distance}) * 1.00001f)) continue;
      if (node.is_leaf) {
        visit(node.second);
      } else {
        stack[size++] = node.second;
        stack[size++] = static_cast<uint32_t>(&node - nodes_.data()) + 1;
      }
    }
  }

 private:
  struct Node {
    Emitter emitter;
    uint32_t second;  // a leaf's emitter, or the second child; the first one follows its parent
    bool is_leaf;
  };
  struct Place {
    uint32_t depth;
    uint64_t path;  // from the root: bit i is set where the second child was taken at depth i
  };

  void Build(const std::vector<Emitter>& emitters, uint32_t* begin, uint32_t* end, Place place);

  std::vector<Node> nodes_;
  std::vector<Place> places_;  // by emitter
};

}  // namespace ccl

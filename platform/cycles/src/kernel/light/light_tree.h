#pragma once

#include <cstdint>
#include <vector>

#include "util/math.h"

namespace ccl {

struct Box {
  float3 low{1e30f, 1e30f, 1e30f}, high{-1e30f, -1e30f, -1e30f};

  void Include(float3 point) { low = min(low, point), high = max(high, point); }
  void Include(const Box& box) { low = min(low, box.low), high = max(high, box.high); }

  friend bool operator==(const Box&, const Box&) = default;
};

// A light, or a group of them, as seen from afar.
struct Emitter {
  Box box;
  float3 axis{0, 0, 1};    // main direction of the surface normals
  float cos_normals = -1;  // how far normals stray from the axis: -1 for all directions
  float cos_emission = 0;  // how far from the normals light goes: 0 for a half space
  float intensity = 0;     // along the normals, per solid angle
  float stray = 0;         // share of the intensity that goes elsewhere

  friend bool operator==(const Emitter&, const Emitter&) = default;
};

// Who asks for light. A surface that lets light through takes it from both sides.
struct Receiver {
  float3 position;
  float3 normal;
  bool two_sided = false;
  float position_error = 0;  // see PositionError
};

// Chooses among any number of emitters, about in proportion to what each sends to a place (Estevez and Kulla,
// "Importance Sampling of Many Lights with Adaptive Tree Splitting", 2018). Every node has four children, which are
// weighed together. The numbers of the emitters have no part in what is chosen: they differ from run to run.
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

  // Everything at once.
  const Emitter& All() const { return all_; }
  bool empty() const { return nodes_.empty(); }

  // Calls `visit(emitter)` for those that the ray may touch.
  template <typename Visit>
  void VisitAlong(float3 origin, float3 direction, Visit visit) const {
    if (nodes_.empty()) return;
    uint32_t stack[128], size = 1;
    stack[0] = 0;
    while (size > 0) {
      const Node& node = nodes_[stack[--size]];
      for (int i = 0; i < node.child_count; ++i) {
        const float3 to_center = float3{node.x[i], node.y[i], node.z[i]} - origin;
        const float along = std::max(dot(to_center, direction), 0.0f);
        if (len_squared(to_center - direction * along) > sqr(node.radius[i]) * 1.0001f) continue;
        if (node.children[i] & kLeaf) {
          visit(node.children[i] & ~kLeaf);
        } else {
          stack[size++] = node.children[i];
        }
      }
    }
  }

 private:
  static constexpr int kWidth = 4;
  static constexpr uint32_t kLeaf = 1u << 31;

  // Emitters or groups, as arrays by child for the sake of vector instructions. Places without a child are dark.
  struct Node {
    float x[kWidth], y[kWidth], z[kWidth], radius[kWidth];  // sphere around the box
    float axis_x[kWidth], axis_y[kWidth], axis_z[kWidth];
    float cos_normals[kWidth], sin_normals[kWidth], cos_emission[kWidth];
    float intensity[kWidth], stray[kWidth];
    uint32_t children[kWidth];  // index of a node, or of an emitter with kLeaf
    int child_count;
    bool is_isotropic;  // all children do, in all directions

    void Set(int child, const Emitter& emitter);
    // Returns the sum.
    float Weigh(const Receiver& receiver, float (&importance)[kWidth]) const;
  };
  // The way to an emitter from the root: two bits for each step, the first one lowest.
  using Path = uint64_t;

  Emitter Build(const std::vector<Emitter>& emitters, uint32_t* begin, uint32_t* end, uint32_t node, int depth,
                Path path);

  std::vector<Node> nodes_;
  std::vector<Path> paths_;  // by emitter
  Emitter all_;
};

}  // namespace ccl

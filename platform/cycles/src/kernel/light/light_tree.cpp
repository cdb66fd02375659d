/*
 * Builds a tree with four children per node over all emitters that shine, and walks it to choose
 * one for a receiver. The constructor lets Build split the emitters recursively; on the way back
 * each node stores the merged bounds of its children, and paths_ records the way to each leaf.
 * Sample and Probability go down with the same weights from Weigh, so both give the same
 * probability for an emitter. Neither changes the tree.
 */
#include "kernel/light/light_tree.h"

#include <algorithm>
#include <array>
#include <bit>

namespace ccl {
namespace {

// The smallest cone around two others.
void MergeNormals(Emitter& all, const Emitter& other) {
  if (all.cos_normals <= -1 || other.cos_normals <= -1) {
    all.cos_normals = -1;
    return;
  }
  // Rounding may leave a cosine slightly above 1, for which acos gives no number.
  const float angle_a = std::acos(std::min(all.cos_normals, 1.0f)),
              angle_b = std::acos(std::min(other.cos_normals, 1.0f));
  const float between = std::acos(std::clamp(dot(all.axis, other.axis), -1.0f, 1.0f));
  if (between + angle_b <= angle_a) return;
  if (between + angle_a <= angle_b) {
    all.axis = other.axis;
    all.cos_normals = other.cos_normals;
    return;
  }
  // Cones of 10 and 20 degrees with axes 60 apart span 90 degrees together, so the merged one has
  // 45 and its axis is turned 35 from the first.
  const float merged = 0.5f * (between + angle_a + angle_b);
  const float3 sideways = safe_normalize(other.axis - all.axis * dot(all.axis, other.axis));
  // Opposite axes leave no direction to turn in, and a cone this wide hardly excludes anything;
  // both become all directions.
  if (merged >= 0.75f * kPi || is_zero(sideways)) {
    all.cos_normals = -1;
    return;
  }
  const float turn = merged - angle_a;
  all.axis = normalize(all.axis * std::cos(turn) + sideways * std::sin(turn));
  all.cos_normals = std::cos(merged);
}

Emitter Merge(Emitter all, const Emitter& other) {
  // A dark emitter is left out entirely, so its box and axis can't widen the group. That also lets
  // Build start from an empty Emitter.
  if (other.intensity <= 0) return all;
  if (all.intensity <= 0) return other;
  MergeNormals(all, other);
  all.box.Include(other.box);
  all.cos_emission = std::min(all.cos_emission, other.cos_emission);
  const float intensity = all.intensity + other.intensity;
  // The average is weighted by intensity and needs the old one, which is therefore replaced only
  // afterwards. Intensity 3 without stray and 1 with 0.4 give 0.1.
  all.stray = (all.stray * all.intensity + other.stray * other.intensity) / intensity;
  all.intensity = intensity;
  return all;
}

// An order that comes from the emitters alone.
auto LooksOf(const Emitter& emitter) {
  // Comparing raw bits orders even equal-looking values strictly. Emitter must stay free of
  // padding, whose bits would be arbitrary.
  return std::bit_cast<std::array<uint32_t, sizeof(Emitter) / sizeof(uint32_t)>>(emitter);
}

// Splits in the middle of the space, so that near emitters stay together; by number where that gets lopsided.
uint32_t* SplitInTwo(const std::vector<Emitter>& emitters, uint32_t* begin, uint32_t* end, bool by_number) {
  Box centers;
  for (const uint32_t* i = begin; i != end; ++i) centers.Include((emitters[*i].box.low + emitters[*i].box.high) * 0.5f);
  const float3 size = centers.high - centers.low;
  float float3::*axis = size.x >= size.y && size.x >= size.z ? &float3::x : size.y >= size.z ? &float3::y : &float3::z;
  const auto center = [&](uint32_t i) { return emitters[i].box.low.*axis + emitters[i].box.high.*axis; };

  // Both this and `center` leave out the halving, so they compare at the same scale.
  const float middle = centers.low.*axis + centers.high.*axis;
  uint32_t* split = std::partition(begin, end, [&](uint32_t i) { return center(i) < middle; });
  if (split == begin || split == end || by_number) {
    // Centers that coincide all land on one side; halving by count leaves neither side empty for
    // two or more emitters. Ties go by looks, so that the numbers don't decide.
    split = begin + (end - begin) / 2;
    std::nth_element(begin, split, end, [&](uint32_t a, uint32_t b) {
      return center(a) != center(b) ? center(a) < center(b) : LooksOf(emitters[a]) < LooksOf(emitters[b]);
    });
  }
  return split;
}

}  // namespace

LightTree::LightTree(const std::vector<Emitter>& emitters) : paths_(emitters.size()) {
  std::vector<uint32_t> order;
  for (uint32_t i = 0; i < emitters.size(); ++i) {
    // Emitters left out keep path 0 in paths_; Probability notices that the leaf there is another
    // one.
    if (emitters[i].intensity > 0 && std::isfinite(emitters[i].intensity)) order.push_back(i);
  }
  if (order.empty()) return;
  // The root must exist before Build, which fills the node whose index it is given.
  nodes_.emplace_back();
  all_ = Build(emitters, order.data(), order.data() + order.size(), 0, 0, 0);
}

Emitter LightTree::Build(const std::vector<Emitter>& emitters, uint32_t* begin, uint32_t* end, uint32_t node, int depth,
                         Path path) {
  // Four parts by splitting twice, or one for each emitter when there are no more.
  uint32_t* bounds[kWidth + 1] = {begin, begin + 1, begin + 2, begin + 3, end};
  int count = static_cast<int>(std::min<std::ptrdiff_t>(end - begin, kWidth));
  if (end - begin > kWidth) {
    // Splits in space may peel off one emitter at a time. Halving by count quarters the groups at
    // each level from depth 13 on, which keeps the way to a leaf within the 32 steps that a Path
    // holds.
    const bool by_number = depth > 12;
    bounds[2] = SplitInTwo(emitters, begin, end, by_number);
    // A half with a single emitter isn't split again; its second part is empty and gets skipped
    // below.
    bounds[1] = bounds[2] - begin > 1 ? SplitInTwo(emitters, begin, bounds[2], by_number) : bounds[2];
    bounds[3] = end - bounds[2] > 1 ? SplitInTwo(emitters, bounds[2], end, by_number) : end;
  } else {
    // The order of the children affects what a given pick selects, so it must not come from the
    // numbers.
    std::stable_sort(begin, end, [&](uint32_t a, uint32_t b) { return LooksOf(emitters[a]) < LooksOf(emitters[b]); });
  }

  Emitter all;
  Node filled{};
  filled.is_isotropic = true;
  for (int i = 0; i < count; ++i) {
    uint32_t* const part_end = end - begin > kWidth ? bounds[i + 1] : begin + i + 1;
    if (bounds[i] == part_end) continue;
    const int child = filled.child_count++;
    // Child 2 of the root and then child 1 give 2 | 1 << 2 = 6, which Probability reads back from
    // the lowest bits.
    const Path child_path = path | static_cast<Path>(child) << (2 * depth);
    Emitter emitter;
    if (part_end - bounds[i] == 1) {
      emitter = emitters[*bounds[i]];
      filled.children[child] = *bounds[i] | kLeaf;
      paths_[*bounds[i]] = child_path;
    } else {
      // The index is taken before the node is appended. Appending may move nodes_, so the current
      // node is filled as a local copy and stored by index at the end.
      filled.children[child] = static_cast<uint32_t>(nodes_.size());
      nodes_.emplace_back();
      emitter = Build(emitters, bounds[i], part_end, filled.children[child], depth + 1, child_path);
    }
    filled.Set(child, emitter);
    all = Merge(all, emitter);
  }
  nodes_[node] = filled;
  return all;
}

void LightTree::Node::Set(int child, const Emitter& emitter) {
  const float3 center = (emitter.box.low + emitter.box.high) * 0.5f;
  x[child] = center.x, y[child] = center.y, z[child] = center.z;
  // Weigh divides by the radius, so even a single point gets a tiny one.
  radius[child] = std::max(len(emitter.box.high - center), 1e-6f);
  axis_x[child] = emitter.axis.x, axis_y[child] = emitter.axis.y, axis_z[child] = emitter.axis.z;
  cos_normals[child] = emitter.cos_normals;
  sin_normals[child] = safe_sqrt(1 - sqr(emitter.cos_normals));
  cos_emission[child] = emitter.cos_emission;
  is_isotropic = is_isotropic && emitter.cos_normals <= -1;
  intensity[child] = emitter.intensity;
  stray[child] = emitter.stray;
}

float LightTree::Node::Weigh(const Receiver& receiver, float (&importance)[kWidth]) const {
  const float3 p = receiver.position, n = receiver.normal;
  const float two_sided = receiver.two_sided ? 1.0f : 0.0f;
  float cos_axis[kWidth], sin_box[kWidth];
  for (int i = 0; i < kWidth; ++i) {
    const float dx = p.x - x[i], dy = p.y - y[i], dz = p.z - z[i];
    const float scale = 1 / std::sqrt(std::max(dx * dx + dy * dy + dz * dz, 1e-20f));
    // The sine of the angle under which the sphere around the emitter is seen, or 1 from within,
    // where directions tell nothing and are ignored below.
    sin_box[i] = std::min(radius[i] * scale, 1.0f);
    cos_axis[i] = (axis_x[i] * dx + axis_y[i] * dy + axis_z[i] * dz) * scale;

    // Some of a large emitter may be above the horizon, or nearer to the zenith, when its middle is not.
    const float cos_middle = -(n.x * dx + n.y * dy + n.z * dz) * scale;
    // A receiver with one side takes 0 for a middle below its horizon, one with two sides the
    // absolute value. With sin_box added, an emitter below the horizon keeps a small weight.
    const float cos_side = std::max(cos_middle, -cos_middle * two_sided);
    const float cos_arriving = std::clamp(cos_side + sin_box[i], 0.0f, 1.0f);
    // Capped at the radius, so that the weight stays bounded when the receiver is close to the
    // middle or inside.
    const float nearness = std::min(scale, 1 / radius[i]);
    importance[i] = intensity[i] * (sin_box[i] < 1 ? cos_arriving : 1.0f) * (nearness * nearness);
  }
  if (!is_isotropic) {
    for (int i = 0; i < kWidth; ++i) {
      // The least angle at which light can leave: less than that with the axis by the spread of the normals and by the
      // size of the emitter.
      const float cosine = std::min(cos_axis[i], 1.0f);
      // The cosine of the angle to the axis less the spread of the normals: 50 degrees with a
      // spread of 20 gives cos 30 = 0.866. Within the spread it is 1.
      const float to_normal = cosine * cos_normals[i] + std::sqrt(std::max(1 - cosine * cosine, 0.0f)) * sin_normals[i];
      const float cos_normal = cosine > cos_normals[i] ? 1.0f : to_normal;
      const float cos_leaving = std::min(cos_normal + sin_box[i], 1.0f);
      // Beyond the emission angle only the stray share is left, which is 0 unless the emitter has
      // one.
      const float leaving = cos_leaving > cos_emission[i] ? cos_leaving : stray[i];
      importance[i] *= sin_box[i] < 1 ? leaving : 1.0f;
    }
  }
  return importance[0] + importance[1] + importance[2] + importance[3];
}

LightTree::Choice LightTree::Sample(const Receiver& receiver, float& pick) const {
  float probability = 1;
  for (uint32_t index = 0; index < nodes_.size();) {
    const Node& node = nodes_[index];
    float importance[kWidth];
    // An only child is taken for certain, without weighing.
    const float sum = node.child_count > 1 ? node.Weigh(receiver, importance) : importance[0] = 1;
    if (!(sum > 0)) break;

    // With weights 1 and 3, a pick of 0.5 becomes 2, passes the first child and leaves 1, so the
    // second is chosen with probability 0.75 and the pick goes on as 1/3.
    pick *= sum;
    int child = 0;
    while (child + 1 < node.child_count && pick >= importance[child]) pick -= importance[child++];
    // Rounding can carry the pick on to a last child that is dark.
    if (!(importance[child] > 0)) break;
    // Kept below 1, as the division may round up to it.
    pick = std::min(pick / importance[child], 0x1.fffffep-1f);
    probability *= importance[child] / sum;
    if (node.children[child] & kLeaf) return {node.children[child] & ~kLeaf, probability};
    index = node.children[child];
  }
  return {0, 0};
}

float LightTree::Probability(const Receiver& receiver, uint32_t emitter) const {
  float probability = 1;
  Path path = paths_[emitter];
  for (uint32_t index = 0; index < nodes_.size(); path >>= 2) {
    const Node& node = nodes_[index];
    float importance[kWidth];
    const float sum = node.child_count > 1 ? node.Weigh(receiver, importance) : importance[0] = 1;
    if (!(sum > 0)) break;
    probability *= importance[path & 3] / sum;
    const uint32_t child = node.children[path & 3];
    // An emitter that isn't in the tree ends at the leaf of another one and can't be chosen.
    if (child & kLeaf) return (child & ~kLeaf) == emitter ? probability : 0;
    index = child;
  }
  return 0;
}

}  // namespace ccl

/*
 * Gathers emitters into a binary tree and picks one by walking down it, weighing the two children
 * of a node by an estimate of what each sends to the receiver. Build stores a parent before its
 * children, merges their bounds on the way back up and notes the way to each leaf. Sample draws a
 * way down; Probability retraces the noted one with the same estimates, so the two agree.
 */
#include "kernel/light_tree.h"

#include <algorithm>

namespace ccl {
namespace {

// The cosine of the difference of two angles, 1 when the first is the smaller one.
float CosOfRest(float cos_a, float cos_b) {
  // A larger cosine means a smaller angle. For 60 and 30 degrees the rest is 0.5 * 0.866 + 0.866 *
  // 0.5 = 0.866, the cosine of 30.
  if (cos_a > cos_b) return 1;
  return cos_a * cos_b + safe_sqrt(1 - cos_a * cos_a) * safe_sqrt(1 - cos_b * cos_b);
}

// The smallest cone around two others.
void MergeNormals(Emitter& all, const Emitter& other) {
  if (all.cos_normals <= -1 || other.cos_normals <= -1) {
    all.cos_normals = -1;
    return;
  }
  const float angle_a = std::acos(std::min(all.cos_normals, 1.0f)),
              angle_b = std::acos(std::min(other.cos_normals, 1.0f));
  const float between = std::acos(std::clamp(dot(all.axis, other.axis), -1.0f, 1.0f));
  if (between + angle_b <= angle_a) return;
  if (between + angle_a <= angle_b) {
    all.axis = other.axis;
    all.cos_normals = other.cos_normals;
    return;
  }
  // The new cone spans both from far side to far side. Half-angles of 10 and 20 degrees with axes
  // 50 apart give 40, and the axis turns by 30, which covers -10 to 70.
  const float merged = 0.5f * (between + angle_a + angle_b);
  const float3 sideways = safe_normalize(other.axis - all.axis * dot(all.axis, other.axis));
  // Opposite axes leave no direction to turn in, so the cone opens to all directions.
  if (merged >= kPi || is_zero(sideways)) {
    all.cos_normals = -1;
    return;
  }
  const float turn = merged - angle_a;
  all.axis = normalize(all.axis * std::cos(turn) + sideways * std::sin(turn));
  all.cos_normals = std::cos(merged);
}

Emitter Merge(Emitter all, const Emitter& other) {
  if (other.intensity <= 0) return all;
  if (all.intensity <= 0) return other;
  MergeNormals(all, other);
  all.box.Include(other.box);
  all.cos_emission = std::min(all.cos_emission, other.cos_emission);
  all.intensity += other.intensity;
  return all;
}

float ImportanceOf(const Emitter& emitter, const Receiver& receiver) {
  const float3 center = (emitter.box.low + emitter.box.high) * 0.5f;
  const float radius2 = len_squared(emitter.box.high - center);
  const float3 to_receiver = receiver.position - center;
  const float distance2 = len_squared(to_receiver);
  // Within the sphere around the box directions say nothing, so only intensity counts; the floor
  // keeps a point from dividing by zero.
  if (distance2 <= radius2 || distance2 == 0) return emitter.intensity / std::max(radius2, 1e-12f);

  const float3 direction = to_receiver * (1 / std::sqrt(distance2));
  // Half the angle under which that sphere is seen: radius 3 at distance 5 gives 0.8.
  const float cos_box = safe_sqrt(1 - radius2 / distance2);

  float cos_emission = 1;
  if (emitter.cos_normals > -1) {
    // The spread of the normals and the size of the box both come off the angle, so the estimate
    // errs towards too much light.
    cos_emission = CosOfRest(CosOfRest(dot(emitter.axis, direction), emitter.cos_normals), cos_box);
    if (cos_emission <= emitter.cos_emission) return 0;
  }
  const float cos_receiver = -dot(receiver.normal, direction);
  const float cos_arrival = CosOfRest(receiver.two_sided ? std::abs(cos_receiver) : cos_receiver, cos_box);
  return emitter.intensity * cos_emission * std::max(cos_arrival, 0.0f) / distance2;
}

}  // namespace

LightTree::LightTree(const std::vector<Emitter>& emitters) : places_(emitters.size()) {
  std::vector<uint32_t> order;
  for (uint32_t i = 0; i < emitters.size(); ++i) {
    if (emitters[i].intensity > 0 && std::isfinite(emitters[i].intensity)) order.push_back(i);
  }
  if (order.empty()) return;
  nodes_.reserve(2 * order.size());
  Build(emitters, order.data(), order.data() + order.size(), {0, 0});
}

void LightTree::Build(const std::vector<Emitter>& emitters, uint32_t* begin, uint32_t* end, Place place) {
  // The slot is taken before the recursion, which puts the first child at index + 1.
  const size_t index = nodes_.size();
  nodes_.emplace_back();
  if (end - begin == 1) {
    nodes_[index] = {emitters[*begin], *begin, true};
    places_[*begin] = place;
    return;
  }

  Box centers;
  for (const uint32_t* i = begin; i != end; ++i) centers.Include((emitters[*i].box.low + emitters[*i].box.high) * 0.5f);
  const float3 size = centers.high - centers.low;
  float float3::*axis = size.x >= size.y && size.x >= size.z ? &float3::x : size.y >= size.z ? &float3::y : &float3::z;
  const auto center = [&](uint32_t i) { return emitters[i].box.low.*axis + emitters[i].box.high.*axis; };

  // Split in the middle of the space, so that near lights stay together; by number where that gets lopsided.
  const float middle = centers.low.*axis + centers.high.*axis;
  uint32_t* split = std::partition(begin, end, [&](uint32_t i) { return center(i) < middle; });
  // Equal centers leave one side empty. From depth 31 on the count is halved each time, which adds
  // at most 32 levels, so no leaf is deeper than 63: its path fits 64 bits, and VisitAlong gets by
  // with 64 stack entries.
  if (split == begin || split == end || place.depth > 30) {
    split = begin + (end - begin) / 2;
    std::nth_element(begin, split, end, [&](uint32_t a, uint32_t b) { return center(a) < center(b); });
  }

  Build(emitters, begin, split, {place.depth + 1, place.path});
  const auto second = static_cast<uint32_t>(nodes_.size());
  Build(emitters, split, end, {place.depth + 1, place.path | uint64_t{1} << place.depth});
  nodes_[index] = {Merge(nodes_[index + 1].emitter, nodes_[second].emitter), second, false};
}

float LightTree::Importance(const Receiver& receiver) const {
  return nodes_.empty() ? 0 : ImportanceOf(nodes_[0].emitter, receiver);
}

LightTree::Choice LightTree::Sample(const Receiver& receiver, float& pick) const {
  if (nodes_.empty()) return {0, 0};
  uint32_t index = 0;
  float probability = 1;
  while (!nodes_[index].is_leaf) {
    const uint32_t second = nodes_[index].second;
    const float a = ImportanceOf(nodes_[index + 1].emitter, receiver),
                b = ImportanceOf(nodes_[second].emitter, receiver);
    if (!(a + b > 0)) return {0, 0};
    const float first_share = a / (a + b);
    if (pick < first_share) {
      pick /= first_share;
      probability *= first_share;
      ++index;
    } else {
      // The rest of the number is stretched to 0 to 1 again: a share of 0.25 and a pick of 0.4
      // give 0.15 / 0.75 = 0.2.
      pick = (pick - first_share) / (1 - first_share);
      probability *= 1 - first_share;
      index = second;
    }
    // Rounding can yield 1, which would choose a second child even where its share is 0.
    pick = std::min(pick, 0x1.fffffep-1f);
  }
  return {nodes_[index].second, probability};
}

float LightTree::Probability(const Receiver& receiver, uint32_t emitter) const {
  if (nodes_.empty()) return 0;
  uint32_t index = 0;
  float probability = 1;
  for (uint64_t path = places_[emitter].path; !nodes_[index].is_leaf; path >>= 1) {
    const uint32_t second = nodes_[index].second;
    const float a = ImportanceOf(nodes_[index + 1].emitter, receiver),
                b = ImportanceOf(nodes_[second].emitter, receiver);
    if (!(a + b > 0)) return 0;
    const float first_share = a / (a + b);
    probability *= path & 1 ? 1 - first_share : first_share;
    index = path & 1 ? second : index + 1;
  }
  // Emitters left out of the tree have path 0, which ends at the leaf of another one.
  return nodes_[index].second == emitter ? probability : 0;
}

}  // namespace ccl

#include "faces/EarClipping.h"

#include <algorithm>
#include <queue>

namespace openskp {
namespace {

using Ring = std::vector<std::size_t>;

// +1 for a convex corner, -1 for a reflex one, 0 for a flat one.
int turn_at(const Outline& outline, std::size_t corner) {
  const auto [point, previous, next] = outline.corners[corner];
  return side_of(outline.position(next), outline.position(previous), outline.points[point], outline.tolerance);
}

bool is_hole(const Outline& outline, const Ring& ring) {
  ProjectedLoop loop;
  for (const std::size_t corner : ring) loop.push_back(outline.position(corner));
  return signed_area(loop) < 0;
}

// Whether a line from a corner to `target` starts into the area.
bool opens_towards(const Outline& outline, std::size_t corner, const ProjectedPoint& target) {
  const auto [point, previous, next] = outline.corners[corner];
  const bool left_of_arriving =
      side_of(outline.position(previous), outline.points[point], target, outline.tolerance) > 0;
  const bool left_of_leaving = side_of(outline.points[point], outline.position(next), target, outline.tolerance) > 0;
  return turn_at(outline, corner) > 0 ? left_of_arriving && left_of_leaving : left_of_arriving || left_of_leaving;
}

// Whether the line between two points crosses no edge and meets no other point.
bool see_each_other(const Outline& outline, std::size_t one, std::size_t other) {
  const ProjectedPoint &a = outline.points[one], &b = outline.points[other];
  const double tolerance = outline.tolerance;
  return std::ranges::none_of(outline.corners, [&](const Outline::Corner& corner) {
    if (corner.point == one || corner.point == other) return false;
    const ProjectedPoint &c = outline.points[corner.point], &d = outline.position(corner.next);
    return is_on_segment(a, b, c, tolerance) || (side_of(a, b, c, tolerance) * side_of(a, b, d, tolerance) < 0 &&
                                                 side_of(c, d, a, tolerance) * side_of(c, d, b, tolerance) < 0);
  });
}

// The nearest of the `border` corners to the right that a bridge from `start` can reach.
std::optional<std::size_t> find_bridge_end(const Outline& outline, std::size_t start, const Ring& border) {
  const ProjectedPoint& from = outline.position(start);
  std::vector<std::pair<double, std::size_t>> candidates;
  for (const std::size_t corner : border) {
    const double dx = outline.position(corner).x - from.x, dy = outline.position(corner).y - from.y;
    if (dx >= 0) candidates.emplace_back(dx * dx + dy * dy, corner);
  }
  for (std::priority_queue nearest(std::greater<>{}, std::move(candidates)); !nearest.empty(); nearest.pop()) {
    const std::size_t end = nearest.top().second;
    if (opens_towards(outline, start, outline.position(end)) && opens_towards(outline, end, from) &&
        see_each_other(outline, outline.corners[start].point, outline.corners[end].point)) {
      return end;
    }
  }
  return std::nullopt;
}

// Makes one ring of two, by an edge there and one back. Both corners are doubled; the new ones come last.
void build_bridge(Outline& outline, std::size_t start, std::size_t end) {
  auto& corners = outline.corners;
  const std::size_t second_start = corners.size(), second_end = second_start + 1;
  corners.push_back({corners[start].point, corners[start].previous, second_end});
  corners.push_back({corners[end].point, second_start, corners[end].next});
  corners[corners[second_start].previous].next = second_start;
  corners[corners[second_end].next].previous = second_end;
  corners[end].next = start;
  corners[start].previous = end;
}

// From right to left, so that no hole that is still loose can stand in the way of a bridge.
void bridge_holes(Outline& outline) {
  Ring border;
  std::multimap<std::size_t, Ring, std::greater<>> holes;  // by their rightmost points
  for (Ring& ring : outline.rings()) {
    if (is_hole(outline, ring)) {
      const auto point_of = [&](std::size_t corner) { return outline.corners[corner].point; };
      const std::size_t rightmost = point_of(std::ranges::max(ring, {}, point_of));
      holes.emplace(rightmost, std::move(ring));
    } else {
      border.insert(border.end(), ring.begin(), ring.end());
    }
  }

  for (const auto& [rightmost, hole] : holes) {
    for (const std::size_t start : hole) {
      if (outline.corners[start].point != rightmost) continue;
      const auto end = find_bridge_end(outline, start, border);
      if (!end) continue;
      build_bridge(outline, start, *end);
      border.insert(border.end(), hole.begin(), hole.end());
      border.insert(border.end(), {outline.corners.size() - 2, outline.corners.size() - 1});
      break;
    }
  }
}

// A convex corner whose triangle holds no other point, not even on its edges.
bool is_ear(const Outline& outline, std::size_t corner) {
  if (turn_at(outline, corner) <= 0) return false;
  const auto [point, previous, next] = outline.corners[corner];
  const ProjectedPoint &a = outline.position(previous), &b = outline.points[point], &c = outline.position(next);
  const double tolerance = outline.tolerance;
  const double low = std::min({a.y, b.y, c.y}) - tolerance, high = std::max({a.y, b.y, c.y}) + tolerance;
  for (auto [i, end] = outline.points_between(std::min({a.x, b.x, c.x}), std::max({a.x, b.x, c.x})); i < end; ++i) {
    const ProjectedPoint& p = outline.points[i];
    if (p.y < low || p.y > high || &p == &a || &p == &b || &p == &c) continue;
    if (side_of(a, b, p, tolerance) >= 0 && side_of(b, c, p, tolerance) >= 0 && side_of(c, a, p, tolerance) >= 0) {
      return false;
    }
  }
  return true;
}

void clip_ring(Outline& outline, const Ring& ring, std::vector<Triangle>& triangles) {
  auto& corners = outline.corners;
  std::size_t corner = ring[0], left = ring.size(), tried = 0;
  // After a round without an ear flat corners are dropped; after another the ring is given up.
  while (left >= 3 && tried < 2 * left) {
    const auto [point, previous, next] = corners[corner];
    const bool ear = left == 3 ? turn_at(outline, corner) > 0 : is_ear(outline, corner);
    if (!ear && (tried < left || turn_at(outline, corner) != 0)) {
      corner = next;
      ++tried;
      continue;
    }
    if (ear) triangles.push_back({outline.position(previous).id, outline.points[point].id, outline.position(next).id});
    corners[previous].next = next;
    corners[next].previous = previous;
    corner = corners[next].next;  // not the neighbour, which would give a fan of slivers
    --left;
    tried = 0;
  }
}

}  // namespace

std::vector<Triangle> ear_clip(Outline outline) {
  bridge_holes(outline);
  std::vector<Triangle> triangles;
  for (const Ring& ring : outline.rings()) {
    // A hole that is still loose lies outside the face.
    if (!is_hole(outline, ring)) clip_ring(outline, ring, triangles);
  }
  return triangles;
}

}  // namespace openskp

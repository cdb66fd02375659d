/*
 * Cuts flat polygons with holes into triangles of vertex ids. A triangle or a quadrilateral
 * without holes is answered at once; other polygons are projected onto their plane and go on to
 * triangulate_with_holes. That puts the loops into the direction that Outline needs, drops holes
 * within holes and hands the rest to ear_clip. Where holes overlap, the outer loop is triangulated
 * alone and the triangles in holes are removed. The first loop is the outer one throughout.
 */
#include "openskp/faces/Triangulation.h"

#include <algorithm>

#include "Find.h"
#include "faces/EarClipping.h"

namespace openskp {
namespace {

// Splits along a diagonal that lies inside: the halves on both sides of the other one would face opposite ways.
std::vector<Triangle> split_quadrilateral(const Vertices& vertices, const std::vector<Id>& ids) {
  const Point *a = find(vertices, ids[0]), *b = find(vertices, ids[1]);
  const Point *c = find(vertices, ids[2]), *d = find(vertices, ids[3]);
  // A negative product means that b or d is a dent. For (0,0), (1,1), (2,0), (1,3) the two cross
  // products are -2 and 6, so the cut goes from b to d. If a vertex is missing, the diagonal from
  // a to c is taken.
  if (a && b && c && d && dot(cross(*b - *a, *c - *a), cross(*c - *a, *d - *a)) <= 0) {
    return {{ids[1], ids[2], ids[3]}, {ids[1], ids[3], ids[0]}};
  }
  return {{ids[0], ids[1], ids[2]}, {ids[0], ids[2], ids[3]}};
}

// The even-odd rule. What lies within `tolerance` of the loop is `on_border`.
bool is_inside(const ProjectedPoint& point, const ProjectedLoop& loop, double tolerance, bool on_border = false) {
  bool inside = false;
  for (std::size_t i = 0; i < loop.size(); ++i) {
    const ProjectedPoint &a = loop[i], &b = loop[(i + 1) % loop.size()];
    if (is_on_segment(a, b, point, tolerance)) return on_border;
    // Counts the edges to the right of the point. As just one end may be above it, a corner at the
    // same height isn't counted twice, and a.y - b.y is never 0.
    if ((a.y > point.y) != (b.y > point.y) && b.x + (point.y - b.y) * (a.x - b.x) / (a.y - b.y) > point.x) {
      inside = !inside;
    }
  }
  return inside;
}

Box box_of(const ProjectedLoop& loop) {
  Box box;
  for (const ProjectedPoint& point : loop) box.grow({point.x, point.y, 0});
  return box;
}

bool lies_within(const ProjectedLoop& inner, const ProjectedLoop& outer, double tolerance) {
  for (std::size_t i = 0; i < inner.size(); ++i) {
    const ProjectedPoint &a = inner[i], &b = inner[(i + 1) % inner.size()];
    // Both ends of an edge can lie on the outer loop while the edge runs across a notch of it; the
    // middle shows that.
    const ProjectedPoint middle{(a.x + b.x) / 2, (a.y + b.y) / 2};
    if (!is_inside(a, outer, tolerance, true) || !is_inside(middle, outer, tolerance, true)) return false;
  }
  return true;
}

// An opening within another one changes nothing.
void drop_nested_holes(std::vector<ProjectedLoop>& loops, double tolerance) {
  std::vector<Box> boxes;
  for (const ProjectedLoop& loop : loops) boxes.push_back(box_of(loop));
  const auto is_nested = [&](std::size_t inner) {
    for (std::size_t outer = 1; outer < loops.size(); ++outer) {
      // A cheap test first: the box of a nested hole has its centre in the box around it.
      if (outer == inner || !boxes[outer].contains((boxes[inner].min + boxes[inner].max) * 0.5)) continue;
      // Of two that are the same the first one stays.
      if (lies_within(loops[inner], loops[outer], tolerance) &&
          (outer < inner || !lies_within(loops[outer], loops[inner], tolerance))) {
        return true;
      }
    }
    return false;
  };

  std::vector<ProjectedLoop> kept = {loops[0]};
  for (std::size_t hole = 1; hole < loops.size(); ++hole) {
    if (!is_nested(hole)) kept.push_back(loops[hole]);
  }
  // is_nested reads `loops` and `boxes` by the same index, so `loops` is replaced only after the
  // last hole.
  loops = std::move(kept);
}

bool overlap(std::span<const ProjectedLoop> holes, double tolerance) {
  for (const ProjectedLoop& hole : holes) {
    const Box box = box_of(hole);
    const auto is_in_hole = [&](const ProjectedPoint& point) {
      // Holes that merely touch don't count, since a point on the border is not inside.
      return box.contains({point.x, point.y, 0}) && is_inside(point, hole, tolerance);
    };
    for (const ProjectedLoop& other : holes) {
      if (&other != &hole && std::ranges::any_of(other, is_in_hole)) return true;
    }
  }
  return false;
}

std::vector<Triangle> triangulate_around_holes(std::span<const ProjectedLoop> loops, double tolerance) {
  std::map<Id, ProjectedPoint> points;
  for (const ProjectedPoint& point : loops[0]) points[point.id] = point;

  std::vector<Triangle> triangles = ear_clip(Outline(loops.first(1), tolerance));
  // A triangle goes or stays as a whole, by its centre; the edges of the holes don't shape the
  // result.
  std::erase_if(triangles, [&](const Triangle& triangle) {
    const ProjectedPoint &a = points[triangle[0]], &b = points[triangle[1]], &c = points[triangle[2]];
    const ProjectedPoint centre{(a.x + b.x + c.x) / 3, (a.y + b.y + c.y) / 3};
    return std::ranges::any_of(loops.subspan(1), [&](const auto& hole) { return is_inside(centre, hole, 0); });
  });
  return triangles;
}

}  // namespace

std::optional<Point> compute_polygon_normal(const std::vector<Point>& points) {
  if (points.size() < 3) return std::nullopt;
  Point sum;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const Point &a = points[i], &b = points[(i + 1) % points.size()];
    // Newell's method, which also holds for concave loops. A counter-clockwise unit square at z =
    // 0 sums up to (0, 0, 2), twice its area along the normal.
    sum = sum + Point{(a.y - b.y) * (a.z + b.z), (a.z - b.z) * (a.x + b.x), (a.x - b.x) * (a.y + b.y)};
  }
  return normalize(sum, 1e-12);
}

std::vector<Triangle> triangulate_polygon(const Vertices& vertices, const std::vector<std::vector<Id>>& loops,
                                          const Point& normal) {
  if (loops.size() == 1 && loops[0].size() == 3) return {{loops[0][0], loops[0][1], loops[0][2]}};
  if (loops.size() == 1 && loops[0].size() == 4) return split_quadrilateral(vertices, loops[0]);

  const Point n = normalize(normal, 1e-6).value_or(Point{0, 0, 1});
  // The x axis is crossed only when n is well away from it, so the product can't vanish and the
  // optional has a value. As u, v and n are right-handed, a loop that is counter-clockwise around
  // n stays so.
  const Point u = *normalize(cross(n, std::abs(n.x) < 0.9 ? Point{1, 0, 0} : Point{0, 1, 0}), 0);
  const Point v = cross(n, u);
  std::vector<ProjectedLoop> projected;
  for (const auto& loop : loops) {
    projected.emplace_back();
    for (const Id id : loop) {
      const Point* point = find(vertices, id);
      if (!point) return {};
      projected.back().push_back({dot(*point, u), dot(*point, v), id});
    }
  }
  return triangulate_with_holes(std::move(projected));
}

std::vector<Triangle> triangulate_with_holes(std::vector<ProjectedLoop> loops) {
  if (loops.empty()) return {};

  // Rounding errors grow with the distance from the origin.
  double reach = 0;
  for (const ProjectedLoop& loop : loops) {
    for (const ProjectedPoint& point : loop) {
      const double distance = std::abs(point.x) + std::abs(point.y);
      // Written as a negation so that NaN is refused too. Below this limit the products of two
      // coordinates stay finite.
      if (!(distance < 1e100)) return {};
      reach = std::max(reach, distance);
    }
  }
  const double tolerance = 1e-11 * reach;

  for (ProjectedLoop& loop : loops) {
    const bool is_hole = &loop != &loops[0];
    if ((signed_area(loop) < 0) != is_hole) std::ranges::reverse(loop);
  }
  // Must come before the overlap test, which would find the corners of a nested hole inside the
  // other one.
  drop_nested_holes(loops, tolerance);
  if (overlap(std::span(loops).subspan(1), tolerance)) return triangulate_around_holes(loops, tolerance);
  return ear_clip(Outline(loops, tolerance));
}

}  // namespace openskp

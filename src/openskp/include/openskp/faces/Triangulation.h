#pragma once

#include <array>
#include <optional>
#include <vector>

#include "openskp/Definition.h"

namespace openskp {

using Triangle = std::array<Id, 3>;

// By Newell's method, of length 1; nothing for a polygon without area.
std::optional<Point> compute_polygon_normal(const std::vector<Point>& points);

// The triangles of a face: its outer loop, then its holes. None when a vertex is missing.
std::vector<Triangle> triangulate_polygon(const Vertices& vertices, const std::vector<std::vector<Id>>& loops,
                                          const Point& normal);

struct ProjectedPoint {
  double x = 0, y = 0;
  Id id = 0;
};
using ProjectedLoop = std::vector<ProjectedPoint>;

// Counter-clockwise triangles, whichever way the loops run. Holes may touch each other and the outer loop. Where they
// overlap, the result is rough: those triangles of the outer loop whose centres lie in no hole.
std::vector<Triangle> triangulate_with_holes(std::vector<ProjectedLoop> loops);

}  // namespace openskp

#pragma once

#include <span>
#include <vector>

#include "openskp/faces/Triangulation.h"

namespace openskp {

// Positive for a counter-clockwise loop.
double signed_area(const ProjectedLoop& loop);
// +1 when `point` lies to the left of the line from a to b, -1 to the right, 0 within `tolerance` of it.
int side_of(const ProjectedPoint& a, const ProjectedPoint& b, const ProjectedPoint& point, double tolerance);
bool is_on_segment(const ProjectedPoint& a, const ProjectedPoint& b, const ProjectedPoint& point, double tolerance);

// The border of an area, as rings of corners with the area to their left. Loops that touch are joined, so that edges
// meet only at their ends, and the corners that share a point span angles that don't overlap.
struct Outline {
  struct Corner {
    std::size_t point, previous, next;
  };

  // From a counter-clockwise outer loop and clockwise holes.
  Outline(std::span<const ProjectedLoop> loops, double tolerance);

  const ProjectedPoint& position(std::size_t corner) const { return points[corners[corner].point]; }
  // The points whose x lies between two values: the first one, and the one after the last.
  std::pair<std::size_t, std::size_t> points_between(double x1, double x2) const;
  // The corners of each ring, in its order.
  std::vector<std::vector<std::size_t>> rings() const;

  double tolerance;                    // what is nearer than this touches
  std::vector<ProjectedPoint> points;  // those that have corners, each once, ordered by x
  std::vector<Corner> corners;
};

}  // namespace openskp

/*
 * Answers whether some other triangle lies above a point, for copies that fall from above. The
 * constructor sorts the triangles that aren't upright into the cells of a flat grid, in two
 * passes: one counts the entries of each cell, the next fills them into one shared array. A query
 * then tests just the triangles listed for the cell of its point.
 */
#include "ProjectionGrid.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "cgmath/Bounds.h"

namespace scatter {

using cgmath::Point3f;

namespace {

constexpr double kMostCellsPerAxis = 4096;
constexpr std::size_t kMostEntriesPerTriangle = 8;  // on average

// Whether the triangle passes more than `tolerance` above the point.
bool Covers(const PreparedTriangle& triangle, const Point3f& point) {
  const auto& [area, normal, a, b, c, id] = triangle;
  const float highest = std::max({a.z, b.z, c.z});
  // Grows with the heights, as float rounding does: about half a micrometre up to 1 m, eight times
  // that at 8 m. Without it, a neighbour that shares an edge could cover the point by rounding
  // alone.
  const float tolerance = 0x1p-21f * std::max({1.0f, std::abs(point.z), std::abs(a.z), std::abs(b.z), std::abs(c.z)});
  if (highest <= point.z + tolerance) return false;

  // Barycentric coordinates as seen from above.
  const cgmath::Vector3f ab = b - a, ac = c - a, ap = point - a;
  // Its sign depends on the winding, but u and v are divided by it, so triangles facing down work
  // too.
  const float determinant = ab.x * ac.y - ac.x * ab.y;
  if (determinant == 0) return false;
  const float u = (ap.x * ac.y - ap.y * ac.x) / determinant;
  if (u < 0) return false;
  const float v = (ab.x * ap.y - ap.x * ab.y) / determinant;
  if (v < 0 || u + v > 1) return false;

  // The height of the triangle's plane straight above or below the point.
  return a.z + u * ab.z + v * ac.z > point.z + tolerance;
}

}  // namespace

std::size_t ProjectionGrid::Axis::GetCell(float position) const {
  // Positions outside go to the nearest cell. With origin 0, inverse_cell 2 and 4 cells, 1.2 is in
  // cell 2, while 2.0, the far edge, would be in cell 4 and is put in 3.
  const float cell = std::floor((position - origin) * inverse_cell);
  return cell > 0 ? static_cast<std::size_t>(std::min(cell, static_cast<float>(cells - 1))) : 0;
}

// Visits the cells under the triangle's bounding rectangle, so some may not touch the triangle
// itself; Covers sorts that out. Using GetCell here as well as in the query makes both agree on
// cell borders.
template <class Visitor>
void ProjectionGrid::VisitCells(const PreparedTriangle& triangle, const Visitor& visit) const {
  const auto& [area, normal, a, b, c, id] = triangle;
  const auto [x_min, x_max] = std::minmax({a.x, b.x, c.x});
  const auto [y_min, y_max] = std::minmax({a.y, b.y, c.y});
  const std::size_t x_end = x_.GetCell(x_max), y_end = y_.GetCell(y_max);
  for (std::size_t y = y_.GetCell(y_min); y <= y_end; ++y) {
    for (std::size_t x = x_.GetCell(x_min); x <= x_end; ++x) visit(y * x_.cells + x);
  }
}

ProjectionGrid::ProjectionGrid(std::span<const PreparedTriangle> triangles) : triangles_(triangles) {
  // Indices are stored in 32 bits. Beyond that the grid stays empty, and no point counts as
  // covered.
  if (triangles.size() > std::numeric_limits<std::uint32_t>::max()) return;

  std::vector<std::uint32_t> facing;
  cgmath::Bounds3f bounds;
  for (std::size_t t = 0; t < triangles.size(); ++t) {
    if (!FacesUpOrDown(triangles[t])) continue;
    facing.push_back(static_cast<std::uint32_t>(t));
    Extend(bounds, triangles[t].a);
    Extend(bounds, triangles[t].b);
    Extend(bounds, triangles[t].c);
  }
  if (facing.empty()) return;

  // As many square cells as triangles.
  const double width = double{bounds.max.x} - bounds.min.x, depth = double{bounds.max.y} - bounds.min.y;
  // 400 triangles over 10 by 10 metres give cells of 0.5 metres, 20 along each axis. The lower
  // bound keeps the size above 0 when the extent has no area.
  const double cell = std::sqrt(std::max(width * depth, 1e-12) / static_cast<double>(facing.size()));
  const auto count_cells = [&](double extent) {
    return static_cast<std::size_t>(std::clamp(std::ceil(extent / cell), 1.0, kMostCellsPerAxis));
  };
  x_ = {.origin = bounds.min.x, .cells = count_cells(width)};
  y_ = {.origin = bounds.min.y, .cells = count_cells(depth)};

  // Fewer cells while the triangles are in too many of them.
  const std::size_t most_entries = kMostEntriesPerTriangle * facing.size();
  for (;;) {
    // Derived from the number of cells, so that they still span the whole width after being
    // halved. Without any width everything goes to cell 0.
    x_.inverse_cell = width > 0 ? static_cast<float>(static_cast<double>(x_.cells) / width) : 0;
    y_.inverse_cell = depth > 0 ? static_cast<float>(static_cast<double>(y_.cells) / depth) : 0;

    cell_start_.assign(x_.cells * y_.cells + 1, 0);
    std::size_t entries = 0;
    // Stops early once there are too many entries, as these counts are thrown away anyway.
    for (auto t = facing.begin(); t != facing.end() && entries <= most_entries; ++t) {
      // Counted one place further on, so that the sums below give where each cell starts: counts
      // 2, 0, 1 are stored as 0, 2, 0, 1 and become 0, 2, 2, 3.
      VisitCells(triangles[*t], [&](std::size_t c) { ++cell_start_[c + 1], ++entries; });
    }
    if (entries <= most_entries) break;  // always true of a single cell
    x_.cells = std::max<std::size_t>(x_.cells / 2, 1);
    y_.cells = std::max<std::size_t>(y_.cells / 2, 1);
  }

  std::partial_sum(cell_start_.begin(), cell_start_.end(), cell_start_.begin());
  triangle_index_.resize(cell_start_.back());
  // The next free place of each cell. It is a copy, because queries need the starts unchanged.
  std::vector<std::uint32_t> next(cell_start_.begin(), cell_start_.end() - 1);
  for (const std::uint32_t t : facing) {
    VisitCells(triangles[t], [&](std::size_t c) { triangle_index_[next[c]++] = t; });
  }
}

bool ProjectionGrid::IsCovered(const Point3f& point, std::size_t triangle) const {
  // Without entries there may be no cells either, and cell_start_ couldn't be read.
  if (triangle_index_.empty()) return false;
  const std::size_t cell = y_.GetCell(point.y) * x_.cells + x_.GetCell(point.x);
  const auto begin = triangle_index_.begin();
  // The point's own triangle is left out, so that it can't cover its own copies.
  return std::any_of(begin + cell_start_[cell], begin + cell_start_[cell + 1],
                     [&](std::uint32_t other) { return other != triangle && Covers(triangles_[other], point); });
}

}  // namespace scatter

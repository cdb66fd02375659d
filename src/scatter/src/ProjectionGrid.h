#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "PreparedSurface.h"

namespace scatter {

// Tells which points of a surface lie under another part of it. A uniform grid over the surface as seen from above.
class ProjectionGrid {
 public:
  // Keeps a view of the triangles.
  explicit ProjectionGrid(std::span<const PreparedTriangle> triangles);

  // Whether something covers a point of the triangle with that index.
  bool IsCovered(const cgmath::Point3f& point, std::size_t triangle) const;

 private:
  struct Axis {
    float origin = 0;  // metres
    std::size_t cells = 0;
    float inverse_cell = 0;  // cells per metre

    std::size_t GetCell(float position) const;
  };

  template <class Visitor>
  void VisitCells(const PreparedTriangle& triangle, const Visitor& visit) const;

  std::span<const PreparedTriangle> triangles_;
  Axis x_, y_;
  // The triangles over cell c are the entries from cell_start_[c] up to cell_start_[c + 1] of triangle_index_.
  std::vector<std::uint32_t> cell_start_;
  std::vector<std::uint32_t> triangle_index_;
};

}  // namespace scatter

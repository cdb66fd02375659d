#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "cgmath/Vector.h"

namespace scatter {

class ProjectionGrid;

// In the world, counter-clockwise as seen from the front.
using SurfaceTriangle = std::array<cgmath::Point3f, 3>;

// The vertices are in an order that doesn't depend on the one they came in.
struct PreparedTriangle {
  float area = 0.0f;        // square metres; 0 for a degenerate triangle
  cgmath::Vector3f normal;  // towards the front; 0 for a degenerate triangle
  cgmath::Point3f a, b, c;
  std::uint64_t id = 0;  // a hash of the vertices, rounded to millimetres
};

// Copies go on this side of a triangle in projection mode, which leaves out those that stand upright.
constexpr bool FacesUpOrDown(const PreparedTriangle& triangle) {
  return triangle.area > 0 && (triangle.normal.z > 0.001f || triangle.normal.z < -0.001f);
}

// The triangles that a scatter covers, ready for any number of generations. Copies share them.
class PreparedSurface {
 public:
  PreparedSurface();
  explicit PreparedSurface(std::span<const SurfaceTriangle> triangles);

  std::size_t GetTriangleCount() const;
  std::span<const PreparedTriangle> GetTriangles() const;
  double GetTotalArea() const;  // square metres

  // Built by the first caller. Any thread may ask.
  const ProjectionGrid& GetProjectionGrid() const;

 private:
  struct Data;

  std::shared_ptr<Data> data_;
};

}  // namespace scatter

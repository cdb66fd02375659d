/*
 * Brings triangles into a form that doesn't depend on the order of their vertices and keeps them
 * with their total area. Each gets its vertices sorted, an id hashed from them, an area and a
 * normal. Copies of a surface share this data, including a grid for projection that is built when
 * first asked for.
 */
#include "PreparedSurface.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <tuple>

#include "HashedRandom.h"
#include "ParallelFor.h"
#include "ProjectionGrid.h"

namespace scatter {

using cgmath::Point3f;
using cgmath::Vector3f;

namespace {

struct Vertex {
  std::array<std::int64_t, 3> millimetres;
  Point3f position;

  // The exact position decides between vertices less than a millimetre apart.
  bool operator<(const Vertex& other) const {
    const auto key = [](const Vertex& v) {
      return std::tuple(v.millimetres, v.position.x, v.position.y, v.position.z);
    };
    return key(*this) < key(other);
  }
};

Vertex Round(const Point3f& p) {
  // Rounds to the nearest millimetre: 1.2344 becomes 1234.
  const auto round = [](float metres) -> std::int64_t { return std::llround(metres / 0.001f); };
  return {{round(p.x), round(p.y), round(p.z)}, p};
}

std::uint64_t HashPositions(const std::array<Vertex, 3>& vertices) {
  std::uint64_t hash = 0x243f6a8885a308d3;
  for (const Vertex& vertex : vertices) {
    // Each value is mixed into the hash so far, so the order counts; the vertices must be sorted
    // before.
    for (const std::int64_t value : vertex.millimetres) hash = Mix64(static_cast<std::uint64_t>(value) ^ hash);
  }
  return hash;
}

PreparedTriangle Prepare(const SurfaceTriangle& input) {
  std::array<Vertex, 3> vertices{Round(input[0]), Round(input[1]), Round(input[2])};
  std::sort(vertices.begin(), vertices.end());

  PreparedTriangle triangle;
  triangle.a = vertices[0].position;
  triangle.b = vertices[1].position;
  triangle.c = vertices[2].position;
  triangle.id = HashPositions(vertices);

  const Vector3f n = Cross(triangle.b - triangle.a, triangle.c - triangle.a);
  const float length = Length(n);
  // A degenerate triangle keeps area 0 and a zero normal, but stays in the list so that indices
  // match the input.
  if (!std::isfinite(length) || length <= 0) return triangle;

  triangle.area = 0.5f * length;
  triangle.normal = n * (1 / length);
  // Sorting may have turned the triangle over.
  if (Dot(triangle.normal, Cross(input[1] - input[0], input[2] - input[0])) < 0) triangle.normal = -triangle.normal;
  return triangle;
}

}  // namespace

// Shared by the copies of a surface. The once_flag can be neither copied nor moved, which is one
// more reason to hold this by pointer.
struct PreparedSurface::Data {
  std::vector<PreparedTriangle> triangles;
  double total_area = 0;

  std::once_flag grid_built;
  std::unique_ptr<const ProjectionGrid> grid;
};

PreparedSurface::PreparedSurface() : data_(std::make_shared<Data>()) {}

PreparedSurface::PreparedSurface(std::span<const SurfaceTriangle> triangles) : PreparedSurface() {
  std::vector<PreparedTriangle>& prepared = data_->triangles;
  prepared.resize(triangles.size());
  // Each part writes its own range of `prepared`, which already has its full size, so the threads
  // need no lock.
  ParallelFor(triangles.size(), [&](std::size_t begin, std::size_t end) {
    std::transform(triangles.begin() + begin, triangles.begin() + end, prepared.begin() + begin, Prepare);
  });

  // The sum of integers is the same in any order.
  std::int64_t square_millimetres = 0;
  // An area of 0.5 square metres adds 500000. A triangle below half a square millimetre adds
  // nothing to the total.
  for (const PreparedTriangle& triangle : prepared) square_millimetres += std::llround(double{triangle.area} * 1e6);
  data_->total_area = static_cast<double>(square_millimetres) / 1e6;
}

std::size_t PreparedSurface::GetTriangleCount() const { return data_->triangles.size(); }
std::span<const PreparedTriangle> PreparedSurface::GetTriangles() const { return data_->triangles; }
double PreparedSurface::GetTotalArea() const { return data_->total_area; }

const ProjectionGrid& PreparedSurface::GetProjectionGrid() const {
  // Threads that ask meanwhile wait until the grid is complete. The triangles aren't changed after
  // construction, so the grid keeps matching them.
  std::call_once(data_->grid_built, [this] { data_->grid = std::make_unique<ProjectionGrid>(data_->triangles); });
  return *data_->grid;
}

}  // namespace scatter

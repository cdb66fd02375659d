/*
 * Works out a normal for each corner of the triangles from the flat normals of those that meet at
 * its place, and splits a vertex whose corners end up with different ones. Corners are sorted by
 * place, so those that meet form one run, even if the file has several vertices there. Run by run,
 * the lists of vertices, normals and texture coordinates are built anew, and the indices are
 * rewritten to match.
 */
#include "assimp/SmoothNormals.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <span>
#include <utility>

namespace importer {
namespace {

constexpr float kCosineOfSharpestSmoothEdge = 0.17364818f;  // 80 degrees

struct Corner {
  int triangle;
  int vertex;
  int cgmath::Tuple3<int>::*slot;  // of the triangle
};

// A vertex of the result.
struct Made {
  int source;
  cgmath::Vector3f normal;
  int index;
};

// Equal for the same place only; the order has no meaning.
std::array<std::uint32_t, 3> GetPlaceKey(const cgmath::Point3f& p) {
  // Bits have a strict order even where a value is NaN. Sorting needs one, and comparing floats
  // wouldn't give it.
  const auto get_bits = [](float value) { return std::bit_cast<std::uint32_t>(value + 0.0f); };  // one zero, not two
  return {get_bits(p.x), get_bits(p.y), get_bits(p.z)};
}

std::vector<Corner> SortCornersByPlace(const world::TriangleMesh& mesh) {
  using Triangle = cgmath::Tuple3<int>;
  std::vector<Corner> corners;
  corners.reserve(mesh.index.size() * 3);
  for (int i = 0; const Triangle& triangle : mesh.index) {
    for (const auto slot : {&Triangle::x, &Triangle::y, &Triangle::z}) corners.push_back({i, triangle.*slot, slot});
    ++i;
  }
  std::ranges::sort(corners, {}, [&](const Corner& corner) { return GetPlaceKey(mesh.vertex[corner.vertex]); });
  return corners;
}

std::vector<cgmath::Vector3f> GetFlatNormals(const world::TriangleMesh& mesh) {
  std::vector<cgmath::Vector3f> normals(mesh.index.size());
  std::ranges::transform(mesh.index, normals.begin(), [&](const auto& triangle) {
    const cgmath::Point3f& a = mesh.vertex[triangle.x];
    // The length of the cross product, which grows with the triangle, is dropped, so small and
    // large triangles count the same in the sums.
    return cgmath::Normalize(cgmath::Cross(mesh.vertex[triangle.y] - a, mesh.vertex[triangle.z] - a));
  });
  return normals;
}

}  // namespace

void AddSmoothNormals(world::TriangleMesh& mesh) {
  const std::vector<Corner> corners = SortCornersByPlace(mesh);
  const std::vector<cgmath::Vector3f> flat = GetFlatNormals(mesh);
  // The loop appends to the lists of the mesh while it still reads the old ones, so these are
  // moved out first.
  const auto vertices = std::exchange(mesh.vertex, {});
  const auto coordinates = std::exchange(mesh.texture_coord, {});

  std::vector<Made> made;  // at the present place
  for (auto first = corners.begin(); first != corners.end();) {
    const auto place = GetPlaceKey(vertices[first->vertex]);
    const auto last = std::find_if(first, corners.end(),
                                   [&](const Corner& corner) { return GetPlaceKey(vertices[corner.vertex]) != place; });
    made.clear();
    for (const Corner& corner : std::span(first, last)) {
      const cgmath::Vector3f& own = flat[corner.triangle];
      cgmath::Vector3f sum;
      for (const Corner& other : std::span(first, last)) {
        const cgmath::Vector3f& normal = flat[other.triangle];
        // Each corner has its own sum. Where three sides of a box meet, the others are at 90
        // degrees, whose cosine of 0 is below the limit, so each side keeps its flat normal.
        if (cgmath::Dot(own, normal) >= kCosineOfSharpestSmoothEdge) sum = sum + normal;
      }
      const cgmath::Vector3f normal = cgmath::Normalize(sum);

      // Vertices at one place may differ in their texture coordinates, so the source has to be the
      // same as well as the normal.
      auto same = std::ranges::find_if(
          made, [&](const Made& vertex) { return vertex.source == corner.vertex && vertex.normal == normal; });
      if (same == made.end()) {
        same = made.insert(same, {corner.vertex, normal, static_cast<int>(mesh.vertex.size())});
        mesh.vertex.push_back(vertices[corner.vertex]);
        mesh.normal.push_back({normal.x, normal.y, normal.z});
        if (!coordinates.empty()) mesh.texture_coord.push_back(coordinates[corner.vertex]);
      }
      mesh.index[corner.triangle].*corner.slot = same->index;
    }
    first = last;
  }
}

}  // namespace importer

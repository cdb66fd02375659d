/*
 * Rebuilds a triangle mesh with normals, either flat or smooth. Both functions move the old mesh
 * aside and fill the emptied one, keeping the order of the triangles but renumbering the vertices.
 * Flat shading gives each triangle three vertices of its own. Smooth shading sorts the triangle
 * corners by position, averages the face normals that meet at each place, and shares a vertex
 * between corners with the same source vertex and normal.
 */
#include "MeshNormals.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <span>
#include <utility>

namespace importer {
namespace {

// A greater cosine means a smaller angle: faces whose normals are 30 degrees apart are smoothed
// together, while those of a box, 90 degrees apart with a cosine of 0, keep a sharp edge.
constexpr float kCosineOfSharpestSmoothEdge = 0.17364818f;  // 80 degrees

struct Corner {
  int triangle;
  int vertex;
  // A pointer to member, through which AddSmoothNormals writes the new index back into the right
  // one of x, y and z.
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
  // Adding 0.0f turns -0 into +0. Comparing bits instead of floats also gives a NaN a fixed rank,
  // without which the sort would have no valid order.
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
  // Vertices with different indices but one position, as along a texture seam, become neighbors,
  // so that smoothing reaches across them.
  std::ranges::sort(corners, {}, [&](const Corner& corner) { return GetPlaceKey(mesh.vertex[corner.vertex]); });
  return corners;
}

cgmath::Vector3f GetFlatNormal(const world::TriangleMesh& mesh, const cgmath::Tuple3<int>& triangle) {
  const cgmath::Point3f& corner = mesh.vertex[triangle.x];
  // The direction follows the winding of the triangle. Unit length gives large and small triangles
  // the same weight in Smooth.
  return cgmath::Normalize(cgmath::Cross(mesh.vertex[triangle.y] - corner, mesh.vertex[triangle.z] - corner));
}

// The mean normal of all triangles at the place that continue the corner's own one.
cgmath::Vector3f Smooth(const Corner& corner, std::span<const Corner> place, std::span<const cgmath::Vector3f> flat) {
  cgmath::Vector3f sum{};
  for (const Corner& other : place) {
    const cgmath::Vector3f& normal = flat[other.triangle];
    // Compares with the corner's own face, not with the sum so far, so two corners at one place
    // can get different normals when a sharp edge runs between them.
    if (cgmath::Dot(flat[corner.triangle], normal) >= kCosineOfSharpestSmoothEdge) sum = sum + normal;
  }
  return cgmath::Normalize(sum);
}

// Copies a vertex and gives it a normal. Returns its index.
int AddVertex(const world::TriangleMesh& source, int vertex, const cgmath::Vector3f& normal,
              world::TriangleMesh& target) {
  target.vertex.push_back(source.vertex[vertex]);
  target.normal.push_back({normal.x, normal.y, normal.z});
  if (!source.texture_coord.empty()) target.texture_coord.push_back(source.texture_coord[vertex]);
  return static_cast<int>(target.vertex.size()) - 1;
}

}  // namespace

void AddFlatNormals(world::TriangleMesh& mesh) {
  const world::TriangleMesh source = std::exchange(mesh, {});
  mesh.index.reserve(source.index.size());
  for (const auto& triangle : source.index) {
    const cgmath::Vector3f normal = GetFlatNormal(source, triangle);
    const auto add = [&](int vertex) { return AddVertex(source, vertex, normal, mesh); };
    // Braces evaluate from left to right, so the first triangle gets the indices 0, 1, 2 and the
    // next one 3, 4, 5.
    mesh.index.push_back({add(triangle.x), add(triangle.y), add(triangle.z)});
  }
}

void AddSmoothNormals(world::TriangleMesh& mesh) {
  const world::TriangleMesh source = std::exchange(mesh, {});
  const std::vector<Corner> corners = SortCornersByPlace(source);
  std::vector<cgmath::Vector3f> flat(source.index.size());
  std::ranges::transform(source.index, flat.begin(), [&](const auto& t) { return GetFlatNormal(source, t); });
  // Sized in advance, because the corners come in order of place and fill the triangles out of
  // turn.
  mesh.index.resize(source.index.size());

  std::vector<Made> made;  // at the present place
  for (auto first = corners.begin(); first != corners.end();) {
    const auto place = GetPlaceKey(source.vertex[first->vertex]);
    const auto last = std::find_if(
        first, corners.end(), [&](const Corner& corner) { return GetPlaceKey(source.vertex[corner.vertex]) != place; });
    made.clear();
    for (const Corner& corner : std::span(first, last)) {
      cgmath::Vector3f normal = Smooth(corner, std::span(first, last), flat);
      if (!source.normal.empty()) {
        const cgmath::Vector3f stored = cgmath::ToVector(source.normal[corner.vertex]), &face = flat[corner.triangle];
        // A stored normal is kept only where it leans further toward the face than the computed
        // one.
        if (cgmath::Dot(stored, face) > cgmath::Dot(normal, face)) normal = stored;
      }
      // The source vertex must match as well as the normal, since vertices at one place can differ
      // in their texture coordinates.
      auto same = std::ranges::find_if(
          made, [&](const Made& vertex) { return vertex.source == corner.vertex && vertex.normal == normal; });
      if (same == made.end()) {
        // The insertion may move the elements, so the iterator is taken anew from its result.
        same = made.insert(same, {corner.vertex, normal, AddVertex(source, corner.vertex, normal, mesh)});
      }
      mesh.index[corner.triangle].*corner.slot = same->index;
    }
    first = last;
  }
}

}  // namespace importer

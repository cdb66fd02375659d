/*
 * Adds the unit normal of each triangle to the sums of its three corners, scaled by the triangle's
 * angle there, and brings the sums to unit length at the end.
 */
#include "scene/vertex_normals.h"

#include <array>
#include <cmath>

#include "util/math.h"

namespace ccl {

SharedArray<float3> ComputeVertexNormals(const std::vector<float3>& vertices, const std::vector<int>& triangles) {
  auto normals = std::make_shared<std::vector<float3>>(vertices.size());
  const auto is_vertex = [&](int index) { return index >= 0 && static_cast<std::size_t>(index) < vertices.size(); };
  for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
    const int a = triangles[i], b = triangles[i + 1], c = triangles[i + 2];
    // A triangle with an index outside the vertices is left out whole; one or two indices left
    // over at the end are never read.
    if (!is_vertex(a) || !is_vertex(b) || !is_vertex(c)) continue;

    const float3 normal = safe_normalize(cross(vertices[b] - vertices[a], vertices[c] - vertices[a]));
    // One NaN added to a shared vertex would spoil its whole sum.
    if (!is_finite(normal)) continue;
    for (const auto [corner, next, last] : {std::array{a, b, c}, {b, c, a}, {c, a, b}}) {
      const float3 x = vertices[next] - vertices[corner], y = vertices[last] - vertices[corner];
      (*normals)[corner] += normal * std::atan2(len(cross(x, y)), dot(x, y));
    }
  }
  // A vertex that no triangle uses still has a sum of zero and gets +z.
  for (float3& normal : *normals) normal = safe_normalize(normal, {0, 0, 1});
  return normals;
}

}  // namespace ccl

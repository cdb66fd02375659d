#include "mikktspace.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <numeric>
#include <vector>

namespace {

constexpr std::uint32_t kNone = ~0u;

struct Vector {
  float x = 0, y = 0, z = 0;
};

Vector operator+(Vector a, Vector b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
Vector operator-(Vector a, Vector b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
Vector operator*(float s, Vector v) { return {s * v.x, s * v.y, s * v.z}; }
float Dot(Vector a, Vector b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

// Zero when the vector has no direction.
Vector Normalized(Vector v) {
  // Doubles, since the squares of short edges vanish in single precision.
  const double length = std::sqrt(double{v.x} * v.x + double{v.y} * v.y + double{v.z} * v.z);
  if (!(length > 0) || !std::isfinite(length)) return {};
  return {static_cast<float>(v.x / length), static_cast<float>(v.y / length), static_cast<float>(v.z / length)};
}

bool IsZero(Vector v) { return v.x == 0 && v.y == 0 && v.z == 0; }

Vector ProjectedOnPlane(Vector v, Vector normal) { return Normalized(v - Dot(normal, v) * normal); }

Vector AnyPerpendicular(Vector normal) {
  const Vector axis = std::abs(normal.x) < 0.9f ? Vector{1, 0, 0} : Vector{0, 1, 0};
  return ProjectedOnPlane(axis, normal);
}

struct Corner {
  Vector position;
  Vector normal;
  float u = 0, v = 0;
};

// Whether texture space lies on the surface as it is (+1) or as in a mirror (-1); 0 while nothing tells.
using Orientation = std::int8_t;

struct Triangle {
  int face = 0;
  Vector tangent;  // the direction in which u grows; zero when the texture coordinates span no area
  Orientation orientation = 0;
};

std::array<std::uint32_t, 8> KeyOf(const Corner& corner) {
  std::array<std::uint32_t, 8> key;
  const float values[] = {corner.position.x, corner.position.y, corner.position.z, corner.normal.x,
                          corner.normal.y,   corner.normal.z,   corner.u,          corner.v};
  for (std::size_t i = 0; i < key.size(); ++i) key[i] = std::bit_cast<std::uint32_t>(values[i] + 0.0f);  // -0 is 0
  return key;
}

// For each corner the first corner that equals it in position, normal and texture coordinate.
std::vector<std::uint32_t> WeldCorners(const std::vector<Corner>& corners) {
  std::vector<std::uint32_t> table(std::bit_ceil(corners.size() * 2), kNone);
  std::vector<std::uint32_t> welded(corners.size());
  for (std::uint32_t c = 0; c < corners.size(); ++c) {
    const auto key = KeyOf(corners[c]);
    std::uint64_t hash = 0;
    for (const std::uint32_t value : key) hash = (hash ^ value) * 0x9e3779b97f4a7c15 + (hash >> 29);

    std::size_t slot = (hash ^ hash >> 32) & (table.size() - 1);
    while (table[slot] != kNone && KeyOf(corners[table[slot]]) != key) slot = (slot + 1) & (table.size() - 1);
    if (table[slot] == kNone) table[slot] = c;
    welded[c] = table[slot];
  }
  return welded;
}

std::uint32_t NextInTriangle(std::uint32_t corner) { return corner % 3 == 2 ? corner - 2 : corner + 1; }

// An edge is named by the corner at which it starts in its triangle. Returns for each the same edge in the triangle
// beside it, or kNone.
std::vector<std::uint32_t> FindOtherSides(const std::vector<std::uint32_t>& welded) {
  struct Edge {
    std::uint32_t low, high;
    bool falling;  // runs from high to low
    std::uint32_t corner;
    auto operator<=>(const Edge&) const = default;
  };
  std::vector<Edge> edges;
  edges.reserve(welded.size());
  for (std::uint32_t c = 0; c < welded.size(); ++c) {
    const std::uint32_t from = welded[c], to = welded[NextInTriangle(c)];
    if (from != to) edges.push_back({std::min(from, to), std::max(from, to), from > to, c});
  }
  std::ranges::sort(edges);

  // Triangles that meet with the same winding run along their common edge in opposite directions. Where more than two
  // meet, they are paired in order.
  std::vector<std::uint32_t> other_sides(welded.size(), kNone);
  for (auto begin = edges.begin(); begin != edges.end();) {
    const auto end = std::find_if(begin, edges.end(),
                                  [&](const Edge& edge) { return edge.low != begin->low || edge.high != begin->high; });
    const auto falling = std::find_if(begin, end, [](const Edge& edge) { return edge.falling; });
    for (auto a = begin, b = falling; a != falling && b != end; ++a, ++b) {
      other_sides[a->corner] = b->corner;
      other_sides[b->corner] = a->corner;
    }
    begin = end;
  }
  return other_sides;
}

// Triangles without an area in texture space take the orientation of a neighbour.
void SpreadOrientation(std::vector<Triangle>& triangles, const std::vector<std::uint32_t>& other_sides) {
  std::vector<std::uint32_t> known;
  for (std::uint32_t t = 0; t < triangles.size(); ++t) {
    if (triangles[t].orientation != 0) known.push_back(t);
  }
  for (std::size_t i = 0; i < known.size(); ++i) {
    for (const std::uint32_t corner : {3 * known[i], 3 * known[i] + 1, 3 * known[i] + 2}) {
      if (other_sides[corner] == kNone) continue;
      const std::uint32_t neighbour = other_sides[corner] / 3;
      if (triangles[neighbour].orientation != 0) continue;
      triangles[neighbour].orientation = triangles[known[i]].orientation;
      known.push_back(neighbour);
    }
  }
  for (Triangle& triangle : triangles) {
    if (triangle.orientation == 0) triangle.orientation = 1;
  }
}

// For each corner the one that stands for all corners sharing its tangent.
std::vector<std::uint32_t> GroupCorners(const std::vector<Triangle>& triangles,
                                        const std::vector<std::uint32_t>& other_sides) {
  std::vector<std::uint32_t> parent(other_sides.size());
  std::iota(parent.begin(), parent.end(), 0u);
  const auto find = [&](std::uint32_t corner) {
    while (parent[corner] != corner) corner = parent[corner] = parent[parent[corner]];
    return corner;
  };
  const auto join = [&](std::uint32_t corner, std::uint32_t other) {
    const std::uint32_t a = find(corner), b = find(other);
    parent[std::max(a, b)] = std::min(a, b);
  };
  for (std::uint32_t corner = 0; corner < other_sides.size(); ++corner) {
    const std::uint32_t other = other_sides[corner];
    if (other == kNone || triangles[corner / 3].orientation != triangles[other / 3].orientation) continue;
    // The other side runs backwards, so its end is here. The start is joined when the loop comes to the other side.
    join(corner, NextInTriangle(other));
  }
  for (std::uint32_t c = 0; c < parent.size(); ++c) parent[c] = find(c);
  return parent;
}

}  // namespace

tbool genTangSpaceDefault(const SMikkTSpaceContext* context) {
  const SMikkTSpaceInterface* mesh = context->m_pInterface;
  if (!mesh || !mesh->m_getNumFaces || !mesh->m_getNumVerticesOfFace || !mesh->m_getPosition || !mesh->m_getNormal ||
      !mesh->m_getTexCoord || !mesh->m_setTSpaceBasic) {
    return 0;
  }

  // Read the corners.
  std::vector<Triangle> triangles;
  std::vector<Corner> corners;
  const int face_count = mesh->m_getNumFaces(context);
  triangles.reserve(std::max(face_count, 0));
  corners.reserve(std::max(face_count, 0) * std::size_t{3});
  for (int face = 0; face < face_count; ++face) {
    if (mesh->m_getNumVerticesOfFace(context, face) != 3) continue;
    triangles.push_back({face, {}, 0});
    for (int vertex = 0; vertex < 3; ++vertex) {
      float position[3], normal[3], uv[2];
      mesh->m_getPosition(context, position, face, vertex);
      mesh->m_getNormal(context, normal, face, vertex);
      mesh->m_getTexCoord(context, uv, face, vertex);
      corners.push_back({{position[0], position[1], position[2]}, {normal[0], normal[1], normal[2]}, uv[0], uv[1]});
    }
  }
  if (triangles.empty()) return 0;

  // Find the direction of u on each triangle.
  for (std::size_t t = 0; t < triangles.size(); ++t) {
    const Corner& a = corners[3 * t];
    const Corner& b = corners[3 * t + 1];
    const Corner& c = corners[3 * t + 2];
    const float u1 = b.u - a.u, v1 = b.v - a.v, u2 = c.u - a.u, v2 = c.v - a.v;
    const float area = u1 * v2 - u2 * v1;
    if (area == 0 || !std::isfinite(area)) continue;
    const Orientation orientation = area > 0 ? 1 : -1;
    const Vector along_u = v2 * (b.position - a.position) - v1 * (c.position - a.position);
    triangles[t].tangent = Normalized(static_cast<float>(orientation) * along_u);
    triangles[t].orientation = orientation;
  }

  // Find out which corners share a tangent.
  const auto other_sides = FindOtherSides(WeldCorners(corners));
  SpreadOrientation(triangles, other_sides);
  const auto groups = GroupCorners(triangles, other_sides);

  // Average the directions around each shared corner, weighted by the angles of the triangles there.
  std::vector<Vector> tangents(corners.size());
  for (std::uint32_t c = 0; c < corners.size(); ++c) {
    const Vector direction = triangles[c / 3].tangent;
    if (IsZero(direction)) continue;
    const Corner& corner = corners[c];
    const std::uint32_t next = NextInTriangle(c);
    const Vector edge1 = ProjectedOnPlane(corners[next].position - corner.position, corner.normal);
    const Vector edge2 = ProjectedOnPlane(corners[NextInTriangle(next)].position - corner.position, corner.normal);
    const float angle = std::acos(std::clamp(Dot(edge1, edge2), -1.0f, 1.0f));
    tangents[groups[c]] = tangents[groups[c]] + angle * ProjectedOnPlane(direction, corner.normal);
  }

  // Deliver them. Where no triangle knows a direction, any tangent is as good as another.
  for (std::uint32_t c = 0; c < corners.size(); ++c) {
    Vector tangent = Normalized(tangents[groups[c]]);
    if (IsZero(tangent)) tangent = AnyPerpendicular(corners[c].normal);
    const float result[3] = {tangent.x, tangent.y, tangent.z};
    const Triangle& triangle = triangles[c / 3];
    mesh->m_setTSpaceBasic(context, result, triangle.orientation, triangle.face, static_cast<int>(c % 3));
  }
  return 1;
}

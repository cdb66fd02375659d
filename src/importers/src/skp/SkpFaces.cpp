/*
 * Builds the mesh of one face at a time, with normals that run smoothly across smooth edges. The
 * constructor does the work that spans faces: it joins them into groups and sums their normals for
 * each pair of group and vertex. BuildMesh then triangulates a face and looks those sums up, so it
 * changes no state and the order of calls doesn't matter. The geometry is held by reference and
 * must outlive the mesher unchanged, since groups and sums are computed once.
 */
#include "skp/SkpFaces.h"

#include <spdlog/spdlog.h>

#include <algorithm>

#include "openskp/faces/TextureMapping.h"
#include "openskp/faces/Triangulation.h"
#include "skp/SkpVectors.h"

namespace importer {
namespace {

using openskp::Id;
using openskp::Point;

// Union-find with path halving.
std::unordered_map<Id, Id> FindSmoothingGroups(const openskp::GeometryBuilder& geometry) {
  std::unordered_map<Id, Id> parents;
  const auto find_root = [&](Id face) {
    parents.try_emplace(face, face);
    while (parents[face] != face) face = parents[face] = parents[parents[face]];
    return face;
  };

  std::unordered_map<Id, Id> first_faces;  // of the smooth edges
  for (const auto& [id, face] : geometry.faces) {
    for (const auto& loop : face.loops) {
      for (const openskp::EdgeUse& use : loop) {
        const auto edge = geometry.edges.find(use.edge);
        if (edge == geometry.edges.end() || !edge->second.smooth) continue;
        // The first face seen at a smooth edge stands for it, and later ones join its tree. If
        // face 1 and then face 2 use edge 9, the second visit finds 1 and sets the parent of 2 to
        // 1.
        const Id root = find_root(first_faces.try_emplace(use.edge, id).first->second);
        parents[find_root(id)] = root;
      }
    }
  }
  // Leaves each face pointing straight at its root. The faces are keys already, so find_root
  // inserts nothing that could upset the iteration.
  for (auto& [face, parent] : parents) parent = find_root(face);
  return parents;
}

// The stored one, or else that of the outer loop.
std::optional<Point> GetFaceNormal(const openskp::Face& face, const std::vector<Id>& outer_loop,
                                   const openskp::Vertices& vertices) {
  if (const auto stored = openskp::normalize(face.normal, 1e-12)) return stored;
  std::vector<Point> points;
  for (const Id vertex : outer_loop) {
    if (const auto found = vertices.find(vertex); found != vertices.end()) points.push_back(found->second);
  }
  return openskp::compute_polygon_normal(points);
}

}  // namespace

FaceMesher::FaceMesher(const openskp::GeometryBuilder& geometry)
    : geometry_(geometry), groups_(FindSmoothingGroups(geometry)) {
  for (const auto& [id, face] : geometry.faces) {
    const auto group = groups_.find(id);
    if (group == groups_.end()) continue;
    const auto loops = openskp::loop_vertices(geometry, face);
    const auto normal = loops.empty() ? std::nullopt : GetFaceNormal(face, loops[0], geometry.vertices);
    if (!normal) continue;
    for (const auto& loop : loops) {
      for (const Id vertex : loop) {
        // A vertex between two groups gets a separate sum in each, which keeps the crease between
        // them sharp.
        Point& sum = normal_sums_[{group->second, vertex}];
        sum = sum + *normal;
      }
    }
  }
}

world::FaceMesh FaceMesher::BuildMesh(Id id, const openskp::Face& face, const openskp::Material* material) const {
  const openskp::Vertices& vertices = geometry_.vertices;
  const auto loops = openskp::loop_vertices(geometry_, face);
  if (loops.empty()) {
    spdlog::warn("Face {} has no vertices.", id);
    return {};
  }
  const auto normal = GetFaceNormal(face, loops[0], vertices);
  if (!normal) {
    spdlog::warn("Face {} is degenerate.", id);
    return {};
  }
  const std::vector<openskp::Triangle> triangles = openskp::triangulate_polygon(vertices, loops, *normal);
  if (triangles.empty()) spdlog::warn("Face {} has 0 triangles.", id);

  world::FaceMesh mesh;
  const openskp::TextureMapping mapping(*normal, face.front.projection,
                                        openskp::tile_size(material ? material->texture : std::nullopt));
  std::map<Id, int> indices;
  const auto add_vertex = [&](Id vertex, const Point& position) {
    // The index is the number of vertices before the push, and a known id gets its old one: ids 7,
    // 5, 7 give 0, 1, 0.
    const auto [entry, is_new] = indices.try_emplace(vertex, static_cast<int>(mesh.vertices.size()));
    if (is_new) {
      const auto [u, v] = mapping(position);
      mesh.vertices.push_back(ToMetres<cgmath::Point3f>(position));
      mesh.normals.push_back(ToFloats<cgmath::Normal3f>(GetVertexNormal(id, vertex, *normal)));
      mesh.texture_coordinates.push_back({static_cast<float>(u), static_cast<float>(-v)});
    }
    return entry->second;
  };

  for (const auto& [first, second, third] : triangles) {
    const auto a = vertices.find(first), b = vertices.find(second), c = vertices.find(third);
    if (a == vertices.end() || b == vertices.end() || c == vertices.end()) continue;
    cgmath::Tuple3<int> corners{add_vertex(first, a->second), add_vertex(second, b->second),
                                add_vertex(third, c->second)};
    // Makes the corners turn counterclockwise around the normal. With normal (0, 0, 1), a (0, 0,
    // 0), b (0, 1, 0) and c (1, 0, 0) the dot product is -1, so b and c change places.
    if (dot(cross(b->second - a->second, c->second - a->second), *normal) < 0) std::swap(corners.y, corners.z);
    mesh.triangles.push_back(corners);
  }
  return mesh;
}

Point FaceMesher::GetVertexNormal(Id face, Id vertex, const Point& face_normal) const {
  const auto group = groups_.find(face);
  if (group == groups_.end()) return face_normal;
  // The entry exists because the constructor went over the same loops, and skipped a face on the
  // same conditions that make BuildMesh return early.
  const auto smoothed = openskp::normalize(normal_sums_.at({group->second, vertex}), 1e-9);
  // A sum that cancels out, or that points away from the face, is no use for shading, so the flat
  // normal takes its place.
  return smoothed && dot(*smoothed, face_normal) > 0 ? *smoothed : face_normal;
}

}  // namespace importer

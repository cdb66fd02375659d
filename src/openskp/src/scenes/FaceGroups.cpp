/*
 * Splits the faces of one geometry into indexed triangle lists by colour, sidedness and texture. A
 * face is triangulated once; its triangles go to the group of its front and, if the colours of its
 * sides differ, reversed to that of its back. Corners are shared across the faces of a group and
 * sum up the normals there, which the caller still has to normalize.
 */
#include "scenes/FaceGroups.h"

#include "openskp/faces/TextureMapping.h"
#include "openskp/faces/Triangulation.h"

namespace openskp {
namespace {

void append_triangle(const Triangle& triangle, const Vertices& vertices, const Point& normal,
                     const TextureMapping& mapping, FaceGroup& group) {
  auto& indices = group.triangles.emplace_back();
  for (int i = 0; i < 3; ++i) {
    const Point& position = vertices.at(triangle[i]);
    const auto [u, v] = mapping(position);
    // The size before the push is the index that a new corner gets. Coordinates must agree
    // exactly, so a vertex on a texture seam becomes two corners.
    const auto [entry, is_new] = group.corner_index.try_emplace({triangle[i], u, v}, group.corners.size());
    if (is_new) group.corners.push_back({position, {static_cast<float>(u), static_cast<float>(v)}});
    indices[i] = entry->second;
    group.corners[indices[i]].normal_sum = group.corners[indices[i]].normal_sum + normal;
  }
}

}  // namespace

FaceGroups build_face_groups(const RawParsed& raw, const GeometryBuilder& geometry, const FaceColoring& coloring) {
  const auto color_of = [&](const FaceSide& side) {
    return material_color(find_material(raw, side.material)).value_or(coloring.default_color);
  };

  FaceGroups groups;
  for (const auto& entry : geometry.faces) {
    const Face& face = entry.second;
    const auto loops = loop_vertices(geometry, face);
    if (loops.empty()) continue;
    const std::vector<Triangle> triangles = triangulate_polygon(geometry.vertices, loops, face.normal);
    const bool double_sided = color_of(face.front) == color_of(face.back);

    for (const FaceSide* side : {&face.front, &face.back}) {
      const auto material = find_material(raw, side->material);
      const TextureMapping mapping(face.normal, side->projection,
                                   tile_size(material ? material->texture : std::nullopt));
      // This makes the group even when the face gave no triangles, so callers must expect empty
      // ones.
      FaceGroup& group = groups[{color_of(*side), double_sided, coloring.texture_index(material)}];
      for (const auto& [a, b, c] : triangles) {
        if (side == &face.front) {
          append_triangle({a, b, c}, geometry.vertices, face.normal, mapping, group);
        } else {
          // Swapping two corners reverses the winding, to agree with the negated normal.
          append_triangle({b, a, c}, geometry.vertices, face.normal * -1, mapping, group);
        }
      }
      // Only colours were compared: the front's texture then serves both sides.
      if (double_sided) break;
    }
  }
  return groups;
}

}  // namespace openskp

/*
 * Builds the geometry of the preview worlds as triangle lists with normals, texture coordinates
 * and a material for each triangle. The sphere is filled in one pass, while boxes and rooms are
 * put together from AddTexturedQuad, which appends to whatever the mesh already holds. The arrays
 * run in parallel: vertex data must grow together, and each index triple needs its entry in
 * triangle_material.
 */
#include "worlds/PreviewMeshes.h"

#include <cmath>
#include <numbers>

namespace materialpreview {

world::TriangleMesh MakeSphereMesh(util::UUID material) {
  constexpr float kPi = std::numbers::pi_v<float>;
  // One column more than segments: the first and the last lie at the same place but carry the
  // texture coordinates 0 and 3. Sharing them would squeeze the whole texture backwards into the
  // last segment.
  constexpr int kBands = 64, kSegments = 128, kColumns = kSegments + 1;
  constexpr int kVertices = (kBands + 1) * kColumns, kTriangles = 2 * (kBands - 1) * kSegments;

  world::TriangleMesh mesh;
  mesh.vertex.reserve(kVertices);
  mesh.normal.reserve(kVertices);
  mesh.texture_coord.reserve(kVertices);
  for (int ring = 0; ring <= kBands; ++ring) {
    for (int column = 0; column < kColumns; ++column) {
      const float up = static_cast<float>(ring) / kBands - 0.5f, around = static_cast<float>(column) / kSegments;
      // Starting at +Y turns the seam away from the preview cameras, which look from -Y.
      const float latitude = up * kPi, longitude = around * 2 * kPi + kPi / 2;
      const cgmath::Normal3f n{std::cos(latitude) * std::cos(longitude), std::cos(latitude) * std::sin(longitude),
                               std::sin(latitude)};
      mesh.vertex.push_back({kSphereRadius * n.x, kSphereRadius * n.y, kSphereRadius * n.z});
      mesh.normal.push_back(n);
      // Runs from 0.25 at the bottom to -1.25 at the top: 1.5 repeats over half the circumference
      // match 3 over the whole.
      mesh.texture_coord.push_back({3 * around, -1.5f * up - 0.5f});
    }
  }

  // At the poles one of each two triangles would have no area.
  mesh.index.reserve(kTriangles);
  for (int band = 0; band < kBands; ++band) {
    for (int column = 0; column < kSegments; ++column) {
      const int a = band * kColumns + column;
      // Seen from outside, both triangles run counter-clockwise, in line with the outward normals.
      if (band != 0) mesh.index.push_back({a, a + 1, a + kColumns + 1});
      if (band != kBands - 1) mesh.index.push_back({a, a + kColumns + 1, a + kColumns});
    }
  }
  // The count must equal the triangles added above: 128 in each of the two polar bands and 256 in
  // the other 62 make 16128.
  mesh.triangle_material.assign(kTriangles, material);
  return mesh;
}

void AddTexturedQuad(world::TriangleMesh& mesh, const std::array<cgmath::Point3f, 4>& corners, cgmath::Normal3f normal,
                     util::UUID material, cgmath::Tuple2<float> extent) {
  // Indices count from the vertices already there. For a second quad `first` is 4, which gives (4,
  // 5, 6) and (4, 6, 7).
  const int first = static_cast<int>(mesh.vertex.size());
  const std::array<cgmath::Point2f, 4> texture_coords = {{{0, 0}, {extent.x, 0}, {extent.x, extent.y}, {0, extent.y}}};
  for (int i = 0; i < 4; ++i) {
    mesh.vertex.push_back(corners[i]);
    mesh.normal.push_back(normal);
    mesh.texture_coord.push_back(texture_coords[i]);
  }
  for (const int second : {first + 1, first + 2}) {
    mesh.index.push_back({first, second, second + 1});
    mesh.triangle_material.push_back(material);
  }
}

// `lo` must be below `hi` on all three axes, or faces turn inside out. Faces share no vertices, so
// a box adds 24 of them and 12 triangles.
void AddBox(world::TriangleMesh& mesh, cgmath::Point3f lo, cgmath::Point3f hi, util::UUID material) {
  const auto [x0, y0, z0] = lo;
  const auto [x1, y1, z1] = hi;
  AddTexturedQuad(mesh, {{{x0, y0, z1}, {x1, y0, z1}, {x1, y1, z1}, {x0, y1, z1}}}, {0, 0, 1}, material);
  AddTexturedQuad(mesh, {{{x0, y1, z0}, {x1, y1, z0}, {x1, y0, z0}, {x0, y0, z0}}}, {0, 0, -1}, material);
  AddTexturedQuad(mesh, {{{x0, y0, z0}, {x1, y0, z0}, {x1, y0, z1}, {x0, y0, z1}}}, {0, -1, 0}, material);
  AddTexturedQuad(mesh, {{{x1, y1, z0}, {x0, y1, z0}, {x0, y1, z1}, {x1, y1, z1}}}, {0, 1, 0}, material);
  AddTexturedQuad(mesh, {{{x0, y1, z0}, {x0, y0, z0}, {x0, y0, z1}, {x0, y1, z1}}}, {-1, 0, 0}, material);
  AddTexturedQuad(mesh, {{{x1, y0, z0}, {x1, y1, z0}, {x1, y1, z1}, {x1, y0, z1}}}, {1, 0, 0}, material);
}

// The front, the sides and the top stay open, for the camera and the light.
world::TriangleMesh MakeFloorAndWallMesh(cgmath::Point3f lo, cgmath::Point3f hi, util::UUID material) {
  const auto [x0, y0, z0] = lo;
  const auto [x1, y1, z1] = hi;
  world::TriangleMesh mesh;
  AddTexturedQuad(mesh, {{{x0, y0, z0}, {x1, y0, z0}, {x1, y1, z0}, {x0, y1, z0}}}, {0, 0, 1}, material);
  AddTexturedQuad(mesh, {{{x0, y1, z0}, {x1, y1, z0}, {x1, y1, z1}, {x0, y1, z1}}}, {0, -1, 0}, material);
  return mesh;
}

}  // namespace materialpreview

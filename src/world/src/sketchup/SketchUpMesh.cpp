/*
 * Stores the faces of a SketchUp mesh by id and joins the visible ones into a single triangle
 * mesh. ModifyFace and DeleteFace keep running totals of vertices and triangles, which
 * BuildAggregateMesh uses to reserve its buffers. Hidden faces stay stored and counted, and are
 * left out only when the mesh is built.
 */
#include "world/sketchup/SketchUpMesh.h"

#include <spdlog/spdlog.h>

#include <unordered_set>
#include <utility>

namespace world {

namespace {

// A zero UUID stands for no material, whether the face names none or its id is not in the map.
util::UUID FindMaterial(const SketchUpMaterialMap& materials, std::optional<SketchUpMaterialId> id) {
  if (!id) return util::UUID(0);
  const auto found = materials.find(*id);
  return found == materials.end() ? util::UUID(0) : found->second;
}

}  // namespace

void SketchUpMesh::ModifyFace(SketchUpFace face) {
  // In its place, so that the same faces give the same mesh.
  SketchUpFace& stored = faces_[face.id];
  // A face that is new here has just been created empty and has no mesh. One that is being
  // replaced must give back its counts before the new ones are added.
  if (stored.mesh) {
    vertex_count_ -= stored.mesh->vertices.size();
    triangle_count_ -= stored.mesh->triangles.size();
  }
  // The incoming face must have a mesh. Its sizes are read before the move below empties it.
  vertex_count_ += face.mesh->vertices.size();
  triangle_count_ += face.mesh->triangles.size();
  stored = std::move(face);
}

void SketchUpMesh::DeleteFace(SketchUpFaceId id) {
  const auto found = faces_.find(id);
  if (found == faces_.end()) return;
  vertex_count_ -= found->second.mesh->vertices.size();
  triangle_count_ -= found->second.mesh->triangles.size();
  faces_.erase(found);
}

// Faces whose layer is not in the map keep their state. The result is true if at least one face
// changed.
bool SketchUpMesh::OnLayerVisibilityChanged(const std::unordered_map<SketchUpLayerId, bool>& visible_layers) {
  bool has_changed = false;
  for (auto& [id, face] : faces_) {
    const auto layer = visible_layers.find(face.layer_id);
    if (layer == visible_layers.end() || layer->second == face.layer_visible) continue;
    face.layer_visible = layer->second;
    has_changed = true;
  }
  return has_changed;
}

std::shared_ptr<const TriangleMesh> SketchUpMesh::BuildAggregateMesh(const SketchUpMaterialMap& materials) const {
  auto mesh = std::make_shared<TriangleMesh>();
  // The totals include hidden faces, so this is an upper bound.
  mesh->vertex.reserve(vertex_count_);
  mesh->normal.reserve(vertex_count_);
  mesh->texture_coord.reserve(vertex_count_);
  mesh->index.reserve(triangle_count_);
  mesh->triangle_material.reserve(triangle_count_);

  std::unordered_set<SketchUpMaterialId> missing;
  for (const auto& [id, face] : faces_) {
    if (!face.visible || !face.layer_visible) continue;

    const FaceMesh& part = *face.mesh;
    // Triangles count from their own face's first vertex, so they are shifted by the vertices
    // already present: with 4 in place, (0, 1, 2) becomes (4, 5, 6). This must be read before the
    // face's own vertices are appended.
    const int base = static_cast<int>(mesh->vertex.size());
    const util::UUID material = FindMaterial(materials, part.material_id);
    // The set limits the report to one for each missing id in a build, however many faces use it.
    if (part.material_id && material == util::UUID(0) && missing.insert(*part.material_id).second) {
      spdlog::error("Material with id {} not found.", *part.material_id);
    }
    for (const auto& triangle : part.triangles) {
      mesh->index.push_back({triangle.x + base, triangle.y + base, triangle.z + base});
      mesh->triangle_material.push_back(material);
    }
    mesh->vertex.insert(mesh->vertex.end(), part.vertices.begin(), part.vertices.end());
    mesh->normal.insert(mesh->normal.end(), part.normals.begin(), part.normals.end());
    mesh->texture_coord.insert(mesh->texture_coord.end(), part.texture_coordinates.begin(),
                               part.texture_coordinates.end());
  }
  return mesh;
}

}  // namespace world

#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "cgmath/Tuple.h"
#include "cgmath/Vector.h"
#include "util/UUID.h"
#include "world/scene/Mesh.h"
#include "world/sketchup/SketchUpIds.h"

namespace world {

// One face of the host's model in triangles, in metres and in the space of what holds the face. Never changed once it
// is built.
struct FaceMesh {
  std::vector<cgmath::Point3f> vertices;
  std::vector<cgmath::Tuple3<int>> triangles;
  std::vector<cgmath::Normal3f> normals;             // one a vertex
  std::vector<cgmath::Point2f> texture_coordinates;  // one a vertex
  std::optional<SketchUpMaterialId> material_id;     // of the front side
};

struct SketchUpFace {
  SketchUpFaceId id;
  SketchUpLayerId layer_id;
  bool visible = true;
  bool layer_visible = true;
  std::shared_ptr<const FaceMesh> mesh;
};

// Context value: the materials that were made for those of the host.
using SketchUpMaterialMap = std::unordered_map<SketchUpMaterialId, util::UUID>;

// The faces of one component definition, or of the model's loose geometry, from which one mesh is built.
class SketchUpMesh {
 public:
  const std::unordered_map<SketchUpFaceId, SketchUpFace>& GetFaces() const { return faces_; }

  // A face with the id of a stored one takes its place.
  void AddFace(SketchUpFace face) { ModifyFace(std::move(face)); }
  void ModifyFace(SketchUpFace face);
  void DeleteFace(SketchUpFaceId id);

  // Tells whether any face appeared or disappeared with its layer.
  bool OnLayerVisibilityChanged(const std::unordered_map<SketchUpLayerId, bool>& visible_layers);

  // All visible faces as one mesh.
  std::shared_ptr<const TriangleMesh> BuildAggregateMesh(const SketchUpMaterialMap& materials) const;

 private:
  std::unordered_map<SketchUpFaceId, SketchUpFace> faces_;
  std::size_t vertex_count_ = 0;
  std::size_t triangle_count_ = 0;
};

// Component of a definition's entity: its faces, and the mesh entity that is built from them.
struct SketchUpMeshRef {
  util::UUID mesh_id{0};
  SketchUpMesh mesh;
};

}  // namespace world

#pragma once

#include <map>
#include <unordered_map>

#include "openskp/SkpModel.h"
#include "world/sketchup/SketchUpMesh.h"

namespace importer {

// Turns the faces of one definition into meshes. Faces that smooth edges join are a smoothing group, and share their
// normals where they meet.
class FaceMesher {
 public:
  explicit FaceMesher(const openskp::GeometryBuilder& geometry);

  // Without its material id. A face that gives no triangles is logged.
  world::FaceMesh BuildMesh(openskp::Id id, const openskp::Face& face, const openskp::Material* material) const;

 private:
  openskp::Point GetVertexNormal(openskp::Id face, openskp::Id vertex, const openskp::Point& face_normal) const;

  const openskp::GeometryBuilder& geometry_;
  // The face that stands for the group of each face with a smooth edge.
  std::unordered_map<openskp::Id, openskp::Id> groups_;
  // By group and vertex.
  std::map<std::pair<openskp::Id, openskp::Id>, openskp::Point> normal_sums_;
};

}  // namespace importer

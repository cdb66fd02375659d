#pragma once

#include <memory>
#include <vector>

#include "SketchUpAPI/sketchup.h"
#include "cgmath/Affine3d.h"
#include "world/sketchup/SketchUpMesh.h"

namespace su {

// The triangles of a face, with the edit transform undone. Empty, with a warning, when the host has none.
std::shared_ptr<world::FaceMesh> CreateFaceMesh(SUFaceRef face, const cgmath::Transform3d& edit_transform);

}  // namespace su

namespace api {

std::vector<SUFaceRef> GetFaces(SUEntitiesRef entities);
// These two are ordered by id.
std::vector<SUFaceRef> GetFacesOfEdge(SUEdgeRef edge);
std::vector<SUFaceRef> GetAdjacentFaces(SUFaceRef face);

std::vector<world::SketchUpFace> ConvertFaces(const std::vector<SUFaceRef>& faces,
                                              const cgmath::Transform3d& edit_transform);

}  // namespace api

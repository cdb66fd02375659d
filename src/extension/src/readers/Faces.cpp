/*
 * Turns the host's faces into triangle meshes and finds faces through the edges they share.
 * ConvertFaces reads the id, layer and visibility of each face and leaves its geometry to
 * CreateFaceMesh, which goes through a mesh helper of the host. The two neighbour searches feed
 * their edges into GetFacesOfEdges, which drops duplicates. No state is kept between calls.
 */
#include "readers/Faces.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <map>

#include "readers/Entities.h"
#include "readers/Layers.h"
#include "readers/Units.h"

namespace su {
namespace {

// The host's t runs up the image, our v down.
cgmath::Point2f ToTextureCoordinate(const SUPoint3D& stq) {
  // The host's coordinates are homogeneous, so s and t are divided by q, and a q of 0 counts as 1.
  // For example, (2, 4, 2) gives (1, -2).
  const double q = stq.z != 0 ? stq.z : 1;
  return {static_cast<float>(stq.x / q), static_cast<float>(-stq.y / q)};
}

}  // namespace

std::shared_ptr<world::FaceMesh> CreateFaceMesh(SUFaceRef face, const cgmath::Transform3d& edit_transform) {
  auto mesh = std::make_shared<world::FaceMesh>();
  // The id is read once, when the lambda is made. Each use comes before the first write to the
  // mesh, so callers get an empty mesh, never null.
  const auto lacking = [&, id = api::GetId(face)](const char* what) {
    spdlog::warn("Face {} has 0 {}.", id, what);
    return mesh;
  };

  // Owned releases the helper on every return, the early ones included.
  api::Owned<SUMeshHelperRef, SUMeshHelperRelease> helper;
  api::Check(SUMeshHelperCreate(&helper.ref, face));
  const std::size_t vertex_count = api::Get(SUMeshHelperGetNumVertices, helper.ref);
  if (vertex_count == 0) return lacking("vertices");
  const std::size_t triangle_count = api::Get(SUMeshHelperGetNumTriangles, helper.ref);
  if (triangle_count == 0) return lacking("triangles");
  const auto indices = api::Fetch(SUMeshHelperGetVertexIndices, helper.ref, 3 * triangle_count);
  if (indices.empty()) return lacking("indices");
  const auto points = api::Fetch(SUMeshHelperGetVertices, helper.ref, vertex_count);
  if (points.empty()) return lacking("vertices");
  const auto normals = api::Fetch(SUMeshHelperGetNormals, helper.ref, vertex_count);
  if (normals.empty()) return lacking("vertex normals");
  const auto stq = api::Fetch(SUMeshHelperGetFrontSTQCoords, helper.ref, vertex_count);
  if (stq.empty()) return lacking("texture_coordinates");

  // When the host delivers less than it counted, the triangles stay whose corners are complete.
  const std::size_t complete = std::min({points.size(), normals.size(), stq.size()});
  mesh->triangles.reserve(indices.size() / 3);
  // The bound drops an unfinished last triangle: with 8 indices, only those starting at 0 and 3
  // are read.
  for (std::size_t i = 0; i + 2 < indices.size(); i += 3) {
    const std::size_t a = indices[i], b = indices[i + 1], c = indices[i + 2];
    // The vertex arrays are cut at the same count below, so an index at or beyond it would point
    // outside them. With 5 points but 4 normals, a triangle using vertex 4 goes.
    if (std::max({a, b, c}) >= complete) continue;
    mesh->triangles.push_back({static_cast<int>(a), static_cast<int>(b), static_cast<int>(c)});
  }

  mesh->vertices.reserve(complete);
  mesh->normals.reserve(complete);
  mesh->texture_coordinates.reserve(complete);
  for (std::size_t i = 0; i < complete; ++i) {
    mesh->vertices.push_back(TransformPoint(edit_transform.inverse, api::ToMetres(points[i])));
    mesh->normals.push_back(TransformNormal(edit_transform.inverse, api::Narrow<cgmath::Normal3f>(normals[i])));
    mesh->texture_coordinates.push_back(ToTextureCoordinate(stq[i]));
  }

  // Only the front material counts, and without one the id keeps its default.
  if (const auto material = api::TryGet(SUFaceGetFrontMaterial, face)) mesh->material_id = api::GetId(*material);
  return mesh;
}

}  // namespace su

namespace api {
namespace {

// A face that borders several of the edges is kept once, since emplace ignores an id already
// present. A null `except` excludes nothing.
std::vector<SUFaceRef> GetFacesOfEdges(const std::vector<SUEdgeRef>& edges, SUFaceRef except) {
  std::map<int, SUFaceRef> by_id;
  for (const SUEdgeRef edge : edges) {
    for (const SUFaceRef face : GetList(SUEdgeGetNumFaces, SUEdgeGetFaces, edge)) {
      if (face.ptr != except.ptr) by_id.emplace(GetId(face).Value(), face);
    }
  }

  std::vector<SUFaceRef> faces;
  for (const auto& [id, face] : by_id) faces.push_back(face);
  return faces;
}

}  // namespace

std::vector<SUFaceRef> GetFaces(SUEntitiesRef entities) {
  return GetList(SUEntitiesGetNumFaces, SUEntitiesGetFaces, entities);
}

std::vector<SUFaceRef> GetFacesOfEdge(SUEdgeRef edge) { return GetFacesOfEdges({edge}, {}); }

std::vector<SUFaceRef> GetAdjacentFaces(SUFaceRef face) {
  return GetFacesOfEdges(GetList(SUFaceGetNumEdges, SUFaceGetEdges, face), face);
}

std::vector<world::SketchUpFace> ConvertFaces(const std::vector<SUFaceRef>& faces,
                                              const cgmath::Transform3d& edit_transform) {
  std::vector<world::SketchUpFace> result;
  result.reserve(faces.size());
  for (const SUFaceRef face : faces) {
    const SUDrawingElementRef element = SUFaceToDrawingElement(face);
    const SULayerRef layer = Get(SUDrawingElementGetLayer, element);
    result.push_back({.id = GetId(face),
                      .layer_id = GetId(layer),
                      .visible = !Get(SUDrawingElementGetHidden, element),
                      .layer_visible = IsLayerVisible(layer),
                      .mesh = su::CreateFaceMesh(face, edit_transform)});
  }
  return result;
}

}  // namespace api

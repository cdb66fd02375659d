/*
 * Turns a face into a triangle mesh and hands out its parts. Triangulate computes points, normals,
 * indices and texture coordinates once, when the mesh is created, and stores them as flat lists of
 * numbers on a new object. The getters only read those lists, so later changes to the face do not
 * show in an existing mesh. The caller has to release the mesh.
 */
#include <cmath>

#include "Call.h"
#include "Space.h"

using namespace sketchup;

namespace {

void Append(Numbers& numbers, const SUVector3D& v) { numbers.insert(numbers.end(), {v.x, v.y, v.z}); }

// Zero for a face without an area.
SUVector3D GetNormal(const std::vector<SUVector3D>& corners) {
  // Adds up the cross products of a fan around the first corner. For a unit square in the xy plane
  // both triangles give (0, 0, 1), and the sum (0, 0, 2) is normalized to (0, 0, 1). Parts of a
  // concave outline that turn the other way subtract themselves.
  SUVector3D sum{};
  for (size_t i = 2; i < corners.size(); ++i) sum = sum + Cross(corners[i - 1] - corners[0], corners[i] - corners[0]);
  return Normalize(sum);
}

// A texture lies upright in the face's plane. A face without one counts inches, for the paint of what holds it.
Numbers ProjectTexture(const Object& face, const std::vector<SUVector3D>& corners, const SUVector3D& normal) {
  double s_scale = 1, t_scale = 1;
  const Object* material = face.GetOrEmpty<Object*>("material");
  if (const Object* texture = material ? material->GetOrEmpty<Object*>("texture") : nullptr) {
    DeliverNumbers(*texture, "scale", &s_scale, &t_scale);
  }

  // Near the vertical the cross product with the z axis shrinks to nothing and gives no usable
  // direction, so level faces take the x axis instead.
  const bool is_level = std::abs(normal.z) > 1 - 1e-9;
  // The sign of normal.z turns right around for a face looking down, which keeps up at (0, 1, 0)
  // for both. For a wall with normal (0, -1, 0), right is (1, 0, 0) and up is (0, 0, 1).
  const SUVector3D right = is_level ? SUVector3D{normal.z, 0, 0} : Normalize(Cross({0, 0, 1}, normal));
  const SUVector3D up = Cross(normal, right);
  Numbers stq;
  // With a scale of 0.5, a corner 24 to the right gets s = 12. The third coordinate is 1, so
  // dividing by it changes nothing.
  for (const SUVector3D& corner : corners) Append(stq, {Dot(corner, right) * s_scale, Dot(corner, up) * t_scale, 1});
  return stq;
}

Object Triangulate(const Object& face) {
  const std::vector<SUVector3D> corners = GetPoints(face);
  const SUVector3D normal = GetNormal(corners);
  const SUTransformation edit_transform = GetEditTransform();

  Numbers points, normals, indices;
  for (size_t i = 0; i < corners.size(); ++i) {
    // Points and normals are moved by the edit transform, while the texture is projected from the
    // untransformed corners.
    Append(points, TransformPoint(edit_transform, corners[i]));
    Append(normals, TransformNormal(edit_transform, normal));
    // Builds a fan around corner 0, so four corners give the triangles 0, 1, 2 and 0, 2, 3. A face
    // without an area keeps its vertices but gets no triangles.
    if (i >= 2 && Dot(normal, normal) > 0) Append(indices, {0, double(i - 1), double(i)});
  }
  const Numbers* own_stq = face.Find<Numbers>("stq");
  // The face's own coordinates win over the projection and are taken as they are, so they need one
  // triple per corner to match the points.
  return {.properties = {{"points", points},
                         {"normals", normals},
                         {"indices", indices},
                         {"stq", own_stq ? *own_stq : ProjectTexture(face, corners, normal)}}};
}

// Regroups a flat list into points or vectors, so room and count are in triples, not numbers.
template <class Triple>
SUResult FetchTriples(const char* call, SUMeshHelperRef mesh, const char* name, size_t room, Triple items[],
                      size_t* count) {
  return Call(call, mesh, [&](const Object& object, const Fault& fault) {
    const Numbers& n = object.GetOrEmpty<Numbers>(name);
    return DeliverList(n.size() / 3, fault, room, items, count, [&](size_t i) {
      return Triple{n[3 * i], n[3 * i + 1], n[3 * i + 2]};
    });
  });
}

}  // namespace

SUResult SUMeshHelperCreate(SUMeshHelperRef* mesh, SUFaceRef face) {
  return Call(__func__, face, [&](const Object& object, const Fault&) { return HandOver(Triangulate(object), mesh); });
}

SUResult SUMeshHelperRelease(SUMeshHelperRef* mesh) { return Release(__func__, mesh); }

SUResult SUMeshHelperGetNumVertices(SUMeshHelperRef mesh, size_t* count) {
  return Call(__func__, mesh, [&](const Object& object, const Fault&) {
    return Deliver(object.GetOrEmpty<Numbers>("points").size() / 3, count);
  });
}

SUResult SUMeshHelperGetNumTriangles(SUMeshHelperRef mesh, size_t* count) {
  return Call(__func__, mesh, [&](const Object& object, const Fault&) {
    return Deliver(object.GetOrEmpty<Numbers>("indices").size() / 3, count);
  });
}

SUResult SUMeshHelperGetVertexIndices(SUMeshHelperRef mesh, size_t room, size_t items[], size_t* count) {
  return Call(__func__, mesh, [&](const Object& object, const Fault& fault) {
    const Numbers& indices = object.GetOrEmpty<Numbers>("indices");
    // Counts single indices, three per triangle: a square has 2 triangles but 6 indices. They are
    // stored as doubles, which hold whole numbers of this size exactly.
    return DeliverList(indices.size(), fault, room, items, count, [&](size_t i) { return size_t(indices[i]); });
  });
}

SUResult SUMeshHelperGetVertices(SUMeshHelperRef mesh, size_t room, SUPoint3D items[], size_t* count) {
  return FetchTriples(__func__, mesh, "points", room, items, count);
}

SUResult SUMeshHelperGetNormals(SUMeshHelperRef mesh, size_t room, SUVector3D items[], size_t* count) {
  return FetchTriples(__func__, mesh, "normals", room, items, count);
}

SUResult SUMeshHelperGetFrontSTQCoords(SUMeshHelperRef mesh, size_t room, SUPoint3D items[], size_t* count) {
  return FetchTriples(__func__, mesh, "stq", room, items, count);
}

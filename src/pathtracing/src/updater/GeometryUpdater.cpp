/*
 * Brings the renderer's meshes, objects and scatter instances up to date by comparing each new
 * table with what was applied last. Meshes have to be updated before objects and scatters, which
 * look up mesh nodes by id and would otherwise keep pointers to nodes that the sweep has deleted.
 * Mesh data is converted in parallel, while nodes are created, tagged and deleted on the calling
 * thread. An object without a mesh to show is deleted, and a scatter instance without one is
 * skipped.
 */
#include "updater/GeometryUpdater.h"

#include <oneapi/tbb/parallel_for_each.h>
#include <spdlog/spdlog.h>

#include <set>
#include <utility>

#include "updater/TangentSpaceGenerator.h"
#include "updater/ToCcl.h"

namespace engine {

namespace {

void SetTriangles(ccl::Mesh& target, std::vector<ccl::float3> vertices, std::vector<int> indices) {
  const std::size_t triangle_count = indices.size() / 3;
  target.verts = ccl::array<ccl::float3>(std::move(vertices));
  target.set("triangles", ccl::array<int>(std::move(indices)));
  target.set("shader", ccl::array<int>(triangle_count, 0));
  // Smooth throughout, so that normals, given or computed, are interpolated across a triangle.
  target.set("smooth", ccl::array<bool>(triangle_count, true));
}

// Vertices and triangles alone: the renderer computes smooth normals.
void UploadSimple(const world::TriangleMesh& mesh, ccl::Mesh& target) {
  std::vector<ccl::float3> vertices;
  vertices.reserve(mesh.vertex.size());
  for (const cgmath::Point3f& p : mesh.vertex) vertices.push_back({p.x, p.y, p.z});

  std::vector<int> indices;
  indices.reserve(mesh.index.size() * 3);
  for (const auto& triangle : mesh.index) indices.insert(indices.end(), {triangle.x, triangle.y, triangle.z});

  SetTriangles(target, std::move(vertices), std::move(indices));
}

// On false the target has received nothing, so the caller can still upload the simple form.
// Positions and indices come from the generator as well, because the other arrays match its
// vertices and not those of the mesh.
bool UploadWithTangents(const world::TriangleMesh& mesh, ccl::Mesh& target) {
  TangentSpaceGenerator::Output output;
  if (!TangentSpaceGenerator(mesh).Generate(output)) return false;

  SetTriangles(target, std::move(output.positions), std::move(output.indices));
  target.set("uv", ccl::array<ccl::float2>(std::move(output.uvs)));
  target.set("N", ccl::array<ccl::float3>(std::move(output.normals)));
  target.set("tangent", ccl::array<ccl::float3>(std::move(output.tangents)));
  target.set("tangent_sign", ccl::array<float>(std::move(output.tangent_signs)));
  return true;
}

// Touches nothing but the target. Triangles get their shaders afterwards, from the material map.
void UploadMesh(util::UUID id, const world::TriangleMesh& mesh, ccl::Mesh& target) {
  // Cleared first, so that a mesh with bad indices ends up empty instead of keeping its earlier
  // triangles.
  target.clear();
  if (!world::HasValidIndices(mesh)) {
    spdlog::warn("Mesh {} has triangles with vertices that don't exist and is left out.", id);
  } else if (mesh.normal.empty() || mesh.texture_coord.empty()) {
    UploadSimple(mesh, target);
  } else if (!UploadWithTangents(mesh, target)) {
    spdlog::warn("Failed to generate tangent space for mesh node {}, falling back to simple mesh creation", id);
    UploadSimple(mesh, target);
  }
}

}  // namespace

GeometryUpdater::Ids GeometryUpdater::UpdateMeshes(const Meshes& meshes) {
  struct Upload {
    util::UUID id;
    const world::TriangleMesh& mesh;
    ccl::Mesh& target;
  };
  std::vector<Upload> uploads;
  Ids uploaded;
  for (const auto& [id, mesh] : meshes.GetEntries()) {
    // Has to come before the check below: the sweep deletes nodes that weren't asked for, and an
    // unchanged mesh must survive it.
    ccl::Mesh* target = meshes_.GetOrCreate(id);
    // Stores the new pointer and compares the old one. A new id starts with null and is therefore
    // uploaded.
    if (std::exchange(uploaded_meshes_[id], mesh.mesh) == mesh.mesh) continue;
    uploads.push_back({id, *mesh.mesh, *target});
    uploaded.insert(id);
  }

  // The tangents of a large model take seconds on one processor.
  tbb::parallel_for_each(uploads, [](const Upload& upload) { UploadMesh(upload.id, upload.mesh, upload.target); });
  // Tagging touches the scene, so it waits for the parallel part to end. The flag asks for a
  // rebuild of the acceleration structure, as the triangles themselves may differ.
  for (const Upload& upload : uploads) upload.target.tag_update(&scene_, true);

  meshes_.Sweep(true);
  // An id that is forgotten here counts as new when it comes back, which its new, empty node
  // needs.
  std::erase_if(uploaded_meshes_, [&](const auto& entry) { return !meshes.Find(entry.first); });
  meshes_updated_ = true;
  return uploaded;
}

GeometryUpdater::Ids GeometryUpdater::UpdateObjects(const Objects& objects) {
  Ids changed;
  const auto update = [&](util::UUID id, const world::Object* object) {
    if (UpdateObject(id, object)) changed.insert(id);
  };

  // A mesh may have gone or come without a change of the objects that show it.
  if (std::exchange(meshes_updated_, false)) {
    // Goes through the objects applied last; those that are new are left to VisitChanges below.
    for (const auto& [id, object] : applied_objects_.GetEntries()) {
      const ccl::Object* target = objects_.Find(id);
      const ccl::Mesh* mesh = object.visible ? meshes_.Find(object.mesh_id) : nullptr;
      // Null on both sides means that nothing was shown and nothing can be, so there is no work.
      // The object is taken from the new table and is null if it has gone.
      if (mesh != (target ? target->geometry : nullptr)) update(id, objects.Find(id));
    }
  }
  // May reach an object a second time, which only writes the same values again.
  objects.VisitChanges(applied_objects_, update);
  applied_objects_ = objects;
  return changed;
}

// `object` is null when it's gone. False if there is nothing to show of it.
bool GeometryUpdater::UpdateObject(util::UUID id, const world::Object* object) {
  ccl::Mesh* mesh = nullptr;
  // A hidden object keeps the null mesh and is deleted below without a warning.
  if (object && object->visible) {
    mesh = meshes_.Find(object->mesh_id);
    if (!mesh)
      spdlog::warn("Could not find mesh for object {} with mesh id {}, skipping object update.", id, object->mesh_id);
  }
  if (!mesh) {
    objects_.Delete(id);
    return false;
  }

  ccl::Object* target = objects_.GetOrCreate(id);
  target->set("tfm", ToCcl(object->object_to_world));
  target->set("geometry", mesh);
  target->set("shader_scale_u", object->texture_scale.x);
  target->set("shader_scale_v", object->texture_scale.y);
  target->tag_update(&scene_);
  return true;
}

void GeometryUpdater::UpdateScatters(const Scatters& scatters) {
  // Gathers the objects that are left over from all scatters, so that one call can delete them
  // together.
  std::vector<ccl::Object*> surplus;

  std::erase_if(scatters_, [&](const auto& entry) {
    if (scatters.Find(entry.first)) return false;
    surplus.insert(surplus.end(), entry.second.objects.begin(), entry.second.objects.end());
    return true;
  });
  for (const auto& [id, data] : scatters.GetEntries()) UpdateScatter(id, data, surplus);

  if (!surplus.empty()) scene_.delete_nodes(std::set<ccl::Object*>(surplus.begin(), surplus.end()), &scene_);
}

void GeometryUpdater::UpdateScatter(util::UUID id, const std::shared_ptr<const world::ScatterInstanceData>& data,
                                    std::vector<ccl::Object*>& surplus) {
  ScatterEntry& entry = scatters_[id];

  std::vector<ccl::Mesh*> prototypes;
  for (const auto& source : data->sources) prototypes.push_back(meshes_.Find(source.mesh_id));
  // The prototypes are compared too: a mesh node may have come or gone while the data stayed the
  // same.
  if (entry.data == data && entry.prototypes == prototypes) return;
  entry.data = data;
  entry.prototypes = std::move(prototypes);

  for (std::size_t i = 0; i < entry.prototypes.size(); ++i) {
    if (entry.prototypes[i]) continue;
    spdlog::warn("Could not find mesh {} for scatter {}, skipping its instances.", data->sources[i].mesh_id, id);
  }

  // The objects of earlier instances are used again.
  std::size_t count = 0;
  for (std::size_t i = 0; i < data->transforms.size(); ++i) {
    const std::size_t source = data->source_index[i];
    // A source index beyond the list is treated like a missing mesh.
    ccl::Mesh* prototype = source < entry.prototypes.size() ? entry.prototypes[source] : nullptr;
    if (!prototype) continue;

    // `count` falls behind `i` once an instance is skipped, so the list of objects has no gaps.
    if (count == entry.objects.size()) entry.objects.push_back(scene_.create_node<ccl::Object>());
    ccl::Object* object = entry.objects[count++];
    object->set("tfm", ToCcl(data->transforms[i]));
    object->set("geometry", prototype);
    object->tag_update(&scene_);
  }
  // With 5 objects from before and 3 instances to show, `count` is 3: the last two go to the
  // surplus and the list shrinks to 3.
  surplus.insert(surplus.end(), entry.objects.begin() + count, entry.objects.end());
  entry.objects.resize(count);
}

std::size_t GeometryUpdater::GetScatterObjectCount() const {
  std::size_t count = 0;
  // Counts the objects in use, so instances that were skipped are left out.
  for (const auto& [id, entry] : scatters_) count += entry.objects.size();
  return count;
}

}  // namespace engine

/*
 * Hands the shaders already built for materials to meshes and objects. Update walks the selected
 * entries and pairs each with its renderer counterpart by id. UpdateMesh writes a list of distinct
 * shaders and one index into it per triangle; UpdateObject sets a single shader. The lookups go
 * through the maps, so these must be filled before.
 */
#include "updater/materials/MaterialMapUpdater.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

namespace engine {

namespace {

// No set visits the whole table; an empty set visits nothing. Selected ids that the table lacks
// are skipped.
template <class Table, class Visitor>
void ForEachSelected(const Table& table, const std::optional<std::unordered_set<util::UUID>>& selected, Visitor visit) {
  if (!selected) {
    for (const auto& [id, value] : table.GetEntries()) visit(id, value);
    return;
  }
  for (const util::UUID id : *selected) {
    if (const auto* value = table.Find(id)) visit(id, *value);
  }
}

}  // namespace

void MaterialMapUpdater::Update(const Meshes& meshes, const Objects& objects, const MeshMap& mesh_map,
                                const ShaderMap& shader_map, const ObjectMap& object_map, const Selection& selection) {
  ForEachSelected(meshes, selection.meshes, [&](util::UUID id, const world::Mesh& mesh) {
    if (ccl::Mesh* target = mesh_map.Find(id)) {
      UpdateMesh(mesh, *target, shader_map);
    } else {
      spdlog::error("Could not find the mesh for mesh-uuid={}.", id);
    }
  });

  // Objects that aren't shown have no counterpart.
  ForEachSelected(objects, selection.objects, [&](util::UUID id, const world::Object& object) {
    if (ccl::Object* target = object_map.Find(id)) UpdateObject(object, *target, shader_map);
  });
}

void MaterialMapUpdater::UpdateMesh(const world::Mesh& mesh, ccl::Mesh& target, const ShaderMap& shader_map) {
  const std::vector<util::UUID>& materials = mesh.mesh->triangle_material;

  std::vector<ccl::Shader*> shaders;
  std::vector<int> triangle_shaders(target.num_triangles(), -1);  // -1 is no material of its own
  std::unordered_map<util::UUID, int> shader_of_material;
  // The lists can differ in length: triangles beyond the materials keep -1, and surplus materials
  // are ignored.
  const std::size_t count = std::min(materials.size(), triangle_shaders.size());
  for (std::size_t i = 0; i < count; ++i) {
    // Neighbours mostly share their material.
    if (i > 0 && materials[i] == materials[i - 1]) {
      triangle_shaders[i] = triangle_shaders[i - 1];
      continue;
    }
    // A material is looked up once per mesh; if it has no shader, its entry stays -1. For
    // materials A, B, A, C with no shader for B, the indices are 0, -1, 0, 1 and the list holds
    // the shaders of A and C.
    const auto [entry, is_new] = shader_of_material.try_emplace(materials[i], -1);
    ccl::Shader* shader = is_new ? shader_map.Find(materials[i]) : nullptr;
    if (shader) {
      entry->second = static_cast<int>(shaders.size());
      shaders.push_back(shader);
    }
    triangle_shaders[i] = entry->second;
  }

  target.set("used_shaders", ccl::array<ccl::Shader*>(std::move(shaders)));
  target.set("shader", ccl::array<int>(std::move(triangle_shaders)));

  // The renderer looks at the indices only to find out whether the triangles' shaders changed.
  if (target.socket_is_modified("used_shaders")) target.tag_socket_modified("shader");
}

void MaterialMapUpdater::UpdateObject(const world::Object& object, ccl::Object& target, const ShaderMap& shader_map) {
  target.set("shader", object.material_id ? shader_map.Find(*object.material_id) : nullptr);
  // Without this condition, objects whose shader stayed the same would be updated as well.
  if (target.socket_is_modified("shader")) target.tag_update(&scene_);
}

}  // namespace engine

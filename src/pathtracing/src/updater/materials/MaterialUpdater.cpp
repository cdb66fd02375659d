/*
 * Keeps the renderer's shaders in step with the materials. Update compares a snapshot of each
 * material with the one its shader was built from, and rebuilds on a difference. BuildGraph makes
 * the surface and adds the layers in order: normal map, emission, opacity. Materials that are gone
 * then lose their snapshot and get an empty graph.
 */
#include "updater/materials/MaterialUpdater.h"

#include <fmt/format.h>

#include <memory>
#include <utility>

#include "logging/Check.h"
#include "scene/shader_nodes.h"
#include "updater/materials/MaterialGraph.h"
#include "updater/materials/MaterialLayers.h"
#include "updater/materials/MaterialTextures.h"
#include "updater/materials/NormalOutput.h"

namespace engine {

namespace {

std::unique_ptr<ccl::ShaderGraph> BuildGraph(const world::Material& material, const world::RenderData& render_data,
                                             ccl::Scene& scene) {
  MaterialGraph result = BuildMaterialGraph(material, render_data, scene);
  CHECK(result.graph != nullptr, "Graph is null.");
  CHECK(result.normal_input != nullptr, "Normal input is null.");
  ccl::ShaderGraph& graph = *result.graph;

  const MaterialTextures textures(render_data, scene, graph);
  AddNormalMap(material.normal_map, textures, result);
  AddEmission(material, textures, graph);
  AddOpacity(material, textures, graph);
  // Snapshots don't hold the render method, so a change of it alone reaches existing shaders only
  // with `force`.
  if (render_data.render_method->method == world::RenderMethod::kGeometricNormals) {
    AddNormalOutput(graph, graph.create_node<ccl::GeometryNode>()->output("True Normal"));
  }
  return std::move(result.graph);
}

}  // namespace

MaterialUpdateResult MaterialUpdater::Update(const world::RenderData& render_data, bool force) {
  MaterialUpdateResult result;
  for (const auto& [id, material] : render_data.materials->GetEntries()) {
    MaterialSnapshot snapshot = MakeSnapshot(render_data, material);
    const auto built = snapshots_.find(id);
    if (!force && built != snapshots_.end() && built->second == snapshot) continue;

    // Must be asked before GetOrCreate below, after which the shader exists.
    if (!shaders_.Find(id)) result.shader_created = true;
    result.rebuilt_materials.insert(id);
    snapshots_.insert_or_assign(id, std::move(snapshot));

    ccl::Shader* shader = shaders_.GetOrCreate(id);
    shader->name = ccl::ustring(fmt::format("{}", id));
    shader->set_graph(BuildGraph(material, render_data, scene_));
    shader->reference();
    shader->tag_update(&scene_);
  }
  shaders_.Sweep(false);

  // With its snapshot gone, a material that returns counts as changed and is rebuilt. Its shader
  // was kept, so that doesn't set shader_created.
  std::erase_if(snapshots_, [&](const auto& entry) {
    if (render_data.materials->Find(entry.first)) return false;
    ccl::Shader* shader = shaders_.Find(entry.first);
    shader->set_graph(std::make_unique<ccl::ShaderGraph>());
    shader->tag_update(&scene_);
    return true;
  });
  return result;
}

}  // namespace engine

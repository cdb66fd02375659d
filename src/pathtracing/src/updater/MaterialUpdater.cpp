/*
 * Gives each material in the snapshot a principled shader whose graph is built afresh on every
 * update. The shaders are held in a map by material id, and the result tells the caller which ids
 * were rebuilt and whether a shader appeared that meshes and objects can't refer to yet.
 */
#include "updater/MaterialUpdater.h"

#include <memory>
#include <utility>
#include <variant>

#include <fmt/format.h>

#include "scene/shader_nodes.h"

namespace engine {

namespace {

// A plastic in the material's colour, as far as that is a constant.
std::unique_ptr<ccl::ShaderGraph> BuildGraph(const world::RenderData& render_data, const world::Material& material) {
  auto graph = std::make_unique<ccl::ShaderGraph>();
  auto* bsdf = graph->create_node<ccl::PrincipledBsdfNode>();
  graph->connect(bsdf->output("BSDF"), graph->output()->input("Surface"));

  // A colour id without a texture is no error: the node keeps its default base colour, as it does
  // for a texture that isn't constant.
  const auto texture = render_data.textures->find(material.color_id);
  if (texture == render_data.textures->end()) return graph;
  if (const auto* constant = std::get_if<world::ConstantTexture>(&texture->second.data)) {
    bsdf->set("base_color", ccl::make_float3(constant->rgb.r, constant->rgb.g, constant->rgb.b));
  }
  return graph;
}

}  // namespace

MaterialUpdater::MaterialUpdater(ccl::Scene& scene, imaging::ImageLoader image_loader)
    : scene_(scene), image_loader_(std::move(image_loader)), shaders_(scene) {}

MaterialUpdateResult MaterialUpdater::Update(const world::RenderData& render_data, bool) {
  MaterialUpdateResult result;
  for (const auto& [id, material] : *render_data.materials) {
    // Must come before GetOrCreate, after which the id would be found in any case and a new shader
    // would go unreported.
    if (!shaders_.Find(id)) result.shader_created = true;
    result.rebuilt_materials.insert(id);

    ccl::Shader* shader = shaders_.GetOrCreate(id);
    shader->name = ccl::ustring(fmt::format("{}", id));
    shader->set_graph(BuildGraph(render_data, material));
    shader->reference();
    shader->tag_update(&scene_);
  }
  shaders_.Sweep(false);
  return result;
}

}  // namespace engine

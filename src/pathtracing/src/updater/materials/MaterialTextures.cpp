/*
 * Joins textures to the inputs of a material's nodes and answers how an image is laid on a
 * surface. Connect relies on Convert, which returns null for a texture that is absent or can't be
 * shown, and then links nothing.
 */
#include "updater/materials/MaterialTextures.h"

#include <spdlog/spdlog.h>

#include <variant>

#include "logging/Check.h"
#include "scene/shader_nodes.h"

namespace engine {

ccl::ShaderOutput* MaterialTextures::Convert(util::UUID texture_id, TextureUsage usage) const {
  const world::Texture* texture = Find(texture_id);
  if (!texture) return nullptr;

  // The converter lives for this call only, so a texture converted twice gets its nodes twice. The
  // output outlives it because the graph owns the nodes.
  ccl::ShaderOutput* output = TextureConversion(render_data_, scene_, graph_, usage).Convert(*texture);
  if (!output) {
    spdlog::warn("Failed to convert texture");
    return nullptr;
  }
  CHECK(output->parent->id != -1, "Node not added to the graph.");
  return output;
}

void MaterialTextures::Connect(util::UUID texture_id, TextureUsage usage, ccl::ShaderInput* input) const {
  if (ccl::ShaderOutput* output = Convert(texture_id, usage)) graph_.connect(output, input);
}

void ConnectAnisotropy(ccl::ShaderGraph& graph, ccl::ShaderNode& bsdf, ccl::ShaderOutput* anisotropy,
                       int rotation_degrees, std::string_view anisotropy_input, std::string_view rotation_input) {
  graph.connect(anisotropy, bsdf.input(anisotropy_input));

  auto* tangent = graph.create_node<ccl::TangentNode>();
  tangent->set("direction_type", ccl::TANGENT_UV_MAP);
  tangent->set("axis", ccl::TANGENT_AXIS_Z);
  graph.connect(tangent->output("Tangent"), bsdf.input("Tangent"));

  if (rotation_degrees == 0) return;
  auto* turns = graph.create_node<ccl::ValueNode>();
  // The input counts in full turns: 90 degrees become 0.25. The cast keeps the integer division
  // from cutting that to 0.
  turns->set("value", static_cast<float>(rotation_degrees) / 360);
  graph.connect(turns->output("Value"), bsdf.input(rotation_input));
}

const world::BoxMapping* FindBoxMapping(const world::Texture& texture) {
  // The result points into the texture and lasts no longer than it does.
  const auto* image = std::get_if<world::ImageTexture>(&texture.data);
  return image ? std::get_if<world::BoxMapping>(&image->mapping) : nullptr;
}

float GetUvRotationDegrees(const world::Texture& texture) {
  const auto* image = std::get_if<world::ImageTexture>(&texture.data);
  const auto* mapping = image ? std::get_if<world::UvMapping>(&image->mapping) : nullptr;
  return mapping ? mapping->transform.rotation : 0;
}

}  // namespace engine

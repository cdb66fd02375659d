#pragma once

#include <string_view>

#include "updater/materials/TextureConversion.h"
#include "util/UUID.h"
#include "world/rendering/RenderData.h"

namespace engine {

// Feeds the textures of a material into its graph.
class MaterialTextures {
 public:
  MaterialTextures(const world::RenderData& render_data, ccl::Scene& scene, ccl::ShaderGraph& graph)
      : render_data_(render_data), scene_(scene), graph_(graph) {}

  // Null if there is no such texture.
  const world::Texture* Find(util::UUID texture_id) const { return render_data_.textures->Find(texture_id); }

  // The output that carries the texture's value. Null if there is no such texture, or nothing to show of it.
  ccl::ShaderOutput* Convert(util::UUID texture_id, TextureUsage usage) const;

  // Leaves the input at its default if the texture gives no value.
  void Connect(util::UUID texture_id, TextureUsage usage, ccl::ShaderInput* input) const;

 private:
  const world::RenderData& render_data_;
  ccl::Scene& scene_;
  ccl::ShaderGraph& graph_;
};

// Stretches the highlights of a surface along its texture coordinates, turned by an angle.
void ConnectAnisotropy(ccl::ShaderGraph& graph, ccl::ShaderNode& bsdf, ccl::ShaderOutput* anisotropy,
                       int rotation_degrees, std::string_view anisotropy_input, std::string_view rotation_input);

// How a colour image lies on a surface. Other textures count as unturned and have no box mapping.
const world::BoxMapping* FindBoxMapping(const world::Texture& texture);
float GetUvRotationDegrees(const world::Texture& texture);

}  // namespace engine

#pragma once

#include <cstdint>
#include <optional>
#include <unordered_map>

#include "scene/image.h"
#include "util/UUID.h"
#include "world/rendering/RenderData.h"

namespace ccl {
class Scene;
class ShaderGraph;
class ShaderNode;
struct ShaderInput;
struct ShaderOutput;
}  // namespace ccl

namespace engine {

// What a texture feeds. Unless the texture says how the numbers of its image are meant, this decides.
enum class TextureUsage : std::uint32_t { kOpacity = 0, kEnvironment = 1, kNormalMap = 2, kColor = 3, kRoughness = 4 };

// Turns one texture, and those that it refers to, into nodes of a shader graph.
class TextureConversion {
 public:
  TextureConversion(const world::RenderData& render_data, ccl::Scene& scene, ccl::ShaderGraph& graph,
                    TextureUsage usage)
      : render_data_(render_data), scene_(scene), graph_(graph), usage_(usage) {}

  // The output that carries the texture's value, null if its image is missing. The texture must be one of the scene's.
  ccl::ShaderOutput* Convert(const world::Texture& texture);

 private:
  ccl::ShaderOutput* Build(const world::ConstantTexture& texture);
  ccl::ShaderOutput* Build(const world::FloatConstantTexture& texture);
  ccl::ShaderOutput* Build(const world::ImageTexture& texture);
  ccl::ShaderOutput* Build(const world::FloatImageTexture& texture);
  ccl::ShaderOutput* Build(const world::BaseCheckersTexture<false>& texture);
  ccl::ShaderOutput* Build(const world::BaseCheckersTexture<true>& texture);
  ccl::ShaderOutput* Build(const world::BaseNoiseTexture<false>& texture);
  ccl::ShaderOutput* Build(const world::BaseNoiseTexture<true>& texture);
  ccl::ShaderOutput* Build(const world::BaseMixTexture<false>& texture);
  ccl::ShaderOutput* Build(const world::BaseMixTexture<true>& texture);

  // Converts what a texture refers to. Without such a texture the input keeps its default.
  void Connect(util::UUID texture_id, ccl::ShaderInput* input);

  // The node that reads the image of either kind of image texture.
  template <class T>
  ccl::ShaderNode* AddImage(const T& texture);
  ccl::ustring GetColorSpace(world::ColorSpace color_space, const world::ImageData& image) const;

  ccl::ShaderOutput* Colorize(ccl::ShaderOutput* color, const world::ColorizeParams& params);
  ccl::ShaderOutput* Invert(ccl::ShaderOutput* color, bool invert);

  const world::RenderData& render_data_;
  ccl::Scene& scene_;
  ccl::ShaderGraph& graph_;
  const TextureUsage usage_;

  // No value while the texture is being converted, which ends circles.
  std::unordered_map<const world::Texture*, std::optional<ccl::ShaderOutput*>> converted_;
};

}  // namespace engine

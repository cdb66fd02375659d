/*
 * Turns a texture, and the textures it is made of, into nodes that end in one output. Convert
 * picks the Build overload for the texture's kind and remembers the result in converted_; patterns
 * call Connect for their parts, which goes back to Convert, so a part used twice is built once and
 * a circle ends. Images pass through AddImage, which chooses colour space, wrapping and mapping,
 * and may then be coloured or inverted. usage_ applies to nested textures as well and decides how
 * an image's values are read and whether it becomes an environment.
 */
#include "updater/materials/TextureConversion.h"

#include <spdlog/spdlog.h>

#include <memory>
#include <utility>
#include <variant>

#include "CachedImageLoader.h"
#include "cgmath/Angle.h"
#include "imaging/ImageLoader.h"
#include "scene/scene.h"
#include "scene/shader_nodes.h"
#include "updater/ToCcl.h"
#include "updater/materials/MathNodes.h"

namespace engine {

namespace {

using cgmath::DegreesToRadians;

ccl::ExtensionType GetExtension(world::WrapMode wrap_mode) {
  switch (wrap_mode) {
    case world::WrapMode::kBlack:
      return ccl::EXTENSION_CLIP;
    case world::WrapMode::kClamp:
      return ccl::EXTENSION_EXTEND;
    case world::WrapMode::kRepeat:
      return ccl::EXTENSION_REPEAT;
  }
  spdlog::warn("Unknown wrap mode '{}', the image is repeated", static_cast<std::uint32_t>(wrap_mode));
  return ccl::EXTENSION_REPEAT;
}

// ---- Where a surface lies in a texture ----

ccl::ShaderOutput* AddMapping(ccl::ShaderGraph& graph, std::string_view coordinate, ccl::float3 scale,
                              ccl::float3 location, ccl::float3 rotation) {
  // The node scales first, then rotates, then moves, so the location isn't affected by the scale.
  auto* mapping = graph.create_node<ccl::MappingNode>();
  mapping->set("scale", scale);
  mapping->set("location", location);
  mapping->set("rotation", rotation);
  graph.connect(graph.create_node<ccl::TextureCoordinateNode>()->output(coordinate), mapping->input("Vector"));
  return mapping->output("Vector");
}

// How often an image fits into the size that one unit of texture coordinates covers.
using Repetitions = cgmath::Tuple2<float>;

ccl::ShaderOutput* AddUvMapping(ccl::ShaderGraph& graph, const world::Transform2D& transform,
                                Repetitions repetitions = {1, 1}) {
  // Repetitions multiply the scale only. With a scale of 1 and an image that fits twice across, u
  // from 0 to 1 becomes 0 to 2 and shows the image twice if it repeats.
  return AddMapping(graph, "UV", {transform.scale.x * repetitions.x, transform.scale.y * repetitions.y, 1},
                    {transform.translation.x, transform.translation.y, 0},
                    {0, 0, DegreesToRadians(transform.rotation)});
}

// An image's width and height lie along other axes on each side of a box. So all axes get the scale of the width, and
// the projection the image's aspect.
void AddBoxMapping(ccl::ShaderGraph& graph, const world::BoxMapping& box, Repetitions repetitions,
                   ccl::ImageTextureNode& node) {
  const world::Transform3D& transform = box.transform;
  // With repetitions {2, 4} all axes are scaled by 2, and the aspect of 4 / 2 = 2 supplies the
  // missing factor for the height. Because the aspect acts on z after the mapping, a translation
  // of 0.6 is entered as 0.3.
  const float aspect = repetitions.y / repetitions.x;
  const ccl::float3 location{transform.translation.x, transform.translation.y, transform.translation.z / aspect};
  node.set("projection", ccl::IMAGE_PROJECTION_BOX);
  node.set("projection_blend", box.blend);
  node.set("projection_aspect", aspect);
  graph.connect(
      AddMapping(graph, "Object", ToCcl(transform.scale) * repetitions.x, location, ToRadians(transform.rotation)),
      node.input("Vector"));
}

// A size of 1 by 1 metres with an image of 500 by 250 mm gives 1 / 0.5 = 2 and 1 / 0.25 = 4. Where
// a size is unknown or too small the image fits once, which also keeps zeros out of the divisions
// here and in AddBoxMapping.
Repetitions GetRepetitions(const std::optional<cgmath::Tuple2<float>>& size_meters, const world::ImageData& image) {
  if (!size_meters || !(size_meters->x > 0 && size_meters->y > 0)) return {1, 1};
  if (!image.dimensions_mm || image.dimensions_mm->x < 1 || image.dimensions_mm->y < 1) return {1, 1};
  return {size_meters->x / (static_cast<float>(image.dimensions_mm->x) / 1000),
          size_meters->y / (static_cast<float>(image.dimensions_mm->y) / 1000)};
}

template <bool kFloat>
ccl::NoiseTextureNode* AddNoise(ccl::ShaderGraph& graph, const world::BaseNoiseTexture<kFloat>& texture) {
  auto* noise = graph.create_node<ccl::NoiseTextureNode>();
  noise->set("detail", texture.frequency);
  noise->set("roughness", texture.roughness);
  noise->set("use_normalize", true);

  const world::Transform3D& transform = texture.uvw_transform;
  graph.connect(AddMapping(graph, "Generated", ToCcl(transform.scale), ToCcl(transform.translation),
                           ToRadians(transform.rotation)),
                noise->input("Vector"));
  return noise;
}

}  // namespace

ccl::ShaderOutput* TextureConversion::Convert(const world::Texture& texture) {
  // An entry without a value marks a texture whose nodes are still being built. If A contains B
  // and B contains A, the inner call for A finds that entry and returns null, which ends the
  // recursion. The key is the address, so textures must stay in place while the converter is used.
  const auto [entry, is_new] = converted_.try_emplace(&texture);
  // Held while Build adds further entries, so the map must not move its elements when it grows.
  std::optional<ccl::ShaderOutput*>& output = entry->second;
  if (is_new) output = std::visit([this](const auto& data) { return Build(data); }, texture.data);
  return output.value_or(nullptr);
}

void TextureConversion::Connect(util::UUID texture_id, ccl::ShaderInput* input) {
  const world::Texture* texture = render_data_.textures->Find(texture_id);
  if (!texture) return;

  if (ccl::ShaderOutput* output = Convert(*texture)) {
    graph_.connect(output, input);
  } else if (!converted_.at(texture)) {
    // An empty entry means that the texture is still being built. A failed one holds a null
    // pointer and gets no warning here.
    spdlog::warn("Texture {} is made of itself; it is left out there", texture_id);
  }
}

// ---- Constants ----

ccl::ShaderOutput* TextureConversion::Build(const world::ConstantTexture& texture) {
  auto* color = graph_.create_node<ccl::ColorNode>();
  color->set("value", ToCcl(texture.rgb));
  return color->output("Color");
}

ccl::ShaderOutput* TextureConversion::Build(const world::FloatConstantTexture& texture) {
  auto* value = graph_.create_node<ccl::ValueNode>();
  value->set("value", texture.value);
  return value->output("Value");
}

// ---- Images ----

ccl::ShaderOutput* TextureConversion::Build(const world::ImageTexture& texture) {
  ccl::ShaderNode* image = AddImage(texture);
  if (!image) return nullptr;

  ccl::ShaderOutput* color = image->output("Color");
  if (texture.colorize_params.mode != world::ColorizeMode::kNone) color = Colorize(color, texture.colorize_params);
  return Invert(color, texture.invert);
}

ccl::ShaderOutput* TextureConversion::Build(const world::FloatImageTexture& texture) {
  ccl::ShaderNode* image = AddImage(texture);
  if (!image) return nullptr;

  const auto add_luminance = [&] {
    auto* luminance = graph_.create_node<ccl::RGBToBWNode>();
    graph_.connect(image->output("Color"), luminance->input("Color"));
    return luminance->first_output();
  };
  // Channels and alpha are cut to the node's default range of 0 to 1. The luminance isn't, so a
  // bright HDR image can give more.
  const auto add_clamp = [&](ccl::ShaderOutput* value) {
    auto* clamp = graph_.create_node<ccl::ClampNode>();
    graph_.connect(value, clamp->input("Value"));
    return clamp->first_output();
  };
  const auto add_channel = [&](std::string_view name) {
    auto* channels = graph_.create_node<ccl::SeparateColorNode>();
    graph_.connect(image->output("Color"), channels->input("Color"));
    return add_clamp(channels->output(name));
  };

  ccl::ShaderOutput* value = nullptr;
  switch (texture.channel) {
    case world::Channel::kRed:
      value = add_channel("Red");
      break;
    case world::Channel::kGreen:
      value = add_channel("Green");
      break;
    case world::Channel::kBlue:
      value = add_channel("Blue");
      break;
    case world::Channel::kAlpha:
      value = add_clamp(image->output("Alpha"));
      break;
    case world::Channel::kLuminance:
      value = add_luminance();
      break;
  }
  if (!value) {
    spdlog::warn("Unknown channel '{}', the luminance is used", static_cast<std::uint32_t>(texture.channel));
    value = add_luminance();
  }

  // Inverted first, then multiplied: 0.25 with a multiplier of 2 gives (1 - 0.25) * 2 = 1.5. A
  // multiplier of 1 would change nothing and adds no node.
  value = Invert(value, texture.invert);
  return texture.multiplier == 1 ? value : AddMath(graph_, ccl::MATH_MULTIPLY, {value, texture.multiplier});
}

// Serves both image kinds, which share the fields used here. Null means that the image is missing,
// and the callers then return null too.
template <class T>
ccl::ShaderNode* TextureConversion::AddImage(const T& texture) {
  const world::ImageData* found = render_data_.images->Find(texture.image_id);
  if (!found) {
    spdlog::warn("Could not find image with id: {}", texture.image_id);
    return nullptr;
  }
  const world::ImageData& image = *found;

  ccl::ImageParams params;
  params.extension = GetExtension(texture.wrap_mode);
  params.colorspace = GetColorSpace(texture.color_space, image);
  // An environment is looked up by direction, so its mapping is ignored, a box included.
  const auto* box = usage_ == TextureUsage::kEnvironment ? nullptr : std::get_if<world::BoxMapping>(&texture.mapping);
  // Texture coordinates count from an image's top, and the height of a place on a wall from below.
  const ccl::ImageHandle handle = scene_.image_manager->add_image(
      std::make_unique<CachedImageLoader>(image, box ? FirstRow::kBottom : FirstRow::kTop), params, true);

  if (usage_ == TextureUsage::kEnvironment) {
    auto* node = graph_.create_node<ccl::EnvironmentTextureNode>();
    node->handle = handle;
    return node;
  }

  auto* node = graph_.create_node<ccl::ImageTextureNode>();
  node->handle = handle;
  node->set("extension", params.extension);
  node->set("colorspace", params.colorspace);

  const Repetitions repetitions = GetRepetitions(texture.texture_size_meters, image);
  if (box) {
    AddBoxMapping(graph_, *box, repetitions, *node);
  } else {
    // The box is ruled out by now, so this must be a UvMapping; std::get throws on another kind.
    const auto& uv = std::get<world::UvMapping>(texture.mapping);
    graph_.connect(AddUvMapping(graph_, uv.transform, repetitions), node->input("Vector"));
  }
  return node;
}

ccl::ustring TextureConversion::GetColorSpace(world::ColorSpace color_space, const world::ImageData& image) const {
  if (color_space == world::ColorSpace::kSRGB) return ccl::u_colorspace_srgb;
  if (color_space == world::ColorSpace::kLinear) return ccl::u_colorspace_raw;

  // Without an explicit choice, a PNG read as a colour counts as sRGB and the same PNG read as
  // roughness as raw data. An EXR or HDR file is raw in both cases, since it stores linear values.
  const bool holds_colors = usage_ == TextureUsage::kColor || usage_ == TextureUsage::kEnvironment;
  const util::Path& path = image.GetCacheKey();
  const bool is_linear = imaging::ImageLoader::IsExr(path) || imaging::ImageLoader::IsHdr(path);
  return holds_colors && !is_linear ? ccl::u_colorspace_srgb : ccl::u_colorspace_raw;
}

// The host colours images in the HSL space of their encoded values.
ccl::ShaderOutput* TextureConversion::Colorize(ccl::ShaderOutput* color, const world::ColorizeParams& params) {
  const world::ColorizeHlsDelta& delta = params.hls_delta;

  const auto add_gamma = [&](ccl::ShaderOutput* input, float gamma) {
    auto* node = graph_.create_node<ccl::GammaNode>();
    node->set("gamma", gamma);
    graph_.connect(input, node->input("Color"));
    return node->output("Color");
  };
  // Clamped after the shift: a saturation of 0.8 moved by 0.5 ends at 1, a lightness of 0.2 moved
  // by -0.5 at its minimum of 0.01.
  const auto add_shifted = [&](ccl::ShaderOutput* input, float offset, float minimum) {
    auto* node = graph_.create_node<ccl::ClampNode>();
    node->set("clamp_type", ccl::CLAMP_MINMAX);
    node->set("min", minimum);
    node->set("max", 1);
    graph_.connect(AddMath(graph_, ccl::MATH_ADD, {input, offset}), node->input("Value"));
    return node->output("Result");
  };

  // In HSL mode the outputs named Red, Green and Blue carry hue, saturation and lightness, each
  // from 0 to 1.
  auto* hsl = graph_.create_node<ccl::SeparateColorNode>();
  hsl->set("color_type", ccl::COLOR_HSL);
  // Node colours are linear, so they are encoded with 1 / 2.2 first and decoded with 2.2 at the
  // end. Leaving out either step would change the brightness even where nothing is shifted.
  graph_.connect(add_gamma(color, 1 / 2.2f), hsl->input("Color"));

  // Degrees become turns. Outside kShift this is the hue of the whole image; with kShift it is
  // added to each pixel's own.
  Operand hue = delta.hue / 360;
  if (params.mode == world::ColorizeMode::kShift) hue = AddMath(graph_, ccl::MATH_ADD, {hsl->output("Red"), hue});

  auto* colorized = graph_.create_node<ccl::CombineColorNode>();
  colorized->set("color_type", ccl::COLOR_HSL);
  // Hue is a circle: 0.5 shifted by 270 degrees is 0.5 + 0.75 = 1.25 and wraps to 0.25.
  graph_.connect(AddMath(graph_, ccl::MATH_WRAP, {hue, 0.0f, 1.0f}), colorized->input("Red"));
  graph_.connect(add_shifted(hsl->output("Green"), delta.saturation, 0), colorized->input("Green"));
  // Black has no hue that could come back.
  graph_.connect(add_shifted(hsl->output("Blue"), delta.lightness, 0.01f), colorized->input("Blue"));
  return add_gamma(colorized->output("Color"), 2.2f);
}

ccl::ShaderOutput* TextureConversion::Invert(ccl::ShaderOutput* color, bool invert) {
  auto* node = graph_.create_node<ccl::InvertNode>();
  node->set("fac", invert ? 1 : 0);
  graph_.connect(color, node->input("Color"));
  return node->output("Color");
}

// ---- Patterns ----

ccl::ShaderOutput* TextureConversion::Build(const world::BaseCheckersTexture<false>& texture) {
  auto* checker = graph_.create_node<ccl::CheckerTextureNode>();
  // A part that is missing leaves the input at the node's default.
  Connect(texture.odd_texture_id, checker->input("Color1"));
  Connect(texture.even_texture_id, checker->input("Color2"));
  graph_.connect(AddUvMapping(graph_, texture.uv_transform), checker->input("Vector"));
  return checker->output("Color");
}

// Odd and even are the other way round than in colour: stored scenes rely on it.
ccl::ShaderOutput* TextureConversion::Build(const world::BaseCheckersTexture<true>& texture) {
  auto* checker = graph_.create_node<ccl::CheckerTextureNode>();
  graph_.connect(AddUvMapping(graph_, texture.uv_transform), checker->input("Vector"));

  auto* mix = graph_.create_node<ccl::MixFloatNode>();
  Connect(texture.odd_texture_id, mix->input("A"));
  Connect(texture.even_texture_id, mix->input("B"));
  // Fac is 1 on the squares where the colour version shows Color1, the odd texture. Here 1 picks
  // B, the even one.
  graph_.connect(checker->output("Fac"), mix->input("Factor"));
  return mix->output("Result");
}

ccl::ShaderOutput* TextureConversion::Build(const world::BaseNoiseTexture<false>& texture) {
  auto* mix = graph_.create_node<ccl::MixColorNode>();
  Connect(texture.texture_a_id, mix->input("A"));
  Connect(texture.texture_b_id, mix->input("B"));
  graph_.connect(AddNoise(graph_, texture)->output("Fac"), mix->input("Factor"));
  return mix->output("Result");
}

// A single value is the noise itself.
ccl::ShaderOutput* TextureConversion::Build(const world::BaseNoiseTexture<true>& texture) {
  return AddNoise(graph_, texture)->output("Fac");
}

ccl::ShaderOutput* TextureConversion::Build(const world::BaseMixTexture<false>& texture) {
  auto* mix = graph_.create_node<ccl::MixColorNode>();
  // The share of B: 0.25 gives three quarters of A and a quarter of B.
  mix->set("fac", texture.blend_amount);
  Connect(texture.texture_a_id, mix->input("A"));
  Connect(texture.texture_b_id, mix->input("B"));
  return mix->output("Result");
}

ccl::ShaderOutput* TextureConversion::Build(const world::BaseMixTexture<true>& texture) {
  auto* mix = graph_.create_node<ccl::MixFloatNode>();
  mix->set("fac", texture.blend_amount);
  Connect(texture.texture_a_id, mix->input("A"));
  Connect(texture.texture_b_id, mix->input("B"));
  return mix->output("Result");
}

}  // namespace engine

/*
 * Turns a parsed material into one for the scene: plain colour, textured, or textured and
 * recoloured. The picture is decoded from bytes held in the model, and if that fails the material
 * goes on as a plain colour. For a recoloured one, the mean colour of the decoded picture is
 * compared with the material's colour in hue, lightness and saturation, so decoding has to come
 * first.
 */
#include "skp/SkpMaterials.h"

#include <spdlog/spdlog.h>

#include <algorithm>

#include "imaging/ImageLoader.h"
#include "openskp/faces/TextureMapping.h"

namespace importer {
namespace {

// The material must have a texture; ConvertMaterial tests that before the call.
std::optional<world::SketchUpTexture> DecodeTexture(const openskp::Material& material) {
  const auto& bytes = material.texture->image_data;
  if (!bytes || bytes->empty()) {
    spdlog::warn("Texture of material '{}' has no image data.", material.name);
    return std::nullopt;
  }

  const util::Path name = util::ToPath(material.texture->name).GetFileName();
  const imaging::ImageLoader loader(imaging::AggregateImageCache::MakeNullCache());
  const auto loaded = loader.LoadLdrFromMemory(*bytes, name.ToString());
  if (!loaded.error.empty()) {
    spdlog::warn("Failed to decode texture '{}' of material '{}': {}", name, material.name, loaded.error);
    return std::nullopt;
  }
  const imaging::ImageVariant image = imaging::ToImage(loaded);
  const auto* pixels = std::get_if<decltype(world::SketchUpTexture::image)>(&image);
  if (!pixels) {
    spdlog::warn("Texture '{}' of material '{}' is not an 8-bit image.", name, material.name);
    return std::nullopt;
  }

  const cgmath::Tuple2<float> scale = GetTextureScale(material);
  const auto metres = static_cast<float>(openskp::kMetresPerInch);
  // The scale counts repetitions per inch, so the division gives the size of a tile in metres: a
  // tile 10 inches wide has scale 0.1, and 0.0254 / 0.1 = 0.254.
  return world::SketchUpTexture{name, *pixels, scale, {metres / scale.x, metres / scale.y}};
}

// Hue in degrees.
world::ColorizeHlsDelta ToHls(const cgmath::RgbColor<float>& color) {
  const auto [r, g, b] = color;
  const auto [low, high] = std::minmax({r, g, b});
  const float chroma = high - low, lightness = (high + low) / 2;
  // Grey has no hue, and for black and white the divisor of the saturation would be zero as well.
  if (chroma == 0) return {.lightness = lightness};
  // The hue isn't wrapped into 0 to 360: (1, 0, 0.5) has chroma 1, sextant -0.5 and so hue -30.
  const float sextant = high == r ? (g - b) / chroma : high == g ? 2 + (b - r) / chroma : 4 + (r - g) / chroma;
  return {.hue = 60 * sextant, .saturation = chroma / (1 - std::abs(2 * lightness - 1)), .lightness = lightness};
}

// Of what can be seen: where a fence is open, its picture may have any colour.
cgmath::RgbColor<float> GetMeanColor(const imaging::Image<unsigned char>& image) {
  const auto [width, height] = image.GetSize();
  const imaging::PixelFormat& format = image.GetPixelFormat();
  const std::size_t step = format.GetNumChannels();
  const auto mean = [&](std::size_t channel) {
    double sum = 0, weight = 0;
    for (int y = 0; y < height; ++y) {
      // Each row is found by the stride, as rows may be padded beyond their pixels.
      const unsigned char* pixel = image.GetData() + y * image.GetStride();
      for (int x = 0; x < width; ++x, pixel += step) {
        const double alpha = format.HasAlpha() ? pixel[step - 1] : 1;
        sum += alpha * pixel[format.IsGreyscale() ? 0 : channel];
        weight += alpha;
      }
    }
    // The scale of alpha, constant 1 or 0 to 255, cancels out in the division. A picture that is
    // transparent throughout has weight 0 and counts as black.
    return weight > 0 ? static_cast<float>(sum / 255 / weight) : 0;
  };
  return {mean(0), mean(1), mean(2)};
}

// A file doesn't store them: they are what takes the mean colour of the picture to the colour of the material.
world::ColorizeHlsDelta GetColorizeDeltas(const world::SketchUpMaterial& material) {
  const world::ColorizeHlsDelta from = ToHls(GetMeanColor(*material.texture.image)), to = ToHls(material.color);
  // A tint sets the hue, while a shift turns it: from 30 to 200 degrees, the first gives 200 and
  // the second 170.
  return {.hue = material.colorize_type == world::SketchUpColorizeType::kTint ? to.hue : to.hue - from.hue,
          .saturation = to.saturation - from.saturation,
          .lightness = to.lightness - from.lightness};
}

}  // namespace

world::SketchUpMaterial ConvertMaterial(const openskp::Material& material, world::SketchUpMaterialId id) {
  world::SketchUpMaterial result{.id = id,
                                 .persistent_id = id.Value(),
                                 .name = material.name,
                                 .colorize_type = material.colorize_type == 1 ? world::SketchUpColorizeType::kTint
                                                                              : world::SketchUpColorizeType::kShift,
                                 .color = {material.red / 255.0f, material.green / 255.0f, material.blue / 255.0f},
                                 .opacity = static_cast<float>(std::clamp(material.opacity, 0.0, 1.0))};
  if (auto texture = material.texture ? DecodeTexture(material) : std::nullopt) {
    result.texture = std::move(*texture);
    result.type =
        material.type_is_2 ? world::SketchUpMaterialType::kColorizedTexture : world::SketchUpMaterialType::kTextured;
    // Reads the texture, colour and colorize type of the result, so these must be set by now.
    if (material.type_is_2) result.colorize_deltas = GetColorizeDeltas(result);
  }
  return result;
}

cgmath::Tuple2<float> GetTextureScale(const openskp::Material& material) {
  // A tile of 10 by 20 inches gives 0.1 and 0.05.
  const auto [width, height] = openskp::tile_size(material.texture);
  return {static_cast<float>(1 / width), static_cast<float>(1 / height)};
}

}  // namespace importer

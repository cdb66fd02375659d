/*
 * Copies a host material into the program's own form: type, colour, opacity, texture and, where
 * there are any, PBR values. Convert gathers these and reaches the image through ReadTexture,
 * CreateImageTexture and ReadImage in turn. A missing or unusable image leads to an empty texture,
 * while failures of the checked calls end the process.
 */
#include "readers/Materials.h"

#include <spdlog/spdlog.h>

#include <limits>
#include <memory>
#include <vector>

#include "readers/Entities.h"
#include "readers/Units.h"

namespace api {
namespace {

std::optional<imaging::PixelFormat::Channels> GetChannels(std::size_t bits_per_pixel) {
  using enum imaging::PixelFormat::Channels;
  if (bits_per_pixel == 32) return kRGBA;
  if (bits_per_pixel == 24) return kRGB;
  if (bits_per_pixel == 8) return kY;
  return std::nullopt;
}

// The rows keep the host's padding, so that the pixels are copied only once.
std::shared_ptr<const imaging::Image<unsigned char>> ReadImage(SUImageRepRef image) {
  std::size_t bytes = 0, bits_per_pixel = 0, width = 0, height = 0;
  Check(SUImageRepGetDataSize(image, &bytes, &bits_per_pixel));
  Check(SUImageRepGetPixelDimensions(image, &width, &height));
  const std::size_t padding = Get(SUImageRepGetRowPadding, image);

  const auto channels = GetChannels(bits_per_pixel);
  if (!channels) {
    spdlog::error("Invalid bits per pixel: {}", bits_per_pixel);
    return nullptr;
  }
  // Bytes from one row to the next: 5 pixels of 24 bits and 1 byte of padding make 16.
  const std::size_t stride = bits_per_pixel / 8 * width + padding;
  const bool is_in_range =
      width > 0 && height > 0 && std::max({width, height, padding}) <= std::numeric_limits<int>::max();
  // The range test comes first, so height is not 0 in the division. Dividing instead of
  // multiplying can't overflow: 4 rows of 16 bytes need 64, and 63 / 4 gives 15, which is refused.
  if (!is_in_range || stride > bytes / height) {
    spdlog::error("Invalid texture image: {} x {} pixels in rows of {} bytes, but {} bytes of data.", width, height,
                  stride, bytes);
    return nullptr;
  }

  auto pixels = std::make_shared<std::vector<std::uint8_t>>(bytes);
  Check(SUImageRepGetData(image, bytes, pixels->data()));
  // The casts to int hold because larger sizes were refused above.
  const cgmath::Size<int> size{static_cast<int>(width), static_cast<int>(height)};
  return std::make_shared<const imaging::Image<unsigned char>>(std::move(pixels), size, stride, *channels);
}

// Metres that one repetition covers: a scale of 0.5 per inch gives 2 inches, or 0.0508. A scale of
// 0 or less gives 0 instead of a division by zero or a negative size.
float GetRepetitionSize(float scale) { return scale > 0 ? static_cast<float>(kMetresPerInch / scale) : 0.0f; }

}  // namespace

std::string GetMaterialName(SUMaterialRef material) { return GetText(SUMaterialGetNameLegacyBehavior, material); }

world::SketchUpMaterial Convert(SUMaterialRef material) {
  world::SketchUpMaterial result{.id = GetId(material),
                                 .persistent_id = GetPersistentId(SUMaterialToEntity(material)),
                                 .name = GetMaterialName(material)};

  const SUMaterialType type = Get(SUMaterialGetType, material);
  // Types not tested for here keep the result's default.
  if (type == SUMaterialType_Textured) result.type = world::SketchUpMaterialType::kTextured;
  if (type == SUMaterialType_ColorizedTexture) {
    result.type = world::SketchUpMaterialType::kColorizedTexture;
    const bool is_tint = Get(SUMaterialGetColorizeType, material) == SUMaterialColorizeType_Tint;
    result.colorize_type = is_tint ? world::SketchUpColorizeType::kTint : world::SketchUpColorizeType::kShift;
  }
  double hue = 0, saturation = 0, lightness = 0;
  Check(SUMaterialGetColorizeDeltas(material, &hue, &saturation, &lightness));
  result.colorize_deltas = {static_cast<float>(hue), static_cast<float>(saturation), static_cast<float>(lightness)};

  result.texture = ReadTexture(SUMaterialGetTexture, material);
  // Without a readable colour the material becomes pure red. The alpha is not used; opacity is
  // read separately.
  const SUColor color = TryGet(SUMaterialGetColor, material).value_or(SUColor{255, 0, 0, 255});
  result.color = {color.red / 255.0f, color.green / 255.0f, color.blue / 255.0f};
  // Without the flag, opacity keeps its default even if the host holds a value.
  if (TryGet(SUMaterialGetUseOpacity, material).value_or(false)) {
    result.opacity = static_cast<float>(TryGet(SUMaterialGetOpacity, material).value_or(1));
  }

  result.pbr = ReadPbrMaterial(material);
  if (result.pbr) result.workflow = world::SketchUpMaterialWorkflow::kMetallicRoughness;
  return result;
}

cgmath::Tuple2<float> GetTextureScale(SUTextureRef texture) {
  std::size_t width = 0, height = 0;
  double s = 1, t = 1;
  if (SUTextureGetDimensions(texture, &width, &height, &s, &t) != SU_ERROR_NONE) return {1, 1};
  return {static_cast<float>(s), static_cast<float>(t)};
}

std::optional<world::SketchUpTexture> CreateImageTexture(SUTextureRef texture) {
  Owned<SUImageRepRef, SUImageRepRelease, OnFailure::kFallBack> image;
  // The image object has to exist before the host can load the texture's pixels into it. ReadImage
  // copies them out, so the release at the end of the function doesn't affect the result.
  Check(SUImageRepCreate(&image.ref));
  if (SUTextureGetImageRep(texture, &image.ref) != SU_ERROR_NONE) return std::nullopt;

  world::SketchUpTexture result{.path = util::ToPath(GetText(SUTextureGetFilePath, texture))};
  spdlog::debug("Texture image '{}'", result.path);
  result.image = ReadImage(image.ref);
  if (!result.image) return std::nullopt;

  result.scale = GetTextureScale(texture);
  result.size = {GetRepetitionSize(result.scale.x), GetRepetitionSize(result.scale.y)};
  return result;
}

world::SketchUpTexture ReadTexture(SUResult (*getter)(SUMaterialRef, SUTextureRef*), SUMaterialRef material) {
  const auto texture = TryGet(getter, material);
  if (!texture) return {};
  return CreateImageTexture(*texture).value_or(world::SketchUpTexture{});
}

}  // namespace api

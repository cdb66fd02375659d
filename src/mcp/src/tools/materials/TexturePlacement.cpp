/*
 * Reads, checks and writes how image textures are mapped, by UV or from the sides, with scale,
 * rotation, offset and blend. WriteTexturePlacement describes the images of a material by the
 * first one. For a change, CheckTexturePlacement has to come first, as it refuses values that
 * don't fit. ApplyTexturePlacement then gives each image the new kind of mapping, if the call
 * names one, and the given numbers.
 */
#include "tools/materials/TexturePlacement.h"

#include <algorithm>

#include "tools/Values.h"
#include "world/World.h"
#include "world/materials/ImageMapping.h"

namespace mcp {
namespace {

using world::TextureMapping;

const world::ImageMapping* FindMapping(const world::World& world, util::UUID id) {
  const auto texture = world.GetByUUID(id);
  return texture ? world::FindImageMapping(*texture) : nullptr;
}

// One number where all are the same.
json VectorToJson(std::initializer_list<float> components) {
  // {2, 2} becomes 2, while {2, 1} becomes [2, 1]. The parts are compared before they are rounded.
  if (std::min(components) == std::max(components)) return Round(*components.begin());
  json numbers = json::array();
  for (const float component : components) numbers.push_back(Round(component));
  return numbers;
}

void WriteMapping(const world::UvMapping& uv, json& answer) {
  // Bound by position, so these names rely on the order of the members in transform.
  const auto& [scale, offset, rotation] = uv.transform;
  answer["texture_scale"] = VectorToJson({scale.x, scale.y});
  answer["texture_rotation"] = Round(rotation);
  answer["texture_offset"] = {Round(offset.x), Round(offset.y)};
}

void WriteMapping(const world::BoxMapping& box, json& answer) {
  const auto& [scale, offset, rotation] = box.transform;
  answer["texture_scale"] = VectorToJson({scale.x, scale.y, scale.z});
  // Only the turn around z is shown, and ReadMapping sets only that one, so x and y stay as they
  // are.
  answer["texture_rotation"] = Round(rotation.z);
  answer["texture_offset"] = {Round(offset.x), Round(offset.y), Round(offset.z)};
  answer["triplanar_blend"] = Round(box.blend);
}

std::optional<TextureMapping> ReadMappingKind(const json& arguments) {
  if (!arguments.contains("texture_mapping")) return std::nullopt;
  // Whatever isn't TriPlanar counts as UV. The schema allows just these two.
  return arguments["texture_mapping"] == "TriPlanar" ? TextureMapping::kBox : TextureMapping::kUV;
}

// Both have three components, or none if they aren't given.
std::vector<float> ReadScale(const json& arguments) {
  std::vector<float> scale = ReadFloats(arguments, "texture_scale");
  // The schema asks for more than 0, but a number like 1e-50 becomes 0 as a float.
  if (std::ranges::count(scale, 0.0f) > 0)
    Refuse("{} is too small for texture_scale.", ToText(arguments["texture_scale"]));
  // 2 becomes [2, 2, 2], and [2, 3] becomes [2, 3, 2], so a missing z takes the value of x. The
  // value is copied because it lies in the vector being resized.
  if (!scale.empty()) scale.resize(3, float{scale.front()});
  return scale;
}
std::vector<float> ReadOffset(const json& arguments) {
  std::vector<float> offset = ReadFloats(arguments, "texture_offset");
  if (!offset.empty()) offset.resize(3, 0.0f);
  return offset;
}

void ReadMapping(const json& arguments, world::UvMapping& uv) {
  if (const auto scale = ReadScale(arguments); !scale.empty()) uv.transform.scale = {scale[0], scale[1]};
  if (const auto offset = ReadOffset(arguments); !offset.empty()) uv.transform.translation = {offset[0], offset[1]};
  ReadIfGiven(arguments, "texture_rotation", uv.transform.rotation);
}

void ReadMapping(const json& arguments, world::BoxMapping& box) {
  if (const auto scale = ReadScale(arguments); !scale.empty()) box.transform.scale = {scale[0], scale[1], scale[2]};
  if (const auto offset = ReadOffset(arguments); !offset.empty()) {
    box.transform.translation = {offset[0], offset[1], offset[2]};
  }
  ReadIfGiven(arguments, "texture_rotation", box.transform.rotation.z);
  ReadIfGiven(arguments, "triplanar_blend", box.blend);
}

}  // namespace

bool IsImageTexture(const world::World& world, util::UUID id) { return FindMapping(world, id) != nullptr; }

std::vector<util::UUID> CollectImageTextures(const world::World& world, const std::vector<util::UUID>& ids) {
  std::vector<util::UUID> images;
  for (const util::UUID id : ids) {
    if (IsImageTexture(world, id) && std::ranges::count(images, id) == 0) images.push_back(id);
  }
  return images;
}

void WriteTexturePlacement(const world::World& world, const world::Material& material, json& answer) {
  const std::vector<util::UUID> images = CollectImageTextures(world, material.GetTextureIds());
  if (images.empty()) return;

  const world::ImageMapping& first = *FindMapping(world, images.front());
  // Compares only the kinds. Two UV images with scales 1 and 2 still give UV, with the scale of
  // the first.
  const bool is_mixed =
      std::ranges::any_of(images, [&](util::UUID id) { return FindMapping(world, id)->index() != first.index(); });
  answer["texture_mapping"] = is_mixed                                               ? "Mixed"
                              : world::GetMappingKind(first) == TextureMapping::kBox ? "TriPlanar"
                                                                                     : "UV";
  std::visit([&](const auto& mapping) { WriteMapping(mapping, answer); }, first);
}

void CheckTexturePlacement(const world::World& world, const json& arguments, util::UUID first_image) {
  // The argument of value_or is evaluated even when the call names a mapping, so `first_image` has
  // to be an image texture in either case.
  if (ReadMappingKind(arguments).value_or(world::GetMappingKind(*FindMapping(world, first_image))) ==
      TextureMapping::kUV) {
    if (arguments.contains("triplanar_blend")) Refuse("triplanar_blend only applies to TriPlanar texture_mapping.");
    if (ReadFloats(arguments, "texture_offset").size() == 3) Refuse("A UV texture_offset has two values, [x, y].");
  }
  // Reading refuses what a float can't hold.
  ReadScale(arguments);
  ReadOffset(arguments);
}

void ApplyTexturePlacement(world::World& world, const json& arguments, const world::Material& material) {
  for (const world::Entity texture : world::GetImageTextures(world, material)) {
    // The switch comes first, so that the numbers are read into the kind of mapping that stays.
    // What isn't given remains as the switch left it.
    if (const auto kind = ReadMappingKind(arguments)) world::SwitchImageMapping(texture, *kind);
    world::ImageMapping mapping = *world::FindImageMapping(texture);
    std::visit([&](auto& kind) { ReadMapping(arguments, kind); }, mapping);
    world::SetImageMapping(texture, mapping);
  }
}

}  // namespace mcp

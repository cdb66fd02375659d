/*
 * Finds what a texture or material refers to. GetTextureInputs reads a const texture and reports
 * the textures and the image it draws on, while the GetTextureSlots overloads hand out pointers to
 * the id fields themselves, so a caller can rewrite references in place. These visit the variant
 * in data; HasSingleValues goes by the type tag instead.
 */
#include "world/materials/TextureInputs.h"

#include "world/materials/MaterialFields.h"

namespace world {
namespace {

struct GetInputs {
  TextureInputs operator()(const ConstantTexture&) const { return {}; }
  TextureInputs operator()(const FloatConstantTexture&) const { return {}; }
  TextureInputs operator()(const ImageTexture& texture) const { return {{}, texture.image_id}; }
  TextureInputs operator()(const FloatImageTexture& texture) const { return {{}, texture.image_id}; }
  template <bool kFloat>
  TextureInputs operator()(const BaseCheckersTexture<kFloat>& texture) const {
    return {{texture.odd_texture_id, texture.even_texture_id}};
  }
  // Takes the kinds that no overload above matches, so a new kind of texture without texture_a_id
  // and texture_b_id fails to compile here.
  template <class Blend>
  TextureInputs operator()(const Blend& texture) const {
    return {{texture.texture_a_id, texture.texture_b_id}};
  }
};

}  // namespace

TextureInputs GetTextureInputs(const Texture& texture) { return std::visit(GetInputs(), texture.data); }

// The pointers aim into the material, so they hold only until it moves or its data switches to
// another kind.
std::vector<util::UUID*> GetTextureSlots(Material& material) {
  std::vector<util::UUID*> slots = {&material.color_id, &material.opacity_id, &material.normal_map.normal_id};
  const auto add_slot = [&](util::UUID& id, const auto&) { slots.push_back(&id); };
  std::visit([&](auto& kind) { ForEachTexture(kind, add_slot); }, material.data);
  return slots;
}

std::vector<util::UUID*> GetTextureSlots(Texture& texture) {
  const auto get_slots = [](auto& kind) -> std::vector<util::UUID*> {
    // Tests for the fields rather than the type, which covers float and color versions alike.
    // Kinds with neither pair end in the empty list; an image_id is not a slot.
    if constexpr (requires { kind.odd_texture_id; }) return {&kind.odd_texture_id, &kind.even_texture_id};
    if constexpr (requires { kind.texture_a_id; }) return {&kind.texture_a_id, &kind.texture_b_id};
    return {};
  };
  return std::visit(get_slots, texture.data);
}

bool HasSingleValues(const Texture& texture) {
  switch (texture.type) {
    case TextureType::kFloatCheckers:
    case TextureType::kFloatConstant:
    case TextureType::kFloatImage:
    case TextureType::kFloatMix:
    case TextureType::kFloatPerlinNoise:
      return true;
    case TextureType::kCheckers:
    case TextureType::kConstant:
    case TextureType::kImage:
    case TextureType::kMix:
    case TextureType::kPerlinNoise:
      return false;
  }
  return false;
}

}  // namespace world

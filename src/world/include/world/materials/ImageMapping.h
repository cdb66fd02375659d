#pragma once

#include <optional>
#include <vector>

#include "world/Forward.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"

// Changing how image textures are laid onto surfaces, for the editor and the agent tools.
namespace world {

// Component of a texture: the last mapping of each kind that it had, so that a switch to the other kind and back loses
// nothing. Never saved.
struct TextureMappingHistory {
  std::optional<UvMapping> uv;
  std::optional<BoxMapping> box;
};

TextureMapping GetMappingKind(const ImageMapping& mapping);

// Null for a texture that shows no image.
const ImageMapping* FindImageMapping(ConstEntity texture);

// In the order of Material::GetTextureIds.
std::vector<Entity> GetImageTextures(World& world, const Material& material);

// Both take an image texture, keep its history and mark it dirty.
void SetImageMapping(Entity texture, const ImageMapping& mapping);
// To the last mapping of that kind, or to a default one.
void SwitchImageMapping(Entity texture, TextureMapping kind);

}  // namespace world

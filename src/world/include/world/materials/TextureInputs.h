#pragma once

#include <vector>

#include "world/materials/Material.h"
#include "world/materials/Texture.h"

namespace world {

// What a texture takes its values from. Ids of 0 name nothing.
struct TextureInputs {
  std::vector<util::UUID> texture_ids;
  util::UUID image_id{0};
};

TextureInputs GetTextureInputs(const Texture& texture);

// The members that name textures, for those who put others in their place.
std::vector<util::UUID*> GetTextureSlots(Material& material);
std::vector<util::UUID*> GetTextureSlots(Texture& texture);

// Whether it is one of the "float" kinds.
bool HasSingleValues(const Texture& texture);

}  // namespace world

#pragma once

#include <vector>

#include "tools/Tool.h"
#include "world/materials/Material.h"

// How the image textures of a material lie on its surfaces. Agents see and change them all as one.
namespace mcp {

bool IsImageTexture(const world::World& world, util::UUID id);

// Those of the textures that are images, each once.
std::vector<util::UUID> CollectImageTextures(const world::World& world, const std::vector<util::UUID>& ids);

// Adds the placement of the first one to an answer.
void WriteTexturePlacement(const world::World& world, const world::Material& material, json& answer);

// Refuses values that don't fit the mapping which the call leaves on this image texture.
void CheckTexturePlacement(const world::World& world, const json& arguments, util::UUID first_image);

void ApplyTexturePlacement(world::World& world, const json& arguments, const world::Material& material);

}  // namespace mcp

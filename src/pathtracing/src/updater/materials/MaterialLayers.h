#pragma once

#include "updater/materials/MaterialGraph.h"
#include "updater/materials/MaterialTextures.h"

// What a material of any kind can have, added to the surface that its kind gives it.
namespace engine {

void AddNormalMap(const world::NormalMap& normal_map, const MaterialTextures& textures, MaterialGraph& material_graph);

// Call it before the opacity is added: what can't be seen doesn't shine.
void AddEmission(const world::Material& material, const MaterialTextures& textures, ccl::ShaderGraph& graph);

void AddOpacity(const world::Material& material, const MaterialTextures& textures, ccl::ShaderGraph& graph);

}  // namespace engine

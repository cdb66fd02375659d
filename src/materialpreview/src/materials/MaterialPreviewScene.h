#pragma once

#include <cstdint>

#include "world/World.h"
#include "world/materials/Material.h"

namespace materialpreview {

enum class MaterialPreviewSceneKind : std::uint32_t { kStandard, kWater, kLight };

MaterialPreviewSceneKind GetMaterialPreviewSceneKind(const world::Material& material);

// The light world is exposed for the emitter and lit in proportion to it, so that every power looks alike.
float GetLightPreviewExposure(const world::Emission& emission);
float GetLightPreviewAmbientPower(const world::Emission& emission);

// A preview world of one's own that shows the material, with copies of all textures and images of `source`.
world::World MakeMaterialPreviewScene(const world::World& source, const world::Material& material);

}  // namespace materialpreview

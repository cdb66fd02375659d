#pragma once

#include "world/World.h"

// The small scenes in which materials and lights are shown. None knows what it will show: that goes into the entities
// of these names.
namespace materialpreview {

inline constexpr const char* kPreviewMaterialName = "Preview";
inline constexpr const char* kLightPreviewSphereName = "Light Preview Sphere";
inline constexpr const char* kLightPreviewScreenName = "Light Preview Screen";
inline constexpr const char* kIesPreviewLightName = "IES Preview Light";

// The light world's environment and exposure suit a material that emits with this power.
inline constexpr float kLightWorldEmissionPower = 1.5f;
inline constexpr float kLightWorldAmbientPower = 0.07f;
inline constexpr float kLightWorldExposure = -1;

// A sphere in a photo studio, before a transparent background.
world::World BuildStandardMaterialPreviewWorld();
// Open water under a low sun, over a floor that falls away from the viewer.
world::World BuildWaterMaterialPreviewWorld();
// A sphere and a screen, of which only one may be visible, in a dim room.
world::World BuildLightMaterialPreviewWorld();
// A grey wall and floor, lit by nothing but a spot light.
world::World BuildIesPreviewWorld();

}  // namespace materialpreview

#pragma once

#include <optional>
#include <string>

#include "SketchUpAPI/sketchup.h"
#include "world/sketchup/SketchUpMaterial.h"

namespace api {

std::string GetMaterialName(SUMaterialRef material);

world::SketchUpMaterial Convert(SUMaterialRef material);

// Repetitions per inch; (1, 1) when the host doesn't tell.
cgmath::Tuple2<float> GetTextureScale(SUTextureRef texture);
// With a copy of its pixels. Nothing when the host has no image that can be used.
std::optional<world::SketchUpTexture> CreateImageTexture(SUTextureRef texture);
// The texture that `getter` gives, or an empty one.
world::SketchUpTexture ReadTexture(SUResult (*getter)(SUMaterialRef, SUTextureRef*), SUMaterialRef material);

// Nothing for a classic material, and so for all of a host that knows no others. In versioned/.
std::optional<world::SketchUpPbrMaterial> ReadPbrMaterial(SUMaterialRef material);

}  // namespace api

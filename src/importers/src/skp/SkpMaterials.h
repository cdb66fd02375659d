#pragma once

#include "openskp/SkpModel.h"
#include "world/sketchup/SketchUpMaterial.h"

namespace importer {

// A texture that can't be decoded is logged, and leaves the material its colour.
world::SketchUpMaterial ConvertMaterial(const openskp::Material& material, world::SketchUpMaterialId id);

// Repetitions per inch.
cgmath::Tuple2<float> GetTextureScale(const openskp::Material& material);

}  // namespace importer

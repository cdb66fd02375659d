#pragma once

#include <optional>
#include <vector>

#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/sketchup/SketchUpMaterial.h"

namespace su {

// The standard material that looks like one of the host's. Its textures and images are new entities.
world::Material MakeRenderMaterial(world::World& world, const world::SketchUpMaterial& material);

// The colour texture, then those of the physically based part if there is one.
std::vector<const world::SketchUpTexture*> GetTextures(const world::SketchUpMaterial& material);

// The image of one of a material's own textures, with the host's pixels. These also go into the image cache, where a
// stored document finds them whether the file exists or not.
world::ImageData MakeImageData(const world::World& world, const world::SketchUpMaterial& material,
                               const world::SketchUpTexture& texture);

// For the faces that get the material from a group or component around them. Their texture coordinates are inches,
// while the host has scaled those of a painted face to its picture.
cgmath::Tuple2<float> GetInheritedTextureScale(const world::World& world, std::optional<util::UUID> material_id);

}  // namespace su

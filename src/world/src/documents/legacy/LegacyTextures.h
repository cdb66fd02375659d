#pragma once

#include "documents/legacy/LegacyConversion.h"
#include "scenegraph/Node.h"
#include "util/UUID.h"
#include "world/materials/Texture.h"

namespace world {

// Makes entities of the texture at an input and of all that feed it, and returns the id of the first; 0 when there is
// none. A node with several consumers becomes a texture for each. Throws past 100,000 textures in one document, and
// past 200 levels.
util::UUID ConvertLegacyTextureInput(const scenegraph::Node& node, scenegraph::InputId input,
                                     LegacyConversion& conversion);

// One image for each file, also for one that can't be loaded. `LoadImages` brings the pixels.
util::UUID GetOrCreateLegacyImageEntity(const scenegraph::Node& image_texture, LegacyConversion& conversion);

// Only composite transformations are taken over; a matrix, and null, is the identity.
Transform2D ConvertLegacyUvTransform(const scenegraph::Node& texture);
Transform3D ConvertLegacyTransform3D(const scenegraph::Node* transformation);

ColorSpace GetLegacyColorSpace(const scenegraph::Node& image_texture);
cgmath::RgbColor<float> GetLegacyColor(const scenegraph::Node& node);

}  // namespace world

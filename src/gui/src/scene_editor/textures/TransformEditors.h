#pragma once

#include "world/materials/Texture.h"

// Scale, translation and rotation of a texture. Each returns whether the user changed a value.
namespace gui {

// Component of a texture: the rows whose numbers move together.
struct TransformLockState {
  bool scale = true;
  bool translation = false;
};

bool Draw2DTransform(world::Transform2D& transform, TransformLockState& locks);
bool Draw3DTransform(world::Transform3D& transform, TransformLockState& locks);
bool DrawMappingTransform(world::ImageMapping& mapping, TransformLockState& locks);

}  // namespace gui

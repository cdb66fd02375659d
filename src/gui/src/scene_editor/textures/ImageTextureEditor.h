#pragma once

#include "widgets/SceneEditorLayout.h"
#include "world/Forward.h"
#include "world/materials/Texture.h"

// The image of a texture, how it is projected and how its pixels are read. True on a change.
namespace gui {

bool DrawImageTextureEditor(SceneEditorLayout& layout, world::World& world, world::Entity entity,
                            world::ImageTexture& texture);
bool DrawFloatImageTextureEditor(SceneEditorLayout& layout, world::World& world, world::Entity entity,
                                 world::FloatImageTexture& texture);

bool AddBlendRow(SceneEditorLayout& layout, world::BoxMapping& mapping);

}  // namespace gui

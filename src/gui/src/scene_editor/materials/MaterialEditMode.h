#pragma once

namespace gui {

// Component of a material: the panel under its buttons.
enum class MaterialEditMode { kTextureMapping, kProperties, kSave };

}  // namespace gui

#pragma once

#include <cstdint>
#include <set>
#include <string>

// Components with which a material's entity asks for something. They are gone once the work has begun; its handle is
// then among the entity's TaskHandlesComponent.
namespace world {

// Renders a small picture of the material, which becomes the entity's thumbnail.
struct MaterialPreviewRequest {};

// Context value, made by the main window: whether the editor offers such pictures.
enum class MaterialPreviewMode : std::uint32_t { kEnabled = 0, kDisabled = 1 };

// Puts the material, as it is now, into the user's library.
struct MaterialSaveRequest {
  std::string material_name;
  std::string author_name;
  std::string category;
  std::set<std::string> tags;
};

}  // namespace world

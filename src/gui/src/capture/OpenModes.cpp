#include "capture/OpenModes.h"

#include <nlohmann/json.hpp>
#include <optional>
#include <string_view>

#include "scene_editor/materials/MaterialEditMode.h"
#include "scene_editor/materials/MaterialProperties.h"
#include "scene_editor/materials/NormalMapEditor.h"
#include "scene_editor/textures/TextureEditor.h"
#include "world/World.h"
#include "world/documents/Json.h"

namespace gui {
namespace {

// Returns whether it is new.
template <class Tag>
bool AddTag(world::Entity entity) {
  if (entity.Has<Tag>()) return false;
  entity.Emplace<Tag>();
  return true;
}

// Inputs are named as in the scene document.
std::optional<world::Entity> FindTexture(world::World& world, const world::Material& material,
                                         const std::string& input) {
  const nlohmann::json json = material;
  const std::string key = input + "_id";
  std::optional<world::Entity> texture;
  for (const char* place : {"", "/data/data", "/normal_map"}) {
    const nlohmann::json::json_pointer pointer = nlohmann::json::json_pointer(place) / key;
    if (json.contains(pointer)) texture = world.GetByUUID(json[pointer].get<util::UUID>());
  }
  return texture;
}

}  // namespace

bool ApplyOpenModes(world::World& world, world::Entity material, const std::vector<std::string>& modes) {
  constexpr std::string_view kTexture = "texture:";

  auto& edit_mode = material.GetOrEmplace<MaterialEditMode>(MaterialEditMode::kProperties);
  const MaterialEditMode mode_before = edit_mode;
  bool opened = false;
  for (const std::string& mode : modes) {
    if (mode == "save") edit_mode = MaterialEditMode::kSave;
    if (mode == "texture-mapping") edit_mode = MaterialEditMode::kTextureMapping;
    if (mode == "advanced") opened |= AddTag<DrawPbrAdvancedOpen>(material);
    if (mode == "normal-map") opened |= AddTag<DrawNormalEditorOpen>(material);
    if (!mode.starts_with(kTexture)) continue;
    const auto texture = FindTexture(world, material.Get<world::Material>(), mode.substr(kTexture.size()));
    if (texture) opened |= AddTag<DrawTextureEditorOpen>(*texture);
  }
  return opened || edit_mode != mode_before;
}

}  // namespace gui

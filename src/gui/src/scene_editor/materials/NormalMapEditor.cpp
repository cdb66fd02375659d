/*
 * Draws the section for a material's normal map, either compact or as an open panel. The image
 * belongs to a texture entity that the material refers to by UUID, while strength, format and the
 * switch lie in the material's NormalMap. The buttons are handled first, so the view below already
 * shows their effect. AskForImage merely prepares the entity and leaves a request for the file
 * dialog on it.
 */
#include "scene_editor/materials/NormalMapEditor.h"

#include "images/NormalMapOwner.h"
#include "main_window/PanelRequests.h"
#include "scene_editor/CaptureSubject.h"
#include "scene_editor/FieldRows.h"
#include "scene_editor/Tags.h"
#include "scene_editor/textures/ImageBlock.h"
#include "scene_editor/textures/ImageTextureEditor.h"
#include "scene_editor/textures/InputButtons.h"
#include "widgets/ReadOnlyFields.h"
#include "widgets/Text.h"
#include "world/Find.h"
#include "world/World.h"
#include "world/images/ImageData.h"
#include "world/materials/MaterialFields.h"
#include "world/materials/TextureInputs.h"

namespace gui {
namespace {

constexpr EnumOption kFormats[] = {{world::NormalMapType::kDirectX, "DirectX"},
                                   {world::NormalMapType::kOpenGL, "OpenGL"}};

// The reference points into the entity's component, so use it right away and don't store it.
struct NormalTexture {
  world::Entity entity;
  world::ImageTexture& data;
};

// A texture of another kind counts as none.
std::optional<NormalTexture> FindTexture(world::World& world, const world::NormalMap& normal_map) {
  // The id may lead to nothing, to an entity without a texture or to another kind of texture. Each
  // step passes on null, so these cases end alike.
  const auto entity = world.GetByUUID(normal_map.normal_id);
  auto* texture = entity ? entity->TryGet<world::Texture>() : nullptr;
  auto* data = texture ? std::get_if<world::ImageTexture>(&texture->data) : nullptr;
  return data ? std::optional(NormalTexture{*entity, *data}) : std::nullopt;
}

void AskForImage(world::World& world, world::Entity material) {
  // It becomes an image texture with the file.
  world::NormalMap& normal_map = material.Get<world::Material>().normal_map;
  // An existing texture is used again unless it has single values. Otherwise, or when the id leads
  // nowhere, a constant texture is made to carry the request.
  const auto existing = world::FindWith<world::Texture>(world, normal_map.normal_id);
  const bool takes_colors = existing && !HasSingleValues(existing->Get<world::Texture>());
  const world::Entity texture = takes_colors ? *existing : world::CreateConstantTextureEntity(world, {});
  texture.GetOrEmplace<RequestImageOpenDialog>();
  // Ties the texture to this material, replacing an owner noted earlier.
  texture.EmplaceOrReplace<NormalMapOwner>(material.Get<util::UUID>());
  normal_map.normal_id = texture.Get<util::UUID>();
}

bool AddSettings(SceneEditorLayout& layout, world::NormalMap& normal_map) {
  bool changed = layout.AddFloatSlider(
      Slider("Strength", normal_map, &world::NormalMap::strength,
             "How pronounced the surface detail appears. Higher values create more dramatic bumps and grooves."));
  changed |= layout.AddRadioGroup(
      {"Format", kFormats, &normal_map.type,
       "Normal map format. OpenGL (Y+) is most common. Use DirectX (Y-) if the bumps appear inverted."});
  return changed;
}

// Without an image the settings stay hidden even if the normal map is enabled, as they would have
// nothing to act on.
bool DrawClosed(world::World& world, SceneEditorLayout& layout, world::NormalMap& normal_map) {
  const auto texture = FindTexture(world, normal_map);
  const auto image = texture ? world::FindWith<world::ImageData>(world, texture->data.image_id) : std::nullopt;
  if (!image) {
    DrawReadOnlyTextBox("No texture configured");
    return false;
  }
  DrawCompactImage(*image);
  return normal_map.enabled && AddSettings(layout, normal_map);
}

bool DrawPanel(world::World& world, world::Entity material, world::NormalMap& normal_map) {
  const Card panel;
  SceneEditorLayout layout;
  bool changed = false;
  if (const auto texture = FindTexture(world, normal_map)) {
    changed = DrawImageTextureEditor(layout, world, texture->entity, texture->data);
    // The image settings belong to the texture entity, so that one is marked here. The result is
    // returned as well, which also marks the material.
    if (changed) texture->entity.MarkDirty();
  } else {
    DrawWrappedText("No image loaded for the normal map texture.");
    if (ImGui::Button("Load Image")) AskForImage(world, material);
  }
  if (!normal_map.enabled) return changed;
  layout.AddHeader("Normal Map Settings");
  return AddSettings(layout, normal_map) || changed;
}

}  // namespace

bool DrawNormalMapEditor(world::World& world, world::Entity material, SceneEditorLayout& layout) {
  if (material.Has<DrawNormalEditorOpen>()) MarkCaptureSubject(world);
  const SceneEditorLayout::Section section(layout, "Normal Map");
  world::NormalMap& normal_map = material.Get<world::Material>().normal_map;
  DrawLabel("Image");
  const auto [open, reset, load] = DrawInputButtons(
      {.open = material.Has<DrawNormalEditorOpen>(),
       .clear_label = "Reset",
       .load_tooltip = "Load a normal map image (usually blue/purple colored images that encode surface direction)."});
  SetTag<DrawNormalEditorOpen>(material, open);
  // Assigns defaults to the same object, so the reference stays valid for the lines below.
  if (reset) normal_map = {};
  if (load) AskForImage(world, material);
  // The reset is joined last, because the chosen view has to be drawn in any case.
  return (open ? DrawPanel(world, material, normal_map) : DrawClosed(world, layout, normal_map)) || reset;
}

}  // namespace gui

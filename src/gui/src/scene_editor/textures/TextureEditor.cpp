/*
 * Draws the editor for a texture input and, by recursion, for the inputs nested in it.
 * DrawTextureEditor shows the label and buttons, then visits the texture's data with CompactEditor
 * for a closed input or NestedEditor for an open one. Pattern kinds hold UUIDs of other textures
 * and draw them through AddTextureEditor, which leads back to DrawTextureEditor. Each level passes
 * its params as the user of the next, and that chain stops endless nesting. A change is returned
 * upwards, so the open textures above are marked dirty too.
 */
#include "scene_editor/textures/TextureEditor.h"

#include <utility>

#include "main_window/PanelRequests.h"
#include "scene_editor/Tags.h"
#include "scene_editor/textures/ImageBlock.h"
#include "scene_editor/textures/ImageTextureEditor.h"
#include "scene_editor/textures/InputButtons.h"
#include "scene_editor/textures/TransformEditors.h"
#include "widgets/ReadOnlyFields.h"
#include "widgets/Text.h"
#include "world/Find.h"
#include "world/World.h"
#include "world/images/ImageData.h"
#include "world/materials/TextureInputs.h"

namespace gui {
namespace {

using enum world::TextureType;

// Must have as many entries as kValueKinds. DrawPanel picks one of the two with ?:, and arrays of
// different lengths would decay to pointers there and lose their size.
constexpr EnumOption kColorKinds[] = {
    {kCheckers, "Checkerboard"}, {kImage, "Image"}, {kMix, "Mix"}, {kPerlinNoise, "Noise"}, {kConstant, "Color"}};
constexpr EnumOption kValueKinds[] = {{kFloatCheckers, "Checkerboard"},
                                      {kFloatImage, "Image"},
                                      {kFloatMix, "Mix"},
                                      {kFloatPerlinNoise, "Noise"},
                                      {kFloatConstant, "Value"}};

// The rest of a closed input's line, for each kind.
struct CompactEditor {
  world::World& world;

  bool operator()(world::ConstantTexture& texture) const { return DrawRGB({"##color", &texture.rgb.r}); }
  bool operator()(world::FloatConstantTexture& texture) const {
    return DrawPercentageSlider({"##percentage", &texture.value});
  }
  bool operator()(world::ImageTexture& texture) const { return ShowImage(texture.image_id); }
  bool operator()(world::FloatImageTexture& texture) const { return ShowImage(texture.image_id); }
  template <bool kFloat>
  bool operator()(world::BaseCheckersTexture<kFloat>&) const {
    // Patterns have no single value to edit on one line, so they show their name and never report
    // a change.
    return ShowText("Checkerboard");
  }
  template <bool kFloat>
  bool operator()(world::BaseNoiseTexture<kFloat>&) const {
    return ShowText("Noise");
  }
  template <bool kFloat>
  bool operator()(world::BaseMixTexture<kFloat>&) const {
    return ShowText("Mix");
  }

  // The image is looked up by ID on each draw, so an ID that no longer leads to an image shows as
  // text. Choosing another image is left to the load button.
  bool ShowImage(util::UUID id) const {
    const auto image = world::FindWith<world::ImageData>(world, id);
    if (!image) return ShowText("No image");
    DrawCompactImage(*image);
    return false;
  }
  static bool ShowText(const char* text) {
    DrawReadOnlyTextBox(text);
    return false;
  }
};

// The rows of an open panel, for each kind.
struct NestedEditor {
  SceneEditorLayout& layout;
  // A reference, because AddInput passes its address on as the next level's user. It has to
  // outlive the drawing of all nested panels.
  const TextureEditorParams& params;

  bool operator()(world::ConstantTexture& texture) const {
    return layout.AddRGB({"Color", &texture.rgb.r, "RGB color"});
  }
  bool operator()(world::FloatConstantTexture& texture) const {
    return layout.AddPercentageSlider({"Value", &texture.value, "Value"});
  }
  bool operator()(world::ImageTexture& texture) const {
    return DrawImageTextureEditor(layout, params.world, *params.entity, texture);
  }
  bool operator()(world::FloatImageTexture& texture) const {
    return DrawFloatImageTextureEditor(layout, params.world, *params.entity, texture);
  }

  template <bool kFloat>
  bool operator()(world::BaseCheckersTexture<kFloat>& texture) const {
    // Inputs are separate entities, so an edit inside one does not alter this texture's own
    // fields. It is still reported as a change here, which marks this texture dirty as well.
    bool changed = AddInput("Even Texture", texture.even_texture_id,
                            "The texture/color used for one set of squares in the checkerboard.");
    changed |= AddInput("Odd Texture", texture.odd_texture_id,
                        "The texture/color used for the alternate squares in the checkerboard.");
    layout.AddHeader("Transformation");
    changed |= Draw2DTransform(texture.uv_transform, GetLocks());
    return changed;
  }

  template <bool kFloat>
  bool operator()(world::BaseNoiseTexture<kFloat>& texture) const {
    bool changed = AddInput("Color A", texture.texture_a_id, "The color/texture used for low noise values.");
    changed |= AddInput("Color B", texture.texture_b_id, "The color/texture used for high noise values.");
    changed |= layout.AddIntSlider({"Frequency", &texture.frequency, 1, 16,
                                    "Scale of the noise pattern. Higher values create smaller, more detailed noise."});
    changed |= layout.AddFloatSlider(
        {"Roughness", &texture.roughness, 0, 1,
         "How much fine detail is added to the noise. Higher values create more complex, layered noise."});
    layout.AddHeader("UVW Transformation");
    changed |= Draw3DTransform(texture.uvw_transform, GetLocks());
    return changed;
  }

  template <bool kFloat>
  bool operator()(world::BaseMixTexture<kFloat>& texture) const {
    bool changed =
        AddInput("Color A", texture.texture_a_id, "The first texture in the blend. Shown when Blend Amount is 0.");
    changed |=
        AddInput("Color B", texture.texture_b_id, "The second texture in the blend. Shown when Blend Amount is 1.");
    changed |= layout.AddFloatSlider(
        {"Blend Amount", &texture.blend_amount, 0, 1,
         "How much of each texture to use. 0 = 100% Color A, 1 = 100% Color B, 0.5 = equal mix."});
    return changed;
  }

  // Links the new params to these ones, which is what lets IsRepeat walk up through the open
  // panels.
  bool AddInput(const char* label, util::UUID id, const char* tooltip) const {
    return layout.AddTextureEditor({label, params.world, params.world.GetByUUID(id), tooltip, &params});
  }
  // The locks belong to the texture entity, so each texture keeps its own.
  TransformLockState& GetLocks() const { return params.entity->GetOrEmplace<TransformLockState>(); }
};

// A file may hold a pattern that is its own input.
bool IsRepeat(const TextureEditorParams& params) {
  // Starts at the user, as the params would always match themselves. If mix M has M as its Color
  // A, the outer call finds no match and may open, while the inner one finds M one step up. A
  // longer loop, A to B to A, is caught two steps up.
  for (const TextureEditorParams* user = params.user; user; user = user->user) {
    if (user->entity == params.entity) return true;
  }
  return false;
}

bool DrawPanel(const TextureEditorParams& params, world::Texture& texture) {
  const Card panel;
  SceneEditorLayout layout;
  // The combo edits a copy, because texture.type has to change together with the data, which Init
  // does.
  world::TextureType type = texture.type;
  const bool switched = layout.AddCombo({"Texture Type", world::HasSingleValues(texture) ? kValueKinds : kColorKinds,
                                         &type, "Select the type of texture used for this input."});
  const bool needs_file = type == kImage || type == kFloatImage;
  // An image kind needs a file first, so only the dialog is requested. The texture keeps its
  // present kind, and the combo shows that again on the next frame.
  if (switched && needs_file) {
    params.entity->GetOrEmplace<RequestImageOpenDialog>();
  } else if (switched) {
    // Must come before the visit below: replacing the data during it would destroy the object the
    // rows refer to. This way the rows already belong to the new kind.
    texture.Init(type, params.world);
  }
  // The visit stands left of || so that the rows are drawn even when the kind has just been
  // switched.
  return std::visit(NestedEditor{layout, params}, texture.data) || (switched && !needs_file);
}

}  // namespace

bool DrawTextureEditor(TextureEditorParams&& params) {
  auto* texture = params.entity ? params.entity->TryGet<world::Texture>() : nullptr;
  if (!texture) return false;

  const world::Entity entity = *params.entity;
  // Sibling inputs use the same button IDs, such as ###Edit, and the label keeps them apart.
  const ScopedId id(params.label);
  DrawLabel(params.label, params.tooltip);
  // It has no buttons: they would change the texture under the panel that is being drawn.
  if (IsRepeat(params)) {
    ImGui::SetNextItemWidth(-FLT_MIN);
    // A texture that repeats has inputs, so it is a checkerboard, noise or mix, and this line is
    // only its name.
    return std::visit(CompactEditor{params.world}, texture->data);
  }

  const auto [open, clear, load] = DrawInputButtons({.open = entity.Has<DrawTextureEditorOpen>(),
                                                     .clear_label = "Clear",
                                                     .load_tooltip = "Load an image for this texture input."});
  // The open state is stored on the entity, so a texture used by several inputs opens and closes
  // in all of them.
  SetTag<DrawTextureEditorOpen>(entity, open);
  if (load) entity.GetOrEmplace<RequestImageOpenDialog>();
  // Keeps the sort of texture: single values become 0, colors become black. The entity and its
  // UUID stay, so whatever refers to this input remains linked.
  if (clear) {
    *texture = world::HasSingleValues(*texture) ? world::Texture(world::FloatConstantTexture{0})
                                                : world::Texture(world::ConstantTexture{{0, 0, 0}});
  }

  // Reads the data after a possible clear, so the constant that replaced it is drawn in the same
  // frame.
  const bool edited = open ? DrawPanel(params, *texture) : std::visit(CompactEditor{params.world}, texture->data);
  // A load request alone is not a change, so it neither marks the entity nor returns true.
  if (clear || edited) entity.MarkDirty();
  return clear || edited;
}

bool SceneEditorLayout::AddTextureEditor(TextureEditorParams&& params) {
  // An input without an entity takes no room at all, not even the spacing.
  if (!params.entity) return false;
  const bool changed = DrawTextureEditor(std::move(params));
  AddSpacing();
  return changed;
}

}  // namespace gui

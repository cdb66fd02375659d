/*
 * Draws the rows of a color or float image texture: the image itself, its projection, and how its
 * pixels are read. Without an image, only an offer to load one appears and the other rows are
 * skipped. Loading and reloading are not done here but requested with components on the texture's
 * entity. Most settings are written straight into the texture, while the mapping is edited as a
 * copy and handed back through world functions.
 */
#include "scene_editor/textures/ImageTextureEditor.h"

#include <array>

#include "main_window/PanelRequests.h"
#include "scene_editor/textures/ImageBlock.h"
#include "scene_editor/textures/TransformEditors.h"
#include "widgets/Text.h"
#include "world/Find.h"
#include "world/World.h"
#include "world/images/ImageData.h"
#include "world/images/ImageLoadRequest.h"
#include "world/materials/ImageMapping.h"

namespace gui {
namespace {

using world::Channel;
using world::ColorSpace;
using world::TextureMapping;
using world::WrapMode;

constexpr EnumOption kMappings[] = {{TextureMapping::kUV, "UV"}, {TextureMapping::kBox, "Tri-Planar"}};
constexpr EnumOption kColorSpaces[] = {
    {ColorSpace::kAuto, "Auto"}, {ColorSpace::kLinear, "Linear"}, {ColorSpace::kSRGB, "sRGB"}};
constexpr EnumOption kWrapModes[] = {
    {WrapMode::kRepeat, "Repeat"}, {WrapMode::kBlack, "Black"}, {WrapMode::kClamp, "Clamp to Border"}};
constexpr EnumOption kChannels[] = {{Channel::kRed, "Red"},
                                    {Channel::kGreen, "Green"},
                                    {Channel::kBlue, "Blue"},
                                    {Channel::kAlpha, "Alpha"},
                                    {Channel::kLuminance, "Luminance"}};

// Returns whether there is an image.
bool DrawImageOrOffer(world::World& world, world::Entity entity, util::UUID image_id) {
  const auto image = world::FindWith<world::ImageData>(world, image_id);
  bool reload = false;
  bool new_image = false;
  if (image) {
    DrawImage(world, *image, reload, new_image);
  } else {
    DrawWrappedText("No image loaded for the image texture.");
    new_image = ImGui::Button("Load Image");
  }
  // The request is a component, so asking again while one is pending adds no second one. Neither
  // request counts as a change of the texture.
  if (reload) entity.GetOrEmplace<world::ReloadImageTexture>();
  if (new_image) entity.GetOrEmplace<RequestImageOpenDialog>();
  return image.has_value();
}

bool AddMappingRows(SceneEditorLayout& layout, world::Entity entity, const world::ImageMapping& mapping) {
  layout.AddHeader("Texture Projection");
  // A local copy for the radio group to write to. The mapping itself changes kind only through
  // SwitchImageMapping.
  TextureMapping kind = world::GetMappingKind(mapping);
  const bool switched = layout.AddRadioGroup(
      {"Mapping", kMappings, &kind,
       "UV uses mesh UV coordinates. Tri-Planar projects from 3 axes (good for objects without UVs)."});
  if (switched) world::SwitchImageMapping(entity, kind);

  // Copied after the switch, so that a mapping the switch replaced in place is not overwritten
  // below by an older copy. The rows edit this copy, and nothing reaches the entity unless one of
  // them reports a change.
  world::ImageMapping edited = mapping;
  auto* box = std::get_if<world::BoxMapping>(&edited);
  // Points into the copy, so the slider edits that. For a UV mapping box is null, and && skips the
  // row.
  bool changed = box && AddBlendRow(layout, *box);
  layout.AddHeader(box ? "Tri-Planar Transform" : "Transformation");
  // The |= still draws these rows when the blend has just changed. The lock state is a component
  // on the entity, so it lasts from frame to frame.
  changed |= DrawMappingTransform(edited, entity.GetOrEmplace<TransformLockState>());
  if (changed) world::SetImageMapping(entity, edited);
  return switched || changed;
}

// Works for both texture types because they share the member names used here. The widgets below
// get pointers into the texture and write to it directly, so the result is the caller's only sign
// of an edit.
template <class Texture>
bool AddSharedRows(SceneEditorLayout& layout, world::Entity entity, Texture& texture) {
  bool changed = AddMappingRows(layout, entity, texture.mapping);
  layout.AddHeader("Image Settings");
  changed |= layout.AddCombo({"Color Space", kColorSpaces, &texture.color_space,
                              "How the image colors are encoded. Auto usually works. Use sRGB for photos/color images, "
                              "Linear for data maps (normal, roughness)."});
  changed |= layout.AddCombo({"Wrap Mode", kWrapModes, &texture.wrap_mode,
                              "What happens when the texture repeats: Repeat = tile the image seamlessly, Black = "
                              "black outside bounds, Clamp = stretch the edge pixels."});
  changed |= layout.AddBool(
      {"Invert", &texture.invert,
       "Flip the texture values (white becomes black, black becomes white). Useful for inverting masks."});
  return changed;
}

// Expects a mode other than kNone, which the caller checks: whatever is not kShift is shown as
// "Tint".
void AddColorization(SceneEditorLayout& layout, const world::ColorizeParams& colorize) {
  layout.AddHeader("SketchUp Colorization");
  layout.AddImmutableText("Mode", colorize.mode == world::ColorizeMode::kShift ? "Shift" : "Tint",
                          "How SketchUp colorizes this texture. Shift adjusts the existing colors, Tint replaces them "
                          "with the chosen color.");
  layout.AddSpacing();

  DrawLabel("HLS Deltas");
  ImGui::SameLine();
  ImGui::TextDisabled("(H, S, L)");
  SetTooltipIfAny(
      "Color adjustments from SketchUp (Hue, Saturation, Lightness). These are read-only and match the colorization "
      "applied in SketchUp.");
  // InputFloat3 needs three floats in a row, in the order of the "(H, S, L)" label. As this is a
  // copy, the widget has no way to alter the parameters.
  std::array deltas = {colorize.hls_delta.hue, colorize.hls_delta.saturation, colorize.hls_delta.lightness};
  // Disables widgets until the end of the function, so an editable row must not be added below it.
  const ScopedDisabled disabled;
  ImGui::SetNextItemWidth(-FLT_MIN);
  ImGui::InputFloat3("##hls_deltas", deltas.data(), "%.2f");
  layout.AddSpacing();
}

}  // namespace

bool DrawImageTextureEditor(SceneEditorLayout& layout, world::World& world, world::Entity entity,
                            world::ImageTexture& texture) {
  // False even if "Load Image" was just pressed, since the texture itself has not changed yet.
  if (!DrawImageOrOffer(world, entity, texture.image_id)) return false;
  const bool changed = AddSharedRows(layout, entity, texture);
  if (texture.colorize_params.mode != world::ColorizeMode::kNone) AddColorization(layout, texture.colorize_params);
  return changed;
}

bool DrawFloatImageTextureEditor(SceneEditorLayout& layout, world::World& world, world::Entity entity,
                                 world::FloatImageTexture& texture) {
  if (!DrawImageOrOffer(world, entity, texture.image_id)) return false;
  // The shared rows come first, then the two that only a float texture has. Each result is joined
  // with |=, so a change in one row never keeps the next from being drawn in that frame.
  bool changed = AddSharedRows(layout, entity, texture);
  changed |= layout.AddPercentageSlider(
      {"Multiplier", &texture.multiplier, "Multiplies the texture values. Useful for controlling texture intensity."});
  changed |= layout.AddCombo({"Channel", kChannels, &texture.channel,
                              "Which color channel to use: Red, Green, Blue, Alpha, or Luminance (brightness)."});
  return changed;
}

// Takes the mapping alone, without a texture or entity, so the caller has to store the edited
// value, as AddMappingRows does.
bool AddBlendRow(SceneEditorLayout& layout, world::BoxMapping& mapping) {
  return layout.AddPercentageSlider(
      {"Blend", &mapping.blend,
       "Controls sharpness of transitions between projection axes. 0% = sharp edges, 100% = smooth blend."});
}

}  // namespace gui

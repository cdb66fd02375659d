/*
 * Draws the environment page in immediate mode and edits the component in place.
 * DrawEnvironmentEditor picks the entity, DrawEnvironment draws the row for the type and then lets
 * std::visit choose the DrawSettings overload for the data now held. Each drawing function returns
 * whether the user changed something, and these answers end in a single MarkDirty. A change of
 * type goes through SwitchEnvironment, which can refuse. Two tracking values in the world's
 * context decide which notices appear and which parts of the sky can be edited.
 */
#include "asset_manager/AssetDrag.h"
#include "main_window/PanelRequests.h"
#include "scene_editor/EnvironmentKinds.h"
#include "scene_editor/FieldRows.h"
#include "scene_editor/Pages.h"
#include "scene_editor/ScrollRegion.h"
#include "scene_editor/TaskBar.h"
#include "thumbnails/Thumbnail.h"
#include "widgets/Buttons.h"
#include "widgets/ReadOnlyFields.h"
#include "widgets/Text.h"
#include "world/Find.h"
#include "world/images/ImageData.h"
#include "world/images/ImageLoadRequest.h"
#include "world/scene/EnvironmentFields.h"
#include "world/scene/SkyPresets.h"
#include "world/sketchup/SketchUpEnvironment.h"
#include "world/sketchup/SketchUpShadows.h"

namespace gui {
namespace {

using world::ColorEnvironment;
using world::EnvironmentData;
using world::EnvironmentType;
using world::NishitaSky;
using world::SkyPresets;
using world::TextureEnvironment;

constexpr EnumOption kTypes[] = {
    {EnvironmentType::kColor, "Color"}, {EnvironmentType::kTexture, "HDRI"}, {EnvironmentType::kProceduralSky, "Sky"}};

// The order counts: kWeatherPresets takes the first five entries, so Custom and the weather
// presets have to stay ahead of the three that set the sun elevation.
constexpr EnumOption kSkyPresets[] = {{SkyPresets::Type::kCustom, "Custom"},
                                      {SkyPresets::Type::kClear, "Clear"},
                                      {SkyPresets::Type::kHazy, "Hazy"},
                                      {SkyPresets::Type::kOvercast, "Overcast"},
                                      {SkyPresets::Type::kSoftLight, "Soft Light"},
                                      {SkyPresets::Type::kGoldenHour, "Golden Hour"},
                                      {SkyPresets::Type::kSunset, "Sunset"},
                                      {SkyPresets::Type::kBlueHour, "Blue Hour"}};
// Those that leave the sun where it is.
constexpr auto kWeatherPresets = std::span(kSkyPresets).first<5>();

// A context that has no Tracking value counts as off, just like one whose value is disabled.
template <class Tracking>
bool IsOn(const world::World& world) {
  const auto* tracking = world.ctx().find<Tracking>();
  return tracking && tracking->enabled;
}

// The glyph's code point lies in Unicode's private use area, so it shows only with a font that
// defines it.
void AddTrackingNotice(SceneEditorLayout& layout, const char* text) {
  ImGui::TextUnformatted("\uE06D");
  ImGui::SameLine();
  DrawWrappedText(text);
  layout.AddSpacing();
}

// The first HDRI comes with its file only, for which the user is asked.
bool SwitchType(world::World& world, world::Entity entity, EnvironmentType type) {
  if (!SwitchEnvironment(world, entity, type)) {
    // The environment is still as it was, so false keeps the caller from marking a change. The
    // request sits on the environment entity, as there may be no image entity yet.
    entity.GetOrEmplace<RequestImageOpenDialog>();
    return false;
  }
  entity.Remove<world::ImageLoadInProgress>();  // of an HDRI that was chosen before
  return true;
}

bool DrawType(world::World& world, SceneEditorLayout& layout, world::Entity entity) {
  const SceneEditorLayout::Section section(layout);
  auto& environment = entity.Get<EnvironmentData>();
  // The control edits a copy, as SwitchEnvironment has to write the real type together with its
  // data. If Color is active and HDRI is clicked before a file was ever chosen, the copy says HDRI
  // but environment.type stays Color, and the next frame shows Color again.
  EnvironmentType type = environment.type;
  bool changed = layout.AddSegmentedControl(
                     {"Environment Type", kTypes, &type, "Select between different Lumentide environment types."}) &&
                 SwitchType(world, entity, type);

  // Looks at the environment's own type and not at the clicked copy, so a refused switch to HDRI
  // shows no notice.
  if (environment.type == EnvironmentType::kTexture && IsOn<world::SketchUpEnvironmentTracking>(world)) {
    AddTrackingNotice(layout, "Tracking SketchUp Environment");
  }
  if (!environment.enabled) {
    DrawWrappedText("The environment is off: it's black and lights nothing.");
    // The chained assignment turns the environment on and reports the change in one go.
    if (ImGui::Button("Turn On")) changed = environment.enabled = true;
    layout.AddSpacing();
  }
  // With |= the row is drawn even if something above has changed. A short-circuiting || would
  // leave it out for that frame.
  changed |= layout.AddBool(
      {"Transparent", &environment.transparent,
       "Make the background environment transparent, useful for compositing the render on top of an existing image."});
  return changed;
}

// The world goes unused here; the parameter gives the three overloads the same shape, so that one
// std::visit call fits them.
bool DrawSettings(world::World&, SceneEditorLayout& layout, ColorEnvironment& color) {
  const SceneEditorLayout::Section section(layout);
  bool changed = layout.AddFloatSlider(Slider("Power", color, &ColorEnvironment::power,
                                              "Brightness multiplier for the environment. Higher values make the "
                                              "environment brighter and contribute more light to the scene.",
                                              kLogarithmic));
  changed |= layout.AddRGB(
      {"Environment Color", &color.rgb.r, "The background color that also provides ambient lighting to the scene."});
  return changed;
}

void AddHdriFile(SceneEditorLayout& layout, world::Entity image) {
  const auto& data = image.Get<world::ImageData>();
  const auto* thumbnail = image.TryGet<thumbnails::Thumbnail>();
  // The preview needs the thumbnail component, a texture in it and image data other than
  // std::monostate. If one is missing, the path row is drawn alone.
  if (thumbnail && thumbnail->texture && !std::holds_alternative<std::monostate>(data.image)) {
    const cgmath::Size<int>& pixels = thumbnail->texture->GetSize();
    const float width = ImGui::GetContentRegionAvail().x;
    // Keeps the proportions of the picture at full width: a texture of 512 by 256 pixels in a
    // region 300 wide becomes 150 high.
    const float height = width * static_cast<float>(pixels.height) / static_cast<float>(pixels.width);
    DrawThumbnail(thumbnail->texture, {width, height}, 0);
  }

  constexpr const char* kOpen = "Open…";
  const float gap = ImGui::GetStyle().ItemInnerSpacing.x;
  DrawLabel("HDRI Path",
            "Location of the HDRI (High Dynamic Range Image) file. HDRIs provide realistic lighting and reflections "
            "from real-world photographs.");
  // ImGui reads a negative width as the space to leave free on the right. The button and the gap
  // fit exactly there, so the row ends at the edge of the region.
  ImGui::SetNextItemWidth(-GetButtonWidth(kOpen) - gap);
  DrawImagePathField(data.GetCacheKey());
  ImGui::SameLine(0, gap);
  // Here the request goes to the image entity, unlike in SwitchType, because this file replaces
  // that of an existing image.
  if (ImGui::Button(kOpen)) image.GetOrEmplace<RequestImageOpenDialog>();
  layout.AddSpacing();
}

bool DrawSettings(world::World& world, SceneEditorLayout& layout, TextureEnvironment& hdri) {
  const SceneEditorLayout::Section section(layout);
  // If no entity with image data has this id, the preview and the path row are missing, but power
  // and rotation can still be edited.
  if (const auto image = world::FindWith<world::ImageData>(world, hdri.image_id)) AddHdriFile(layout, *image);

  const bool changed = layout.AddFloatSlider(
      Slider("Power", hdri, &TextureEnvironment::power,
             "Brightness multiplier. Increase to make the HDRI lighting brighter, decrease to dim it.", kLogarithmic));
  // The slider works on a whole number, and the float is written only after an edit. A stored
  // rotation of 12.4 shows as 12 and stays 12.4 until the user moves the slider.
  int degrees = ToWholeNumber(hdri.transform.rotation.z);
  const bool rotated = layout.AddIntSlider(Slider(
      "Rotation", degrees, world::kHdriRotationRange, "°",
      "Rotates the environment horizontally. Use this to position the sun or key light source where you want it."));
  if (rotated) hdri.transform.rotation.z = static_cast<float>(degrees);
  return changed || rotated;
}

SkyPresets::Type AddSkyPresetRow(SceneEditorLayout& layout, const NishitaSky& sky, bool tracking) {
  // The selection isn't stored anywhere; it is worked out anew from the sky's values in each
  // frame, which is why editing a value can change it.
  const SkyPresets::Type preset = SkyPresets::Resolve(sky);
  if (tracking) {
    // The shorter list has no entry for a preset that sets the sun elevation. If the tracked sun
    // happens to make the sky match Sunset, for example, the row shows Custom instead.
    return AddPresetRow(layout, "Preset", kWeatherPresets,
                        SkyPresets::SetsSunElevation(preset) ? SkyPresets::Type::kCustom : preset,
                        "Sets the haze and the sun for a kind of weather and keeps the sun position. The time-of-day "
                        "presets appear when the sky doesn't follow the SketchUp sun.");
  }
  return AddPresetRow(layout, "Preset", kSkyPresets, preset,
                      "Sets the haze and the sun for a kind of weather or a time of day. The weather presets keep the "
                      "sun position, Golden Hour, Sunset and Blue Hour also set the sun elevation. Editing a value "
                      "changes the selection to Custom.");
}

bool DrawSky(SceneEditorLayout& layout, NishitaSky& sky, bool tracking) {
  const SceneEditorLayout::Section section(layout);
  // The preset is applied before the other rows of the sky are drawn, so that they show its values
  // in the same frame. In a frame without a choice the row returns Custom, which applies nothing.
  bool changed = SkyPresets::Apply(sky, AddSkyPresetRow(layout, sky, tracking));
  changed |= layout.AddFloatSlider(
      Slider("Power", sky, &NishitaSky::power, "Overall brightness multiplier for the sky and sun.", kLogarithmic));
  changed |= layout.AddBool({"Ground", &sky.ground,
                             "Shows a ground below the horizon, lit by the sun and the sky, instead of black. It also "
                             "lights the scene from below, like a real ground."});
  return changed;
}

bool DrawSun(SceneEditorLayout& layout, NishitaSky& sky, bool tracking) {
  const SceneEditorLayout::Section section(layout, "Sun");
  if (tracking) AddTrackingNotice(layout, "Tracking SketchUp Sun");
  bool changed = layout.AddBool({"Sun Disk", &sky.sun_disk, "Enable or disable the visible sun disk in the sky."});
  // Without the disk its two rows are hidden, but their values stay in the sky and are back when
  // the disk is turned on again.
  if (sky.sun_disk) {
    changed |= layout.AddFloatSlider(
        Slider("Sun Size", sky, &NishitaSky::sun_size_degrees, "Angular diameter of the sun disk in degrees."));
    changed |= layout.AddFloatSlider(
        Slider("Sun Intensity", sky, &NishitaSky::sun_intensity,
               "Strength of the sun against the sky. Lower values give softer, lighter shadows, higher values harsh, "
               "high-contrast sunlight. Power changes the sun and the sky together."));
  }

  // Lasts until the end of the function and so covers elevation and rotation, which follow the
  // SketchUp sun while tracking is on. Rows that should stay editable then, like size and
  // intensity, have to come before it.
  const ScopedDisabled disabled(tracking);
  changed |= layout.AddFloatSlider(Slider("Sun Elevation", sky, &NishitaSky::sun_elevation_degrees,
                                          "Height of the sun above the horizon. 0 = sunrise/sunset, 90 = directly "
                                          "overhead (noon). Negative values put the sun below the horizon."));
  changed |= layout.AddFloatSlider(
      Slider("Sun Rotation", sky, &NishitaSky::sun_rotation_degrees,
             "Horizontal position of the sun (compass direction). 0-360 degrees rotates the sun around the sky."));
  return changed;
}

bool DrawAtmosphere(SceneEditorLayout& layout, NishitaSky& sky) {
  const SceneEditorLayout::Section section(layout, "Atmosphere");
  // The slider edits a local value that is computed from the sky, as haze isn't edited as a member
  // of its own.
  float haze = world::GetNishitaHaze(sky);
  const bool changed = layout.AddFloatSlider(
      Slider("Haze", haze, world::kHazeRange, nullptr,
             "How clear the air is. Low values give a deep blue sky and crisp sunlight, high values a pale, hazy sky, "
             "a warm sun and redder sunsets. Combine a high haze with Sun Disk off for an overcast day."));
  // Written after an edit only; otherwise merely showing the page could alter a sky whose values
  // don't lie exactly on the haze scale.
  if (changed) world::SetNishitaHaze(sky, haze);
  return changed;
}

bool DrawSettings(world::World& world, SceneEditorLayout& layout, NishitaSky& sky) {
  // Read once, so that the preset list, the notice and the disabled rows agree within a frame.
  const bool tracking = IsOn<world::SketchUpNishitaSunTracking>(world);
  bool changed = DrawSky(layout, sky, tracking);
  changed |= DrawSun(layout, sky, tracking);
  changed |= DrawAtmosphere(layout, sky);
  return changed;
}

void DrawEnvironment(world::World& world, world::Entity entity) {
  const ScrollRegion page("EnvEditor");
  if (!page) return;

  auto& environment = entity.Get<EnvironmentData>();
  SceneEditorLayout layout;
  // The type comes first because a switch replaces the alternative in environment.data. The visit
  // below then sees the new kind; a reference to the old one, taken before this line, would
  // dangle.
  bool changed = DrawType(world, layout, entity);
  changed |= std::visit([&](auto& kind) { return DrawSettings(world, layout, kind); }, environment.data);
  if (changed) entity.MarkDirty();

  if (DrawResetToDefaultsButton("Resets the environment to that of a new model: the clear sky with its sun at 60°, or "
                                "at the SketchUp sun while the sky follows it. An HDRI and the sun light of a SketchUp "
                                "environment are removed.")) {
    // Otherwise the next switch would bring back a kind as it was before the reset. Once
    // forgotten, colour and sky start from their defaults, and HDRI asks for a file again.
    ForgetEnvironmentKinds(entity);
    world::ResetEnvironment(world, entity);
  }
}

}  // namespace

void DrawEnvironmentEditor(world::World& world) {
  const auto entity = world::FindNewestEntity<EnvironmentData>(world);
  // While DrawInProgressTasks returns true, it stands in for the page, and dropped assets aren't
  // handled either.
  if (!entity || DrawInProgressTasks(*entity)) return;
  DrawEnvironment(world, *entity);
  ApplyDroppedAsset(world, *entity, asslib::AssetType::kHdri);
}

}  // namespace gui

/*
 * Draws the settings page of the scene's newest camera and writes input straight into its Camera
 * component. DrawCameraEditor goes through the sections from top to bottom, and each returns
 * whether the user changed a value in it. These results are joined, so the entity is marked dirty
 * at most once per frame. Rows that show a value in another form, such as focal length or
 * blurriness, compute it anew in each frame and convert it back only after an edit. The pick
 * buttons change no camera value themselves: they set the pick mode in the context, which the
 * toolbar uses too.
 */
#include <algorithm>

#include "config/HostAppDescriptor.h"
#include "main_window/PanelRequests.h"
#include "scene_editor/FieldRows.h"
#include "scene_editor/Pages.h"
#include "scene_editor/ResolutionPresets.h"
#include "scene_editor/ScrollRegion.h"
#include "style/Scaled.h"
#include "widgets/Buttons.h"
#include "widgets/LargeResolutionNotice.h"
#include "widgets/ReadOnlyFields.h"
#include "widgets/Text.h"
#include "world/Find.h"
#include "world/rendering/Picking.h"
#include "world/scene/CameraFields.h"
#include "world/scene/Lens.h"
#include "world/scene/PinholeCamera.h"
#include "world/scene/VerticalFov.h"

namespace gui {
namespace {

using world::Camera;
using world::PixelFilterType;
using world::ProjectionType;
using AspectRatio = ResolutionPresets::AspectRatio;
using Size = ResolutionPresets::Size;

// Turns the stored lens radius into the number on the slider and back: a radius of 0.01 shows as
// 2. DrawDepthOfField must use it in both directions, or the slider would jump after an edit.
constexpr float kBlurrinessPerLensRadius = 200;

constexpr EnumOption kProjections[] = {{ProjectionType::kPerspective, "Perspective"},
                                       {ProjectionType::kOrthographic, "Orthographic"},
                                       {ProjectionType::kPanoramic, "Panoramic"}};
constexpr EnumOption kAspectRatios[] = {
    {AspectRatio::kCustom, "Custom"},       {AspectRatio::k16To9, "16:9 Widescreen"},
    {AspectRatio::k3To2, "3:2 Photo"},      {AspectRatio::k4To3, "4:3"},
    {AspectRatio::k1To1, "1:1 Square"},     {AspectRatio::k4To5, "4:5 Portrait"},
    {AspectRatio::k9To16, "9:16 Portrait"}, {AspectRatio::k2To1, "2:1 Panorama"}};
// The pixel counts are those of the long edge, so a portrait image in Full HD is 1920 high.
constexpr EnumOption kSizes[] = {{Size::kCustom, "Custom"},
                                 {Size::kHd, "HD (1280 px)"},
                                 {Size::kFullHd, "Full HD (1920 px)"},
                                 {Size::kQhd, "QHD (2560 px)"},
                                 {Size::k4K, "4K (3840 px)"}};
constexpr EnumOption kFilters[] = {
    {PixelFilterType::kBox, "Box"}, {PixelFilterType::kGaussian, "Gaussian"}, {PixelFilterType::kNone, "Off"}};

// Whether the view comes from SketchUp unless the user overrides it.
bool FollowsSketchUp(const world::World& world) {
  // Without a descriptor in the context, the answer is no. On this page it only selects tooltip
  // texts; which rows can be edited depends on the override flags.
  const auto* host = world.ctx().find<config::HostAppDescriptor>();
  return host && host->GetType() == config::HostAppDescriptor::Type::kSketchUp;
}

// Underlined while the viewport waits for the click.
void DrawPickButton(world::World& world, const char* label, world::PickMode mode, const char* tooltip) {
  // Adds a pick mode only if the context has none yet, and otherwise gives the current one.
  auto& current = world.ctx().emplace<world::PickMode>();
  // Sets the mode and never clears it: a second click keeps waiting, unlike on the toolbar, where
  // it ends picking.
  if (DrawButton(label, tooltip)) current = mode;
  if (current == mode) UnderlineItem();
}

bool AddOrthographicRows(const world::World& world, SceneEditorLayout& layout, Camera& camera) {
  bool changed = false;
  {
    // The height can be edited only while it is overridden. The block ends before the checkbox,
    // which would otherwise be disabled as well and could never be switched on.
    const ScopedDisabled disabled(!camera.ortho_override_height);
    changed |= layout.AddFloatSlider(
        Slider("Ortho Height", camera.ortho_height, {0.001, 100}, "m",
               "The vertical size of the visible area in meters. Smaller values zoom in, larger values zoom out."));
  }
  changed |= layout.AddBool(
      {"Override Height", &camera.ortho_override_height,
       FollowsSketchUp(world) ? "When enabled, use the height value set here instead of synchronizing it from SketchUp."
                              : "When enabled, the height can be changed here."});
  return changed;
}

// Shows the field of view as a focal length. Only the angle is stored, so it is written just after
// an edit; converting it back and forth in each frame could let it drift by rounding.
bool AddFocalLengthRow(SceneEditorLayout& layout, float& fov_degrees) {
  // Keeps a negative result of the conversion away from the logarithmic slider.
  float length = std::max(world::FovToFocalLength(fov_degrees), 0.0f);
  if (!layout.AddFloatSlider(Slider("Focal Length", length, world::kFocalLengthRange, "mm",
                                    "The camera lens focal length in millimeters. Smaller values (24mm) give a "
                                    "wide-angle view, larger values (85mm+) give a telephoto/zoomed-in view. Linked to "
                                    "the field of view.",
                                    kLogarithmic))) {
    return false;
  }
  fov_degrees = world::FocalLengthToFov(length);
  return true;
}

bool AddPerspectiveRows(const world::World& world, SceneEditorLayout& layout, Camera& camera) {
  bool changed = false;
  {
    // As with the orthographic height, the override checkbox stays outside this block so that it
    // can always be reached.
    const ScopedDisabled disabled(!camera.perspective_override_fov);
    changed |= layout.AddFloatSlider(
        Slider("Horizontal FOV", camera, &Camera::perspective_horizontal_fov_deg,
               "The horizontal field of view angle in degrees. Wider angles (90+) create a fish-eye effect, narrower "
               "angles (30-50) compress the scene like a telephoto lens."));
    // Comes after the angle's slider and reads the same field, so a drag there moves the focal
    // length in the same frame.
    changed |= AddFocalLengthRow(layout, camera.perspective_horizontal_fov_deg);
  }
  changed |= layout.AddBool({"Override FOV", &camera.perspective_override_fov,
                             FollowsSketchUp(world)
                                 ? "When enabled, use the FOV value set here instead of synchronizing it from SketchUp."
                                 : "When enabled, the field of view can be changed here."});
  return changed;
}

// Laid out by hand, as the layout's rows have no place for a button beside the field. The result
// covers only dragging the value; the button just starts a pick.
bool AddNearClipRow(world::World& world, SceneEditorLayout& layout, Camera& camera) {
  constexpr const char* kLabel = "Near Clip Depth";
  DrawLabel(kLabel,
            "Distance from the camera where rendering begins. Objects closer than this distance will be invisible. "
            "Useful for looking inside rooms or removing objects blocking the view.");
  // A negative width ends the field that far from the right edge. With a button of 40 and a
  // spacing of 8, it leaves 48 free, just enough for the button on the same line.
  ImGui::SetNextItemWidth(-GetButtonWidth("Pick") - ImGui::GetStyle().ItemSpacing.x);
  const bool changed = DrawFloatDrag(Drag(kLabel, camera.near_clip_depth, {0, FLT_MAX}, "m", nullptr));
  ImGui::SameLine();
  DrawPickButton(world, "Pick", world::PickMode::NearClip, "Then click in the image where rendering should begin.");
  layout.AddSpacing();
  return changed;
}

bool DrawProjection(world::World& world, SceneEditorLayout& layout, Camera& camera) {
  const SceneEditorLayout::Section section(layout);
  bool changed = layout.AddSegmentedControl(
      {"Projection", kProjections, &camera.projection_type,
       "Choose how the 3D scene is projected onto the 2D image. Perspective mimics human vision, Orthographic has no "
       "perspective distortion, and Panoramic creates 360-degree images."});
  // Reads the type after the control above, so a newly chosen projection shows its own rows at
  // once. A panoramic camera has neither group.
  if (camera.projection_type == ProjectionType::kOrthographic) changed |= AddOrthographicRows(world, layout, camera);
  if (camera.projection_type == ProjectionType::kPerspective) changed |= AddPerspectiveRows(world, layout, camera);
  // The call stands first on purpose: with changed on the left, the row would vanish in each frame
  // in which something above it was edited.
  return AddNearClipRow(world, layout, camera) || changed;
}

bool DrawDepthOfField(world::World& world, SceneEditorLayout& layout, Camera& camera) {
  const SceneEditorLayout::Section section(layout, "Depth of Field (DOF)");
  bool changed = layout.AddBool({"Enable", &camera.perspective_enable_dof,
                                 "Enable depth-of-field blur. Objects outside the focal distance will appear blurry, "
                                 "simulating how real camera lenses focus."});
  // The rows below are hidden while the effect is off, but their values stay and are back when it
  // is enabled again.
  if (!camera.perspective_enable_dof) return changed;

  // A radius of 0.02 shows as 4, and moving the slider to 10 stores 0.05. The radius is written
  // only on an edit, so one outside the slider's range isn't altered by just being shown.
  float blurriness = camera.perspective_lens_radius * kBlurrinessPerLensRadius;
  if (layout.AddFloatSlider(Slider("Blurriness", blurriness, world::kBlurrinessRange, nullptr,
                                   "Controls how blurry out-of-focus areas appear. Higher values create stronger "
                                   "blur, similar to using a larger camera aperture.",
                                   kLogarithmic))) {
    camera.perspective_lens_radius = blurriness / kBlurrinessPerLensRadius;
    changed = true;
  }
  changed |= layout.AddBool({"Autofocus", &camera.perspective_auto_focus,
                             "Automatically focuses on whatever is at the center of the image. If nothing is there "
                             "(e.g., sky), the focal distance must be set manually."});
  // The distance is set by hand only without autofocus, so its slider and pick button are left out
  // here.
  if (camera.perspective_auto_focus) return changed;

  changed |= layout.AddFloatSlider(
      Slider("Focal Distance", camera, &Camera::perspective_focal_distance,
             "The distance from the camera to the point of perfect focus. Objects at this distance will be sharp, "
             "while objects closer or farther will be blurry.",
             kLogarithmic));
  DrawPickButton(world, "Pick Focal Distance", world::PickMode::Dof,
                 "Then click in the image on what should be sharp.");
  return changed;
}

bool DrawScaleButtons(cgmath::Size<int>& resolution) {
  // Both buttons get the width of the wider label.
  const ImVec2 size(std::max(GetButtonWidth("Double"), GetButtonWidth("Halve")), 0);
  const bool doubled = DrawButton("Double", "Doubles both width and height, resulting in 4x more pixels.", true, size);
  ImGui::SameLine(0, Scaled(4));
  const bool halved = DrawButton(
      "Halve", "Halves both width and height, resulting in 4x fewer pixels. Useful for quick previews.", true, size);
  // From 1920 x 1080 this gives 3840 x 2160 or 960 x 540. The caller clamps the result afterwards.
  if (doubled || halved) resolution = ResolutionPresets::Scale(resolution, doubled ? 2.0 : 0.5);
  return doubled || halved;
}

// All controls edit the same resolution one after another, so the later ones already show what an
// earlier one did. The presets aren't stored: each frame finds them again from width and height,
// so they follow the sliders.
bool DrawResolution(SceneEditorLayout& layout, cgmath::Size<int>& resolution) {
  const SceneEditorLayout::Section section(layout, "Resolution");
  // The row returns the chosen ratio, and applying it tells whether the size changed. Going from
  // 16:9 to 1:1 turns 1920 x 1080 into 1920 x 1920, as the long edge is kept.
  bool changed = ResolutionPresets::ApplyAspectRatio(
      resolution, AddPresetRow(layout, "Aspect Ratio", kAspectRatios, ResolutionPresets::ResolveAspectRatio(resolution),
                               "Sets the shape of the image and keeps its long edge. Use 2:1 for panoramas."));
  changed |= ResolutionPresets::ApplySize(
      resolution, AddPresetRow(layout, "Size", kSizes, ResolutionPresets::ResolveSize(resolution),
                               "Sets the long edge of the image in pixels and keeps the aspect ratio."));
  changed |= layout.AddIntSlider(
      Slider("Width", resolution.width, world::kResolutionRange, "px",
             "Width of the rendered image in pixels. Higher values produce sharper images but take longer to render."));
  changed |= layout.AddIntSlider(Slider(
      "Height", resolution.height, world::kResolutionRange, "px",
      "Height of the rendered image in pixels. Higher values produce sharper images but take longer to render."));
  changed |= DrawScaleButtons(resolution);

  // No change of the user's: the render goes on as it is.
  resolution = ResolutionPresets::Clamp(resolution);
  // Comes after the clamping, so that the notice is about the size that is really used.
  DrawLargeResolutionNotice(resolution);
  return changed;
}

bool DrawPixelFilter(SceneEditorLayout& layout, Camera& camera) {
  const SceneEditorLayout::Section section(layout, "Pixel Filter");
  bool changed = layout.AddRadioGroup({"Filter Type", kFilters, &camera.pixel_filter_type,
                                       "Controls how pixels are smoothed. Gaussian creates softer edges, Box is "
                                       "sharper, and Off disables anti-aliasing entirely."});
  // Without a filter there is no radius to set. The stored one stays for when a filter is chosen
  // again.
  if (camera.pixel_filter_type == PixelFilterType::kNone) return changed;
  changed |= layout.AddFloatSlider(Slider("Filter Radius", camera.pixel_filter_size, {0.1, 5}, "px",
                                          "Size of the smoothing filter in pixels. Values around 1.0-1.5 give good "
                                          "anti-aliasing. Higher values soften the image more."));
  return changed;
}

// Edits three floats that lie one after another in memory. Callers pass the address of x, so y and
// z must follow it directly.
bool DrawVectorRow(const char* label, float* xyz, const char* format) {
  // The field's own label is empty, so this id is what keeps the rows for position, target and up
  // apart.
  const ScopedId id(label);
  DrawLabel(label);
  ImGui::SetNextItemWidth(-FLT_MIN);
  // Equal limits of 0 mean no limits in ImGui, so negative coordinates are possible.
  return ImGui::DragFloat3("", xyz, 1, 0, 0, format);
}

bool DrawDebugInfo(SceneEditorLayout& layout, cgmath::LookAt& view) {
  layout.AddHeader("Debug Info");
  bool changed = DrawVectorRow("Position", &view.position.x, "%.2f m");
  changed |= DrawVectorRow("Target", &view.target.x, "%.2f m");
  if (DrawVectorRow("Up", &view.up.x, "%.2f")) {
    // Brings the vector back to length 1 after an edit: (0, 0, 2) becomes (0, 0, 1).
    view.up = Normalize(view.up);
    changed = true;
  }

  // Computed after the edits, so the matrix shows the view as it is now. It is only for display
  // and isn't stored.
  const world::CameraFrame frame = world::MakeCameraFrame(view);
  ImGui::SetNextItemWidth(-FLT_MIN);
  DrawMatrix3x4ReadOnly({FromColumns(frame.right, frame.up, frame.direction), ToVector(view.position)});
  return changed;
}

}  // namespace

void DrawCameraEditor(world::World& world) {
  const auto entity = world::FindNewestEntity<Camera>(world);
  const ScrollRegion page("CameraEditor");
  // The region is opened before this check, so the page exists, though empty, in a scene without a
  // camera.
  if (!entity || !page) return;

  auto& camera = entity->Get<Camera>();
  // A copy, not a reference: the controls below change the camera's resolution, and
  // KeepVerticalFov needs the one from before.
  const cgmath::Size<int> resolution = camera.resolution;
  SceneEditorLayout layout;
  bool changed = DrawProjection(world, layout, camera);
  // Checked after DrawProjection, so the section comes and goes in the same frame as the
  // projection changes.
  if (camera.projection_type == ProjectionType::kPerspective) changed |= DrawDepthOfField(world, layout, camera);
  changed |= DrawResolution(layout, camera.resolution);
  changed |= DrawPixelFilter(layout, camera);
  if (world.ctx().contains<ShowEntityDebugInfo>()) changed |= DrawDebugInfo(layout, camera.look_at);
  if (DrawResetToDefaultsButton(
          FollowsSketchUp(world) ? "Resets the depth of field, near clip depth, resolution, pixel filter and overrides "
                                   "to those of a new model. The view stays and follows SketchUp."
                                 : "Resets the depth of field, near clip depth, resolution, pixel filter and overrides "
                                   "to those of a new scene. The view stays.")) {
    // Resets the resolution too, and so has to come before KeepVerticalFov.
    world::ResetCameraSettings(world, camera);
    changed = true;
  }
  // Runs after everything on the page that can change the resolution, and in each frame, because
  // clamping can alter the size without counting as a change.
  world::KeepVerticalFov(*entity, resolution);
  if (changed) entity->MarkDirty();
}

}  // namespace gui

/*
 * Draws the inspector blocks for the SketchUp view, shadows and scenes from records kept in the
 * world context. A block whose record is absent draws nothing, or one line of text in the case of
 * scenes. The rows are read-only, with two exceptions: a click in the scene table changes the
 * selected scene, and the Load Camera button of that scene writes its camera into the newest
 * camera entity of the world.
 */
#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <ctime>

#include "scene_editor/inspectors/InspectorTable.h"
#include "scene_editor/inspectors/SketchUpBlocks.h"
#include "widgets/ImTwoColumnLayout.h"
#include "widgets/Text.h"
#include "world/Find.h"
#include "world/scene/Camera.h"
#include "world/sketchup/SketchUpScenes.h"

namespace gui {
namespace {

using world::SketchUpCameraType;

constexpr const char* kPlay = "\uE485";

const char* GetMark(bool yes) { return yes ? "\uE06D" : "\uE1B0"; }

// The same number is a vertical or a horizontal angle depending on fov_is_height, so the label has
// to change with it; the value is shown unconverted.
void DrawFov(ImTwoColumnLayout& layout, const world::SketchUpCamera& camera) {
  layout.DrawFloatReadOnly(camera.fov_is_height ? "Vertical FOV" : "Horizontal FOV", camera.fov, "%.2f");
}

// In metres, and with the horizontal field of view of a picture of this size.
world::Camera Convert(const world::SketchUpCamera& host, cgmath::Size<int> resolution) {
  // Works on a fresh camera, so converting for display leaves the cameras of the world alone.
  world::Camera camera;
  world::ApplySketchUpView(camera, {host, static_cast<float>(resolution.width), static_cast<float>(resolution.height)});
  return camera;
}

// Changes only the view and the projection of the newest camera; its other settings, such as the
// resolution, stay as they are. Without a camera entity the button does nothing.
void LoadCamera(world::World& world, const world::SketchUpCamera& host) {
  const auto entity = world::FindNewestEntity<world::Camera>(world);
  if (!entity) return;
  auto& camera = entity->Get<world::Camera>();
  // Converted for the resolution of the camera being changed, since the horizontal angle depends
  // on the shape of the picture. The result is a scratch copy from which single fields are taken.
  const world::Camera converted = Convert(host, camera.resolution);
  camera.look_at = host.look_at;
  if (host.type == SketchUpCameraType::kPerspective) {
    camera.projection_type = world::ProjectionType::kPerspective;
    camera.perspective_horizontal_fov_deg = converted.perspective_horizontal_fov_deg;
  } else {
    camera.projection_type = world::ProjectionType::kOrthographic;
    camera.ortho_height = converted.ortho_height;
  }
  // Comes after the last write, so that whoever reacts to the mark finds the complete camera.
  entity->MarkDirty();
}

void DrawSceneSummary(const world::SketchUpScenes& scenes) {
  ImGui::Text("Total Scenes: %zu", scenes.scenes.size());
  ImGui::SameLine();
  if (scenes.active_scene_id) {
    DrawWrappedText(fmt::format("{} Active Scene ID: {}", kPlay, scenes.active_scene_id->Value()), colors::kSuccess);
  } else {
    DrawWrappedText("No active scene selected", ImGui::GetColorU32(ImGuiCol_TextDisabled));
  }
  const world::PageOptions& options = scenes.page_options;
  ImGui::TextWrapped("Page Transition: %.2fs (show: %s)  Slide: %.2fs", options.transition_time,
                     options.show_transition ? "yes" : "no", options.slide_time);
}

// Two scenes matter here: the active one, which comes from the scenes record and gets the play
// mark, and the selected one, which belongs to the inspector and changes on a click. They may
// differ.
void DrawSceneTable(const world::SketchUpScenes& scenes, std::optional<world::SketchUpSceneId>& selected) {
  const InspectorTable table("ScenesTable", {{"Active", 70},
                                             {"Name", 160},
                                             {"Id", 80},
                                             {"Animation", 90},
                                             {"Camera", 80},
                                             {"Flags", 90},
                                             {"Delay (s)", 90},
                                             {"Transition (s)", 110}});
  if (!table) return;
  for (const world::SketchUpScene& scene : scenes.scenes) {
    const ScopedId id(scene.id.Value());
    // The column is entered even for a scene that is not active; without this the name would slip
    // into the "Active" column.
    ImGui::TableNextColumn();
    // An empty optional equals no id, so no row is marked when there is no active scene. The same
    // holds for the selection below.
    if (scenes.active_scene_id == scene.id) ImGui::TextColored(ImColor(colors::kSuccess), "%s", kPlay);
    if (DrawSelectableCell(scene.name, selected == scene.id)) selected = scene.id;
    // Fills the remaining six of the eight columns. Flags are padded to three hex digits, so 47
    // becomes 0x02f, while longer values are not cut: 4096 becomes 0x1000.
    DrawCells(scene.id.Value(), GetMark(scene.include_in_animation), GetMark(scene.use_camera),
              fmt::format("0x{:03x}", scene.flags), fmt::format("{:.2f}", scene.delay_time),
              fmt::format("{:.2f}", scene.transition_time));
  }
}

void DrawScene(world::World& world, const world::SketchUpScene& scene) {
  ImTwoColumnLayout layout;
  layout.DrawTextBoxMultilineReadOnly("Description", scene.description);
  layout.DrawBoolReadOnly("Include In Animation", scene.include_in_animation);
  layout.DrawBoolReadOnly("Use Camera", scene.use_camera);
  layout.DrawTextBox("Flags", fmt::format("0x{:03x}", scene.flags));
  layout.DrawBoolReadOnly("Use Layer Visibility", scene.use_layer_visibility);
  layout.DrawBoolReadOnly("Hidden Objects", scene.use_hidden_objects);
  layout.DrawBoolReadOnly("Section Planes", scene.use_section_planes);
  layout.DrawBoolReadOnly("Shadows Enabled", scene.shadows.enabled);
  // The address of x stands for three floats in a row, so the vector has to keep x, y and z next
  // to each other. The camera vectors below are passed in the same way.
  layout.DrawFloat3ReadOnly("Sun Direction", &scene.shadows.sun_direction.x, "%.3f");
  layout.DrawDoubleReadOnly("Latitude", scene.shadows.info.latitude, "%.6f");
  layout.DrawDoubleReadOnly("Longitude", scene.shadows.info.longitude, "%.6f");
  layout.DrawDoubleReadOnly("Time Zone Offset (hrs)", scene.shadows.info.tz_offset, "%.2f");
  layout.DrawTextBox("Shadow Time", FormatUtcTimestamp(scene.shadows.info.time));
  layout.DrawBoolReadOnly("Use Sun For All Shading", scene.shadows.use_sun_for_all_shading);

  const world::SketchUpCamera& camera = scene.camera;
  layout.DrawHeader("Camera");
  layout.DrawTextBox("Camera Type", ToString(camera.type));
  layout.DrawFloat3ReadOnly("Camera Position", &camera.look_at.position.x, "%.3f");
  layout.DrawFloat3ReadOnly("Camera Target", &camera.look_at.target.x, "%.3f");
  layout.DrawFloat3ReadOnly("Camera Up", &camera.look_at.up.x, "%.3f");
  DrawFov(layout, camera);
  // Goes through Convert to get metres. Only the height is read from the result, so the size,
  // which matters for the field of view, is left empty.
  layout.DrawFloatReadOnly("Ortho Height (m)", Convert(camera, {}).ortho_height, "%.3f");
  layout.DrawSeparator();
  layout.DrawRow("Actions", nullptr, [&] {
    if (ImGui::Button("Load Camera")) LoadCamera(world, camera);
  });
}

}  // namespace

void DrawViewBlock(world::World& world) {
  const auto* view = world.ctx().find<world::SketchUpView>();
  if (!view) return;
  const world::SketchUpCamera& camera = view->camera;
  ImTwoColumnLayout layout;
  layout.DrawDouble2ReadOnly("Viewport Size", view->viewport_width, view->viewport_height, "%.0f");
  layout.DrawHeader("Camera");
  layout.DrawFloat3ReadOnly("Position", &camera.look_at.position.x, "%.3f");
  layout.DrawFloat3ReadOnly("Target", &camera.look_at.target.x, "%.3f");
  layout.DrawFloat3ReadOnly("Up", &camera.look_at.up.x, "%.3f");
  layout.DrawTextBox("Projection Type", ToString(camera.type));
  DrawFov(layout, camera);
  // The height and the 2D scale are shown only for the projection they apply to; a plain
  // perspective camera gets neither row.
  if (camera.type == SketchUpCameraType::kOrthographic) {
    layout.DrawFloatReadOnly("Ortho Height", camera.ortho_height, "%.3f");
  }
  if (camera.type == SketchUpCameraType::kTwoPointPerspective) {
    layout.DrawFloatReadOnly("2D Scale", camera.scale_2d, "%.3f");
  }
}

void DrawShadowsBlock(world::World& world) {
  const auto* shadows = world.ctx().find<world::SketchUpShadows>();
  if (!shadows) return;
  const world::SketchUpShadowInfo& info = shadows->info;
  // Worked out from the shadow info on each call and shown beside the stored direction, so that
  // the two can be compared.
  const cgmath::Vector3f calculated = world::CalculateSunDirection(info);
  ImTwoColumnLayout layout;
  layout.DrawBoolReadOnly("Enabled", shadows->enabled);
  layout.DrawFloat3ReadOnly("Direction", &shadows->sun_direction.x, "%.2f");
  layout.DrawFloat3ReadOnly("Calculated Direction", &calculated.x, "%.2f");
  layout.DrawDoubleReadOnly("Latitude", info.latitude, "%.6f");
  layout.DrawDoubleReadOnly("Longitude", info.longitude, "%.6f");
  layout.DrawDoubleReadOnly("TZ Offset (hrs)", info.tz_offset, "%.2f");
  layout.DrawIntReadOnly("Day Of Year", info.day_of_year);
  layout.DrawTextBox("Shadow Time", FormatUtcTimestamp(info.time));
  layout.DrawBoolReadOnly("Daylight Savings", info.daylight_savings);
}

void DrawScenesBlock(world::World& world) {
  const auto* scenes = world.ctx().find<world::SketchUpScenes>();
  if (!scenes) return ImGui::TextDisabled("No SketchUp scenes detected.");
  // A reference to the optional in the context, which DrawSceneTable may set. The test after the
  // table thus sees a click in the same frame.
  auto& selected = world.ctx().get<SketchUpInspectorSelection>().scene;
  DrawSceneSummary(*scenes);
  DrawSceneTable(*scenes, selected);
  if (!selected) return;
  // The selection is an id and not a pointer, so it survives changes to the list. If the scene is
  // no longer there, find returns the end and no details are drawn.
  const auto scene = std::ranges::find(scenes->scenes, *selected, &world::SketchUpScene::id);
  if (scene != scenes->scenes.end()) DrawScene(world, *scene);
}

// Takes seconds since the start of 1970 and gives, for example, "1970-01-02 00:00:00 UTC" for
// 86400. Zero and negative values give "N/A", so they cannot be told apart from a missing time.
std::string FormatUtcTimestamp(std::int64_t seconds) {
  const std::time_t time = seconds;
  std::tm parts{};
  // The range is tested first, so gmtime_r runs only for positive values. It returns null when the
  // year does not fit into std::tm, and fills the local parts rather than a shared buffer.
  if (seconds < 1 || !gmtime_r(&time, &parts)) return "N/A";
  std::array<char, 64> text{};
  // strftime returns the number of characters without the final null, which becomes the length of
  // the string. A date with a four-digit year takes 23 characters, well within the 64.
  return {text.data(), std::strftime(text.data(), text.size(), "%Y-%m-%d %H:%M:%S UTC", &parts)};
}

}  // namespace gui

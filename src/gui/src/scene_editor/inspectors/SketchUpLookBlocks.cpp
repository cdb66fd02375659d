/*
 * Draws the environments and materials that came from SketchUp, each as a table with the details
 * of the selected row below it. Both blocks hold a reference to their UUID in
 * SketchUpInspectorSelection: DrawEntityCell writes a click to it, and the lookup after the table
 * uses it in the same frame. If the entity is gone or lacks the components, no details appear.
 * DrawSketchUpViewer has to create the selection first.
 */
#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "scene_editor/inspectors/InspectorTable.h"
#include "scene_editor/inspectors/SketchUpBlocks.h"
#include "widgets/ImTwoColumnLayout.h"
#include "widgets/Text.h"
#include "world/Find.h"
#include "world/sketchup/SketchUpEnvironment.h"
#include "world/sketchup/SketchUpMaterial.h"
#include "world/sketchup/SketchUpMesh.h"

namespace gui {
namespace {

using world::SketchUpEnvironment;
using world::SketchUpMaterial;

// From a place in the environment's image.
cgmath::Vector3f CalculateSunDirection(cgmath::Tuple2<float> position) {
  // x runs from 0 to 1 for a full turn. At the horizon, x = 0 gives (-1, 0, 0), 0.25 gives (0, 1,
  // 0) and 0.5 gives (1, 0, 0).
  const float azimuth = std::clamp(position.x, 0.0f, 1.0f) * 2 * std::numbers::pi_v<float>;
  // y runs from 1 straight up to -1 straight down: 1 gives a polar angle of 0 and the direction
  // (0, 0, 1), and 0 gives pi / 2, the horizon.
  const float polar = (1 - std::clamp(position.y, -1.0f, 1.0f)) * std::numbers::pi_v<float> / 2;
  return {-std::sin(polar) * std::cos(azimuth), std::sin(polar) * std::sin(azimuth), std::cos(polar)};
}

void DrawEnvironmentTable(world::World& world, util::UUID& selected) {
  // Replaces the alpha of the success colour with 60 of 255, about 24 %, which makes it a tint and
  // not a solid bar.
  constexpr ImU32 kCurrentRow = (colors::kSuccess & ~IM_COL32_A_MASK) | IM_COL32(0, 0, 0, 60);
  const InspectorTable table("EnvironmentsTable", {{"SU ID", 60}, {"Name", 100}, {"Description", 100}, {"UUID", 80}});
  if (!table) return;
  for (const auto [id, environment] : world.view<const SketchUpEnvironment>().each()) {
    DrawEntityCell(world.GetEntity(id), environment.id.Value(), selected);
    // Has to follow DrawEntityCell, which begins the row. Any earlier, the colour would go to the
    // row before.
    if (world.all_of<world::SketchUpCurrentEnvironment>(id))
      ImGui::TableSetBgColor(ImGuiTableBgTarget_RowBg0, kCurrentRow);
    // These three cells and the one from DrawEntityCell make up the four columns. One more or one
    // less would shift the rows that follow.
    DrawCells(environment.name, environment.description, world.get<util::UUID>(id));
  }
}

void DrawEnvironment(world::ConstEntity entity) {
  const auto& environment = entity.Get<SketchUpEnvironment>();
  // Shown below the direction stored in the environment, so that the two can be compared.
  const cgmath::Vector3f calculated = CalculateSunDirection(environment.sun_position);
  ImTwoColumnLayout layout;
  if (entity.Has<world::SketchUpCurrentEnvironment>()) {
    DrawWrappedText("\uE06D Active Environment", colors::kSuccess);
    layout.DrawSeparator();
  }
  layout.DrawTextBox("Name", environment.name);
  layout.DrawTextBox("Description", environment.description);
  layout.DrawId("SketchUp Entity ID", environment.id.Value());
  layout.DrawUuid("Entity UUID", entity.Get<util::UUID>());
  layout.DrawPathReadOnly("Image Path", environment.image_path);
  layout.DrawBoolReadOnly("Linked Sun", environment.linked_sun);
  layout.DrawFloat2ReadOnly("Sun Position", &environment.sun_position.x, "%.2f");
  layout.DrawFloat3ReadOnly("Sun Direction", &environment.sun_direction.x, "%.3f");
  layout.DrawFloat3ReadOnly("Calculated Sun Direction", &calculated.x, "%.3f");
  layout.DrawFloatReadOnly("Reflection Exposure", environment.reflection_exposure, "%.2f");
  layout.DrawBoolReadOnly("Use for Reflections", environment.use_for_reflections);
  layout.DrawFloatReadOnly("Skydome Exposure", environment.skydome_exposure, "%.2f");
  layout.DrawBoolReadOnly("Use as Skydome", environment.use_as_skydome);
  layout.DrawFloatReadOnly("Rotation (degrees)", environment.rotation, "%.2f");
}

// The switch has no default, so compilers can warn about a missing enumerator. "Unknown" is left
// for values outside the enumeration.
const char* Describe(world::SketchUpMaterialType type) {
  switch (type) {
    case world::SketchUpMaterialType::kColored:
      return "Colored";
    case world::SketchUpMaterialType::kTextured:
      return "Textured";
    case world::SketchUpMaterialType::kColorizedTexture:
      return "ColorizedTexture";
  }
  return "Unknown";
}

const char* Describe(world::SketchUpMaterialWorkflow workflow) {
  switch (workflow) {
    case world::SketchUpMaterialWorkflow::kClassic:
      return "Classic";
    case world::SketchUpMaterialWorkflow::kMetallicRoughness:
      return "PBR Metallic Roughness";
  }
  return "Unknown";
}

void DrawTexture(ImTwoColumnLayout& layout, const world::SketchUpTexture& texture) {
  layout.DrawPathReadOnly("Texture Path", texture.path);
  layout.DrawFloat2ReadOnly("Texture Scale", &texture.scale.x, "%.3f", "repeats/inch");
  layout.DrawFloat2ReadOnly("Texture Size", &texture.size.x, "%.3f", "meters");
  // Path and image are shown independently: a texture without an image still lists its path, scale
  // and size.
  layout.DrawTextBox("Texture Resolution", texture.image ? fmt::format("{}x{}", texture.image->GetSize().width,
                                                                       texture.image->GetSize().height)
                                                         : "No Image");
}

void DrawPbr(ImTwoColumnLayout& layout, const world::SketchUpPbrMaterial& pbr) {
  layout.DrawHeader("PBR Properties");
  layout.DrawFloatReadOnly("Metallic Factor", pbr.metallic.factor, "%.2f");
  layout.DrawFloatReadOnly("Roughness Factor", pbr.roughness.factor, "%.2f");
  layout.DrawPathReadOnly("Metallic Texture", pbr.metallic.texture.path);
  layout.DrawPathReadOnly("Roughness Texture", pbr.roughness.texture.path);
  layout.DrawBoolReadOnly("Normal Map Enabled", pbr.normal.enabled);
  // The rows of the normal map come last, so this return skips nothing else. Rows for other
  // properties belong above it.
  if (!pbr.normal.enabled) return;
  layout.DrawTextBox("Normal Map Type", GetName(pbr.normal.type));
  layout.DrawFloatReadOnly("Normal Map Scale", pbr.normal.scale, "%.2f");
  layout.DrawPathReadOnly("Normal Map Texture", pbr.normal.texture.path);
}

// The entity needs both SketchUpMaterial and world::Material, which is why DrawMaterialsBlock
// looks it up by both.
void DrawMaterial(world::ConstEntity entity) {
  const auto& host = entity.Get<SketchUpMaterial>();
  ImTwoColumnLayout layout;
  layout.DrawTextBox("Name", host.name);
  layout.DrawId("SketchUp Entity ID", host.id.Value());
  layout.DrawId("Persistent ID", host.persistent_id);
  layout.DrawUuid("Entity UUID", entity.Get<util::UUID>());
  layout.DrawTextBox("SketchUp Type", Describe(host.type));
  layout.DrawColorReadOnly("Color", host.color);
  // Any value other than kShift shows as "Tint".
  layout.DrawTextBox("Colorize Type", host.colorize_type == world::SketchUpColorizeType::kShift ? "Shift" : "Tint");
  // Passes the address of the first of three floats, so the other two have to follow hue in
  // memory.
  layout.DrawFloat3ReadOnly("Colorize Deltas", &host.colorize_deltas.hue, "%.2f", "H, S, L");
  layout.DrawFloatReadOnly("Opacity", host.opacity, "%.2f");
  DrawTexture(layout, host.texture);
  layout.DrawTextBox("Material Workflow", Describe(host.workflow));
  // The workflow alone isn't enough: the PBR values may be absent, and they are dereferenced only
  // when they are there.
  if (host.workflow == world::SketchUpMaterialWorkflow::kMetallicRoughness && host.pbr) DrawPbr(layout, *host.pbr);
  layout.DrawTextBox("Lumentide Material Type", GetName(entity.Get<world::Material>().type));
}

}  // namespace

void DrawEnvironmentsBlock(world::World& world) {
  // Without a tracking value in the context, there is no status line at all, which differs from
  // "Disabled".
  if (const auto* tracking = world.ctx().find<world::SketchUpEnvironmentTracking>()) {
    DrawWrappedText(
        tracking->enabled ? "\uE06D Environment Tracking: Enabled" : "\uE06D Environment Tracking: Disabled",
        tracking->enabled ? colors::kSuccess : ImGui::GetColorU32(ImGuiCol_TextDisabled));
    ImGui::Separator();
  }
  const std::size_t count = world.view<SketchUpEnvironment>().size();
  if (count == 0) return ImGui::TextDisabled("No environments found");

  util::UUID& selected = world.ctx().get<SketchUpInspectorSelection>().environment;
  ImGui::Text("Total Environments: %zu", count);
  DrawEnvironmentTable(world, selected);
  if (const auto entity = world::FindWith<SketchUpEnvironment>(world, selected)) DrawEnvironment(*entity);
}

void DrawMaterialsBlock(world::World& world) {
  const auto* map = world.ctx().find<world::SketchUpMaterialMap>();
  // Counts the entries of the map, while the table lists the entities that have both components,
  // so the two numbers can differ.
  DrawWrappedText(map ? fmt::format("Total Materials: {}", map->size()) : "No material map found");

  util::UUID& selected = world.ctx().get<SketchUpInspectorSelection>().material;
  // The table lives only as long as the if statement, so it has ended before DrawMaterial runs.
  // Otherwise the details would land inside the table.
  if (const InspectorTable table("MaterialsTable",
                                 {{"SU ID", 50}, {"Name", 100}, {"Lumentide Type", 120}, {"UUID", 70}});
      table) {
    for (const auto [id, material, host] : world.view<const world::Material, const SketchUpMaterial>().each()) {
      DrawEntityCell(world.GetEntity(id), host.id.Value(), selected);
      DrawCells(host.name, GetName(material.type), world.get<util::UUID>(id));
    }
  }
  if (const auto entity = world::FindWith<world::Material, SketchUpMaterial>(world, selected)) DrawMaterial(*entity);
}

}  // namespace gui

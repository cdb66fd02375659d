/*
 * Draws the light page for one frame. The list yields the displayed light, the rows edit its
 * component in place, and what they change is recorded in the page's LightEdit. After the rows,
 * ApplyEdit replays that record on the other targets. The on/off switch and the transform in the
 * debug rows bypass the record and mark their lights at once. The preview check follows the edits,
 * so that it compares their outcome.
 */
#include <fmt/format.h>

#include <algorithm>

#include "main_window/PanelRequests.h"
#include "scene_editor/FieldRows.h"
#include "scene_editor/Pages.h"
#include "scene_editor/ScrollRegion.h"
#include "scene_editor/lights/LightList.h"
#include "scene_editor/lights/LightSettings.h"
#include "scene_editor/lights/LightTypes.h"
#include "widgets/ReadOnlyFields.h"
#include "widgets/Text.h"
#include "world/Find.h"
#include "world/World.h"
#include "world/scene/IesLightPreview.h"
#include "world/scene/LightSelection.h"
#include "world/sketchup/SketchUpIds.h"
#include "world/sketchup/SketchUpLights.h"

namespace gui {
namespace {

using world::Light;
using world::LightMode;

constexpr EnumOption kModes[] = {{LightMode::kTemperature, "Temperature"}, {LightMode::kColor, "Color"}};

// Selected ids without a light are skipped. The displayed light is appended if it is not selected,
// as when the list falls back to its first row, so the result is never empty.
std::vector<world::Entity> GetTargets(world::World& world, world::Entity displayed) {
  std::vector<world::Entity> targets;
  for (const util::UUID id : world.ctx().get<world::SelectedLights>().ids) {
    if (const auto light = world::FindWith<world::Light>(world, id)) targets.push_back(*light);
  }
  if (std::ranges::count(targets, displayed) == 0) targets.push_back(displayed);
  return targets;
}

void DrawMultiEditNotice(std::size_t count, bool mixed) {
  ImGui::Text("Editing %zu lights", count);
  DrawWrappedText(mixed ? "Mixed light types selected. Only shared properties can be edited."
                        : "Changes apply to all selected lights.",
                  ImGui::GetColorU32(ImGuiCol_TextDisabled));
}

void DrawNameAndType(LightPage& page, const LightTypeLook& type, bool mixed) {
  const SceneEditorLayout::Section section(page.layout);
  page.layout.AddImmutableText("Name", page.displayed.Get<world::EntityName>().name);
  page.layout.AddImmutableText("Light Type", mixed ? "Multiple Types" : fmt::format("{} {}", type.glyph, type.label));
}

void DrawColor(LightPage& page, Light& light) {
  SceneEditorLayout& layout = page.layout;
  const SceneEditorLayout::Section section(layout);
  // A copy, since the switch goes through world::SwitchLight for every target, the displayed one
  // included, and not through the recorded edit.
  bool is_on = world::IsSwitchedOn(page.displayed);
  if (layout.AddBool({"On", &is_on, "Enable or disable this light."})) {
    for (const world::Entity target : page.targets) {
      world::SwitchLight(target, is_on);
      target.MarkDirty();
    }
  }
  if (!is_on) return;
  if (page.displayed.Has<world::HiddenByHost>()) {
    DrawWrappedText("Hidden in SketchUp. It shines when it is shown there.", ImGui::GetColorU32(ImGuiCol_TextDisabled));
  }

  // Writes the new mode into the light at once, so the value row below already fits it in this
  // frame.
  const bool mode = layout.AddRadioGroup({"Mode", kModes, &light.mode});
  const bool temperature = light.mode == LightMode::kTemperature &&
                           AddTemperatureRow(layout, light.temperature,
                                             "Light color by temperature. 2700K = warm/candlelight, 4000K = neutral, "
                                             "6500K = daylight, 10000K = cool/blue.");
  const bool color = light.mode == LightMode::kColor && layout.AddRGB({"Color", &light.color.r, "Emission color."});
  // The mode goes along with either value, or a target in the other mode would get the value but
  // keep its own mode. If the temperature changes to 4000, the others get kTemperature and 4000
  // and keep their color; a change of mode sends all three members.
  if (mode || temperature || color) page.edit.Share(light, &Light::mode);
  if (mode || temperature) page.edit.Share(light, &Light::temperature);
  if (mode || color) page.edit.Share(light, &Light::color);
}

// Needs an edit that is not empty. The rows have already written to the displayed light, so it is
// marked without a comparison; the others are marked only if the replay altered them.
void ApplyEdit(const LightPage& page) {
  page.displayed.MarkDirty();
  for (const world::Entity target : page.targets) {
    if (target != page.displayed && page.edit.ApplyTo(target.Get<Light>())) target.MarkDirty();
  }
}

// Component of a light: what its preview was asked for.
struct PreviewedLight {
  Light light;
};

// The light may have changed elsewhere: with others that were selected, or by an agent.
void KeepIesPreviewFresh(world::Entity entity) {
  const Light& light = entity.Get<Light>();
  const auto* spot = std::get_if<world::SpotLight>(&light.data);
  if (!spot || spot->distribution != world::SpotLightDistribution::kIES || !spot->ies_profile) return;
  const auto* previewed = entity.TryGet<PreviewedLight>();
  // Compares the whole light by value, which keeps the request from being repeated in every frame.
  // The copy stays when the light becomes a cone, so going back to IES with equal values asks for
  // nothing new.
  if (previewed && previewed->light == light) return;
  entity.EmplaceOrReplace<PreviewedLight>(light);
  world::RequestIesLightPreview(entity);
}

void DrawDebugInfo(SceneEditorLayout& layout, world::Entity light) {
  layout.AddHeader("Debug Info");
  layout.AddCopyableId("Entity UUID", light.Get<util::UUID>());
  if (auto* place = light.TryGet<world::LightToWorld>()) {
    layout.AddLabel("Light to World Transform");
    // The transform belongs to this light alone and is not passed on to the other targets.
    if (DrawMatrix3x4(place->transform)) light.MarkDirty();
    layout.AddSpacing();
  }
  if (const auto* id = light.TryGet<world::SketchUpComponentInstanceId>()) {
    layout.AddCopyableId("SketchUp Instance ID", id->Value());
  }
  if (const auto* id = light.TryGet<world::SketchUpPersistentInstanceId>()) {
    layout.AddCopyableId("SketchUp Persistent Instance ID", id->Value());
  }
}

}  // namespace

void DrawLightEditor(world::World& world) {
  const auto displayed = DrawLightList(world);
  const ScrollRegion region("LightEditor");
  if (!displayed || !region) return;

  const ScopedId id(displayed->Get<util::UUID>());
  auto& light = displayed->Get<Light>();
  // Built anew in each frame, so the edit starts empty and holds only what the rows of this frame
  // change.
  LightPage page{world, *displayed, GetTargets(world, *displayed), {}, {}};
  const bool mixed =
      std::ranges::any_of(page.targets, [&](world::Entity target) { return target.Get<Light>().type != light.type; });
  if (page.targets.size() > 1) DrawMultiEditNotice(page.targets.size(), mixed);
  DrawNameAndType(page, GetLook(light.type), mixed);
  DrawColor(page, light);
  // Asked again because DrawColor may just have switched the light. With mixed types these rows
  // are left out, so the edit can then hold only mode, temperature and color.
  if (world::IsSwitchedOn(*displayed) && !mixed) {
    const SceneEditorLayout::Section section(page.layout, GetLook(light.type).label);
    DrawLightTypeSettings(page);
  }

  if (!page.edit.IsEmpty()) ApplyEdit(page);
  KeepIesPreviewFresh(*displayed);
  if (world.ctx().contains<ShowEntityDebugInfo>()) DrawDebugInfo(page.layout, *displayed);
}

}  // namespace gui

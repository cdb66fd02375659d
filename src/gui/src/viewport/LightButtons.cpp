/*
 * Draws a button on each light that has a LightScreenPosition and turns a click into a change of
 * the light selection. LightOverlaySystem sets and removes that component, so lights out of sight
 * get no button here.
 */
#include "viewport/LightButtons.h"

#include <algorithm>

#include "main_window/PanelRequests.h"
#include "scene_editor/lights/LightTypes.h"
#include "style/Colors.h"
#include "style/ImGui.h"
#include "viewport/LightScreenPosition.h"
#include "world/World.h"
#include "world/scene/Light.h"
#include "world/scene/LightSelection.h"

namespace gui {
namespace {

// As long as the context has no SelectedLights, no light is selected.
bool IsSelected(const world::World& world, util::UUID light) {
  const auto* selection = world.ctx().find<world::SelectedLights>();
  return selection && std::ranges::find(selection->ids, light) != selection->ids.end();
}

// Returns whether it was clicked.
bool DrawButton(const world::Light& light, const ImVec2& center, bool selected) {
  const char* icon = GetLook(light.type).glyph;
  const ImVec2 padding = ImGui::GetStyle().FramePadding;
  const ImVec2 text = ImGui::CalcTextSize(icon);
  const ImVec2 size(text.x + 2 * padding.x, text.y + 2 * padding.y);

  // The branches push four colors, one or none, and PopStyleColor must take back exactly that
  // many.
  int pushed = 0;
  const auto push = [&pushed](ImGuiCol index, ImU32 color) {
    ImGui::PushStyleColor(index, color);
    ++pushed;
  };
  // Selection wins over the disabled look: a light that is both is drawn as selected.
  if (selected) {
    push(ImGuiCol_Button, colors::kAccent);
    push(ImGuiCol_ButtonHovered, colors::kAccentHovered);
    push(ImGuiCol_ButtonActive, colors::kAccent);
    push(ImGuiCol_Text, colors::kTextOnAccent);
  } else if (!light.enabled) {
    push(ImGuiCol_Text, ImGui::GetColorU32(ImGuiCol_TextDisabled));
  }
  // A button of 40 x 20 around (300, 200) begins at (280, 190).
  ImGui::SetCursorScreenPos({center.x - size.x / 2, center.y - size.y / 2});
  const bool clicked = ImGui::Button(icon, size);
  ImGui::PopStyleColor(pushed);
  return clicked;
}

}  // namespace

void DrawLightButtons(world::World& world) {
  if (!world.ctx().contains<ShowLightOverlays>()) return;

  for (const auto [id, light, place] : world.view<const world::Light, const LightScreenPosition>().each()) {
    const util::UUID uuid = world.get<util::UUID>(id);
    // Lights of one type share their icon, which is also the button's label. Without the UUID
    // their ImGui IDs would collide.
    ImGui::PushID(reinterpret_cast<const void*>(uuid.Value()));
    const bool clicked = DrawButton(light, {place.position.x, place.position.y}, IsSelected(world, uuid));
    ImGui::PopID();
    if (!clicked) continue;

    if (ImGui::GetIO().KeyCtrl) {
      world::ToggleLightSelection(world, uuid);
    } else {
      world::SelectLight(world, uuid);
    }
  }
}

}  // namespace gui

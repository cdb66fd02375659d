/*
 * Most of these helpers draw an ImGui button and then add to it through ImGui's notion of the last
 * item: icon, underline and tooltip all refer to whatever was drawn just before. Nothing that
 * creates another item may therefore come between a button and its decorations.
 */
#include "widgets/Buttons.h"

#include <algorithm>
#include <cmath>

#include "style/Colors.h"
#include "style/ImGui.h"
#include "style/Scaled.h"
#include "style/Scopes.h"
#include "thumbnails/ImTextureCache.h"
#include "widgets/Text.h"
#include "world/World.h"

namespace gui {
namespace {

bool DrawButtonOn(ImU32 background, const char* label, const ImVec2& size) {
  const ScopedColors button{{ImGuiCol_Button, background},
                            {ImGuiCol_ButtonHovered, colors::kHovered},
                            {ImGuiCol_ButtonActive, colors::kPressed}};
  return ImGui::Button(label, size);
}

// In the middle of the last item, on whole pixels, so that it stays sharp.
void DrawIconOnItem(world::World& world, const char* icon_path) {
  const ImVec2 button = ImGui::GetItemRectSize();
  // The icon follows the button's height but stops at one and a half times the font size. A button
  // 40 high with a font of 16 gives min(30, 24) = 24. The lower bound of 1 keeps the requested
  // texture size positive.
  const float side = std::max(std::round(std::min(0.75f * button.y, 1.5f * ImGui::GetFontSize())), 1.0f);
  auto* textures = world.ctx().find<thumbnails::ImTextureCache>();
  const auto icon = textures ? textures->GetIcon(icon_path, static_cast<int>(side)) : nullptr;
  // Without a texture cache or an icon the button still works, just without its picture.
  if (!icon) return;

  const ImVec2 corner(std::round(ImGui::GetItemRectMin().x + (button.x - side) / 2),
                      std::round(ImGui::GetItemRectMin().y + (button.y - side) / 2));
  ImGui::GetWindowDrawList()->AddImage(icon->GetImTextureId(), corner, {corner.x + side, corner.y + side}, {0, 0},
                                       {1, 1}, ImGui::GetColorU32(colors::kText));
}

}  // namespace

bool DrawButton(const char* label, const char* tooltip, bool enabled, const ImVec2& size) {
  ImGui::BeginDisabled(!enabled);
  const bool clicked = ImGui::Button(label, size);
  ImGui::EndDisabled();
  SetTooltipIfAny(tooltip);
  return clicked;
}

bool DrawFlatButton(const char* label, const char* tooltip, const ImVec2& size) {
  const bool clicked = DrawButtonOn(IM_COL32_BLACK_TRANS, label, size);
  SetTooltipIfAny(tooltip);
  return clicked;
}

bool DrawGlyphButton(const char* glyph, const char* tooltip) {
  const float side = ImGui::GetFrameHeight();
  // The square has a fixed side, so horizontal padding would only take room from the glyph.
  const ScopedStyle padding(ImGuiStyleVar_FramePadding, {0, ImGui::GetStyle().FramePadding.y});
  return DrawButton(glyph, tooltip, true, {side, side});
}

bool DrawIconButton(world::World& world, const char* label, const char* icon_path, const char* tooltip, bool selected,
                    const ImVec2& size) {
  // The button's own label is the same for all icon buttons, so the caller's label has to keep
  // their ids apart.
  const ScopedId id(label);
  const bool clicked = DrawButtonOn(selected ? IM_COL32(49, 51, 53, 255) : IM_COL32_BLACK_TRANS, "##Navigation", size);
  DrawIconOnItem(world, icon_path);
  if (selected) UnderlineItem();

  const ScopedStyle padding(ImGuiStyleVar_WindowPadding, Scaled(8, 6));
  SetTooltipIfAny(tooltip);
  return clicked;
}

bool DrawResetToDefaultsButton(const char* tooltip) {
  ImGui::Spacing();
  ImGui::Spacing();
  return DrawButton("Reset to Defaults", tooltip);
}

void UnderlineItem() {
  const ImVec2 from = ImGui::GetItemRectMin();
  const ImVec2 to = ImGui::GetItemRectMax();
  ImGui::GetWindowDrawList()->AddRectFilled({from.x + Scaled(6), to.y - Scaled(2)}, {to.x - Scaled(6), to.y},
                                            ImGui::GetColorU32(colors::kAccent), Scaled(1));
}

float GetButtonWidth(const char* label) {
  // The flag leaves out what follows "##" in a label, since ImGui doesn't show it either.
  return ImGui::CalcTextSize(label, nullptr, true).x + 2 * ImGui::GetStyle().FramePadding.x;
}

void SameLineIfFits(float width) {
  // After an item the cursor stands at the start of the next line, so cursor plus available width
  // is the right edge in screen coordinates. If the last item ends at 200 and the spacing is 8, a
  // width of 90 reaches 298 and fits an edge of 300.
  const float right_edge = ImGui::GetCursorScreenPos().x + ImGui::GetContentRegionAvail().x;
  if (ImGui::GetItemRectMax().x + ImGui::GetStyle().ItemSpacing.x + width <= right_edge) ImGui::SameLine();
}

}  // namespace gui

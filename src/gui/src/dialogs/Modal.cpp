#include "dialogs/Modal.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "style/Colors.h"
#include "style/Scaled.h"
#include "style/Scopes.h"

// After imgui.h.
#include <imgui_internal.h>

namespace gui {
namespace {

constexpr float kMargin = 32;  // pixels that stay free around a dialog, on both sides together
constexpr float kButtonWidth = 120;

// Whether keys are for the buttons of the open dialog: neither for a field that is being edited nor for a list on top.
bool takes_keys = false;

bool IsPressed(world::input::Key key) {
  const bool disabled = GImGui->CurrentItemFlags & ImGuiItemFlags_Disabled;
  return takes_keys && !disabled && ImGui::IsKeyPressed(static_cast<int>(key), false);
}

bool IsEnterPressed() { return IsPressed(world::input::Key::kEnter) || IsPressed(world::input::Key::kKeypadEnter); }

// The button that the keyboard has moved to is marked.
bool HasMarkedFocus() { return GImGui->NavId != 0 && !GImGui->NavDisableHighlight; }

void UpdateTakesKeys() {
  static bool was_on_top = false;
  const ImGuiContext& g = *GImGui;
  const bool on_top = g.OpenPopupStack.Size == g.BeginPopupStack.Size;
  // The key that ends an input or closes a list does no more than that.
  takes_keys = std::exchange(was_on_top, on_top) && on_top && g.ActiveId == 0 && g.ActiveIdPreviousFrame == 0;
}

// With the line above them.
float GetButtonsHeight() { return 3 * ImGui::GetStyle().ItemSpacing.y + ImGui::GetFrameHeight(); }

}  // namespace

float GetModalWidth(float width, float scale) {
  return std::floor(std::min(ImGui::GetMainViewport()->WorkSize.x - kMargin, width * scale));
}

bool BeginModal(const char* title, const ImVec2& size) {
  const ImGuiViewport& screen = *ImGui::GetMainViewport();
  const float scale = Scaled(1);
  const ImVec2 padding(std::floor(Scaled(20)), std::floor(Scaled(16)));
  const float height = ImGui::GetFrameHeight() + 2 * padding.y + size.y * scale + GetButtonsHeight();
  const ImVec2 pixels(GetModalWidth(size.x, scale), std::floor(std::min(height, screen.Size.y - kMargin)));

  const ImGuiWindow* window = ImGui::FindWindowByName(title);
  const bool resized = window && (window->Size.x != pixels.x || window->Size.y != pixels.y);
  ImGui::SetNextWindowPos(screen.GetCenter(), resized ? ImGuiCond_Always : ImGuiCond_Appearing, {0.5f, 0.5f});
  ImGui::SetNextWindowSize(pixels);
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, padding);
  ImGui::PushStyleVar(ImGuiStyleVar_WindowRounding, Scaled(8));
  const bool open = ImGui::BeginPopupModal(
      title, nullptr, ImGuiWindowFlags_NoResize | ImGuiWindowFlags_NoScrollbar | ImGuiWindowFlags_NoSavedSettings);
  ImGui::PopStyleVar(2);
  if (!open) return false;

  // The content reaches into the padding by as much as it keeps away from its scrollbar. Content of another height is
  // another page, with a scroll position of its own.
  const float gap = std::floor(Scaled(8));
  ImGui::SetCursorPosX(padding.x - gap);
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {gap, 0});
  ImGui::BeginChild(fmt::format("##Content{}", size.y).c_str(), {pixels.x - 2 * (padding.x - gap), -GetButtonsHeight()},
                    ImGuiChildFlags_AlwaysUseWindowPadding, ImGuiWindowFlags_NavFlattened);
  ImGui::PopStyleVar();
  // The sliders here have their value on the track, where a light grab would hide it.
  ImGui::PushStyleColor(ImGuiCol_SliderGrab, IM_COL32(104, 108, 112, 255));
  ImGui::PushStyleColor(ImGuiCol_SliderGrabActive, IM_COL32(168, 98, 8, 255));
  return true;
}

bool BeginDialogWindow(const char* title, bool& open, ImGuiWindowFlags flags) {
  const ScopedStyle rounding(ImGuiStyleVar_WindowRounding, Scaled(8));
  const ScopedColors background{{ImGuiCol_WindowBg, ImGui::GetColorU32(ImGuiCol_PopupBg)}};
  return ImGui::Begin(title, &open, flags);
}

void BeginModalButtons(int count) {
  ImGui::PopStyleColor(2);
  ImGui::EndChild();
  UpdateTakesKeys();
  ImGui::Separator();
  ImGui::Spacing();
  const float spacing = ImGui::GetStyle().ItemSpacing.x;
  const float width = static_cast<float>(count) * (std::floor(Scaled(kButtonWidth)) + spacing) - spacing;
  ImGui::SetCursorPosX(ImGui::GetCursorPosX() + std::max(ImGui::GetContentRegionAvail().x - width, 0.0f));
}

bool DrawModalButton(const char* label) {
  const bool clicked = ImGui::Button(label, {std::floor(Scaled(kButtonWidth)), 0});
  const bool entered = ImGui::IsItemFocused() && HasMarkedFocus() && IsEnterPressed();
  ImGui::SameLine();
  return clicked || entered;
}

bool DrawPrimaryModalButton(const char* label) {
  const ScopedColors accent{{ImGuiCol_Button, colors::kAccent},
                            {ImGuiCol_ButtonHovered, colors::kAccentHovered},
                            {ImGuiCol_ButtonActive, colors::kAccent},
                            {ImGuiCol_Text, colors::kTextOnAccent}};
  const bool clicked = DrawModalButton(label);
  ImGui::SetItemDefaultFocus();
  return clicked || (!HasMarkedFocus() && IsEnterPressed());
}

bool DrawCancelModalButton() { return DrawModalButton("Cancel") || IsPressed(world::input::Key::kEscape); }

bool DrawCloseModalButton() {
  BeginModalButtons(1);
  return DrawPrimaryModalButton("Close") || IsPressed(world::input::Key::kEscape);
}

}  // namespace gui

#include "dialogs/Modal.h"

#include <algorithm>
#include <cmath>

#include "style/Colors.h"
#include "style/Scaled.h"
#include "style/Scopes.h"

// After imgui.h.
#include <imgui_internal.h>

namespace gui {
namespace {

constexpr float kMargin = 32;  // pixels that stay free around a dialog, on both sides together
constexpr float kButtonWidth = 120;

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
  if (open)
    ImGui::BeginChild("##Content", {0, -GetButtonsHeight()}, ImGuiChildFlags_None, ImGuiWindowFlags_NavFlattened);
  return open;
}

void BeginModalButtons(int count) {
  ImGui::EndChild();
  ImGui::Separator();
  ImGui::Spacing();
  const float spacing = ImGui::GetStyle().ItemSpacing.x;
  const float width = static_cast<float>(count) * (std::floor(Scaled(kButtonWidth)) + spacing) - spacing;
  ImGui::SetCursorPosX(ImGui::GetCursorPosX() + std::max(ImGui::GetContentRegionAvail().x - width, 0.0f));
}

bool DrawModalButton(const char* label) {
  const bool clicked = ImGui::Button(label, {std::floor(Scaled(kButtonWidth)), 0});
  ImGui::SameLine();
  return clicked;
}

bool DrawPrimaryModalButton(const char* label) {
  const ScopedColors accent{{ImGuiCol_Button, colors::kAccent},
                            {ImGuiCol_ButtonHovered, colors::kAccentHovered},
                            {ImGuiCol_ButtonActive, colors::kAccent},
                            {ImGuiCol_Text, colors::kTextOnAccent}};
  const bool clicked = DrawModalButton(label);
  ImGui::SetItemDefaultFocus();
  return clicked;
}

}  // namespace gui

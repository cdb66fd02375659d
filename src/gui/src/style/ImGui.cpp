#include "style/ImGui.h"

#define IMGUI_DEFINE_MATH_OPERATORS
#include <imgui_internal.h>

#include <algorithm>
#include <cmath>
#include <string>

#include "style/Scopes.h"
#include "window/OpenLink.h"

namespace {

constexpr double kTooltipDelay = 0.15;  // seconds
constexpr float kTooltipWidth = 35;     // times the size of the font

// The item under the pointer. There is only one, as there is one pointer.
struct HoveredItem {
  ImGuiID id = 0;
  int last_frame = 0;
  double resting_since = 0;
  bool shows_tooltip = false;
  ImRect pressed;  // what was pressed since the pointer came to it
};

// Whether the pointer rests on the last item, or did since it came there. Whoever has pressed it looks at what that
// did.
bool IsItemHoveredForTooltip() {
  static HoveredItem hovered;
  if (!ImGui::IsItemHovered(ImGuiHoveredFlags_AllowWhenDisabled)) return false;

  const ImGuiContext& g = *GImGui;
  const ImGuiID id = g.LastItemData.ID ? g.LastItemData.ID : ImHashData(&g.LastItemData.Rect, sizeof(ImRect));
  // A dialog that opens may take the pointer for a moment.
  const bool was_away = hovered.last_frame < g.FrameCount - 1 &&
                        (g.IO.MousePos.x != g.IO.MouseClickedPos[0].x || g.IO.MousePos.y != g.IO.MouseClickedPos[0].y);
  if (was_away) hovered = {};
  if (id != hovered.id) hovered = {.id = id, .resting_since = g.Time, .pressed = hovered.pressed};
  hovered.last_frame = g.FrameCount;
  if (ImGui::IsMouseClicked(ImGuiMouseButton_Left)) hovered.pressed = g.LastItemData.Rect;
  if (hovered.pressed.Contains(g.IO.MousePos)) return false;
  if (!hovered.shows_tooltip) {
    if (g.IO.MouseDelta.x != 0 || g.IO.MouseDelta.y != 0) hovered.resting_since = g.Time;
    hovered.shows_tooltip = g.Time - hovered.resting_since >= kTooltipDelay;
  }
  return hovered.shows_tooltip;
}

// The width that the user gave a child, whose right border is a handle.
float DrawWidthHandle(const char* id, const ImVec2& size) {
  constexpr float kMinWidth = 50;

  const ImGuiWindow* window = ImGui::GetCurrentWindow();
  const ImVec2 available = ImGui::GetContentRegionAvail();
  const float spacing = ImGui::GetStyle().ItemSpacing.x;
  const ImGuiID handle = ImHashStr("##resize", 0, ImGui::GetID(id));
  ImGui::KeepAliveID(handle);
  // Kept in relation to the first width, which follows the scale.
  float* factor = ImGui::GetStateStorage()->GetFloatRef(handle, 1);
  float width = std::round(*factor * size.x);
  float rest = available.x - width;
  const ImVec2 corner = window->DC.CursorPos + ImVec2(width + spacing / 2 - 1, 0);
  const float height = size.y > 0 ? size.y : std::max(available.y + size.y, 1.0f);
  ImGui::SplitterBehavior({corner, corner + ImVec2(2, height)}, handle, ImGuiAxis_X, &width, &rest, kMinWidth,
                          kMinWidth, spacing / 2);
  *factor = width / size.x;
  return width;
}

// Of a path that is too long the end says more than the start.
std::string ShortenAtStart(const char* text, float max_width) {
  std::string shown = text;
  const char* end = text + shown.size();
  while (text < end && ImGui::CalcTextSize(shown.c_str()).x > max_width) {
    text += ImTextCountUtf8BytesFromChar(text, end);
    shown = std::string("…") + text;
  }
  return shown;
}

}  // namespace

namespace ImGui {

void SeparatorText(const char* label) {
  ImGuiWindow* window = GetCurrentWindow();
  if (window->SkipItems) return;

  const ImGuiStyle& style = GetStyle();
  const char* end = FindRenderedTextEnd(label);
  const ImVec2 text_size = CalcTextSize(label, end);
  const ImVec2 position = window->DC.CursorPos;
  const ImVec2 size(std::max(GetContentRegionAvail().x, text_size.x), text_size.y + style.FramePadding.y * 2);
  ItemSize(size, style.FramePadding.y);
  if (!ItemAdd(ImRect(position, position + size), 0)) return;

  RenderText(position + ImVec2(0, style.FramePadding.y), label, end, false);
  const float y = std::floor(position.y + size.y / 2);
  const float left = position.x + text_size.x + style.ItemSpacing.x;
  const float right = position.x + size.x;
  if (left < right) window->DrawList->AddLine({left, y}, {right, y}, GetColorU32(ImGuiCol_Border));
}

void SetItemTooltip(const char* format, ...) {
  // That of a disabled control is as clear as any.
  const gui::ScopedStyle opaque(ImGuiStyleVar_Alpha, 1);
  if (!BeginItemTooltip()) return;
  va_list arguments;
  va_start(arguments, format);
  PushTextWrapPos(kTooltipWidth * GetFontSize());
  TextV(format, arguments);
  PopTextWrapPos();
  va_end(arguments);
  EndTooltip();
}

bool BeginItemTooltip() {
  if (!IsItemHoveredForTooltip()) return false;
  // Their corners are those of menus.
  PushStyleVar(ImGuiStyleVar_WindowRounding, GetStyle().PopupRounding);
  BeginTooltip();
  PopStyleVar();
  return true;
}

bool BeginChild(const char* id, const ImVec2& size, ImGuiChildFlags child_flags, ImGuiWindowFlags window_flags) {
  const bool has_border = child_flags & ImGuiChildFlags_Borders;
  const bool padded = has_border || (child_flags & ImGuiChildFlags_AlwaysUseWindowPadding);
  if (padded) window_flags |= ImGuiWindowFlags_AlwaysUseWindowPadding;
  ImVec2 actual_size = size;
  if (child_flags & ImGuiChildFlags_ResizeX) actual_size.x = DrawWidthHandle(id, size);
  return BeginChild(id, actual_size, has_border, window_flags);
}

void IndeterminateProgressBar(const ImVec2& size, const char* overlay) {
  constexpr float kLength = 0.2f;  // of the whole
  constexpr double kSteps = 30;    // a second; each one draws the window anew, which costs much without a GPU

  ImGuiWindow* window = GetCurrentWindow();
  if (window->SkipItems) return;
  const ImGuiStyle& style = GetStyle();
  const ImVec2 position = window->DC.CursorPos;
  const ImRect box(position, position + CalcItemSize(size, CalcItemWidth(), GetFrameHeight()));
  ItemSize(box, style.FramePadding.y);
  if (!ItemAdd(box, 0)) return;

  const double time = std::floor(GetTime() * kSteps) / kSteps;
  const float start = static_cast<float>(std::fmod(time, 1.0)) * (1 + kLength) - kLength;
  RenderFrame(box.Min, box.Max, GetColorU32(ImGuiCol_FrameBg), true, style.FrameRounding);
  RenderRectFilledRangeH(window->DrawList, box, GetColorU32(ImGuiCol_PlotHistogram), std::max(start, 0.0f),
                         std::min(start + kLength, 1.0f), style.FrameRounding);
  if (!overlay) return;

  // Also what follows a "##" is shown.
  const std::string text = ShortenAtStart(overlay, box.GetWidth() - 2 * style.FramePadding.x);
  window->DrawList->AddText(box.GetCenter() - CalcTextSize(text.c_str()) / 2, GetColorU32(ImGuiCol_Text), text.c_str());
}

bool ImageButton(const char* id, ImTextureID texture, const ImVec2& size, const ImVec2& uv0, const ImVec2& uv1,
                 const ImVec4& background, const ImVec4& tint) {
  return ImageButtonEx(GetID(id), texture, size, uv0, uv1, GetStyle().FramePadding, background, tint);
}

void TextLinkOpenURL(const char* label, const char* url) {
  PushStyleColor(ImGuiCol_Text, GetStyleColorVec4(ImGuiCol_CheckMark));
  TextUnformatted(label, FindRenderedTextEnd(label));
  PopStyleColor();

  const ImVec2 from(GetItemRectMin().x, GetItemRectMax().y);
  GetWindowDrawList()->AddLine(from, GetItemRectMax(), GetColorU32(ImGuiCol_CheckMark));
  if (IsItemHovered()) SetMouseCursor(ImGuiMouseCursor_Hand);
  if (IsItemClicked()) gui::OpenLink(url);
  SetItemTooltip("%s", url);
}

void ClearWindowSettings(const char* window_name) {
  // A record without an id belongs to no window.
  if (ImGuiWindowSettings* settings = FindWindowSettings(ImHashStr(window_name))) settings->ID = 0;

  ImGuiWindow* window = FindWindowByName(window_name);
  if (!window) return;
  window->SetWindowPosAllowFlags |= ImGuiCond_FirstUseEver;
  window->SetWindowSizeAllowFlags |= ImGuiCond_FirstUseEver;
  // As if it had been closed, so that it appears anew.
  window->LastFrameActive = -1;
}

bool IsKeyChordPressed(ImGuiKeyModFlags modifiers, world::input::Key key) {
  return GetIO().KeyMods == modifiers && IsKeyPressed(static_cast<int>(key), false);
}

void SetNextItemShortcut(ImGuiKeyModFlags modifiers, world::input::Key key) {
  if (IsWindowFocused(ImGuiFocusedFlags_RootAndChildWindows) && IsKeyChordPressed(modifiers, key)) {
    SetKeyboardFocusHere();
  }
}

}  // namespace ImGui

namespace gui {

std::string MakeLabel(std::string_view name, std::string_view id) {
  std::string label;
  for (const char character : name) {
    // An invisible joiner keeps two of them from starting an id.
    if (character == '#' && label.ends_with('#')) label += "\u034F";
    label += character;
  }
  if (label.ends_with('#')) label += "\u034F";
  return label.append("###").append(id);
}

}  // namespace gui

/*
 * Draw runs the input first, collecting arrow key presses through a callback, then finds the
 * matches, moves the highlight and draws the list. The list is placed by the input's rectangle, so
 * no other item may be drawn in between. The highlight is kept between frames and starts again at
 * the first match after an edit or when the input gains focus.
 */
#include "widgets/ImInputWithAutoComplete.h"

#include <algorithm>

#include "style/ImGui.h"
#include "style/Scopes.h"

namespace gui {
namespace {

constexpr const char* kPopup = "##popup";
constexpr float kMaxRows = 8;

// As the history keys of the input, up and down stay with it and don't move the focus.
int CountArrowKeys(ImGuiInputTextCallbackData* data) {
  *static_cast<int*>(data->UserData) += data->EventKey == ImGuiKey_DownArrow ? 1 : -1;
  return 0;
}

}  // namespace

bool ImInputWithAutoComplete::Draw() {
  const ScopedId id(label_);
  const std::string before = text;
  int steps = 0;
  const bool entered =
      ImGui::InputText("##input", &text, ImGuiInputTextFlags_EnterReturnsTrue | ImGuiInputTextFlags_CallbackHistory,
                       CountArrowKeys, &steps);
  const bool active = ImGui::IsItemActive();

  const std::vector<std::string> matches = FindMatches();
  if (text != before || ImGui::IsItemActivated()) highlighted_ = 0;
  if (!matches.empty()) {
    const auto count = std::ssize(matches);
    // Adding `count` lets a step up from the first match wrap to the last: with 5 matches, (0 + 5
    // - 1) % 5 = 4. The remainder also pulls in an index left over from a longer list.
    highlighted_ = static_cast<std::size_t>((static_cast<std::ptrdiff_t>(highlighted_) + count + steps) % count);
    // Without a match, Enter leaves the text as typed.
    if (entered) text = matches[highlighted_];
  }
  // An empty list after Enter makes DrawPopup close the popup.
  DrawPopup(active, entered ? std::vector<std::string>() : matches, steps != 0);
  return entered;
}

std::vector<std::string> ImInputWithAutoComplete::FindMatches() const {
  std::vector<std::string> matches;
  if (text.empty()) return matches;
  // In a sorted set the values with a common prefix lie together, starting at the lower bound. For
  // "ca" the loop takes "cab" and "cat" and stops at "dog".
  for (auto it = suggestions_.lower_bound(text); it != suggestions_.end() && it->starts_with(text); ++it) {
    matches.push_back(*it);
  }
  return matches;
}

void ImInputWithAutoComplete::DrawPopup(bool input_active, const std::vector<std::string>& matches,
                                        bool highlight_moved) {
  if (input_active && !matches.empty() && !ImGui::IsPopupOpen(kPopup)) ImGui::OpenPopup(kPopup);

  const ImGuiStyle& style = ImGui::GetStyle();
  const float rows = std::min(static_cast<float>(matches.size()), kMaxRows);
  // The last row has no spacing below it. Three rows of 20 with a spacing of 4 and a padding of 8
  // give 60 - 4 + 16 = 72.
  const float height = rows * ImGui::GetTextLineHeightWithSpacing() - style.ItemSpacing.y + 2 * style.WindowPadding.y;
  ImGui::SetNextWindowPos({ImGui::GetItemRectMin().x, ImGui::GetItemRectMax().y});
  ImGui::SetNextWindowSize({ImGui::GetItemRectSize().x, height});
  // As a child window it leaves the keyboard to the input.
  constexpr ImGuiWindowFlags kFlags = ImGuiWindowFlags_NoResize | ImGuiWindowFlags_NoMove |
                                      ImGuiWindowFlags_NoFocusOnAppearing | ImGuiWindowFlags_ChildWindow;
  const ScopedColors rows_look = UseRowColors();
  if (!ImGui::BeginPopup(kPopup, kFlags)) return;

  for (std::size_t i = 0; i < matches.size(); ++i) {
    if (ImGui::Selectable(MakeLabel(matches[i], std::to_string(i)).c_str(), i == highlighted_)) text = matches[i];
    // Scrolling only after an arrow key leaves the mouse wheel free to move the list.
    if (highlight_moved && i == highlighted_) ImGui::SetScrollHereY();
  }
  // A click on a row takes the focus from the input, so hovering must also keep the list open or
  // the click would be lost. The flag keeps that true while the pressed row is the active item.
  const bool in_use = input_active || ImGui::IsWindowHovered(ImGuiHoveredFlags_AllowWhenBlockedByActiveItem);
  if (matches.empty() || !in_use) ImGui::CloseCurrentPopup();
  ImGui::EndPopup();
}

}  // namespace gui

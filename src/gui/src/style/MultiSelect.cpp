#include <imgui_internal.h>

#include <utility>

#include "style/ImGui.h"

namespace {

// The list that is being drawn.
struct Scope {
  ImGuiMultiSelectIO io;
  ImGuiID anchor = 0;  // where the item is stored at which a range starts
  ImGuiID chosen = 0;  // where it is stored that the user chose an item in the last frame
};
Scope scope;

void Request(ImGuiSelectionRequestType type, bool selected, ImS64 first = 0, ImS64 last = 0) {
  scope.io.Requests.push_back({type, selected, first, last});
}

// The user chose an item with the mouse or the arrow keys.
void Choose(ImS64 item, bool was_selected, ImGuiKeyModFlags modifiers) {
  ImGuiStorage& storage = *ImGui::GetStateStorage();
  const bool extend = modifiers & ImGuiKeyModFlags_Shift;
  const bool add = modifiers & ImGuiKeyModFlags_Ctrl;
  storage.SetBool(scope.chosen, true);
  if (!extend) storage.SetInt(scope.anchor, static_cast<int>(item));
  if (!add) Request(ImGuiSelectionRequestType_SetAll, false);
  const bool select = extend || !add || !was_selected;
  Request(ImGuiSelectionRequestType_SetRange, select, storage.GetInt(scope.anchor, static_cast<int>(item)), item);
}

void FollowActiveItem(int active_item) {
  ImGuiStorage& storage = *ImGui::GetStateStorage();
  const bool chosen_here = std::exchange(*storage.GetBoolRef(scope.chosen), false);
  const int last_active_item = std::exchange(*storage.GetIntRef(ImGui::GetID("##active"), -1), active_item);
  if (active_item >= 0 && active_item != last_active_item && !chosen_here) storage.SetInt(scope.anchor, active_item);
}

// Escape makes the library leave a child window, a list box for example, before the frame begins.
bool WasWindowJustLeft() {
  const ImGuiContext& g = *GImGui;
  return g.CurrentWindow->ChildId != 0 && g.NavId == g.CurrentWindow->ChildId;
}

}  // namespace

namespace ImGui {

const ImGuiMultiSelectIO& BeginMultiSelect(ImGuiMultiSelectFlags flags, ImS64 active_item) {
  using world::input::Key;

  scope.io.Requests.clear();
  scope.anchor = GetID("##anchor");
  scope.chosen = GetID("##chosen");
  FollowActiveItem(static_cast<int>(active_item));
  if (IsAnyItemActive()) return scope.io;

  if (IsWindowFocused() && IsKeyChordPressed(ImGuiKeyModFlags_Ctrl, Key::kA)) {
    Request(ImGuiSelectionRequestType_SetAll, true);
  }
  if ((flags & ImGuiMultiSelectFlags_ClearOnEscape) && (IsWindowFocused() || WasWindowJustLeft()) &&
      IsKeyChordPressed(ImGuiKeyModFlags_None, Key::kEscape)) {
    Request(ImGuiSelectionRequestType_SetAll, false);
  }
  return scope.io;
}

void SelectableInMultiSelect(const char* label, bool selected, ImS64 item, ImGuiSelectableFlags flags,
                             const ImVec2& size) {
  const ImGuiContext& g = *GImGui;
  if (Selectable(label, selected, flags, size)) return Choose(item, selected, g.IO.KeyMods);
  // With Ctrl the arrow keys only look around.
  const bool arrived = g.NavJustMovedToId != 0 && g.NavJustMovedToId == GetItemID();
  if (arrived && !(g.NavJustMovedToKeyMods & ImGuiKeyModFlags_Ctrl)) Choose(item, selected, g.NavJustMovedToKeyMods);
}

const ImGuiMultiSelectIO& EndMultiSelect() { return scope.io; }

}  // namespace ImGui

#include <imgui_internal.h>

#include "style/ImGui.h"

namespace {

// The list that is being drawn.
struct Scope {
  ImGuiMultiSelectIO io;
  ImGuiID anchor = 0;  // where the item is stored at which a range starts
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
  if (!extend) storage.SetInt(scope.anchor, static_cast<int>(item));
  if (!add) Request(ImGuiSelectionRequestType_SetAll, false);
  const bool select = extend || !add || !was_selected;
  Request(ImGuiSelectionRequestType_SetRange, select, storage.GetInt(scope.anchor, static_cast<int>(item)), item);
}

}  // namespace

namespace ImGui {

const ImGuiMultiSelectIO& BeginMultiSelect(ImGuiMultiSelectFlags flags) {
  scope.io.Requests.clear();
  scope.anchor = GetID("##anchor");
  if (!IsWindowFocused() || IsAnyItemActive()) return scope.io;

  if (IsKeyChordPressed(ImGuiKeyModFlags_Ctrl, world::input::Key::kA)) Request(ImGuiSelectionRequestType_SetAll, true);
  if ((flags & ImGuiMultiSelectFlags_ClearOnEscape) &&
      IsKeyChordPressed(ImGuiKeyModFlags_None, world::input::Key::kEscape)) {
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

// Dear ImGui 1.86 and what it lacks, under the names of newer versions. With one of those, this file goes.
#pragma once

#include <imgui.h>
#include <imgui_stdlib.h>

#include <string>
#include <string_view>

#include "world/app/Input.h"

enum ImGuiChildFlags_ {
  ImGuiChildFlags_None = 0,
  ImGuiChildFlags_Borders = 1 << 0,
  ImGuiChildFlags_AlwaysUseWindowPadding = 1 << 1,
  ImGuiChildFlags_ResizeX = 1 << 2,  // the user drags its right border; `size` is only the first one
};
using ImGuiChildFlags = int;

// Lists in which several items can be selected. The caller keeps the selection and changes it as the requests say, in
// their order. An item is named by a number of the caller's, usually its index.
enum ImGuiSelectionRequestType { ImGuiSelectionRequestType_SetAll, ImGuiSelectionRequestType_SetRange };
struct ImGuiSelectionRequest {
  ImGuiSelectionRequestType Type;
  bool Selected;
  ImS64 RangeFirstItem;  // may come after the last one
  ImS64 RangeLastItem;
};
struct ImGuiMultiSelectIO {
  ImVector<ImGuiSelectionRequest> Requests;
};
enum ImGuiMultiSelectFlags_ { ImGuiMultiSelectFlags_None = 0, ImGuiMultiSelectFlags_ClearOnEscape = 1 << 0 };
using ImGuiMultiSelectFlags = int;

namespace ImGui {

// Text with a line beside it.
void SeparatorText(const char* label);

// What the user reads when the pointer rests on the last item, a disabled one included.
void SetItemTooltip(const char* format, ...) IM_FMTARGS(1);
bool BeginItemTooltip();  // end with EndTooltip

bool BeginChild(const char* id, const ImVec2& size, ImGuiChildFlags child_flags, ImGuiWindowFlags window_flags = 0);

// A moving bar for work of unknown length (newer versions: a fraction below 0).
void IndeterminateProgressBar(const ImVec2& size = {-FLT_MIN, 0}, const char* overlay = nullptr);

bool ImageButton(const char* id, ImTextureID texture, const ImVec2& size, const ImVec2& uv0 = {0, 0},
                 const ImVec2& uv1 = {1, 1}, const ImVec4& background = {0, 0, 0, 0},
                 const ImVec4& tint = {1, 1, 1, 1});

// Underlined text that opens a web page.
void TextLinkOpenURL(const char* label, const char* url);

// Both return what to change. Between them stand the items, each a SelectableInMultiSelect. When something
// other than the list changes `active_item`, the next range starts there.
const ImGuiMultiSelectIO& BeginMultiSelect(ImGuiMultiSelectFlags flags = 0, ImS64 active_item = -1);
const ImGuiMultiSelectIO& EndMultiSelect();
void SelectableInMultiSelect(const char* label, bool selected, ImS64 item, ImGuiSelectableFlags flags = 0,
                             const ImVec2& size = {0, 0});

// Forgets place and size of a window, so that those for its first use apply again.
void ClearWindowSettings(const char* window_name);

// True in the frame in which the key goes down while exactly these modifiers are held, whatever has the focus. Without
// a modifier the key itself is left to text fields.
bool IsKeyChordPressed(ImGuiKeyModFlags modifiers, world::input::Key key);

// The keys bring the focus to the next item while its window is the one in use.
void SetNextItemShortcut(ImGuiKeyModFlags modifiers, world::input::Key key);

}  // namespace ImGui

namespace gui {

// A label for widgets that shows a name of the user's as it is and whose identity is the id alone, so that "##" or "%"
// in a name, or two equal names, do no harm.
std::string MakeLabel(std::string_view name, std::string_view id);

}  // namespace gui

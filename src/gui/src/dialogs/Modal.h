#pragma once

#include "style/ImGui.h"

// The frame that all modal dialogs share: content that scrolls, above a row of buttons that is always in sight.
//
//   if (!BeginModal("Title", {540, 300})) return;
//   ...content...
//   BeginModalButtons(2);
//   if (DrawPrimaryModalButton("OK")) ...
//   if (DrawCancelModalButton()) ...
//   ImGui::EndPopup();
namespace gui {

// `size` is the dialog's width and its content's height at scale 1; it gets less where the window is too small. The
// dialog is in the middle of the window when it opens and whenever its size changes.
bool BeginModal(const char* title, const ImVec2& size);

// A window in the same look that leaves the rest of the interface in use. Always end it with ImGui::End.
bool BeginDialogWindow(const char* title, bool& open, ImGuiWindowFlags flags = 0);

// In pixels.
float GetModalWidth(float width, float scale);

// Ends the content. The buttons stand at the right.
void BeginModalButtons(int count);
bool DrawModalButton(const char* label);
// Has the accent colour and the keyboard's focus: Enter presses it.
bool DrawPrimaryModalButton(const char* label);
// Escape presses it.
bool DrawCancelModalButton();

// In place of BeginModalButtons: the only button is "Close", which Enter and Escape press.
bool DrawCloseModalButton();

}  // namespace gui

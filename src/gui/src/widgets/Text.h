#pragma once

#include <imgui.h>

#include <string>
#include <string_view>

#include "style/Colors.h"

// Texts are shown as they are: none is a format, and "##" hides nothing.
namespace gui {

// Attaches it to the last item. Null is none.
void SetTooltipIfAny(const char* tooltip);

// The name of a control, on the baseline of the controls' own texts.
void DrawLabel(const char* label, const char* tooltip = nullptr);

// A title in the header font, and a rule under it.
void DrawHeader(const char* text);
void DrawHeaderRule();

void DrawWrappedText(std::string_view text, ImU32 color = colors::kText);

// A name of any length as one line: where it needs more room, it ends in an ellipsis.
std::string Shorten(std::string_view text, float max_width);

// A yellow sign that tells its message to the pointer. The next item follows on the same line.
void DrawWarningSign(const char* message);

}  // namespace gui

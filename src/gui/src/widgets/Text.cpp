/*
 * Draws the pieces of text that other widgets share and shortens strings to a given width.
 * Tooltips belong to the item drawn last, so each is set right after its text.
 */
#include "widgets/Text.h"

#include "style/Colors.h"
#include "style/ImGui.h"
#include "style/Scopes.h"
#include "style/Style.h"

namespace gui {

void SetTooltipIfAny(const char* tooltip) {
  // Passed as an argument, not as the format, so percent signs in the text are harmless.
  if (tooltip) ImGui::SetItemTooltip("%s", tooltip);
}

void DrawLabel(const char* label, const char* tooltip) {
  ImGui::AlignTextToFramePadding();
  ImGui::TextUnformatted(label);
  SetTooltipIfAny(tooltip);
}

void DrawHeader(const char* text) {
  ImGui::PushFont(GetFont(FontFace::kHeader));
  ImGui::TextUnformatted(text);
  ImGui::PopFont();
  DrawHeaderRule();
}

void DrawHeaderRule() {
  ImGui::Spacing();
  const ImVec2 from = ImGui::GetCursorScreenPos();
  ImGui::GetWindowDrawList()->AddLine(from, {from.x + ImGui::GetContentRegionAvail().x, from.y}, colors::kRule);
  ImGui::Spacing();
  ImGui::Spacing();
}

void DrawWrappedText(std::string_view text, ImU32 color) {
  const ScopedColors text_color{{ImGuiCol_Text, color}};
  // 0 wraps at the right edge of the content region.
  ImGui::PushTextWrapPos(0);
  ImGui::TextUnformatted(text.data(), text.data() + text.size());
  ImGui::PopTextWrapPos();
}

std::string Shorten(std::string_view text, float max_width) {
  const std::string_view line = text.substr(0, text.find('\n'));
  const auto get_fitting = [line](float width) {
    const char* rest = line.data();
    if (line.empty()) return line;
    // Sets `rest` to the first character that no longer fits.
    ImGui::GetFont()->CalcTextSizeA(ImGui::GetFontSize(), width, 0, line.data(), line.data() + line.size(), &rest);
    return std::string_view(line.data(), rest);
  };
  // Dear ImGui stops at a text that just reaches the limit, so the extra 1 admits one of exactly
  // `max_width`. A text of several lines never equals its first line and gets the ellipsis.
  if (get_fitting(max_width + 1) == text) return std::string(text);
  return std::string(get_fitting(max_width - ImGui::CalcTextSize("…").x)) + "…";
}

void DrawWarningSign(const char* message) {
  {
    const ScopedColors yellow{{ImGuiCol_Text, colors::kWarning}};
    DrawLabel("\uE191");
  }
  // Set outside the block, so the message isn't yellow too.
  SetTooltipIfAny(message);
  ImGui::SameLine(0, ImGui::GetStyle().ItemInnerSpacing.x);
}

}  // namespace gui

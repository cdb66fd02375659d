#include "widgets/Text.h"

#include <imgui_internal.h>

#include <algorithm>

#include "style/Colors.h"
#include "style/ImGui.h"
#include "style/Scopes.h"
#include "style/Style.h"

namespace gui {

void SetTooltipIfAny(const char* tooltip) {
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
  ImGui::PushTextWrapPos(0);
  ImGui::TextUnformatted(text.data(), text.data() + text.size());
  ImGui::PopTextWrapPos();
}

void DrawShortenedText(std::string_view text, float max_width) {
  ImGuiWindow* window = ImGui::GetCurrentWindow();
  if (window->SkipItems) return;

  const char* end = text.data() + text.size();
  const ImVec2 needed = ImGui::CalcTextSize(text.data(), end);
  const ImVec2 from(window->DC.CursorPos.x, window->DC.CursorPos.y + window->DC.CurrLineTextBaseOffset);
  const ImRect box(from, {from.x + std::min(needed.x, std::max(max_width, 0.0f)), from.y + ImGui::GetFontSize()});
  ImGui::ItemSize(box.GetSize(), 0);
  if (!ImGui::ItemAdd(box, 0)) return;
  ImGui::RenderTextEllipsis(window->DrawList, box.Min, box.Max, box.Max.x, box.Max.x, text.data(), end, &needed);
}

void DrawWarningSign(const char* message) {
  {
    const ScopedColors yellow{{ImGuiCol_Text, colors::kWarning}};
    DrawLabel("\uE191");
  }
  SetTooltipIfAny(message);
  ImGui::SameLine(0, ImGui::GetStyle().ItemInnerSpacing.x);
}

}  // namespace gui

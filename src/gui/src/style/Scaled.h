#pragma once

#include <imgui.h>

namespace gui {

// A length of the interface at scale 1, where letters are 16 pixels high, at the present scale.
inline float Scaled(float pixels) { return pixels * ImGui::GetFontSize() / 16; }
inline ImVec2 Scaled(float x, float y) { return {Scaled(x), Scaled(y)}; }

}  // namespace gui

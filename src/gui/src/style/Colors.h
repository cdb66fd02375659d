#pragma once

#include <imgui.h>

// The colours of what is drawn by hand, beside those of the style.
namespace gui::colors {

inline constexpr ImU32 kAccent = IM_COL32(255, 147, 6, 255);
inline constexpr ImU32 kAccentHovered = IM_COL32(255, 168, 60, 255);
inline constexpr ImU32 kTextOnAccent = IM_COL32(28, 26, 24, 255);

inline constexpr ImU32 kText = IM_COL32(235, 233, 230, 255);
inline constexpr ImU32 kSecondaryText = IM_COL32(177, 177, 174, 255);
inline constexpr ImU32 kSuccess = IM_COL32(102, 204, 102, 255);
inline constexpr ImU32 kWarning = IM_COL32(255, 200, 50, 255);
inline constexpr ImU32 kError = IM_COL32(242, 105, 105, 255);

inline constexpr ImU32 kSection = IM_COL32(33, 34, 35, 255);
inline constexpr ImU32 kRule = IM_COL32(76, 79, 82, 65);
inline constexpr ImU32 kSelectedRow = IM_COL32(74, 77, 80, 255);

// Of buttons and rows that have no background at rest.
inline constexpr ImU32 kHovered = IM_COL32(55, 58, 61, 255);
inline constexpr ImU32 kPressed = IM_COL32(66, 69, 72, 255);

}  // namespace gui::colors

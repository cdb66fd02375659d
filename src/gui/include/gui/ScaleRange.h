#pragma once

namespace gui {

// Of the interface. Its fonts can't be made much smaller or larger.
inline constexpr float kSmallestScale = 0.5f;
inline constexpr float kLargestScale = 5;

}  // namespace gui

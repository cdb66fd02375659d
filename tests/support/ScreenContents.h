#pragma once

#include <imgui.h>

#include <string>
#include <vector>

// After imgui.h.
#include <imgui_internal.h>

// One line of text as the user reads it, so without what follows a "##".
struct ScreenText {
  std::string text;
  ImRect place;  // the part that is in sight
  ImGuiWindow* window = nullptr;
  bool cut_off = false;  // at its left or right
};

// Something that takes input.
struct ScreenControl {
  ImGuiID id = 0;
  ImGuiID id_seed = 0;  // what its label was hashed with
  ImRect bounds;        // with the label beside it
  ImRect place;         // where it is operated, as far as that is in sight
  ImGuiWindow* window = nullptr;
  bool enabled = true;
};

// What the last frame of Dear ImGui has in sight, in the order of drawing. Valid between two frames.
std::vector<ScreenText> ReadScreenTexts();
std::vector<ScreenControl> ReadScreenControls();

/*
 * Draws an ImGui slider and, while it is dragged, gives ImGui another mouse position. Outside a
 * drag each frame stores the ends of the grab's way as parts of the dialog's width. During the
 * drag they stay fixed, and Draw looks for the percentage whose place, at the width the dialog
 * would then have, is nearest to the pointer. The real position is put back right after the
 * slider.
 */
#include "dialogs/settings/ScaleSlider.h"

#include <cmath>

#include "dialogs/Modal.h"

// After imgui.h.
#include <imgui_internal.h>

namespace gui {
namespace {

constexpr int kSmallest = 100;  // percent
constexpr int kLargest = 250;

float GetFraction(int percent) { return static_cast<float>(percent - kSmallest) / (kLargest - kSmallest); }

}  // namespace

bool ScaleSlider::Draw(float& user_scale, float content_scale, float dialog_width) {
  constexpr char kLabel[] = "##Scale";
  constexpr float kGrabPadding = 2;  // the library's

  ImGuiIO& io = ImGui::GetIO();
  const ImGuiID id = ImGui::GetID(kLabel);
  const float inset = kGrabPadding + ImGui::GetStyle().GrabMinSize / 2;
  const float start = ImGui::GetCursorScreenPos().x + inset;
  const float end = start + ImGui::CalcItemWidth() - 2 * inset;
  const float middle = ImGui::GetMainViewport()->GetCenter().x;

  // The library is shown the place that the value has on the slider as it is now.
  const float pointer = io.MousePos.x;
  // Typing a number into the slider makes it active too, but then there is no drag to follow.
  if (ImGui::GetActiveID() == id && ImGui::IsMouseDown(ImGuiMouseButton_Left) && !ImGui::TempInputIsActive(id)) {
    const auto get_place = [&](int percent) {
      const float width = GetModalWidth(dialog_width, content_scale * static_cast<float>(percent) / 100);
      return middle + width * std::lerp(start_, end_, GetFraction(percent));
    };
    // Goes on while the pointer is past the midpoint to the next place. With places at 500 and
    // 504, a pointer at 503 takes the second.
    int percent = kSmallest;
    while (percent < kLargest && (get_place(percent) + get_place(percent + 1)) / 2 < pointer) ++percent;
    io.MousePos.x = std::lerp(start, end, GetFraction(percent));
  } else {
    start_ = (start - middle) / GetModalWidth(dialog_width, content_scale * user_scale);
    end_ = (end - middle) / GetModalWidth(dialog_width, content_scale * user_scale);
  }

  // 1.05 is a little less than that as a float.
  int percent = static_cast<int>(user_scale * 100 + 0.001f);
  const bool changed = ImGui::SliderInt(kLabel, &percent, kSmallest, kLargest, "%d%%", ImGuiSliderFlags_AlwaysClamp);
  io.MousePos.x = pointer;
  if (changed) user_scale = static_cast<float>(percent) / 100;
  return changed;
}

}  // namespace gui

/*
 * Draws the rows that edit the transform of a texture and stores the result in it. The public
 * functions hand the vectors of a 2D or 3D transform over as spans of floats, so that the same
 * rows serve either number of axes. A row lets the widget edit a copy, looks for the first number
 * that differs from the stored ones and writes that back. Switching a lock alone doesn't count as
 * a change.
 */
#include "scene_editor/textures/TransformEditors.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include "style/Scaled.h"
#include "style/Scopes.h"
#include "widgets/Buttons.h"
#include "widgets/Text.h"

namespace gui {
namespace {

// Speed is the change per pixel of dragging. The limits hold for typed numbers too, because of
// AlwaysClamp, so a scale entered here can't fall below 0.001.
struct DragRange {
  float speed;
  float min;
  float max;
};

bool DrawLockableRow(const char* label, std::span<float> values, bool& locked, const DragRange& range) {
  const ScopedId id(label);
  DrawLabel(label);
  if (DrawGlyphButton(locked ? "\uE10C###Lock" : "\uE10D###Lock",
                      locked ? "The axes change together." : "Each axis changes on its own.")) {
    locked = !locked;
  }
  ImGui::SameLine(0, Scaled(4));

  std::vector<float> edited(values.begin(), values.end());
  ImGui::SetNextItemWidth(-FLT_MIN);
  if (!ImGui::DragScalarN("##Values", ImGuiDataType_Float, edited.data(), static_cast<int>(edited.size()), range.speed,
                          &range.min, &range.max, "%.3f", ImGuiSliderFlags_AlwaysClamp)) {
    return false;
  }
  const auto [changed, old] = std::ranges::mismatch(edited, values);
  if (changed == edited.end() || !std::isfinite(*changed)) return false;
  // The axes take the new number itself, not its ratio: {1, 2, 3} with the 2 dragged to 2.5
  // becomes 2.5 throughout.
  if (locked) std::ranges::fill(values, *changed);
  *old = *changed;
  return true;
}

bool DrawRotationRow(std::span<float> degrees) {
  constexpr float kMin = 0;
  constexpr float kMax = 360;
  DrawLabel("Rotation");
  ImGui::SetNextItemWidth(-FLT_MIN);
  // The grab passes behind the number.
  const ScopedColors grab{{ImGuiCol_SliderGrab, IM_COL32(151, 139, 119, 140)},
                          {ImGuiCol_SliderGrabActive, IM_COL32(151, 139, 119, 200)}};
  std::vector<float> edited(degrees.begin(), degrees.end());
  if (!ImGui::SliderScalarN("##Rotate", ImGuiDataType_Float, edited.data(), static_cast<int>(edited.size()), &kMin,
                            &kMax, "%.0f°")) {
    return false;
  }
  // Nothing clamps what is typed, so 450 gets here and is stored as 450 - 360 * 1 = 90. 360 is on
  // the slider and stays 360.
  const auto [changed, old] = std::ranges::mismatch(edited, degrees);
  if (changed == edited.end() || !std::isfinite(*changed)) return false;
  // What was typed may be another name of the angle: -90 is 270.
  const bool is_on_slider = *changed >= kMin && *changed <= kMax;
  *old = is_on_slider ? *changed : *changed - kMax * std::floor(*changed / kMax);
  return true;
}

// Labels stand over their rows: beside them, three numbers wouldn't fit into a nested panel.
bool DrawTransform(std::span<float> scale, std::span<float> translation, std::span<float> rotation,
                   TransformLockState& locks) {
  bool changed = DrawLockableRow("Scale", scale, locks.scale, {0.005f, 0.001f, FLT_MAX});
  // With |= the later rows are drawn even when an earlier one has changed; || would skip them for
  // a frame.
  changed |= DrawLockableRow("Translation", translation, locks.translation, {0.1f, -FLT_MAX, FLT_MAX});
  changed |= DrawRotationRow(rotation);
  ImGui::Spacing();
  return changed;
}

}  // namespace

bool Draw2DTransform(world::Transform2D& transform, TransformLockState& locks) {
  const ScopedId id("##2DTransform");
  // Each span starts at x and runs on, so the components must lie next to each other in memory.
  return DrawTransform({&transform.scale.x, 2}, {&transform.translation.x, 2}, {&transform.rotation, 1}, locks);
}

bool Draw3DTransform(world::Transform3D& transform, TransformLockState& locks) {
  const ScopedId id("##3DTransform");
  return DrawTransform({&transform.scale.x, 3}, {&transform.translation.x, 3}, {&transform.rotation.x, 3}, locks);
}

bool DrawMappingTransform(world::ImageMapping& mapping, TransformLockState& locks) {
  if (auto* box = std::get_if<world::BoxMapping>(&mapping)) return Draw3DTransform(box->transform, locks);
  return Draw2DTransform(std::get<world::UvMapping>(mapping).transform, locks);
}

}  // namespace gui

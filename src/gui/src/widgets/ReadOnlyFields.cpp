/*
 * Draws values as boxes that take no input, and a matrix grid that serves both reading and
 * editing. Single lines are painted by hand in DrawReadOnlyTextBox, while long texts and matrices
 * go through Dear ImGui's own inputs. A button or a warning sign in front of a box takes its room
 * from the width set for the next item, so callers set that width before they call.
 */
#include "widgets/ReadOnlyFields.h"

#include <fmt/format.h>
#define IMGUI_DEFINE_MATH_OPERATORS
#include <imgui_internal.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "style/ImGui.h"
#include "style/Scopes.h"
#include "widgets/Buttons.h"
#include "widgets/Text.h"

namespace gui {
namespace {

// Draws something, and leaves the next item the rest of the width that it was to have.
template <class Draw>
void DrawBeforeNextItem(const Draw& draw) {
  // Read before `draw`, whose first item uses up the width set for the next one. With 200 to spend
  // and a button and gap of 30, the box after it gets 170.
  const float right_edge = ImGui::GetCursorScreenPos().x + ImGui::CalcItemWidth();
  draw();
  ImGui::SetNextItemWidth(std::max(right_edge - ImGui::GetCursorScreenPos().x, 1.0f));
}

// The buttons share one glyph as their label, so the pushed id is what tells them apart.
void DrawCopyableText(std::uint64_t id, const std::string& shown, const std::string& copied) {
  const ScopedId scope{util::UUID(id)};
  DrawBeforeNextItem([&] {
    if (ImGui::Button("\uE09F")) ImGui::SetClipboardText(copied.c_str());
    ImGui::SetItemTooltip("Copy");
    ImGui::SameLine(0, ImGui::GetStyle().FramePadding.x);
  });
  DrawReadOnlyTextBox(shown);
}

bool DrawMatrixRows(const void* id, cgmath::Affine3d& transform) {
  const float width = ImGui::CalcItemWidth();
  const std::array translation = {&transform.t.x, &transform.t.y, &transform.t.z};
  bool changed = false;
  ImGui::PushID(id);
  for (int r = 0; r < 3; ++r) {
    float& offset = *translation[static_cast<std::size_t>(r)];
    // The input writes into `row`, and a row goes back only if it differs and is finite in all
    // four numbers. A typed infinity thus leaves the transform as it was.
    const std::array before = {transform.m(r, 0), transform.m(r, 1), transform.m(r, 2), offset};
    std::array row = before;
    ImGui::SetNextItemWidth(width);
    ImGui::InputFloat4(fmt::format("##r{}", r).c_str(), row.data(), "%.3f");
    if (row == before || !std::ranges::all_of(row, [](float number) { return std::isfinite(number); })) continue;
    // Relies on the three elements of a matrix row lying side by side in memory.
    std::copy_n(row.begin(), 3, &transform.m(r, 0));
    offset = row[3];
    changed = true;
  }
  ImGui::PopID();
  return changed;
}

}  // namespace

void DrawReadOnlyTextBox(std::string_view text) {
  ImGuiWindow* window = ImGui::GetCurrentWindow();
  if (window->SkipItems) return;

  const ImGuiStyle& style = ImGui::GetStyle();
  const ImVec2 corner = window->DC.CursorPos;
  const ImRect box(corner, corner + ImVec2(ImGui::CalcItemWidth(), ImGui::GetFrameHeight()));
  ImGui::ItemSize(box, style.FramePadding.y);
  // Id 0 makes an item that can be hovered, for a tooltip, but never becomes active.
  if (!ImGui::ItemAdd(box, 0)) return;

  const ScopedDisabled disabled;
  ImGui::RenderFrame(box.Min, box.Max, ImGui::GetColorU32(ImGuiCol_FrameBg), true, style.FrameRounding);
  // Down to the edge of the box, or the text would be clipped, and with it the part of a letter that lies before its
  // place.
  const ImVec2 end(box.Max.x - style.FramePadding.x, box.Max.y);
  ImGui::RenderTextEllipsis(window->DrawList, box.Min + style.FramePadding, end, end.x, end.x, text.data(),
                            text.data() + text.size(), nullptr);
}

void DrawReadOnlyMultilineTextBox(const std::string& text) {
  // A scene document has megabytes, of which the box shows a few lines.
  constexpr std::size_t kShown = 4096;
  std::string start = text.substr(0, kShown);
  const ScopedDisabled disabled;
  ImGui::InputTextMultiline("##fbox", &start, {0, 0}, ImGuiInputTextFlags_ReadOnly);
}

void DrawCopyableText(const std::string& text) { DrawCopyableText(0, text, text); }

void DrawCopyableId(util::UUID id) { DrawCopyableText(id.Value(), fmt::format("{:x}", id), fmt::to_string(id)); }

void DrawCopyableId(std::int64_t id) {
  const auto bits = static_cast<std::uint64_t>(id);
  // A negative id is shown as its unsigned bits but copied with its sign: -1 reads
  // 18446744073709551615 and puts "-1" on the clipboard.
  DrawCopyableText(bits, fmt::to_string(bits), fmt::to_string(id));
}

void DrawImagePathField(const util::Path& path, bool missing) {
  if (missing) DrawBeforeNextItem([] { DrawWarningSign("Image is empty or failed to load from disk."); });
  DrawReadOnlyTextBox(path.GetFileName().ToString());
  if (!path.IsEmpty()) SetTooltipIfAny(path.ToString().c_str());
}

void DrawMatrix3x4ReadOnly(const cgmath::Affine3d& transform) {
  cgmath::Affine3d copy = transform;
  const ScopedDisabled disabled;
  // The id is the address of the caller's object, as the copy is only a local of this call.
  DrawMatrixRows(&transform, copy);
}

bool DrawMatrix3x4(cgmath::Affine3d& transform) { return DrawMatrixRows(&transform, transform); }

}  // namespace gui

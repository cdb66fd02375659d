#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "cgmath/Affine3d.h"
#include "cgmath/Color.h"
#include "cgmath/Tuple.h"
#include "util/Path.h"
#include "util/UUID.h"

namespace gui {

// Rows of a label and, beside it, a value: for inspectors and dialogs. The first row opens a table; a header, a
// separator and the destructor close it.
class ImTwoColumnLayout {
 public:
  // With a width for the labels all its tables line up; without, each is as narrow as its labels allow.
  explicit ImTwoColumnLayout(float label_width = 0) : label_width_(label_width) {}
  ImTwoColumnLayout(const ImTwoColumnLayout&) = delete;
  ~ImTwoColumnLayout() { CloseTable(); }

  void DrawHeader(const char* text);
  void DrawSeparator();
  // For items of the full width between the rows.
  void CloseTable();

  // A row with any control, whose first item gets the width of the cell. `draw` isn't called in a table out of sight.
  template <class Draw>
  void DrawRow(const char* label, const char* tooltip, const Draw& draw) {
    if (!BeginRow(label, tooltip)) return;
    draw();
    EndRow();
  }

  void DrawTextBox(const char* label, std::string_view text, const char* tooltip = nullptr);
  void DrawTextBoxMultilineReadOnly(const char* label, const std::string& text, const char* tooltip = nullptr);
  void DrawId(const char* label, std::int64_t id, const char* tooltip = nullptr);
  void DrawUuid(const char* label, util::UUID id, const char* tooltip = nullptr);
  void DrawPathReadOnly(const char* label, const util::Path& path, const char* tooltip = nullptr);
  void DrawSizeT(const char* label, std::size_t value, const char* tooltip = nullptr);
  void DrawIntReadOnly(const char* label, int value, const char* tooltip = nullptr);
  void DrawFloatReadOnly(const char* label, float value, const char* format, const char* tooltip = nullptr);
  void DrawFloat2ReadOnly(const char* label, const float* values, const char* format, const char* tooltip = nullptr);
  void DrawFloat3ReadOnly(const char* label, const float* values, const char* format, const char* tooltip = nullptr);
  void DrawDoubleReadOnly(const char* label, double value, const char* format, const char* tooltip = nullptr);
  void DrawDouble2ReadOnly(const char* label, double a, double b, const char* format, const char* tooltip = nullptr);
  void DrawColorReadOnly(const char* label, cgmath::RgbColor<float> color, const char* tooltip = nullptr);
  void DrawBoolReadOnly(const char* label, bool value, const char* tooltip = nullptr);

  // Four numbers need both columns, so these stand under their labels.
  void DrawMatrixReadOnly(const char* label, const cgmath::Affine3d& transform);
  // True on a change.
  bool DrawMatrix(const char* label, cgmath::Affine3d& transform);

 private:
  bool BeginRow(const char* label, const char* tooltip);
  void EndRow();
  void BeginWideRow(const char* label);
  void DrawNumbers(const char* label, std::span<const double> numbers, const char* format, const char* tooltip);

  float label_width_;
  bool table_open_ = false;
  int table_count_ = 0;
};

// Tells how the last item, a slider of Dear ImGui's own, is used.
void SetSliderTooltip();

// Rows that edit. Each returns whether the user changed the value; a range (minimum, maximum) binds typed values too.
bool DrawBool(ImTwoColumnLayout& layout, const char* label, bool& value, const char* tooltip = nullptr);
bool DrawFloatDrag(ImTwoColumnLayout& layout, const char* label, float& value, cgmath::Tuple2<float> range,
                   const char* tooltip = nullptr, const char* unit = nullptr);
bool DrawFloatSlider(ImTwoColumnLayout& layout, const char* label, float& value, cgmath::Tuple2<float> range,
                     const char* tooltip = nullptr, const char* unit = nullptr);
bool DrawFloat3Slider(ImTwoColumnLayout& layout, const char* label, cgmath::Tuple3<float>& value,
                      cgmath::Tuple2<float> range, const char* tooltip = nullptr, const char* unit = nullptr);
bool DrawIntSlider(ImTwoColumnLayout& layout, const char* label, int& value, cgmath::Tuple2<int> range,
                   const char* tooltip = nullptr, const char* unit = nullptr);
bool DrawInt2Slider(ImTwoColumnLayout& layout, const char* label, cgmath::Tuple2<int>& value, cgmath::Tuple2<int> range,
                    const char* tooltip = nullptr, const char* unit = nullptr);
// One of the choices, not free text.
bool DrawStringInput(ImTwoColumnLayout& layout, const char* label, std::string& value,
                     std::span<const std::string> choices, const char* tooltip = nullptr);

}  // namespace gui

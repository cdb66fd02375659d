#pragma once

#include <imgui.h>

#include <optional>
#include <string>

// What the rows of ValueWidgets.h are put together from: a track, a value box and two step buttons.
namespace gui::detail {

// A logarithmic track, from 0 to 1. Its first twentieth runs evenly from 0 to `min`, so that 0 can be reached.
float ValueToSliderPosition(float value, float min, float max);
float SliderPositionToValue(float position, float min, float max);

float SliderTrackHeight();
float SliderGrabRadius();

struct SliderRowMetrics {
  float available_width = 0;
  float value_width = 0;  // as long as there is room
  float min_value_width = 0;
  float min_slider_width = 0;
  float buttons_width = 0;
  float gap = 0;  // after the track
};

struct SliderRowLayout {
  float slider_width = 0;  // 0: there is no track
  float value_width = 0;
};

// In a narrow row the track gives way first, then the value box. Where the narrowest track doesn't fit beside that,
// there is none.
SliderRowLayout CalcSliderRowLayout(const SliderRowMetrics& metrics);
// For the width of the next item.
SliderRowLayout CalcSliderRowLayout(bool has_step_buttons);

// The item of a track. Returns the position, 0 to 1, to which the user has moved the grab in this frame. A grab that is
// only held says nothing: a value that is converted on its way wouldn't come back exactly, and seem to change forever.
std::optional<float> DragSliderTrack(const char* id, float width);

// These draw onto the last item, which is a track.
struct TrackRect {
  ImVec2 min;
  ImVec2 max;
};
TrackRect SliderTrackRect();
void RenderSliderTrack(float position);
void RenderSliderGrab(float position);

struct ValueFieldParams {
  const char* id = nullptr;  // of the input
  float width = 0;           // without the step buttons
  bool has_step_buttons = false;
};

// The box around the one input that is drawn during its life.
class ScopedValueField {
 public:
  explicit ScopedValueField(const ValueFieldParams& params);
  ScopedValueField(const ScopedValueField&) = delete;
  ~ScopedValueField();

 private:
  ImVec2 min_;
  ImVec2 max_;
  ImDrawFlags corners_;
};

// Whether the text of the last item, an input, was edited in this frame. The input itself reports a change for as long
// as its text differs from the formatted value.
bool WasTextEdited();

// Of "1.920" Dear ImGui reads the 1 into a whole number, and of "1.234.5" the 1.234 into another one. This follows an
// input and corrects what that has read: here points, or the commas that AdaptToInput has turned into them, stand
// between thousands. Returns whether it changed the number.
bool ReadThousands(int& number);
bool ReadThousands(float& number);

// Minus and plus, joined to the last item. Returns -1, 0 or 1.
int DrawStepButtons();

// "%.2f" and "m" give "%.2f m". The unit may be null.
std::string AppendUnit(const char* format, const char* unit);

}  // namespace gui::detail

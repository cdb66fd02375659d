#pragma once

#include <cstdint>

// The controls of numbers, switches and colours. Each is as wide as the next item, writes only what the user changes,
// and returns whether that happened in this frame. But for the checkbox, the caller draws label and tooltip; here the
// label is the id. A unit is part of a format: a percent sign is "%%".
namespace gui {

enum class SliderScale : std::uint8_t {
  kLinear,
  kLogarithmic,  // for values that span decades; reaches 0 whatever its minimum
};

struct FloatSliderParams {
  const char* label = nullptr;
  float* value = nullptr;
  float min = 0;
  float max = 1;
  const char* tooltip = nullptr;
  const char* unit = nullptr;
  SliderScale scale = SliderScale::kLinear;
};

struct IntSliderParams {
  const char* label = nullptr;
  int* value = nullptr;
  int min = 0;
  int max = 1;
  const char* tooltip = nullptr;
  const char* unit = nullptr;
};

struct FloatDragParams {
  const char* label = nullptr;
  float* value = nullptr;
  float min = 0;
  float max = 1;
  const char* tooltip = nullptr;
  const char* unit = nullptr;
  float speed = 0.1f;  // for each pixel, and for each step
};

struct PercentageSliderParams {
  const char* label = nullptr;
  float* value = nullptr;  // 0 to 1
  const char* tooltip = nullptr;
};

struct CheckboxParams {
  const char* label = nullptr;
  bool* value = nullptr;
  const char* tooltip = nullptr;
};

struct RGBParams {
  const char* label = nullptr;
  float* value = nullptr;  // three of them, in linear light; the box shows and takes sRGB
  const char* tooltip = nullptr;
};

struct ColorTemperatureSliderParams {
  const char* label = nullptr;
  int* value = nullptr;  // kelvin
  const char* tooltip = nullptr;
};

bool DrawFloatSlider(FloatSliderParams&& params);
bool DrawIntSlider(IntSliderParams&& params);
bool DrawFloatDrag(FloatDragParams&& params);
bool DrawPercentageSlider(PercentageSliderParams&& params);
bool DrawCheckbox(CheckboxParams&& params);
bool DrawRGB(RGBParams&& params);
bool DrawColorTemperatureSlider(ColorTemperatureSliderParams&& params);

// Truncates, but 0.53 is 53 although the nearest float lies below it.
int ToWholePercent(float fraction);

// Truncates; what an int can't hold becomes the nearest that it can.
int ToWholeNumber(double value);

}  // namespace gui

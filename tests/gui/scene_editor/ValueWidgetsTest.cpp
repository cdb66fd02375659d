/*
 * Drives rows of value widgets with a simulated user and checks the bound variable, the text shown
 * and the number of changes reported. A test hands Show a function that draws one or more rows and
 * returns whether a value changed; the user's actions then play against whatever Show installed
 * last, so Show has to come before the first action. Some tests skip the interface and check the
 * arithmetic of slider positions and row widths directly.
 */
#include "../InterfaceTest.h"
#include "widgets/ImTwoColumnLayout.h"
#include "widgets/SceneEditorLayout.h"
#include "widgets/SliderParts.h"

namespace {

using namespace gui;

class ValueWidgets : public InterfaceTest {
 protected:
  // Draws the row in every frame, and counts the changes that it reports.
  void Show(std::function<bool()> row) {
    // The function is copied, but what it captured by reference is not, so a test's locals must
    // outlive the last frame that it plays.
    widgets = [this, row] {
      ImGui::SetNextWindowPos({0, 100});
      ImGui::SetNextWindowSize({400, 300});
      ImGui::Begin("Rows");
      // A bool adds 0 or 1, so a frame counts as one change at most.
      changes += row();
      ImGui::End();
    };
  }

  // The other controls are derived from this one, and members are initialised in order of
  // declaration, so it must stay first.
  const Control track = Control("Row").Below();
  const Control box = track.Next();
  const Control minus = track.Next(2);
  const Control plus = track.Next(3);
  float value = 0;
  int changes = 0;
};

TEST_F(ValueWidgets, StepAndDragLogarithmically) {
  // Values below the minimum share the first 0.05 of the track linearly: 0.5 of 1 gives 0.025. The
  // decades fill the rest: 31.62 is halfway through three of them, so 0.05 + 0.95 / 2 = 0.525.
  EXPECT_FLOAT_EQ(detail::ValueToSliderPosition(0.5f, 1, 1000), 0.025f);
  EXPECT_NEAR(detail::ValueToSliderPosition(31.62f, 1, 1000), 0.525f, 1e-4f);

  Show([&] {
    return SceneEditorLayout().AddFloatSlider({"Row", &value, 1, 1000, nullptr, "mm", SliderScale::kLogarithmic});
  });
  // Zero lies below the logarithmic range, yet it is a legal value: a step up from it lands on the
  // minimum, and a step down from the minimum returns to it.
  user.Click(plus);
  EXPECT_EQ(user.ReadValue(box), "1.00 mm");
  user.Click(minus);
  EXPECT_EQ(value, 0);
  user.Click(plus);
  // With Shift a step is 3 / 10 of a decade, and 10^0.3 is about 1.995.
  user.Click(plus, "Shift");
  EXPECT_NEAR(value, 1.995f, 0.001f) << "a tenth of three decades";
  // The middle of the track is position 0.5, which gives 10^(3 * 0.45 / 0.95), about 26.4.
  user.Click(track);
  EXPECT_NEAR(value, 26.4f, 1);
  user.Drag(track, 200);
  EXPECT_FLOAT_EQ(value, 1000);
}

TEST_F(ValueWidgets, TakeNumbersAsTheyAreWrittenInManyCountries) {
  // With both separators present, the last one marks the decimals. A single one is also decimal
  // for floats, so "1.250" is 1.25. Results are clamped to the range, which turns -1 into 0.
  const std::pair<const char*, float> numbers[] = {
      {"1,5", 1.5f}, {"1.250", 1.25f}, {"1,234.5", 1234.5f}, {"1.234,5", 1234.5f}, {"-1", 0.0f}};
  Show([&] { return SceneEditorLayout().AddFloatSlider({"Row", &value, 0, 10000}); });
  for (const auto& [typed, number] : numbers) {
    user.Enter(box, typed);
    EXPECT_EQ(value, number) << typed;
  }
  Show([&] { return SceneEditorLayout().AddFloatDrag({.label = "Row", .value = &value, .min = 0, .max = 10000}); });
  for (const auto& [typed, number] : numbers) {
    user.Enter(Control("Row").Below(), typed);
    EXPECT_EQ(value, number) << typed;
  }

  int whole = 0;
  int range_max = 100'000'000;
  // For integers a separator before three digits groups thousands, so "1.024" is 1024 here. Other
  // decimals are cut off: "12,5" gives 12.
  const std::pair<const char*, int> whole_numbers[] = {{"1,920", 1920}, {"1.024", 1024},        {"1 080", 1080},
                                                       {"12,5", 12},    {"1,000,001", 1000001}, {"720", 720}};
  Show([&] { return SceneEditorLayout().AddIntSlider({"Row", &whole, 1, range_max}); });
  for (const auto& [typed, number] : whole_numbers) {
    user.Enter(box, typed);
    EXPECT_EQ(whole, number) << typed;
  }
  // The last number typed was 720, and a step must still be 1 in a range of a hundred million.
  user.Click(plus);
  EXPECT_EQ(whole, 721);

  // The sliders of dialogs.
  Show([&] {
    ImTwoColumnLayout layout(100);
    return DrawIntSlider(layout, "Row", whole, {1, range_max});
  });
  for (const auto& [typed, number] : whole_numbers) {
    user.Enter("Row", typed);
    EXPECT_EQ(whole, number) << typed;
  }
  user.Drag("Row", 500);
  EXPECT_EQ(whole, range_max);
}

TEST_F(ValueWidgets, TheTrackOfANarrowRowIsUsableOrGone) {
  const auto lay_out = [](float width) {
    return detail::CalcSliderRowLayout({.available_width = width,
                                        .value_width = 80,
                                        .min_value_width = 48,
                                        .min_slider_width = 56,
                                        .buttons_width = 44,
                                        .gap = 8});
  };
  // Both parts fit at their minimum from 44 + 56 + 8 + 48 = 156 on; a narrower row has to give up
  // the slider rather than squeeze it below 56.
  for (float width = 1; width < 300; ++width) {
    const detail::SliderRowLayout row = lay_out(width);
    EXPECT_TRUE(row.slider_width == 0 || row.slider_width >= 56) << width;
    // The parts fill what the buttons leave, and the gap counts only when there is a slider to
    // separate.
    if (width > 44) {
      EXPECT_EQ(row.slider_width + (row.slider_width > 0 ? 8 : 0) + row.value_width, width - 44) << width;
    }
  }
  EXPECT_EQ(lay_out(300).value_width, 80);
}

TEST_F(ValueWidgets, HaveNoTooltipOverWhatAClickHasRevealed) {
  bool enabled = false;
  Show([&] { return SceneEditorLayout().AddBool({"Enable", &enabled, "What it does."}); });
  EXPECT_EQ(user.ReadTooltip("Enable"), "What it does.");
  user.Click("Enable");
  // Leaves time for a delayed tooltip to appear while the mouse rests on the row.
  user.Wait(60);
  EXPECT_FALSE(user.Sees("What it does."));
}

TEST_F(ValueWidgets, StepThroughEveryPercent) {
  value = 0.51f;
  Show([&] { return SceneEditorLayout().AddPercentageSlider({"Row", &value}); });
  for (int percent = 52; percent <= 60; ++percent) {
    user.Click(plus);
    EXPECT_EQ(user.ReadValue(box), std::to_string(percent) + " %");
  }
  // Exact equality with 0.5f holds only if the steps leave no accumulated rounding error behind.
  user.Click(minus, "Shift");
  EXPECT_EQ(value, 0.5f);
}

// A render starts anew with each report.
TEST_F(ValueWidgets, ReportAChangeOnceEvenIfTheValueComesBackRounded) {
  using enum world::UiInputStepType;
  // The row gets a copy that is 0.001 off the stored value, so what it wrote never comes back
  // unaltered. Holding the button still for ten frames must not count as new changes.
  Show([&] {
    float shown = value + 0.001f;
    const bool changed = SceneEditorLayout().AddFloatSlider({"Row", &shown, 0, 10});
    if (changed) value = shown;
    return changed;
  });
  const cgmath::Rectangle<float> place = user.Locate(track);
  user.Play({{.type = kMove, .x = place.x + 50, .y = place.y + 5},
             {.type = kButton, .down = true},
             {.type = kWait, .frames = 10},
             {.type = kButton, .down = false}});
  EXPECT_EQ(changes, 1);
  user.Enter(box, "7");
  EXPECT_EQ(changes, 2);
}

TEST_F(ValueWidgets, StandInCardsThatAreAsHighAsTheirContentAtOnce) {
  int rows = 0;
  float height = 0;
  Show([&] {
    {
      const Card outer;
      const Card inner;
      for (int i = 0; i < rows; ++i) ImGui::Dummy({10, 30});
    }
    height = ImGui::GetItemRectSize().y;
    return false;
  });
  user.Wait(2);
  // Growing to 4 rows and shrinking to 1 must each show after a single frame. Four rows have three
  // spacings between them, and two nested cards add four paddings.
  for (const int count : {4, 1}) {
    rows = count;
    user.Wait(1);
    const ImGuiStyle& style = ImGui::GetStyle();
    EXPECT_EQ(height,
              static_cast<float>(count) * (30 + style.ItemSpacing.y) - style.ItemSpacing.y + 4 * style.WindowPadding.y);
  }
}

TEST_F(ValueWidgets, BindTypedValuesInTwoColumns) {
  cgmath::Tuple3<float> triple;
  std::string choice = "a ##1";
  const std::vector<std::string> choices = {"a ##1", "a ##2"};
  Show([&] {
    ImTwoColumnLayout layout;
    bool changed = DrawFloatSlider(layout, "Slider", value, {0, 1}, nullptr, "m");
    // Uses |= because || would skip drawing the later rows in a frame where an earlier one
    // changed.
    changed |= DrawFloat3Slider(layout, "Triple", triple, {-2, 2});
    layout.DrawHeader("More");
    changed |= DrawStringInput(layout, "Choice", choice, choices);
    return changed;
  });
  user.Enter("Slider", "7");
  EXPECT_EQ(user.ReadValue("Slider"), "1.00 m");
  user.Enter(Control("Triple").Next(), "-7");
  EXPECT_EQ(triple.y, -2);
  // ImGui hides a label from "##" on, so both choices look alike and differ only in their full
  // strings.
  user.Choose({"Choice", "a ##2"});
  EXPECT_EQ(choice, "a ##2");
}

}  // namespace

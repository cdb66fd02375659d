#include "InterfaceTest.h"

using enum world::UiInputStepType;

namespace {

class UiAutomation : public InterfaceTest {
 protected:
  Draw button = [this] {
    ImGui::SetNextWindowPos({100, 100});
    ImGui::Begin("Test", nullptr, ImGuiWindowFlags_NoTitleBar);
    if (ImGui::Button("Press", {100, 40})) ++clicks;
    ImGui::InputText("Text", &text);
    text_position = {(ImGui::GetItemRectMin().x + 10), (ImGui::GetItemRectMin().y + 10)};
    ImGui::End();
  };
  int clicks = 0;
  std::string text;
  ImVec2 text_position;
};

TEST_F(UiAutomation, ClicksAButton) {
  EXPECT_EQ(Play(Click(150, 130), button)->error, "");
  EXPECT_EQ(clicks, 1);

  Play(Click(500, 400), button);
  EXPECT_EQ(clicks, 1);
}

TEST_F(UiAutomation, TypesIntoAField) {
  DrawFrame(button);
  auto steps = Click(text_position.x, text_position.y);
  steps.push_back({.type = kText, .text = "ab\u00e9"});
  steps.push_back({.type = kKey, .down = true, .text = "Backspace"});
  steps.push_back({.type = kKey, .down = false, .text = "Backspace"});
  steps.push_back({.type = kText, .text = "c"});
  steps.push_back({.type = kWait, .frames = 2});
  Play(steps, button);
  EXPECT_EQ(text, "abc");
}

TEST_F(UiAutomation, ReleasesWhatAScriptLeavesPressed) {
  Play({{.type = kMove, .x = 150, .y = 130}, {.type = kButton, .down = true}}, button);
  EXPECT_FALSE(ImGui::IsMouseDown(ImGuiMouseButton_Left));
  EXPECT_EQ(clicks, 1);
}

TEST_F(UiAutomation, RefusesAnUnknownKeyBeforeTheFirstStep) {
  auto steps = Click(150, 130);
  steps.push_back({.type = kKey, .down = true, .text = "Return"});
  EXPECT_EQ(Play(steps, button)->error, "Unknown key: Return");
  EXPECT_EQ(clicks, 0);
}

TEST_F(UiAutomation, SkipsRequestsThatWereDropped) {
  DrawFrame(button);
  auto dropped = std::make_shared<world::UiAutomationRequest>();
  dropped->steps = Click(150, 130);
  world.ctx().get<world::UiAutomation>().requests.push_back(dropped);
  dropped.reset();
  Play(Click(150, 130), button);
  EXPECT_EQ(clicks, 1);
}

TEST_F(UiAutomation, CapturesWhatTheFrameShows) {
  const auto capture = Play(
      {},
      [] {
        ImGui::GetForegroundDrawList()->AddRectFilled({10, 20}, {40, 50}, IM_COL32(255, 128, 0, 255));
        ImGui::GetForegroundDrawList()->AddRectFilled({100, 20}, {140, 50}, IM_COL32(255, 0, 0, 128));
      },
      true);
  EXPECT_EQ(capture->framebuffer_size, (cgmath::Size<int>{640, 480}));
  using Pixel = cgmath::Tuple4<unsigned char>;
  EXPECT_EQ(GetPixel(*capture, 10, 20), (Pixel{255, 128, 0, 255}));
  EXPECT_EQ(GetPixel(*capture, 39, 49), (Pixel{255, 128, 0, 255}));
  EXPECT_NE(GetPixel(*capture, 40, 50), (Pixel{255, 128, 0, 255}));
  EXPECT_EQ(GetPixel(*capture, 120, 30).w, 255) << "half transparent parts of the interface are not see-through";
}

}  // namespace

/*
 * Plays scripted mouse and keyboard steps against a small window and checks what its widgets
 * received. The fixture puts a button and a text field into `widgets`, which the frames draw while
 * a script plays. Tests then look at `clicks` and `text`, or at the error and the pixels that Play
 * returns.
 */
#include "InterfaceTest.h"

using enum world::UiInputStepType;

namespace {

class UiAutomation : public InterfaceTest {
 protected:
  UiAutomation() {
    widgets = [this] {
      // The fixed position ties the window to the script below: without a title bar the 100 x 40
      // button begins just inside this corner, so 150, 130 lies on it.
      ImGui::SetNextWindowPos({100, 100});
      ImGui::Begin("Test", nullptr, ImGuiWindowFlags_NoTitleBar);
      if (ImGui::Button("Press", {100, 40})) ++clicks;
      ImGui::InputText("Text", &text);
      ImGui::End();
    };
  }

  // The pointer has to arrive before the button goes down. The last step leaves `down` unset,
  // which makes it the release.
  const User::Steps click{{.type = kMove, .x = 150, .y = 130}, {.type = kButton, .down = true}, {.type = kButton}};
  int clicks = 0;
  std::string text;
};

TEST_F(UiAutomation, ClicksAButton) {
  EXPECT_EQ(user.Play(click)->error, "");
  EXPECT_EQ(clicks, 1);

  user.ClickAt({500, 400});
  EXPECT_EQ(clicks, 1);
}

TEST_F(UiAutomation, TypesIntoAField) {
  user.Click("Text");
  // The last letter takes two bytes in UTF-8. One Backspace must remove both, or the text would
  // not end as "abc".
  user.Type("ab\u00e9");
  user.Press("Backspace");
  user.Type("c");
  EXPECT_EQ(text, "abc");
}

TEST_F(UiAutomation, ReleasesWhatAScriptLeavesPressed) {
  // The script ends without a release, yet one click counts: the button is let go while the
  // pointer is still over it.
  user.Play({{.type = kMove, .x = 150, .y = 130}, {.type = kButton, .down = true}});
  EXPECT_FALSE(ImGui::IsMouseDown(ImGuiMouseButton_Left));
  EXPECT_EQ(clicks, 1);
}

TEST_F(UiAutomation, RefusesAnUnknownKeyBeforeTheFirstStep) {
  auto steps = click;
  // The bad key comes after a complete click. A count of 0 shows that the keys are checked before
  // anything is played.
  steps.push_back({.type = kKey, .down = true, .text = "Return"});
  EXPECT_EQ(user.Play(steps)->error, "Unknown key: Return");
  EXPECT_EQ(clicks, 0);
}

TEST_F(UiAutomation, SkipsRequestsThatWereDropped) {
  DrawFrame();
  auto dropped = std::make_shared<world::UiAutomationRequest>();
  dropped->steps = click;
  world.ctx().get<world::UiAutomation>().requests.push_back(dropped);
  // This gives up the sender's hold on the request, which is how one is dropped. Both requests
  // contain the same click, so a count of 2 would mean that it was played anyway.
  dropped.reset();
  user.Play(click);
  EXPECT_EQ(clicks, 1);
}

TEST_F(UiAutomation, CapturesWhatTheFrameShows) {
  widgets = [] {
    ImGui::GetForegroundDrawList()->AddRectFilled({10, 20}, {40, 50}, IM_COL32(255, 128, 0, 255));
    ImGui::GetForegroundDrawList()->AddRectFilled({100, 20}, {140, 50}, IM_COL32(255, 0, 0, 128));
  };
  const auto capture = user.Play({}, true);
  EXPECT_EQ(capture->framebuffer_size, (cgmath::Size<int>{640, 480}));
  using Pixel = cgmath::Tuple4<unsigned char>;
  EXPECT_EQ(GetPixel(*capture, 10, 20), (Pixel{255, 128, 0, 255}));
  // The far edges of a rectangle are exclusive: 10 to 40 fills columns 10 to 39, and 20 to 50
  // fills rows 20 to 49.
  EXPECT_EQ(GetPixel(*capture, 39, 49), (Pixel{255, 128, 0, 255}));
  EXPECT_NE(GetPixel(*capture, 40, 50), (Pixel{255, 128, 0, 255}));
  EXPECT_EQ(GetPixel(*capture, 120, 30).w, 255) << "half transparent parts of the interface are not see-through";
}

}  // namespace

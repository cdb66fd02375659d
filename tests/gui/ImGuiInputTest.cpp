/*
 * Feeds input events to the ImGui consumer and checks what ImGui makes of them frame by frame.
 * Events are queued with OnInput and take effect at BeginFrame, which may spread them over several
 * frames so that quick presses aren't lost. The GlfwKeys tests cover the translation of GLFW's key
 * codes without needing a window.
 */
#include <GLFW/glfw3.h>

#include "gtest/gtest.h"
#include "input/GlfwInputSource.h"
#include "input/ImGuiInputConsumer.h"
#include "style/ImGui.h"

using namespace world::input;

namespace {

class ImGuiInput : public testing::Test {
 protected:
  // ImGui needs a built font atlas before its first frame. Without a file name for its settings it
  // neither reads nor writes an ini file.
  ImGuiInput() {
    ImGui::GetIO().Fonts->Build();
    ImGui::GetIO().IniFilename = nullptr;
  }
  ~ImGuiInput() override { ImGui::DestroyContext(context); }

  // The consumer's events have to be in place before NewFrame, which works out clicks and key
  // presses from them. The frame is ended at once, so the next can begin, and its state can still
  // be queried.
  void BeginFrame() {
    input.BeginFrame();
    ImGuiIO& io = ImGui::GetIO();
    io.DisplaySize = {100, 100};
    ImGui::NewFrame();
    ImGui::EndFrame();
  }

  // Declared before the consumer, so that a context exists when the consumer is constructed.
  ImGuiContext* context = ImGui::CreateContext();
  gui::ImGuiInputConsumer input;
};

// The move and the first press share a frame, the release waits for the second and the next press
// for the third. In one frame they would cancel out.
TEST_F(ImGuiInput, PressAndReleaseTakeTwoFrames) {
  for (const Event& event : {Event(PointerMove{5, 6}), Event(MouseButton{0, true}), Event(MouseButton{0, false}),
                             Event(MouseButton{0, true})}) {
    input.OnInput(event);
  }
  BeginFrame();
  EXPECT_EQ(ImGui::GetMousePos().x, 5);
  EXPECT_TRUE(ImGui::IsMouseClicked(0));
  BeginFrame();
  EXPECT_TRUE(ImGui::IsMouseReleased(0));
  BeginFrame();
  EXPECT_TRUE(ImGui::IsMouseClicked(0));
}

TEST_F(ImGuiInput, WheelStepsOfAFrameAddUp) {
  input.OnInput(Scroll{0, 1});
  input.OnInput(Scroll{0, 2});
  // The consumer is called alone here, because ImGui clears the wheel at the end of a frame.
  input.BeginFrame();
  EXPECT_EQ(ImGui::GetIO().MouseWheel, 3);
}

// The helper reports the first frame's result and releases its keys again, so no combination
// affects the next. An additional Shift is enough to rule the shortcut out.
TEST_F(ImGuiInput, ShortcutsNeedExactlyTheirModifiers) {
  const auto press = [&](std::vector<Key> keys) {
    for (const Key key : keys) input.OnInput(KeyboardKey{key, true});
    BeginFrame();
    const bool pressed = ImGui::IsKeyChordPressed(ImGuiKeyModFlags_Ctrl, Key::kS);
    BeginFrame();
    EXPECT_FALSE(ImGui::IsKeyChordPressed(ImGuiKeyModFlags_Ctrl, Key::kS)) << "a held key doesn't repeat";
    for (const Key key : keys) input.OnInput(KeyboardKey{key, false});
    BeginFrame();
    return pressed;
  };
  EXPECT_TRUE(press({Key::kCtrl, Key::kS}));
  EXPECT_FALSE(press({Key::kS}));
  EXPECT_FALSE(press({Key::kCtrl, Key::kShift, Key::kS}));
  EXPECT_FALSE(press({Key::kCtrl, Key::kA}));
}

TEST_F(ImGuiInput, ShortcutsCountWhenTheModifierIsReleasedAtOnce) {
  input.OnInput(KeyboardKey{Key::kCtrl, true});
  BeginFrame();
  // Ctrl goes up before the frame that sees S go down. The shortcut still has to count, with the
  // release of Ctrl taking effect a frame later.
  for (const KeyboardKey& event :
       {KeyboardKey{Key::kS, true}, KeyboardKey{Key::kCtrl, false}, KeyboardKey{Key::kS, false}}) {
    input.OnInput(event);
  }
  BeginFrame();
  EXPECT_TRUE(ImGui::IsKeyChordPressed(ImGuiKeyModFlags_Ctrl, Key::kS));
  BeginFrame();
  EXPECT_FALSE(ImGui::GetIO().KeyCtrl);
}

TEST(GlfwKeys, HaveTheirPlaceAmongTheKeys) {
  const std::pair<int, Key> cases[] = {
      {GLFW_KEY_TAB, FindKey("Tab")},
      {GLFW_KEY_ESCAPE, FindKey("Escape")},
      {GLFW_KEY_MENU, FindKey("Menu")},
      {GLFW_KEY_9, FindKey("9")},
      {GLFW_KEY_Z, FindKey("Z")},
      {GLFW_KEY_F24, FindKey("F24")},
      {GLFW_KEY_APOSTROPHE, FindKey("Apostrophe")},
      {GLFW_KEY_GRAVE_ACCENT, FindKey("GraveAccent")},
      {GLFW_KEY_PAUSE, FindKey("Pause")},
      {GLFW_KEY_KP_0, FindKey("Keypad0")},
      {GLFW_KEY_KP_EQUAL, FindKey("KeypadEqual")},
      {GLFW_KEY_WORLD_1, FindKey("Oem102")},
  };
  for (const auto& [glfw_key, key] : cases) EXPECT_EQ(gui::GlfwInputSource::TranslateKey(glfw_key), key) << glfw_key;
  EXPECT_EQ(gui::GlfwInputSource::TranslateKey(GLFW_KEY_F25), std::nullopt);
  EXPECT_EQ(gui::GlfwInputSource::TranslateKey(GLFW_KEY_UNKNOWN), std::nullopt);
}

// The text is what the key prints in the current layout: where the Q key prints "a", it counts as
// A. The key stays as it is if no key stands for the character, as with "é", if it is on the
// keypad, or if there is no text.
TEST(GlfwKeys, FollowWhatIsPrintedOnThem) {
  using gui::GlfwInputSource;
  EXPECT_EQ(GlfwInputSource::FollowLayout(GLFW_KEY_Q, "a"), GLFW_KEY_A);
  EXPECT_EQ(GlfwInputSource::FollowLayout(GLFW_KEY_M, ","), GLFW_KEY_COMMA);
  EXPECT_EQ(GlfwInputSource::FollowLayout(GLFW_KEY_2, "\u00e9"), GLFW_KEY_2);
  EXPECT_EQ(GlfwInputSource::FollowLayout(GLFW_KEY_KP_1, "1"), GLFW_KEY_KP_1);
  EXPECT_EQ(GlfwInputSource::FollowLayout(GLFW_KEY_ENTER, nullptr), GLFW_KEY_ENTER);
}

}  // namespace

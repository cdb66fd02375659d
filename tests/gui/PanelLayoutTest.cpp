/*
 * Checks how the main window is divided into viewport, right panel and bottom panel. The
 * PanelLayout tests compare exact rectangles from the plain function. The Splitters tests drag
 * with the mouse in the running interface and read the result from the settings and the viewport's
 * size.
 */
#include "main_window/PanelLayout.h"

#include "InterfaceTest.h"
#include "main_window/PanelRequests.h"

namespace {

using Rectangle = cgmath::Rectangle<float>;

TEST(PanelLayout, DividesTheAreaBetweenThePanelsThatAreShown) {
  constexpr Rectangle kArea{0, 50, 1000, 600};
  struct Case {
    bool right, bottom;
    Rectangle viewport, right_panel, bottom_panel;
  };
  // A ratio of 0.2 gives the right panel 200 of 1000, and a splitter of 4 leaves 796. Below, 0.5
  // of 600 is 300, which leaves 296 and starts the panel at 50 + 296 + 4 = 350. With both shown,
  // the right panel keeps its full height and the bottom one is narrower.
  const Case cases[] = {
      {false, false, {0, 50, 1000, 600}, {}, {}},
      {true, false, {0, 50, 796, 600}, {800, 50, 200, 600}, {}},
      {false, true, {0, 50, 1000, 296}, {}, {0, 350, 1000, 300}},
      {true, true, {0, 50, 796, 296}, {800, 50, 200, 600}, {0, 350, 796, 300}},
  };
  for (const Case& c : cases) {
    const gui::PanelLayout layout = gui::ComputePanelLayout({kArea, c.right, c.bottom, 0.2f, 0.5f});
    EXPECT_EQ(layout.viewport, c.viewport);
    EXPECT_EQ(layout.right_panel, c.right_panel);
    EXPECT_EQ(layout.bottom_panel, c.bottom_panel);
    EXPECT_EQ(layout.vertical_splitter, c.right ? (Rectangle{796, 50, 4, 600}) : Rectangle());
    EXPECT_EQ(layout.horizontal_splitter, c.bottom ? (Rectangle{0, 346, c.viewport.width, 4}) : Rectangle());
  }
}

TEST(PanelLayout, KeepsPanelsUsable) {
  // 0.01 would give 10 and 6 pixels; both are raised to 100.
  const gui::PanelLayout layout = gui::ComputePanelLayout({{0, 0, 1000, 600}, true, true, 0.01f, 0.01f});
  EXPECT_EQ(layout.right_panel.width, 100);
  EXPECT_EQ(layout.bottom_panel.height, 100);
}

class Splitters : public InterfaceTest {
 protected:
  Splitters() : InterfaceTest({1000, 480}) {}
};

TEST_F(Splitters, ChangeTheLayoutAndTheSettings) {
  const auto& settings = world.ctx().get<config::AppSettings>();
  world.ctx().emplace<gui::ShowSceneEditor>();
  // The middle of the splitter: a panel of 0.3 starts at 700, and the 4 pixels lie left of it.
  // Dragging by 100 makes the panel 400 wide, so 0.4.
  const float splitter = 1000 * 0.7f - 2;
  user.DragAt({splitter, 200}, {splitter - 100, 200});
  EXPECT_NEAR(settings.layout_right_panel_ratio, 0.4f, 0.005f);
  EXPECT_EQ(settings.layout_bottom_panel_ratio, 0.3f);
  EXPECT_NEAR(world.ctx().get<world::ViewportCamera>().viewport_size.width, 1000 * 0.6f - 4, 3);
}

TEST_F(Splitters, TheSceneEditorOpensWideEnoughForItsLabels) {
  world.ctx().get<config::AppSettings>().desktop_scale_factor = 1.5f;
  user.Wait(2);
  const float splitter = 1000 - 450 - 3;
  EXPECT_NEAR(world.ctx().get<world::ViewportCamera>().viewport_size.width, splitter, 3);
  // The width applies to opening only. The user may still make the panel narrower, here to about
  // 350.
  user.DragAt({splitter, 200}, {splitter + 100, 200});
  EXPECT_NEAR(world.ctx().get<world::ViewportCamera>().viewport_size.width, splitter + 100, 3);
}

}  // namespace

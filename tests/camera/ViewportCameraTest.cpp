/*
 * Checks how the viewport's camera places, zooms and pans a rendered image, without a window or a
 * renderer. The fixture plays the part of both: it sets mouse, keys and wheel in ImGui's input
 * state and puts a result of a given size into the world. DrawFrame then runs the system between
 * NewFrame and EndFrame, and the tests read offset, size and zoom from the camera. Input has to be
 * set before the frame that shall see it.
 */
#include <gtest/gtest.h>
#include <imgui.h>

#include "camera/ViewportCameraSystem.h"
#include "graphics/Texture.h"
#include "world/World.h"
#include "world/rendering/PostProcessingResults.h"

namespace {

class ViewportCamera : public testing::Test {
 protected:
  ViewportCamera() {
    ImGui::CreateContext();
    ImGuiIO& io = ImGui::GetIO();
    // Keeps ImGui from writing a settings file.
    io.IniFilename = nullptr;
    io.DisplaySize = {1000, 800};
    io.DeltaTime = 0.1f;
    // No renderer backend does this here, and NewFrame needs a built font atlas.
    io.Fonts->Build();
    io.MousePos = {500, 400};
    system.OnInit(world);
    // OnInit must come first, as it provides the camera in the context.
    camera = &world.ctx().get<world::ViewportCamera>();
    camera->viewport_size = {1000, 800};
    camera->is_hovered = true;
  }
  ~ViewportCamera() override { ImGui::DestroyContext(); }

  void SetResult(int width, int height) {
    world::ToneMappedResult result;
    // The texture is an empty object; only the size matters here.
    result.output = {std::make_shared<graphics::Texture>(), {width, height}};
    world.ctx().insert_or_assign(result);
    DrawFrame();
  }

  void DrawFrame() {
    ImGui::NewFrame();
    system.OnUpdate(world);
    ImGui::EndFrame();
    ImGui::GetIO().MouseWheel = 0;
  }

  void Scroll(float steps) {
    ImGui::GetIO().MouseWheel = steps;
    DrawFrame();
  }

  void ExpectPlace(float x, float y, float width, float height) const {
    EXPECT_NEAR(camera->render_result_offset.x, x, 1e-2);
    EXPECT_NEAR(camera->render_result_offset.y, y, 1e-2);
    EXPECT_NEAR(camera->render_result_size.width, width, 1e-2);
    EXPECT_NEAR(camera->render_result_size.height, height, 1e-2);
  }

  world::World world;
  camera::ViewportCameraSystem system;
  world::ViewportCamera* camera = nullptr;
};

TEST_F(ViewportCamera, StaysUnderPanelsAndMenus) {
  SetResult(900, 700);
  camera->is_hovered = false;
  ImGui::GetIO().KeyCtrl = true;
  // Wheel and drag with Control would zoom and pan if the viewport were hovered.
  Scroll(1);
  ImGui::GetIO().MouseDown[0] = true;
  for (const float x : {500.0f, 550.0f, 600.0f}) {
    ImGui::GetIO().MousePos.x = x;
    DrawFrame();
  }
  ExpectPlace(50, 50, 900, 700);
}

TEST_F(ViewportCamera, FitsAResultWithoutEnlargingIt) {
  SetResult(900, 700);
  // Centered at zoom 1: (1000 - 900) / 2 and (800 - 700) / 2 are both 50.
  ExpectPlace(50, 50, 900, 700);

  SetResult(4000, 3000);
  // The width would allow 1000 / 4000 = 0.25, but fitting takes the next lower zoom level, 0.2.
  // The 800 by 600 image then leaves 100 on each side.
  EXPECT_EQ(camera->zoom_level, 0.2f);
  ExpectPlace(100, 100, 800, 600);
}

TEST_F(ViewportCamera, FitsOnceTheViewportIsThere) {
  // Nothing can be fitted into an empty viewport, so the fitting has to wait for a size.
  camera->viewport_size = {};
  SetResult(900, 700);
  camera->viewport_size = {1000, 800};
  DrawFrame();
  ExpectPlace(50, 50, 900, 700);
}

TEST_F(ViewportCamera, FollowsTheViewportUntilTheUserMovesTheResult) {
  SetResult(900, 700);
  camera->viewport_size = {500, 800};
  DrawFrame();
  // 500 / 900 is about 0.56, which goes down to the level 0.5.
  ExpectPlace(25, 225, 450, 350);

  // Zooming counts as moving the result; from here on a new viewport size leaves it in place.
  world.ctx().emplace<world::ViewportZoomInRequest>();
  DrawFrame();
  const float x = camera->render_result_offset.x;
  camera->viewport_size = {1000, 800};
  DrawFrame();
  EXPECT_EQ(camera->render_result_offset.x, x);
}

TEST_F(ViewportCamera, StepsAlongTheZoomLevels) {
  SetResult(100, 100);
  // The small result starts at 1, not enlarged. The last value appears twice because 8 is the
  // upper end, as 0.1 is the lower end below.
  for (const float zoom : {1.1f, 1.25f, 1.5f, 1.75f, 2.0f, 2.5f, 3.0f, 4.0f, 5.0f, 6.0f, 8.0f, 8.0f}) {
    world.ctx().emplace<world::ViewportZoomInRequest>();
    DrawFrame();
    EXPECT_EQ(camera->zoom_level, zoom);
  }
  world.ctx().emplace<world::ViewportZoomToFitRequest>();
  DrawFrame();
  for (const float zoom : {0.8f, 0.64f, 0.5f, 0.4f, 0.3f, 0.2f, 0.1f, 0.1f}) {
    world.ctx().emplace<world::ViewportZoomOutRequest>();
    DrawFrame();
    EXPECT_EQ(camera->zoom_level, zoom);
  }
}

TEST_F(ViewportCamera, KeepsThePixelUnderTheMouseWhenTheWheelZooms) {
  SetResult(900, 700);
  ImGui::GetIO().MousePos = {150, 250};
  Scroll(1);
  ExpectPlace(50, 50, 900, 700);

  ImGui::GetIO().KeyCtrl = true;
  // Three steps within one frame still move by a single level.
  Scroll(3);
  EXPECT_EQ(camera->zoom_level, 1.1f);
  const auto pixel = GetPixelUnderMouse(*camera);
  // The mouse at (150, 250) minus the offset of 50 is pixel (100, 200), and zooming must keep it
  // there.
  EXPECT_NEAR(pixel.x, 100, 1);
  EXPECT_NEAR(pixel.y, 200, 1);

  ImGui::GetIO().MousePos = {-100, -100};
  Scroll(1);
  EXPECT_EQ(camera->zoom_level, 1.1f) << "the mouse is elsewhere";
}

TEST_F(ViewportCamera, PansWhileTheMouseDragsWithControl) {
  SetResult(900, 700);
  ImGuiIO& io = ImGui::GetIO();
  io.KeyCtrl = io.MouseDown[0] = true;
  DrawFrame();
  // The first frame only starts the drag in the middle. From 500 to 530 the mouse moves by 30, so
  // the offset goes from 50 to 80.
  for (const float x : {520.0f, 530.0f}) {
    io.MousePos.x = x;
    DrawFrame();
    EXPECT_TRUE(camera->is_panning);
  }
  ExpectPlace(80, 50, 900, 700);

  Scroll(1);
  EXPECT_EQ(camera->zoom_level, 1) << "the wheel waits";
  ExpectPlace(80, 50, 900, 700);

  SetResult(800, 700);
  // The centered offset would be (1000 - 800) / 2 = 100, and the drag adds 30.
  ExpectPlace(130, 50, 800, 700);  // from its middle as far as the mouse went

  io.MouseDown[0] = false;
  DrawFrame();
  EXPECT_FALSE(camera->is_panning);
}

}  // namespace

/*
 * Puts a small rendered picture into the viewport and checks how it is drawn, picked from and
 * covered with lights and messages. ShowResult stores the picture and the camera's placement of it
 * in the world's context, where the interface finds them. Clicks are given in window coordinates,
 * and the viewport turns them back into pixels by taking off the offset and dividing by the zoom.
 * Requests and selections come back through the same context, so tests that click on the picture
 * call ShowResult first.
 */
#include "InterfaceTest.h"
#include "ScreenContents.h"
#include "graphics/sokol/Texture.h"
#include "main_window/PanelRequests.h"
#include "viewport/LightScreenPosition.h"
#include "world/app/Notifications.h"
#include "world/images/MissingImages.h"
#include "world/rendering/PostProcessingResults.h"
#include "world/scene/Light.h"
#include "world/scene/LightSelection.h"

namespace {

constexpr cgmath::Size<int> kResultSize{100, 50};

class Viewport : public InterfaceTest {
 protected:
  Viewport() { world.ctx().get<config::AppSettings>().layout_show_scene_editor = false; }

  // The result is shown at twice its size. Its upper half is orange, the lower one blue.
  void ShowResult() {
    // The bytes lie in memory from the lowest up, so 0xFF0080FF is red 255, green 128, blue 0,
    // alpha 255. The first half of the buffer becomes blue although blue is shown below, because
    // the rows of a result run from the bottom up.
    std::vector<std::uint32_t> pixels(static_cast<size_t>(kResultSize.width * kResultSize.height), 0xFF0080FF);
    std::fill_n(pixels.begin(), pixels.size() / 2, 0xFFFF0000);
    world::ToneMappedResult result;
    result.output.size = kResultSize;
    result.output.texture =
        graphics::sokol::MakeTexture({.usage = {.immutable = true},
                                      .width = kResultSize.width,
                                      .height = kResultSize.height,
                                      .pixel_format = SG_PIXELFORMAT_RGBA8,
                                      .data = {.mip_levels = {{pixels.data(), pixels.size() * 4}}}});
    world.ctx().insert_or_assign(result);

    auto& camera = world.ctx().get<world::ViewportCamera>();
    // These three belong together: 100 x 50 pixels at zoom 2 cover 200 x 100, so the picture spans
    // 200 to 400 across and 100 to 200 down.
    camera.zoom_level = 2;
    camera.render_result_offset = {200, 100};
    camera.render_result_size = {200, 100};
  }

  // The camera's own system does this in a run.
  void ClickAt(float x, float y, const std::string& modifier = "") {
    world.ctx().get<world::ViewportCamera>().mouse_position = {x, y};
    user.ClickAt({x, y}, modifier);
  }

  template <class Request>
  std::optional<cgmath::Tuple2<int>> TakePick() {
    const auto* request = world.ctx().find<Request>();
    if (!request) return std::nullopt;
    // The pixel is copied before the request is erased, since `request` points into the context.
    // Erasing it also makes room for the next pick, as a waiting request is not replaced.
    const cgmath::Tuple2<int> pixel = request->pixel;
    world.ctx().erase<Request>();
    return pixel;
  }
};

TEST_F(Viewport, ShowsTheResultTheRightWayUp) {
  ShowResult();
  const auto capture = user.Play({}, true);
  using Pixel = cgmath::Tuple4<unsigned char>;
  // The first two points lie just inside opposite corners of the picture, the third just left of
  // it on the background.
  EXPECT_EQ(GetPixel(*capture, 201, 101), (Pixel{255, 128, 0, 255}));
  EXPECT_EQ(GetPixel(*capture, 398, 198), (Pixel{0, 0, 255, 255}));
  EXPECT_EQ(GetPixel(*capture, 196, 101), (Pixel{33, 34, 35, 255}));
}

TEST_F(Viewport, ShowsTheResultAtWholePixels) {
  ShowResult();
  const auto whole = user.Play({}, true);
  // Half a pixel of offset must not blur the picture, so the capture has to match the first one
  // exactly.
  world.ctx().get<world::ViewportCamera>().render_result_offset = {200.5f, 100.5f};
  EXPECT_TRUE(user.Play({}, true)->pixels == whole->pixels);
}

TEST_F(Viewport, LeavesOutTheFiguresThatDontFit) {
  world.ctx().get<world::EngineState>().state = world::RenderState::kRendering;
  // The larger scale makes the texts wider while the window stays the same, so they no longer all
  // fit.
  world.ctx().get<config::AppSettings>().desktop_scale_factor = 1.5f;
  world.ctx().get<config::AppSettings>().layout_show_scene_editor = false;
  EXPECT_TRUE(user.Sees("CPU"));
  EXPECT_FALSE(user.Sees("triangles"));
  // A figure without room has to go as a whole. One that is drawn but clipped fails here.
  for (const ScreenText& text : ReadScreenTexts()) EXPECT_FALSE(text.cut_off) << text.text;
}

TEST_F(Viewport, SaysWhyARenderFailed) {
  auto& engine = world.ctx().get<world::EngineState>();
  engine.state = world::RenderState::kFailed;
  engine.error = "There is not enough memory for a picture of this size.";
  EXPECT_TRUE(user.Sees("RENDER FAILED - There is not enough memory"));
  EXPECT_FALSE(user.Sees("RESTART"));
}

TEST_F(Viewport, PicksThePixelUnderTheMouse) {
  ShowResult();
  auto& mode = world.ctx().get<world::PickMode>();
  // No pick mode is chosen yet, so a click on the picture leaves no request.
  ClickAt(251, 121);
  EXPECT_FALSE(TakePick<world::InfoPickRequest>());

  mode = world::PickMode::Info;
  // (251 - 200) / 2 = 25.5 and (121 - 100) / 2 = 10.5 are rounded down to 25, 10. The second click
  // would give 50, 25.
  ClickAt(251, 121);
  ClickAt(300, 150);
  EXPECT_EQ(TakePick<world::InfoPickRequest>(), (cgmath::Tuple2<int>{25, 10})) << "the first one is still waiting";

  mode = world::PickMode::Material;
  // The far corner gives 100, 50, which equals the size of the picture and is one more than its
  // last pixel, 99, 49. Two window pixels further, 402 gives 101 and is outside.
  ClickAt(400, 200);
  EXPECT_EQ(TakePick<world::MaterialPickRequest>(), (cgmath::Tuple2<int>{100, 50})) << "edges count";
  ClickAt(402, 200);
  EXPECT_FALSE(TakePick<world::MaterialPickRequest>());

  mode = world::PickMode::Dof;
  ClickAt(300, 150, "Ctrl");
  EXPECT_FALSE(TakePick<world::DofPickRequest>()) << "this is how the picture is moved";
}

TEST_F(Viewport, SelectsTheLightsThatAreClicked) {
  ShowResult();
  std::vector<util::UUID> ids;
  for (const float x : {230.0f, 350.0f}) {
    const world::Entity light = CreateLightEntity(world, "Lamp", {}, {});
    // The position on the screen is set by hand, so the lights need no camera to project them.
    // Both lie within the picture.
    light.Emplace<gui::LightScreenPosition>(cgmath::Point2f{x, 150});
    ids.push_back(light.Get<util::UUID>());
  }
  // The reference stays on the entry in the context, so it shows the selection after each click.
  const auto& selection = world.ctx().emplace<world::SelectedLights>();

  ClickAt(230, 150);
  EXPECT_TRUE(selection.ids.empty()) << "the buttons are hidden";

  // The mere presence of this entry shows the buttons of the lights.
  world.ctx().emplace<gui::ShowLightOverlays>();
  ClickAt(230, 150);
  EXPECT_EQ(selection.ids, std::vector{ids[0]});

  // A plain click replaces the selection. With Ctrl the light is added at the end, so the ids keep
  // the order of the clicks.
  ClickAt(350, 150);
  EXPECT_EQ(selection.ids, std::vector{ids[1]});

  ClickAt(230, 150, "Ctrl");
  EXPECT_EQ(selection.ids, (std::vector{ids[1], ids[0]}));
}

TEST_F(Viewport, PutsTheNextMessageIntoThePlaceOfADismissedOne) {
  const world::NotificationAction review{"Review", std::nullopt, world::NotificationActionCode::kReviewMissingFiles};
  // ImGui gives "%" and "##" a meaning in formats and labels. A message has to show them as they
  // are.
  DisplayNotification(world, {world::NotificationSeverity::kError, "100% ##first", std::nullopt});
  DisplayNotification(world, {world::NotificationSeverity::kWarning, "second", review});
  EXPECT_TRUE(user.Sees("100% ##first"));
  const float first_place = user.Locate("##DismissNotification").y;

  user.Click("##DismissNotification");
  EXPECT_FALSE(user.Sees("first"));
  // The action button is in the row of its own message, so the same height as the first dismiss
  // button means that the second message moved up.
  EXPECT_EQ(user.Locate("Review").y, first_place);
  user.Click("Review");
  // This world has no missing files, so the review opens with nothing to list.
  EXPECT_TRUE(user.Sees("All external image files in this scene are available."));
  // The request is left in the context, and the message that offers the review disappears with the
  // next frames.
  world.ctx().emplace<world::WithdrawMissingImageFilesNotifications>();
  EXPECT_FALSE(user.Sees("second"));
}

}  // namespace

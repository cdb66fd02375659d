/*
 * Draws with ImGui through sokol into an off-screen texture and checks the pixels. DrawFrame goes
 * through a whole frame: it starts one, lets the test fill the foreground draw list, renders it in
 * a pass of its own and reads the texture back. The fixture holds the device, which has to exist
 * before simgui_setup and outlast simgui_shutdown.
 */
#include <gtest/gtest.h>

#include "graphics/HiddenDevice.h"
#include "graphics/sokol/Readback.h"
#include "graphics/sokol/Scoped.h"
#include "graphics/sokol/Texture.h"
#include "sokol_imgui.h"

namespace {

using Pixel = cgmath::Tuple4<unsigned char>;
// Red, green, blue, alpha. kBlack is fully transparent, which is also what the tests expect where
// nothing was drawn.
constexpr Pixel kBlack{0, 0, 0, 0}, kRed{255, 0, 0, 255}, kGreen{0, 255, 0, 255}, kBlue{0, 0, 255, 255};

constexpr int kWidth = 64;
constexpr int kHeight = 48;

// Draws one frame into an off-screen image, as the window does, and returns its pixels, top row first.
template <class DrawInterface>
std::vector<Pixel> DrawFrame(DrawInterface draw_interface) {
  simgui_new_frame({.width = kWidth, .height = kHeight, .delta_time = 1.0 / 60});
  draw_interface(*ImGui::GetForegroundDrawList());
  simgui_flush();

  // The format has to match the one given to simgui_setup, since a pipeline fits only passes with
  // the same formats. The same goes for the missing depth buffer.
  const auto frame = graphics::sokol::MakeTexture(
      {.usage = {.color_attachment = true}, .width = kWidth, .height = kHeight, .pixel_format = SG_PIXELFORMAT_BGRA8});
  const graphics::sokol::ScopedView view(sg_make_view({.color_attachment = {graphics::sokol::GetSokolImage(*frame)}}));
  sg_begin_pass({.attachments = {.colors = {view.Get()}}});
  sg_apply_viewport(0, 0, kWidth, kHeight, true);
  simgui_draw();
  sg_end_pass();
  sg_commit();

  const auto readback = graphics::sokol::RequestImageReadback({frame, kWidth, kHeight, true});
  // Completes the request; the pixels may be read only after this.
  graphics::sokol::FinishReadbacks();
  return readback->pixels;
}

class InterfaceDrawing : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(device_.IsValid());
    simgui_setup({.color_format = SG_PIXELFORMAT_BGRA8, .depth_format = SG_PIXELFORMAT_NONE});
    // Without a file name ImGui neither loads nor saves window settings, so no run affects the
    // next.
    ImGui::GetIO().IniFilename = nullptr;
  }
  void TearDown() override { simgui_shutdown(); }

  graphics::HiddenDevice device_;
};

TEST_F(InterfaceDrawing, PutsShapesAndPicturesWhereTheInterfaceWantsThemAndClipsThem) {
  // A picture with the first row red and green, the second one blue and transparent.
  const Pixel picture[] = {kRed, kGreen, kBlue, kBlack};
  const auto texture = graphics::sokol::MakeTexture({.usage = {.immutable = true},
                                                     .width = 2,
                                                     .height = 2,
                                                     .pixel_format = SG_PIXELFORMAT_RGBA8,
                                                     .data = {.mip_levels = {SG_RANGE(picture)}}});
  const graphics::sokol::ScopedView view(sg_make_view({.texture = {graphics::sokol::GetSokolImage(*texture)}}));
  // Sokol's default filter takes the nearest texel, so each one becomes a flat square without
  // blended edges.
  const graphics::sokol::ScopedSampler nearest(sg_make_sampler({}));

  const std::vector<Pixel> pixels = DrawFrame([&](ImDrawList& list) {
    // The 2 by 2 picture is stretched to 20 by 20 pixels, 10 for each texel. Red covers x 4 to 13
    // and y 2 to 11, so (6, 4) is red and (22, 4), in the right half, is green.
    list.AddImage(simgui_imtextureid_with_sampler(view.Get(), nearest.Get()), {4, 2}, {24, 22});
    // The far edges are exclusive: of the larger rectangle only x 40 to 49 and y 30 to 39 remain.
    // The checks below take both corners inside and a neighbour outside.
    list.PushClipRect({40, 30}, {50, 40});
    list.AddRectFilled({30, 20}, {60, 44}, IM_COL32(0, 0, 255, 255));
    list.PopClipRect();
  });

  const auto at = [&](int x, int y) { return pixels[static_cast<size_t>(y * kWidth + x)]; };
  EXPECT_EQ(at(6, 4), kRed);
  EXPECT_EQ(at(22, 4), kGreen);
  EXPECT_EQ(at(6, 20), kBlue);
  EXPECT_EQ(at(22, 20), kBlack);
  EXPECT_EQ(at(6, 24), kBlack);
  EXPECT_EQ(at(40, 30), kBlue);
  EXPECT_EQ(at(49, 39), kBlue);
  EXPECT_EQ(at(39, 30), kBlack);
  EXPECT_EQ(at(49, 40), kBlack);
}

TEST_F(InterfaceDrawing, ShowsTextAfterTheFontsWereRebuilt) {
  const auto ink = [](const std::vector<Pixel>& pixels) {
    return std::ranges::count_if(pixels, [](const Pixel& pixel) { return pixel.w != 0; });
  };
  const auto draw_letter = [](ImDrawList& list) { list.AddText({2, 2}, IM_COL32_WHITE, "W"); };
  const auto small = ink(DrawFrame(draw_letter));

  ImFontConfig large;
  // Three times the 13 pixels of the default font, so the letter covers about nine times the area.
  // The factor of 4 below leaves room for differences in rasterizing.
  large.SizePixels = 39;
  ImGui::GetIO().Fonts->Clear();
  ImGui::GetIO().Fonts->AddFontDefault(&large);

  // Makes sure that the first frame showed the letter at all; compared with zero, a single pixel
  // would pass the next check.
  EXPECT_GT(small, 10);
  EXPECT_GT(ink(DrawFrame(draw_letter)), 4 * small);
}

}  // namespace

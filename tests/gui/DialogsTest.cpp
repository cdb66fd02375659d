/*
 * Fills in the settings and animation dialogs and checks which values and requests they leave in
 * the context. Edits in the settings dialog reach the stored settings when it is saved, though the
 * interface scale already takes effect while it is being changed. For the animation dialog the
 * tests also play the renderer's part, adding and removing the context values that move it from
 * setup to progress to completion. The animation check and the error popup are tested on their
 * own.
 */
#include <filesystem>

#include "InterfaceTest.h"
#include "TemporaryFolder.h"
#include "dialogs/ImPopups.h"
#include "dialogs/animation/AnimationCheck.h"
#include "nfd_control.h"
#include "style/DpiScale.h"
#include "world/app/AppRequests.h"
#include "world/rendering/AvailableRenderDevices.h"
#include "world/rendering/RenderRequests.h"

using enum world::UiInputStepType;

namespace {

class Dialogs : public InterfaceTest {
 protected:
  Dialogs() : InterfaceTest({1400, 800}) {}

  float GetScale() { return world.ctx().get<gui::DpiScale>().user_scale; }

  config::AppSettings& settings = world.ctx().get<config::AppSettings>();
};

TEST_F(Dialogs, SettingsCountOnlyWhenSaved) {
  // "3k" and "tif" are not touched by the edits below, yet saving turns them into "1k" and "png".
  // Cancelling has to leave even such values as they were stored.
  settings.poly_haven = {"3k", "exr", "1k", "tif"};
  const config::AppSettings before = settings;
  const auto edit = [&] {
    user.Press("Ctrl+Comma");
    user.Enter("Asset author", "Ada");
    user.Press("Ctrl+Comma");  // takes nothing back
    user.Click("Send Anonymous Usage Statistics");
    user.Choose({"Thumbnail size", "Large"});
    user.Choose({"HDRI format", "HDR"});
    user.Choose({"Texture resolution", "4K"});
    user.Enter("Render threads", "999");
    user.Enter("Interface scale", "105");
    EXPECT_EQ(user.ReadValue("Interface scale"), "105%");
  };

  edit();
  user.Click("Cancel");
  EXPECT_EQ(settings, before);
  // The scale is applied before saving, so cancelling has to undo it separately from the settings.
  EXPECT_EQ(GetScale(), 1);
  EXPECT_FALSE(world.ctx().contains<world::SaveAppSettingsRequest>());

  edit();
  user.Click("Save changes");
  // Fields that aren't named here have their defaults, so the comparison also fails if saving
  // changes anything else.
  EXPECT_EQ(settings, (config::AppSettings{.enable_anonymous_usage_data = false,
                                           .desktop_scale_factor = 1.05f,
                                           .asset_author_name = "Ada",
                                           .asset_thumbnail_size = 1002,
                                           .poly_haven = {"1k", "hdr", "4k", "png"},
                                           .number_of_render_threads = 999}));
  EXPECT_EQ(GetScale(), 1.05f);
  EXPECT_TRUE(world.ctx().contains<world::SaveAppSettingsRequest>());
  EXPECT_TRUE(world.ctx().contains<world::UpdateRenderDevicesRequest>());
}

TEST_F(Dialogs, EnterConfirmsAndEscapeCancels) {
  const auto edit = [&](const char* author) {
    user.Press("Ctrl+Comma");
    user.Enter("Asset author", author);
    EXPECT_TRUE(user.Sees("Save changes")) << "the key that ends an input does no more";
  };
  edit("Ada");
  user.Press("Escape");
  EXPECT_FALSE(user.Sees("Save changes"));
  EXPECT_EQ(settings.asset_author_name, "");

  edit("Bob");
  user.Press("Enter");
  EXPECT_FALSE(user.Sees("Save changes"));
  EXPECT_EQ(settings.asset_author_name, "Bob");

  // A list on top takes the key.
  user.Press("Ctrl+Comma");
  user.Click("Thumbnail size");
  user.Press("Escape");
  EXPECT_TRUE(user.Sees("Save changes"));
}

TEST_F(Dialogs, OneGpuStaysEnabled) {
  world.ctx().emplace<world::AvailableRenderDevices>().gpu_devices = {{"a", "First"}, {"b", "Second"}};
  user.Choose({"File", "Settings..."});
  // The devices can't be chosen until GPU rendering is switched on.
  EXPECT_FALSE(user.IsEnabled("First"));
  // Both devices start enabled. The click on "First" takes it out, and the click on "Second" does
  // nothing because it is the last one left, so "b" alone is saved.
  user.Choose({"Use GPU Rendering", "First", "Second", "Save changes"});
  EXPECT_TRUE(settings.use_gpu_rendering);
  EXPECT_EQ(settings.enabled_gpu_device_ids, std::set<std::string>{"b"});
}

TEST_F(Dialogs, TheScaleFollowsThePointerAndRestsWithIt) {
  user.Choose({"File", "Settings..."});
  const cgmath::Rectangle<float> slider = user.Locate("Interface scale");
  User::Steps steps{{.type = kMove, .x = slider.x + 5, .y = slider.y + 5}, {.type = kButton, .down = true}};
  // The pointer goes out and comes back over the same places, with the button held and a few
  // frames at each place for the scale to take effect.
  for (const float way : {100, 300, 690, 300, 100}) {
    steps.push_back({.type = kMove, .x = slider.x + way, .y = slider.y});
    steps.push_back({.type = kWait, .frames = 5});
  }

  // Starts with the initial scale and gains an entry at each change, so five moves make six
  // entries. Entries 1 and 5 belong to the same pointer position, as do 2 and 4, and must be equal
  // although the interface has changed its size in between. Entry 3 is the upper end, 2.5.
  std::vector<float> scales{1};
  widgets = [&] {
    if (GetScale() != scales.back()) scales.push_back(GetScale());
    if (ImGui::IsMouseDown(0)) {
      EXPECT_EQ(ImGui::GetFont()->FontSize, 16) << "making fonts is too slow for a drag";
    }
  };
  user.Play(steps);
  ASSERT_EQ(scales.size(), 6u);
  EXPECT_EQ(scales[3], 2.5f);
  EXPECT_EQ(scales[2], scales[4]);
  EXPECT_EQ(scales[1], scales[5]);

  const cgmath::Rectangle<float> grown = user.Locate("Interface scale");
  // The slider runs from 1 to 2.5, so (scale - 1) / 1.5 is the handle's share of the width; a
  // scale of 1.3 would be 0.2 of it. The handle has to rest near the pointer even though the
  // slider has grown.
  EXPECT_NEAR(grown.x + grown.width * (GetScale() - 1) / 1.5f, slider.x + 100, 20);
  EXPECT_EQ(ImGui::GetFont()->FontSize, std::floor(16 * GetScale()));
}

TEST_F(Dialogs, AnUnusableStoredScaleIsOne) {
  // Far above the 2.5 that the slider allows. The result is 1 and not the nearest limit.
  settings.desktop_scale_factor = 20;
  DrawFrame();
  EXPECT_EQ(GetScale(), 1);
}

// Two scenes of one second and a transition of two seconds make four seconds: 96 frames at 24 per
// second, or 40 at 10.
world::SketchUpScenes MakeTwoScenes() {
  return {.scenes = {{.name = "Hall", .include_in_animation = true}, {.name = "Yard", .include_in_animation = true}},
          .page_options = {.transition_time = 2, .slide_time = 1}};
}

TEST_F(Dialogs, AnAnimationIsSetUpStartedAndSummedUp) {
  const TemporaryFolder folder;
  // The dialog must not overwrite or delete a file of this name; its ten bytes are checked at the
  // end.
  folder.Write(".lumentide_write_test", "the user's");
  user.Choose({"File", "Render Animation..."});
  EXPECT_TRUE(user.Sees("At least two scenes marked for animation are required."));
  EXPECT_FALSE(user.IsEnabled("Start Rendering"));

  world.ctx().emplace<world::SketchUpScenes>(MakeTwoScenes());
  // Frames are shown counting from 1: "Hall" stands for 1 to 24, the transition takes 25 to 72 and
  // "Yard" begins at 73.
  for (const char* text : {"Hall to Yard", "25", "72", "73", "Rendering 96 frames"})
    EXPECT_TRUE(user.Finds(text)) << text;
  nfd::AnswerNextDialog(nfd::DialogKind::kPickFolder, {folder.GetPath()});
  user.Click("Browse\u2026");
  user.WaitFor([&] { return user.IsEnabled("Start Rendering"); });
  user.Enter("Filename Prefix", "tour");
  user.Enter("Frames Per Second", "10");
  user.Choose({"Use Frame Range", "Override Resolution", "Override Samples/px"});
  EXPECT_EQ(user.ReadValue("End Frame"), "40");
  // The end entered next lies before this start and is raised to it. The dialog counts from 1 and
  // the stored range from 0, so 5 and 2 become the pair (4, 4).
  user.Enter("Start Frame", "5");
  user.Enter("End Frame", "2");
  user.Enter("Width", "640");
  user.Enter("Samples per Pixel", "8");
  // This is the file that frame 4 would be written to, so starting has to ask before replacing it.
  const std::string earlier = folder.Write("tour_0004.png", "an earlier animation");
  user.Click("Start Rendering");
  EXPECT_TRUE(user.Sees(earlier));
  user.Click("Cancel");
  EXPECT_FALSE(world.ctx().contains<world::StartAnimationRequest>());
  user.Choose({"Start Rendering", "Replace"});

  const auto& animation = world.ctx().get<world::SketchUpAnimation>();
  EXPECT_TRUE(world.ctx().contains<world::StartAnimationRequest>());
  EXPECT_EQ(animation.filename_prefix, "tour");
  EXPECT_EQ(animation.frame_range, std::pair(4, 4));
  EXPECT_EQ(world.ctx().get<world::AnimationSettingsOverrides>().width, 640);
  EXPECT_EQ(world.ctx().get<world::AnimationSettingsOverrides>().samples_per_pixel, 8);
  // The two entries are the files written by this test, so the dialog has left nothing of its own
  // in the folder.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 2);
  EXPECT_EQ(std::filesystem::file_size(folder / ".lumentide_write_test"), 10u);

  world.ctx().emplace<world::AnimationRenderMode>();
  // The fraction is cut off, not rounded: 65.9 seconds are shown as 1 minute and 5 seconds.
  world.ctx().emplace<world::AnimationProgress>().remaining_seconds = 65.9;
  EXPECT_TRUE(user.Sees("00:01:05 (estimate)"));
  user.Click("Stop Rendering");
  EXPECT_TRUE(world.ctx().contains<world::StopAnimationRequest>());

  world.ctx().erase<world::AnimationRenderMode>();
  world.ctx().emplace<world::AnimationCompleted>();
  user.Click("Close");
  EXPECT_TRUE(world.ctx().contains<world::DismissAnimationCompletedRequest>());
  EXPECT_FALSE(user.Sees("Animation Rendering"));
}

TEST_F(Dialogs, AnAnimationThatFailsLeavesItsMessageInSight) {
  world.ctx().emplace<world::AnimationRenderMode>();
  user.Choose({"File", "Render Animation..."});
  EXPECT_TRUE(user.Sees("Stop Rendering"));
  // The mode goes away without an AnimationCompleted, as when rendering fails. The dialog then has
  // to close by itself.
  world.ctx().erase<world::AnimationRenderMode>();
  user.Wait(2);
  EXPECT_FALSE(user.Sees("Animation Rendering"));
}

TEST(AnimationCheck, NamesTheFirstThingThatIsWrong) {
  world::SketchUpAnimation animation{.frames_per_second = 0, .filename_prefix = "", .frame_range = std::pair(97, 96)};
  world::AnimationSettingsOverrides overrides{true, 99, 100, true, 0};
  bool writable = false;
  // Everything is wrong at the start, and each cure removes just the error named beside it, so the
  // rows follow the order of the checks. The values sit at the limits: a width of 99 fails and 100
  // passes, and with 96 frames counted from 0 a start of 96 is too late while 95 is accepted.
  const std::pair<const char*, std::function<void()>> errors_and_cures[] = {
      {"No output directory is configured.", [&] { animation.output_directory = "/out"; }},
      {"Output directory is not writable.", [&] { writable = true; }},
      {"Filename prefix cannot be empty.", [&] { animation.filename_prefix = "a"; }},
      {"Frames per second must be between 1 and 120.", [&] { animation.frames_per_second = 24; }},
      {"Override resolution is out of bounds.", [&] { overrides.width = 100; }},
      {"Override samples per pixel must be between 1 and 32000.", [&] { overrides.override_samples = false; }},
      {"Invalid frame range specified.", [&] { animation.frame_range->first = 96; }},
      {"Frame range start is beyond animation length.", [&] { animation.frame_range->first = 95; }},
  };
  for (const auto& [error, cure] : errors_and_cures) {
    EXPECT_EQ(gui::CheckAnimation(MakeTwoScenes(), animation, overrides, writable), error);
    cure();
  }
  EXPECT_EQ(gui::CheckAnimation(MakeTwoScenes(), animation, overrides, writable), std::nullopt);
}

TEST_F(Dialogs, AnErrorStaysUntilItIsClosed) {
  gui::ImPopups popups;
  widgets = [&] { popups.Draw(); };
  // The "%s" in the path has to appear as it stands and not be read as a format.
  popups.OpenRenderSaveError("/100%s.png");
  EXPECT_TRUE(user.Sees("'/100%s.png'"));
  user.Click("Close");
  EXPECT_FALSE(user.Sees("Render Save Error"));
}

}  // namespace

/*
 * Drives the render, image and window tools by name with JSON arguments and checks the text or
 * error they answer. No engine renders here: a test starts a Call, writes into the world's context
 * what the engine or the UI would have written, and polls to see whether the Call ends. The number
 * given to Poll is a time in seconds on the call's own clock, so timeouts are tested without
 * sleeping. The order of writes and polls therefore matters, as a Call remembers what it saw at
 * earlier polls.
 */
#include <sys/stat.h>

#include "TemporaryFolder.h"
#include "ToolTest.h"
#include "graphics/HiddenDevice.h"
#include "graphics/sokol/Readback.h"
#include "graphics/sokol/Texture.h"
#include "tools/render/Picture.h"
#include "world/Find.h"
#include "world/app/UiAutomation.h"
#include "world/rendering/EngineState.h"
#include "world/rendering/PostProcessing.h"
#include "world/rendering/PostProcessingResults.h"
#include "world/rendering/RenderRequests.h"

namespace mcp {
namespace {

using testing::StartsWith;
using world::RenderState;

class RenderTools : public ToolTest {
 protected:
  RenderState& State() { return Context<world::EngineState>().state; }
  world::PathTraceOutputStats& Stats() { return Context<world::ToneMappedResult>().stats; }
  Call Wait() { return Start("render_control", R"({"action": "status", "wait_for_samples": 64})"); }
};

TEST_F(RenderTools, ReportTheStatus) {
  EXPECT_EQ(GetText(Start("render_control", R"({"action": "status"})").Poll()), R"({"samples":0,"state":"Idle"})");

  // The picture is of update level 7 while level 8 is submitted, hence the false
  // "showing_current_scene". The 12345 ms are reported as 12.3 s, a float that widens to the long
  // decimal expected below.
  Stats() = {.scene_update_level = 7, .samples = 3, .target_samples = 16, .render_time_ms = 12345};
  Context<world::SubmittedSceneUpdateLevel>().level = 8;
  Context<world::EngineState>() = {
      .state = RenderState::kFailed, .error = "Out of memory", .kernel_loading = {true, 0.4567f}};
  EXPECT_THAT(Ask("get_scene")["render"], Holds(R"({"state": "Failed", "error": "Out of memory", "samples": 3,
      "render_seconds": 12.300000190734863, "showing_current_scene": false, "preparing_gpu_progress": 0.46})"));
  EXPECT_EQ(GetError(Wait().Poll()), "The render failed: Out of memory");
}

TEST_F(RenderTools, ControlOnlyARenderInTheRightState) {
  ExpectRefusals("render_control",
                 {{R"({"action": "pause"})", "The render is Idle, only a rendering render can be paused."},
                  {R"({"action": "resume"})", "The render is Idle, only a paused render can be resumed."},
                  {R"({"action": "start", "wait_for_samples": 1e30})", "1e+30 is too large"}});
  EXPECT_FALSE(world_.ctx().contains<world::StartRenderingRequest>());

  State() = RenderState::kRendering;
  Call pause = Start("render_control", R"({"action": "pause"})");
  // An empty poll means that the call still waits. Both polls must come back empty: placing the
  // request doesn't end the call, the state change to Paused does.
  EXPECT_FALSE(pause.Poll() || pause.Poll());
  EXPECT_TRUE(world_.ctx().contains<world::PauseRenderingRequest>());
  State() = RenderState::kPaused;
  EXPECT_EQ(GetAnswer(pause.Poll())["state"], "Paused");
}

// The wait is tied to a scene level. The 1000 samples of level 1 don't count, since level 2 is
// submitted after the call began. Once level 2 is rendered it counts, although level 3 is already
// submitted. 16 of 64 samples give the fraction 0.25.
TEST_F(RenderTools, WaitForDenoisedSamplesOfTheSceneAsItIsAfterTheCall) {
  State() = RenderState::kRendering;
  Stats() = {.scene_update_level = 1, .samples = 1000};
  Call wait = Wait();
  EXPECT_FALSE(wait.Poll());
  Context<world::SubmittedSceneUpdateLevel>().level = 2;
  EXPECT_FALSE(wait.Poll());

  Context<world::SubmittedSceneUpdateLevel>().level = 3;  // the user goes on editing
  Stats() = {.scene_update_level = 2, .samples = 16};
  EXPECT_FALSE(wait.Poll());
  EXPECT_EQ(wait.progress.text, "waiting for 64 samples");
  EXPECT_EQ(wait.progress.fraction, 0.25f);

  // While denoising is pending, the denoised samples decide: 90 are rendered, but 63 denoised ones
  // are one short of 64.
  Stats() = {.scene_update_level = 2, .samples = 90, .denoising_pending = true, .denoised_samples = 63};
  EXPECT_FALSE(wait.Poll());
  Stats().denoised_samples = 64;
  EXPECT_EQ(wait.Poll().value().content.size(), 1u);
}

// The 4 samples asked for are already there, yet with denoising on the wait is raised to 16.
TEST_F(RenderTools, WaitForAsManySamplesAsDenoisingNeeds) {
  world::CreateToneMappingEntity(world_, {.denoise = true});
  State() = RenderState::kRendering;
  Stats() = {.samples = 4, .target_samples = 1024};
  Call wait = Start("render_control", R"({"action": "status", "wait_for_samples": 4})");
  EXPECT_FALSE(wait.Poll() || wait.Poll());
  EXPECT_EQ(wait.progress.text, "waiting for 16 samples");
  Stats().samples = 16;
  EXPECT_TRUE(wait.Poll());
}

TEST_F(RenderTools, SayWhyAWaitEndedEarly) {
  const struct {
    RenderState state;
    // The last moment at which the call must still be waiting; 0.01 s later it has to be over.
    double seconds;
    const char* note;
  } cases[] = {
      {RenderState::kIdle, 2,
       R"({"note":"The render is Idle, so the samples won't come. )"
       R"(Use render_control to start it.","waited_for_samples":16})"},
      {RenderState::kPaused, 2,
       R"({"note":"The render is Paused, so the samples won't come. )"
       R"(Use render_control to resume it.","waited_for_samples":16})"},
      {RenderState::kPreProcessing, 45, R"({"timed_out":true,"waited_for_samples":16})"},
  };
  // The target of 16 caps the 64 asked for, so the notes speak of 16 samples.
  Stats().target_samples = 16;
  for (const auto& [state, seconds, note] : cases) {
    State() = state;
    Call wait = Start("get_render_image", R"({"wait_for_samples": 64})");
    EXPECT_FALSE(wait.Poll(seconds));
    const auto result = wait.Poll(seconds + 0.01);
    EXPECT_THAT(GetError(result), StartsWith("There is no render yet."));
    EXPECT_EQ(GetText(result, 1), note);
  }
}

TEST_F(RenderTools, GiveUpOnAGpuThatNeverDelivers) {
  const graphics::HiddenDevice device;
  State() = RenderState::kRendering;
  Context<world::ToneMappedResult>().output = {
      graphics::sokol::MakeTexture({.width = 2, .height = 2, .pixel_format = SG_PIXELFORMAT_RGBA8}), {2, 2}};

  // The time for the read-back counts from the end of the wait for samples.
  Call call = Start("get_render_image", R"({"wait_for_samples": 64})");
  // At 46 s the wait for samples has passed its 45 s and the read-back starts. At 76 s that has
  // lasted 30 s and may go on, at 77 s it is given up.
  EXPECT_FALSE(call.Poll(46) || call.Poll(76));
  EXPECT_EQ(GetError(call.Poll(77)), "Failed to read the render from the GPU.");

  // The device is local to the test while the world outlives it, so the read-back is finished and
  // the texture released here, before the device goes away.
  graphics::sokol::FinishReadbacks();
  world_.ctx().erase<world::ToneMappedResult>();
}

// Backslashes count as slashes and the case of the ending doesn't matter, so render.PNG gets as
// far as the folder check and render.Exr as far as the missing render. The path with the NUL ends
// in .png as a string, but as a C path it would stop at /notes.txt.
TEST_F(RenderTools, SaveOnlyPicturesAndOnlyWhereAFolderIs) {
  ExpectRefusals("save_render", {{R"({"path": "C:/render.png"})", "The path must be absolute"},
                                 {R"({"path": "/render.jpg"})", "The file must end in .png or .exr."},
                                 {R"({"path": "/notes.txt\u0000.png"})", "The file must end in .png or .exr."},
                                 {R"({"path": "\\no\\such\\render.PNG"})", "The folder /no/such doesn't exist."},
                                 {R"({"path": "/render.Exr"})", "There is no render to save yet."}});

  const TemporaryFolder folder;
  const std::string pipe = folder.GetPath() / "pipe.png";
  // Opening a FIFO for writing normally blocks until someone opens it for reading, so such a path
  // has to be refused even with a valid ending.
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  ExpectRefusals("save_render", {{json{{"path", pipe}}.dump(), pipe + " isn't a regular file"}});
}

// Scaled to at most 2 pixels a side, the 3x3 picture splits into column 0 and columns 1 to 2, and
// its rows likewise. The top right box averages 0 and 255 to 127.5, rounded to 128, and the bottom
// right one 10, 20, 30 and 42 to 25.5, rounded to 26.
TEST(DownscaleRgba8, AveragesBoxesAndNeverScalesUp) {
  std::vector<Rgba8> pixels;
  for (const unsigned char red : {9, 0, 255, 1, 10, 20, 2, 30, 42}) pixels.push_back({red, 0, 0, 255});
  EXPECT_THAT(
      DownscaleRgba8(pixels, {3, 3}, 2).pixels,
      testing::ElementsAre(Rgba8{9, 0, 0, 255}, Rgba8{128, 0, 0, 255}, Rgba8{2, 0, 0, 255}, Rgba8{26, 0, 0, 255}));
  EXPECT_EQ(DownscaleRgba8(pixels, {3, 3}, 64).pixels, pixels);
  EXPECT_EQ(DownscaleRgba8(pixels, {9, 1}, 2).size, cgmath::Size<int>(2, 1));
}

TEST_F(RenderTools, SetTheSettingsOfTheMethod) {
  const json changed = Ask("set_render_settings", R"({"method": "AmbientOcclusion", "ao_distance": 0.12345})");
  EXPECT_EQ(changed["render_settings"],
            R"({"method": "AmbientOcclusion", "samples": 1024, "ao_distance": 0.123})"_json);
  ExpectRefusals(
      "set_render_settings",
      {{R"({"highlight_clamp": 1, "max_glossy_depth": 3})",
        "max_glossy_depth doesn't apply to AmbientOcclusion, only to GlobalIllumination. Nothing was changed."},
       {R"({"method": "Albedo", "ao_distance": 1})", "ao_distance doesn't apply to Albedo"},
       {R"({"samples": 0})", "Invalid"}});

  EXPECT_EQ(Ask("set_render_settings", changed["previous"].dump())["render_settings"], changed["previous"]);
  EXPECT_FALSE(world_.view<world::Dirty>().empty());
}

TEST_F(RenderTools, SetThePostProcessingAndNoteWhatHasNoEffect) {
  const json bloom = Ask("set_post_processing", R"({"bloom_power": 0.3, "tone_mapping": "ACES", "glare_angle": 30})");
  EXPECT_THAT(bloom["post_processing"], Holds(R"({"bloom_power": 0.30000001192092896, "tone_mapping": "ACES"})"));
  EXPECT_EQ(bloom["previous"].size(), 14u);
  EXPECT_EQ(bloom["notes"], json::array({"The glare rays only show with a glare_power above 0."}));
  EXPECT_TRUE(world::FindNewest<world::BloomGlareData>(world_)->enable);

  // The reset comes first and exposure is set on top of it. As the defaults turn auto exposure on,
  // the 2 is stored but noted as having no effect.
  const json reset = Ask("set_post_processing", R"({"reset_to_defaults": true, "exposure": 2})");
  EXPECT_THAT(reset["post_processing"],
              Holds(R"({"exposure": 2, "auto_exposure": true, "tone_mapping": "PbrNeutral"})"));
  EXPECT_THAT(reset["notes"].dump(), StartsWith(R"(["exposure has no effect)"));
  EXPECT_FALSE(world::FindNewest<world::BloomGlareData>(world_)->enable);

  Ask("set_render_settings", R"({"method": "Albedo"})");
  EXPECT_THAT(Ask("set_post_processing", R"({"contrast": 1})")["notes"].dump(),
              StartsWith(R"(["Albedo is an info pass)"));
}

using WindowTools = ToolTest;

TEST_F(WindowTools, PlayInputAndGiveUpOnAWindowThatDoesNotAnswer) {
  // Five of these make exactly 600 frames, so the text step that follows goes over the limit.
  const std::string wait = R"({"type": "wait", "frames": 120},)";
  ExpectRefusals("send_ui_input",
                 {{R"({"events": [{"type": "text", "text": "a\u0000"}]})", "Input cannot contain NUL."},
                  {R"({"events": [)" + wait + wait + wait + wait + wait + R"({"type": "text", "text": ""}]})",
                   "An input sequence may take at most 600 frames."},
                  {R"({"events": [{"type": "move", "x": 1}]})", "Invalid"},
                  {R"({"events": [{"type": "click"}]})",
                   "There's no event 'click', the events are move, button, wheel, key, text, wait."},
                  {R"({"events": [{"type": "text", "text": ""}]})", "The application UI is unavailable."}});

  auto& window = Context<world::UiAutomation>();
  window.available = true;
  Call input = Start("send_ui_input",
                     R"({"events": [{"type": "wheel", "x": 0, "y": -2}, {"type": "key", "key": "Ok", "down": true}]})");
  EXPECT_FALSE(input.Poll());
  const auto request = window.requests.at(0).lock();
  EXPECT_TRUE(request->steps.at(0).type == world::UiInputStepType::kWheel && request->steps[0].y == -2);
  EXPECT_TRUE(request->steps.at(1).text == "Ok" && request->steps[1].down);
  *request = {.done = true, .error = "Unknown key: Ok"};
  // The answer counts even at 31 s, the time at which the unanswered capture below is given up.
  EXPECT_EQ(GetError(input.Poll(31)), "Unknown key: Ok");

  Call capture = Start("get_window_image");
  EXPECT_FALSE(capture.Poll(30));
  EXPECT_THAT(GetError(capture.Poll(31)), StartsWith("UI request timed out."));
}

}  // namespace
}  // namespace mcp

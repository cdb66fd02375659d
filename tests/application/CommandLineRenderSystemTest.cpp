/*
 * Drives CommandLineRenderSystem by hand, without a renderer. The fixture puts a finished result
 * into the world's context; the tests alter it, call OnInit and OnUpdate and look at the requests
 * that the system leaves there. A save request means success, while a failure shows as a logged
 * line and an ExitAppRequest with code 4. The tests erase the requests themselves between rounds,
 * as nothing else here answers them.
 */
#include "command_line/CommandLineRenderSystem.h"

#include <gmock/gmock.h>

#include <functional>

#include "LogLines.h"
#include "graphics/Texture.h"
#include "imaging/Image.h"
#include "world/World.h"
#include "world/app/AppRequests.h"
#include "world/app/Notifications.h"
#include "world/images/ImageLoadRequest.h"
#include "world/rendering/EngineState.h"
#include "world/rendering/PostProcessingResults.h"
#include "world/rendering/SaveRequests.h"
#include "world/scene/Camera.h"

namespace application {
namespace {

class CommandLineRender : public testing::Test {
 protected:
  CommandLineRender() {
    camera_ = world::CreateCameraEntity(world_, {});
    // A dirty entity is enough to hold back the save, so marks left from making the camera have to
    // go.
    world_.clear<world::Dirty>();
    // This equals the scene_update_level of the result below, which makes the picture one of the
    // newest scene. With 8 of 8 samples it is also complete.
    world_.ctx().emplace<world::SubmittedSceneUpdateLevel>(3u);
    world::ToneMappedResult result;
    result.stats = {.scene_update_level = 3, .samples = 8, .target_samples = 8};
    result.output.texture = std::make_shared<graphics::Texture>();
    world_.ctx().emplace<world::ToneMappedResult>(result);
  }

  // Gives nullopt while no exit is requested, so that this can't be mistaken for a request with
  // code 0.
  std::optional<int> GetExitCode() {
    const auto* request = world_.ctx().find<world::ExitAppRequest>();
    return request ? std::optional(request->exit_code) : std::nullopt;
  }

  world::World world_;
  world::Entity camera_;
  LogLines log_;
};

TEST_F(CommandLineRender, SavesThePictureOnceItIsFinished) {
  // The lambdas below write through these references and so change what the system reads from the
  // context.
  auto& stats = world_.ctx().get<world::ToneMappedResult>().stats;
  auto& exposure = world_.ctx().emplace<world::AutoExposureResult>();
  auto& submitted = world_.ctx().get<world::SubmittedSceneUpdateLevel>();

  // Each of these alone makes it wait.
  const std::tuple<const char*, std::function<void()>, std::function<void()>> reasons[] = {
      {"nothing to render", [&] { stats.target_samples = 0; }, [&] { stats.target_samples = 8; }},
      {"samples", [&] { stats.samples = 7; }, [&] { stats.samples = 8; }},
      {"denoising", [&] { stats.denoising_pending = true; }, [&] { stats.denoising_pending = false; }},
      {"exposure", [&] { exposure.metering = true; }, [&] { exposure.metering = false; }},
      {"an older scene", [&] { submitted.level = 4; }, [&] { submitted.level = 3; }},
      {"a change", [&] { camera_.MarkDirty(); }, [&] { camera_.Remove<world::Dirty>(); }},
      {"an image", [&] { camera_.Emplace<world::ImageLoadInProgress>(); },
       [&] { camera_.Remove<world::ImageLoadInProgress>(); }},
      {"an import", [&] { world_.ctx().emplace<world::DisplaySceneLoaderRequest>(); },
       [&] { world_.ctx().erase<world::DisplaySceneLoaderRequest>(); }},
  };
  CommandLineRenderSystem system("a.png", false);
  system.OnInit(world_);
  // Each round puts up one obstacle, finds no save request and removes the obstacle again, so the
  // next one is tested alone. The samples, for example, drop to 7 of 8 and return to 8. One system
  // goes through all the rounds, so waiting must not use up its single save.
  for (const auto& [what, set, reset] : reasons) {
    set();
    system.OnUpdate(world_);
    EXPECT_FALSE(world_.ctx().contains<world::SavePngResultRequest>()) << what;
    reset();
  }

  system.OnUpdate(world_);
  // The erase tells whether there was a request and also clears it, so that the next update can be
  // seen not to ask again.
  EXPECT_TRUE(world_.ctx().erase<world::SavePngResultRequest>());
  system.OnUpdate(world_);
  EXPECT_FALSE(world_.ctx().contains<world::SavePngResultRequest>());
  EXPECT_EQ(GetExitCode(), std::nullopt);
}

TEST_F(CommandLineRender, SavesTheLinearPictureAsExr) {
  // The image has no pixels and no size. That it exists is enough for the request; without it an
  // EXR save ends in an error, as the first case of the next test shows.
  world_.ctx().emplace<world::DenoiseOutput>().image = std::make_shared<const imaging::Image<unsigned short>>(
      nullptr, cgmath::Size<int>(), 0, imaging::PixelFormat::Channels::kRGBA);
  // The ending is in capitals because the choice of the format must not depend on case.
  CommandLineRenderSystem system("a.EXR", true);
  system.OnInit(world_);
  system.OnUpdate(world_);
  EXPECT_TRUE(world_.ctx().contains<world::SaveExrResultRequest>());
}

TEST_F(CommandLineRender, EndsWithAnErrorWhenThereWillBeNoPicture) {
  // The order matters: the camera is deleted last, since no later round could do without it, while
  // the engine's failure is erased at the end of its round.
  const std::tuple<const char*, const char*, std::function<void()>> cases[] = {
      {"a.exr", "No render result available for EXR save\n", [] {}},
      {"a.png", "The render failed, exiting: no memory\n",
       [&] {
         world_.ctx().emplace<world::EngineState>() = {.state = world::RenderState::kFailed, .error = "no memory"};
       }},
      {"a.png", "Failed to load image 'sky.exr'\n",
       [&] { world::DisplayErrorNotification(world_, "Failed to load image 'sky.exr'"); }},
      {"a.png", "There is no scene to render, exiting.\n", [&] { world_.DeleteEntity(camera_); }},
  };
  for (const auto& [path, message, prepare] : cases) {
    prepare();
    CommandLineRenderSystem system(path, true);
    system.OnInit(world_);
    system.OnUpdate(world_);
    // A second update must neither repeat the message nor add another, as the log is compared as a
    // whole.
    system.OnUpdate(world_);
    EXPECT_EQ(log_.Take(), message);
    EXPECT_EQ(GetExitCode(), 4);
    EXPECT_FALSE(world_.ctx().contains<world::SavePngResultRequest>());
    world_.ctx().erase<world::ExitAppRequest>();
    world_.ctx().erase<world::EngineState>();
  }
}

}  // namespace
}  // namespace application

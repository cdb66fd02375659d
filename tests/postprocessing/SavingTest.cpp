/*
 * Runs a small frame through the chain and has the save system write it as EXR or PNG, then reads
 * the files back or looks at what the system left in the world's context. Requests go in through
 * that context, and the answers come back as an exit request, a notification or a progress state.
 * A PNG needs pixels from the GPU, so its save spans several steps, while an EXR is made from the
 * frame in memory.
 */
#include <OpenImageIO/imageio.h>

#include <filesystem>

#include "Chain.h"
#include "TemporaryFolder.h"
#include "postprocessing/RenderResultSaveSystem.h"
#include "world/app/AppRequests.h"
#include "world/app/Notifications.h"
#include "world/rendering/PostProcessing.h"
#include "world/rendering/SaveRequests.h"

namespace postprocessing {
namespace {

// Two rows: the lower one dark, the upper one bright.
const std::vector<Light> kFrame{{0.25f, 0, 0}, {0, 0.25f, 0}, {4, 0, 0}, {0, 4, 0}};

class Saving : public Chain {
 protected:
  // The requests below copy from DenoiseOutput and ToneMappedResult, so one frame has to run
  // before a test body starts.
  Saving() {
    Set(world::ToneMappingData{.tonemap_operator_type = world::ToneMappingOperator::kLinear});
    Publish({2, 2}, kFrame);
    RunFrame();
  }

  void RequestPng(const char* name) {
    world_.ctx().insert_or_assign(
        world::SavePngResultRequest{folder_ / name, world_.ctx().get<world::ToneMappedResult>()});
  }

  // It is written beside the frames.
  template <class Condition>
  void SaveUntil(const Condition& condition) {
    while (!condition()) save_.OnUpdate(world_);
  }

  // All channels of all pixels, the top row first.
  std::vector<float> Read(const char* name) const {
    // A file that cannot be opened gives an empty list, which then fails the comparison in the
    // test instead of crashing it.
    const auto file = OIIO::ImageInput::open(folder_ / name);
    if (!file) return {};
    std::vector<float> channels(16);
    // Channels 0 to 3 of 2 by 2 pixels make the 16 floats. OpenImageIO scales the 8-bit values of
    // a PNG to the range 0 to 1, so 137 arrives as 137 / 255.
    file->read_image(0, 0, 0, 4, OIIO::TypeDesc::FLOAT, channels.data());
    return channels;
  }

  const TemporaryFolder folder_;
  // Declared after the folder and therefore destroyed before it.
  RenderResultSaveSystem save_;
};

TEST_F(Saving, WritesTheFramesOwnValuesIntoAnExr) {
  // With this request present, the end of the save shows up as an ExitAppRequest, which the loop
  // below waits for.
  world_.ctx().emplace<world::ExitAfterRenderRequest>();
  world_.ctx().emplace<world::SaveExrResultRequest>(folder_ / "a.exr", world_.ctx().get<world::DenoiseOutput>().image);

  SaveUntil([&] { return world_.ctx().contains<world::ExitAppRequest>(); });

  // The 4 survives because no tone mapping or clamping touches an EXR. The frame's upper row, its
  // last two lights, comes first in the file.
  EXPECT_THAT(Read("a.exr"), testing::ElementsAre(4, 0, 0, 1, 0, 4, 0, 1, 0.25f, 0, 0, 1, 0, 0.25f, 0, 1));
  EXPECT_FALSE(world_.ctx().contains<world::ExitAfterRenderRequest>());
}

TEST_F(Saving, WritesTheToneMappedPictureIntoAPngOnceItHasArrived) {
  // Linear 0.25 is encoded as 1.055 * 0.25^(1 / 2.4) - 0.055 = 0.537, which is 137 of 255. The
  // lights of 4 are cut off at 1.
  const float dark = 137.0f / 255;
  const auto is_picture = testing::Pointwise(testing::FloatNear(0.001f),
                                             std::vector<float>{1, 0, 0, 1, 0, 1, 0, 1, dark, 0, 0, 1, 0, dark, 0, 1});
  RequestPng("a.png");
  // The first update can only ask for the pixels; they arrive with the readbacks that RunFrame
  // finishes.
  save_.OnUpdate(world_);
  EXPECT_FALSE(std::filesystem::exists(folder_ / "a.png"));

  RunFrame();
  SaveUntil([&] { return std::filesystem::exists(folder_ / "a.png"); });
  EXPECT_THAT(Read("a.png"), is_picture);

  // The window closes before the pixels are there.
  RequestPng("b.png");
  // No update has seen this request yet, so OnDestroy has to take it up, wait for the pixels and
  // write the file before it returns.
  save_.OnDestroy(world_);
  EXPECT_THAT(Read("b.png"), is_picture);
}

TEST_F(Saving, TellsTheUserWhyAFileCannotBeWritten) {
  // The folder "nowhere" is never created, so opening the file fails and the system's own reason
  // must reach the message.
  world_.ctx().emplace<world::SaveExrResultRequest>(folder_ / "nowhere" / "a.exr",
                                                    world_.ctx().get<world::DenoiseOutput>().image);
  SaveUntil([&] { return world_.ctx().contains<world::DisplayNotificationRequests>(); });
  EXPECT_THAT(world_.ctx().get<world::DisplayNotificationRequests>().notifications.front().message,
              testing::HasSubstr("a.exr (No such file or directory)"));
}

TEST_F(Saving, LeavesTheMessageToWhoeverFollowsTheSave) {
  using State = world::SaveProgress::State;
  const auto progress = std::make_shared<world::SaveProgress>();
  const auto save = [&](const std::filesystem::path& path) {
    world_.ctx().emplace<world::SavePngResultRequest>(path, world_.ctx().get<world::ToneMappedResult>(), progress);
    save_.OnUpdate(world_);
    EXPECT_EQ(progress->state, State::kWaiting);
    save_.OnDestroy(world_);
    // Hands out the final state and resets the shared object, so that the next save starts from
    // kWaiting again.
    return std::exchange(progress->state, State::kWaiting);
  };
  EXPECT_EQ(save(folder_ / "a.png"), State::kSaved);
  EXPECT_EQ(save(folder_ / "nowhere" / "a.png"), State::kFailed);
  // The second save failed, yet a request that carries a progress object must not also raise a
  // notification.
  EXPECT_FALSE(world_.ctx().contains<world::DisplayNotificationRequests>());
}

TEST_F(Saving, EndsARunForAFileWithAnErrorWhenThereIsNone) {
  world_.ctx().emplace<world::ExitAfterRenderRequest>();
  // Neither request has anything to write: the image is null and the result has no texture. Both
  // must still be removed, or the run would never end.
  world_.ctx().emplace<world::SaveExrResultRequest>(folder_ / "a.exr", nullptr);
  world_.ctx().emplace<world::SavePngResultRequest>(folder_ / "a.png", world::ToneMappedResult());

  SaveUntil([&] { return world_.ctx().contains<world::ExitAppRequest>(); });

  EXPECT_FALSE(world_.ctx().contains<world::SaveExrResultRequest>());
  EXPECT_FALSE(world_.ctx().contains<world::SavePngResultRequest>());
  EXPECT_FALSE(world_.ctx().contains<world::ExitAfterRenderRequest>());
  EXPECT_EQ(world_.ctx().get<world::ExitAppRequest>().exit_code, 4);
  EXPECT_TRUE(std::filesystem::is_empty(folder_.GetPath()));
}

}  // namespace
}  // namespace postprocessing

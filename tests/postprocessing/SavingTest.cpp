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
  Saving() {
    Set(world::ToneMappingData{.tonemap_operator_type = world::ToneMappingOperator::kLinear});
    Publish({2, 2}, kFrame);
    RunFrame();
  }

  void RequestPng(const char* name) {
    world_.ctx().insert_or_assign(
        world::SavePngResultRequest{folder_ / name, world_.ctx().get<world::ToneMappedResult>()});
  }

  // All channels of all pixels, the top row first.
  std::vector<float> Read(const char* name) const {
    const auto file = OIIO::ImageInput::open(folder_ / name);
    if (!file) return {};
    std::vector<float> channels(16);
    file->read_image(0, 0, 0, 4, OIIO::TypeDesc::FLOAT, channels.data());
    return channels;
  }

  const TemporaryFolder folder_;
  RenderResultSaveSystem save_;
};

TEST_F(Saving, WritesTheFramesOwnValuesIntoAnExr) {
  world_.ctx().emplace<world::ExitAfterRenderRequest>();
  world_.ctx().emplace<world::SaveExrResultRequest>(folder_ / "a.exr", world_.ctx().get<world::DenoiseOutput>().image);

  save_.OnUpdate(world_);

  EXPECT_THAT(Read("a.exr"), testing::ElementsAre(4, 0, 0, 1, 0, 4, 0, 1, 0.25f, 0, 0, 1, 0, 0.25f, 0, 1));
  EXPECT_TRUE(world_.ctx().contains<world::ExitAppRequest>());
  EXPECT_FALSE(world_.ctx().contains<world::ExitAfterRenderRequest>());
}

TEST_F(Saving, WritesTheToneMappedPictureIntoAPngOnceItHasArrived) {
  const float dark = 137.0f / 255;
  const auto is_picture = testing::Pointwise(testing::FloatNear(0.001f),
                                             std::vector<float>{1, 0, 0, 1, 0, 1, 0, 1, dark, 0, 0, 1, 0, dark, 0, 1});
  RequestPng("a.png");
  save_.OnUpdate(world_);
  EXPECT_FALSE(std::filesystem::exists(folder_ / "a.png"));

  RunFrame();
  save_.OnUpdate(world_);
  EXPECT_THAT(Read("a.png"), is_picture);

  // The window closes before the pixels are there.
  RequestPng("b.png");
  save_.OnDestroy(world_);
  EXPECT_THAT(Read("b.png"), is_picture);
}

TEST_F(Saving, TellsTheUserWhenAFileCannotBeWritten) {
  world_.ctx().emplace<world::SaveExrResultRequest>(folder_ / "nowhere" / "a.exr",
                                                    world_.ctx().get<world::DenoiseOutput>().image);
  save_.OnUpdate(world_);
  EXPECT_TRUE(world_.ctx().contains<world::DisplayNotificationRequests>());
}

TEST_F(Saving, LeavesTheMessageToWhoeverFollowsTheSave) {
  const auto state = std::make_shared<world::SaveState>();
  const auto save = [&](const std::filesystem::path& path) {
    world_.ctx().emplace<world::SavePngResultRequest>(path, world_.ctx().get<world::ToneMappedResult>(), state);
    save_.OnUpdate(world_);
    EXPECT_EQ(*state, world::SaveState::kWaiting);
    save_.OnDestroy(world_);
    return std::exchange(*state, world::SaveState::kWaiting);
  };
  EXPECT_EQ(save(folder_ / "a.png"), world::SaveState::kSaved);
  EXPECT_EQ(save(folder_ / "nowhere" / "a.png"), world::SaveState::kFailed);
  EXPECT_FALSE(world_.ctx().contains<world::DisplayNotificationRequests>());
}

TEST_F(Saving, EndsARunForAFileWithAnErrorWhenThereIsNone) {
  world_.ctx().emplace<world::ExitAfterRenderRequest>();
  world_.ctx().emplace<world::SaveExrResultRequest>(folder_ / "a.exr", nullptr);
  world_.ctx().emplace<world::SavePngResultRequest>(folder_ / "a.png", world::ToneMappedResult());

  save_.OnUpdate(world_);

  EXPECT_FALSE(world_.ctx().contains<world::SaveExrResultRequest>());
  EXPECT_FALSE(world_.ctx().contains<world::SavePngResultRequest>());
  EXPECT_FALSE(world_.ctx().contains<world::ExitAfterRenderRequest>());
  ASSERT_TRUE(world_.ctx().contains<world::ExitAppRequest>());
  EXPECT_EQ(world_.ctx().get<world::ExitAppRequest>().exit_code, 4);
  EXPECT_TRUE(std::filesystem::is_empty(folder_.GetPath()));
}

}  // namespace
}  // namespace postprocessing

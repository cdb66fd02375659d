/*
 * Follows a published frame into the texture that RawResult offers to the later stages. The tests
 * compare texture pointers from one update to the next to see when the upload makes a new one,
 * keeps the old one or offers none. The last test does without the fixture, and so without its
 * graphics device.
 */
#include "Chain.h"
#include "world/app/Notifications.h"

namespace postprocessing {
namespace {

class Upload : public Chain {
 protected:
  // The texture that the frame is in after one more update.
  std::shared_ptr<const graphics::Texture> RunAndGetTexture() {
    RunFrame();
    return world_.ctx().get<world::RawResult>().output.texture;
  }

  // Publishing this same object again lets a test change the statistics but not the image;
  // MakeFrame would give a new image each time.
  std::shared_ptr<const HalfImage> frame_ = MakeFrame({1, 1}, {{1, 1, 1}});
};

TEST_F(Upload, NeverWritesIntoTheTexturePublishedLast) {
  Publish({1, 1}, {{1, 0, 0}});
  const auto first = RunAndGetTexture();
  Publish({1, 1}, {{0, 1, 0}});
  // Holding first also matters for the comparison: a freed texture's address could be used again
  // for the new one.
  EXPECT_NE(RunAndGetTexture(), first);
}

TEST_F(Upload, KeepsTheTextureWhileOnlyTheStatisticsChange) {
  Publish(frame_);
  const auto first = RunAndGetTexture();
  Publish(frame_);
  EXPECT_EQ(RunAndGetTexture(), first);
  // Publish counts up the samples, so 2 shows that the statistics moved on although the texture
  // stayed.
  EXPECT_EQ(world_.ctx().get<world::RawResult>().stats.samples, 2);

  // Changes the size in place while the image stays the same, so comparing images alone would not
  // notice it.
  world_.ctx().get<world::DenoiseOutput>().size = {2, 2};
  EXPECT_NE(RunAndGetTexture(), first) << "it belongs to a picture of another size";
}

TEST_F(Upload, ShowsAFrameAgainThatWasGoneForAWhile) {
  Publish(frame_);
  EXPECT_NE(RunAndGetTexture(), nullptr);
  Publish(nullptr);
  EXPECT_EQ(RunAndGetTexture(), nullptr);
  Publish(frame_);
  EXPECT_NE(RunAndGetTexture(), nullptr);
}

TEST_F(Upload, SurvivesAPictureThatTheGpuCannotHold) {
  for (int i = 0; i < 2; ++i) {
    // A row wider than the test expects a texture to be. It comes twice, so that the check below
    // can see that the second failure adds no further message.
    Publish({20000, 1}, std::vector<Light>(20000));
    EXPECT_EQ(RunAndGetTexture(), nullptr);
  }
  EXPECT_EQ(world_.ctx().get<world::DisplayNotificationRequests>().notifications.size(), 1u) << "said once";
  // A failed upload must not block later frames that do fit.
  Publish(frame_);
  EXPECT_NE(RunAndGetTexture(), nullptr);
}

// A machine without OpenGL, or a run without a window.
TEST(WithoutAGpu, EveryStageStaysIdle) {
  // A bare world without the device that Chain owns. Every stage must still get through OnInit,
  // OnUpdate and OnDestroy, and the result ends up without a texture.
  world::World world;
  PathTraceResultUploadSystem upload;
  AutoExposureSystem auto_exposure;
  BloomAndGlareSystem bloom_and_glare;
  ToneMapSystem tone_map;
  const std::array<ISystem*, 4> systems{&upload, &auto_exposure, &bloom_and_glare, &tone_map};
  for (ISystem* system : systems) system->OnInit(world);
  world.ctx().emplace<world::DenoiseOutput>(MakeFrame({1, 1}, {{}}), world::PathTraceOutputStats{.samples = 1},
                                            cgmath::Size<int>{1, 1});

  for (ISystem* system : systems) system->OnUpdate(world);

  EXPECT_EQ(world.ctx().get<world::ToneMappedResult>().output.texture, nullptr);
  for (ISystem* system : systems) system->OnDestroy(world);
}

}  // namespace
}  // namespace postprocessing

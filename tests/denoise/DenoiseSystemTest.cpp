/*
 * Drives a DenoiseSystem frame by frame through a World: a PathTraceOutput goes into the context,
 * OnUpdate runs, and the DenoiseOutput is read back from the same context. A pass may outlast the
 * update that starts it, so tests that need its result keep updating until denoising_pending is
 * off. Images are compared by pointer, which tells the noisy frame from the denoised one without
 * looking at pixels.
 */
#include "denoise/DenoiseSystem.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>
#include <vector>

#include "world/World.h"
#include "world/rendering/EngineState.h"
#include "world/rendering/PathTraceOutput.h"
#include "world/rendering/PostProcessing.h"
#include "world/rendering/PostProcessingResults.h"
#include "world/rendering/RenderMethod.h"

namespace denoise {
namespace {

using world::DenoiseOutput;

constexpr cgmath::Size<int> kSize{8, 6};

// Four channels of two bytes make 8 bytes a pixel, so a row of 8 pixels takes 64. Filling every
// byte with 0x38 gives each half the bits 0x3838, about 0.53, a finite value. Each call makes a
// new image, so two frames never share a pointer.
DenoiseSystem::HalfImage MakeFrame() {
  const std::size_t stride = kSize.width * 8;
  return std::make_shared<const imaging::Image<unsigned short>>(
      std::make_shared<std::vector<std::uint8_t>>(stride * kSize.height, std::uint8_t{0x38}), kSize, stride,
      imaging::PixelFormat::Channels::kRGBA);
}

class DenoiseSystemTest : public testing::Test {
 protected:
  DenoiseSystemTest() {
    // The settings are in the world before the system sees it for the first time.
    AddSettings(world::ToneMappingData());
    system_.OnInit(world_);
  }
  ~DenoiseSystemTest() override { system_.OnDestroy(world_); }

  template <typename Settings>
  world::Entity AddSettings(const Settings& settings) {
    const world::Entity entity = world_.CreateEntity("");
    entity.Emplace<Settings>(settings);
    return entity;
  }

  // Shows the system a new frame and returns what it publishes.
  const DenoiseOutput& Update(std::uint64_t samples, std::uint32_t level = 1, std::uint64_t target = 1000) {
    // Replaces the frame of the previous call; a plain emplace would keep the old one.
    world_.ctx().insert_or_assign(
        world::PathTraceOutput{.image = MakeFrame(),
                               .stats = {.scene_update_level = level, .samples = samples, .target_samples = target},
                               .size = kSize});
    return Update();
  }

  const DenoiseOutput& Update() {
    system_.OnUpdate(world_);
    // The reference leads into the context, so a later update may change what it shows.
    return world_.ctx().get<DenoiseOutput>();
  }

  // Runs frames until the present one has been denoised; the pass itself takes milliseconds.
  const DenoiseOutput& UpdateUntilSettled() {
    // The deadline keeps a pass that never ends from hanging the test; the caller's expectation
    // then fails instead.
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    while (Update().stats.denoising_pending && std::chrono::steady_clock::now() < deadline) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return world_.ctx().get<DenoiseOutput>();
  }

  const world::PathTraceOutput& Frame() { return world_.ctx().get<world::PathTraceOutput>(); }

  // Declared before the system, so that the world is still there while the system is destroyed.
  world::World world_;
  // The time between passes never ends: only samples, changes and a settled render count.
  DenoiseSystem system_{{.interval = std::int64_t{1} << 40, .min_sample_step = 16}};
};

TEST_F(DenoiseSystemTest, ShowsTheFrameUntilItHasEnoughSamples) {
  const DenoiseOutput& early = Update(15);
  EXPECT_EQ(early.image, Frame().image);
  EXPECT_FALSE(early.denoised);
  EXPECT_FALSE(early.stats.denoising_pending);

  // Nothing has been denoised yet, so the step of 16 alone decides: 15 samples are too few, 16 are
  // enough.
  const DenoiseOutput& first = Update(16);
  EXPECT_EQ(first.image, Frame().image);
  EXPECT_TRUE(first.stats.denoising_pending);

  const DenoiseOutput& denoised = UpdateUntilSettled();
  EXPECT_TRUE(denoised.denoised);
  EXPECT_NE(denoised.image, Frame().image);
  EXPECT_EQ(denoised.size, kSize);
  // The published image still stems from 16 samples, although the frame now has 17.
  EXPECT_EQ(Update(17).stats.denoised_samples, 16u);
}

TEST_F(DenoiseSystemTest, DenoisesShortRendersAtTheirEnd) {
  // 7 and 8 samples are both below the step of 16; the second is due only because it reaches the
  // target.
  EXPECT_FALSE(Update(7, 1, 8).stats.denoising_pending);
  EXPECT_TRUE(Update(8, 1, 8).stats.denoising_pending);
}

TEST_F(DenoiseSystemTest, KeepsTheDenoisedImageWhileTheSceneStays) {
  Update(16);
  const auto denoised = UpdateUntilSettled().image;

  // The policy asks for more time: the older denoised image beats the newer noisy one.
  EXPECT_EQ(Update(500).image, denoised);
  // 500 samples are far more than needed after 16, but the interval of 2^40 ms, some 35 years,
  // holds the pass back. It therefore stays pending, and waiting for it to settle here would run
  // into the deadline.
  EXPECT_TRUE(Update().stats.denoising_pending);

  // A change shows at once, ...
  const DenoiseOutput& changed = Update(16, 2);
  EXPECT_EQ(changed.image, Frame().image);
  EXPECT_FALSE(changed.denoised);
  // ... and is denoised without waiting.
  EXPECT_TRUE(UpdateUntilSettled().denoised);
}

TEST_F(DenoiseSystemTest, DenoisesAPausedAndAFinishedRenderAtOnce) {
  Update(16);
  UpdateUntilSettled();

  Update(17);
  // One sample more than the last pass would not do, so it is the pause that lets the loop settle.
  world_.ctx().emplace<world::EngineState>().state = world::RenderState::kPaused;
  EXPECT_FALSE(UpdateUntilSettled().stats.denoising_pending);

  // Without the paused state, reaching the target of 1000 has to be what makes the pass due.
  world_.ctx().erase<world::EngineState>();
  Update(1000);
  EXPECT_FALSE(UpdateUntilSettled().stats.denoising_pending);
}

TEST_F(DenoiseSystemTest, FollowsTheSwitchOfTheNewestSettings) {
  Update(16);
  const auto denoised = UpdateUntilSettled().image;

  // A second entity with the same settings; the one from the constructor still has its own, and
  // the newer has to win.
  const world::Entity settings = AddSettings(world::ToneMappingData{.denoise = false});
  EXPECT_EQ(Update().image, Frame().image);
  settings.Get<world::ToneMappingData>().denoise = true;
  // Switching back on brings the earlier result back at once, without a new pass.
  EXPECT_EQ(Update().image, denoised);
}

TEST_F(DenoiseSystemTest, LeavesCoordinatesAndNormalsAlone) {
  const world::Entity settings = AddSettings(world::RenderMethodData());
  for (const auto& [method, is_denoised] : {
           std::pair(world::RenderMethod::kAlbedo, true),
           std::pair(world::RenderMethod::kAmbientOcclusion, true),
           std::pair(world::RenderMethod::kGeometricNormals, false),
           std::pair(world::RenderMethod::kShadingNormals, false),
           std::pair(world::RenderMethod::kTextureCoordinates, false),
           std::pair(world::RenderMethod::kWorldCoordinates, false),
       }) {
    settings.Get<world::RenderMethodData>().method = method;
    EXPECT_EQ(Update(16).stats.denoising_pending, is_denoised) << static_cast<int>(method);
  }
}

TEST_F(DenoiseSystemTest, PassesAFrameOfAnotherSizeThrough) {
  Update(16);
  // Only the stated size changes; the image itself stays 8 by 6, so the two no longer agree.
  world_.ctx().get<world::PathTraceOutput>().size = {9, 6};
  EXPECT_EQ(Update().image, Frame().image);
  EXPECT_FALSE(Update().stats.denoising_pending);
}

// The static call needs neither a world nor a system, and passes a missing image on as a missing
// result.
TEST(Denoise, ServesSingleImages) {
  const auto frame = MakeFrame();
  const auto denoised = DenoiseSystem::Denoise(frame);
  ASSERT_TRUE(denoised);
  EXPECT_EQ(denoised->GetSize(), kSize);
  EXPECT_EQ(DenoiseSystem::Denoise(nullptr), nullptr);
}

}  // namespace
}  // namespace denoise

/*
 * Lets an exception escape from an observer in the middle of a render and checks that the engine
 * reports it and then renders the next snapshot as usual. One observer throws, the other collects
 * the status that the test waits for.
 */
#include "RenderEngine.h"

#include <gtest/gtest.h>

#include <atomic>
#include <stdexcept>
#include <thread>

#include "EngineStatus.h"

namespace engine {
namespace {

// Fails on the first frame, on a thread of the render library, which takes it for an error of its own.
class FailsOnce final : public IRenderEngineObserver {
 public:
  void PreProcessingStart(const PreProcessingStartData&) override {}
  void PreProcessingDone(const PreProcessingDoneData&) override {}
  void RenderStart(const OnRenderStartData&) override {}
  void OnFrameDone(const OnFrameDoneData&) override {
    // The exchange lets exactly one call throw, even if frames arrive on several threads.
    if (!has_failed_.exchange(true)) throw std::runtime_error("the first frame is lost");
  }
  void RenderDone(const OnRenderDoneData&) override {}
  void OnRenderFailed(const OnRenderFailedData&) override { ++failure_count; }
  void OnLoadingKernels(const KernelLoadingData&) override {}
  void ReportGpuMemoryUsage(const ReportGpuMemoryUsageData&) override {}
  void OnPause() override {}
  void OnResume() override {}

  // Atomic, as the engine may count on its own thread while the test reads.
  std::atomic<int> failure_count = 0;

 private:
  std::atomic<bool> has_failed_ = false;
};

TEST(RenderEngine, GetsOverAnErrorOfTheRenderLibrary) {
  InitRendering("");
  EngineStatus status;
  FailsOnce failing;
  RenderEngine engine(CreateActiveDeviceSet({}, false, 2));
  engine.AddObserver(status);
  engine.AddObserver(failing);
  engine.Start();

  const auto render = [&] {
    auto snapshot = std::make_shared<world::RenderData>();
    snapshot->camera = std::make_shared<world::Camera>(world::Camera{.resolution = {16, 16}, .look_at = {}});
    snapshot->render_method =
        std::make_shared<world::RenderMethodData>(world::RenderMethodData{.samples_per_pixel = 4});
    // The status may still be that of the previous render. Waiting is only meaningful once it has
    // reached the level of this update, or else the second render could return the failure of the
    // first.
    engine.Update(snapshot);
    while (status.Get().update_level < engine.GetUpdateLevel()) std::this_thread::yield();
    return status.Wait(std::chrono::minutes(1), {});
  };
  EXPECT_EQ(render(), RenderCompletion::kFailed);
  // The text of the exception reaches the status unchanged.
  EXPECT_EQ(status.Get().error, "the first frame is lost");
  EXPECT_EQ(render(), RenderCompletion::kDone);
  // The second render must not report the old failure again.
  EXPECT_EQ(failing.failure_count, 1);
}

}  // namespace
}  // namespace engine

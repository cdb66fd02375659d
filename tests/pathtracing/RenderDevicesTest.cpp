/*
 * Checks how the user's settings become a set of render devices and a thread count, how devices
 * are labelled, and how progress is read out of the render library's status text. Nothing is
 * rendered here.
 */
#include "pathtracing/RenderDevices.h"

#include <gtest/gtest.h>
#include <oneapi/tbb/info.h>

#include "SessionDevice.h"

namespace engine {
namespace {

TEST(RenderDevices, TheCpuRendersWhereNoGpuIsEnabled) {
  const RenderDevice cpu = GetFirstCpuDevice();
  // No choice at all and a choice that matches no device both have to end with the CPU alone.
  for (const auto& enabled :
       {std::optional<std::set<std::string>>(), std::optional(std::set<std::string>{"no such"})}) {
    const std::set<RenderDevice> devices = CreateActiveDeviceSet(enabled, true, 3);
    ASSERT_EQ(devices.size(), 1u);
    EXPECT_EQ(devices.begin()->id, cpu.id);
    EXPECT_EQ(devices.begin()->threads, 3u);
  }
}

TEST(RenderDevices, TheUserLimitsTheThreadsWithinWhatTheMachineHas) {
  const int cores = tbb::info::default_concurrency();
  // Goes the whole way from the setting to the session's device. The result is kept between 1 and
  // the number of cores, so -4 gives 1 and 10000 gives all cores.
  const auto threads_for = [](int setting) {
    return ChooseSessionDevice(CreateActiveDeviceSet({}, false, setting)).cpu_threads;
  };
  EXPECT_EQ(threads_for(-4), 1);
  EXPECT_EQ(threads_for(1), 1);
  EXPECT_EQ(threads_for(cores), cores);
  EXPECT_EQ(threads_for(10000), cores);
}

TEST(RenderDevices, LabelsNameTheKindAndTheThreads) {
  EXPECT_EQ(GetLabel({"cpu", "Some CPU", RenderDeviceType::kCpu, 6}), "Some CPU - CPU - 6 threads");
  EXPECT_EQ(GetLabel({"gpu", "Some GPU", RenderDeviceType::kGpu, 0}), "Some GPU - GPU");
}

TEST(RenderDevices, ReadsTheProgressOfKernelsFromTheStatus) {
  // A fraction appears only where the text has counts: 3 / 12 is 0.25, and 7 / 4 is cut to 1. With
  // 0 / 0 nothing is loading, which also avoids a division by zero.
  const struct {
    const char* status;
    KernelLoadingData expected;
  } cases[] = {
      {"Loading render kernels", {true, std::nullopt}},
      {"Loading render kernels (may take a few minutes)", {true, std::nullopt}},
      {"3 / 12 render kernels loaded", {true, 0.25f}},
      {"7 / 4 render kernels loaded", {true, 1.0f}},
      {"0 / 0 render kernels loaded", {false, std::nullopt}},
      {"Rendering Done", {false, std::nullopt}},
      {"", {false, std::nullopt}},
  };
  for (const auto& [status, expected] : cases) EXPECT_EQ(detail::ParseKernelLoadingStatus(status), expected) << status;
}

}  // namespace
}  // namespace engine

/*
 * Turns the set of devices a user picked into the one device a session runs on, with the CPU as
 * fallback, and reads kernel progress out of status text.
 */
#include "SessionDevice.h"

#include <oneapi/tbb/info.h>

#include <algorithm>
#include <cstdio>
#include <vector>

namespace engine {

RenderDevice MakeRenderDevice(const ccl::DeviceInfo& info) {
  const bool cpu = info.type == ccl::DEVICE_CPU;
  return {.id = info.id,
          .description = info.description,
          .type = cpu ? RenderDeviceType::kCpu : RenderDeviceType::kGpu,
          .threads = 0};
}

ccl::DeviceInfo GetCpuDeviceInfo() { return ccl::Device::available_devices(ccl::DEVICE_MASK_CPU).front(); }

ccl::DeviceInfo ChooseSessionDevice(const std::set<RenderDevice>& devices) {
  // A single device is looked for among the Metal ones only. A lone CPU thus leaves the list empty
  // and gets to the end, where its thread limit is applied.
  std::vector<ccl::DeviceInfo> chosen =
      ccl::Device::available_devices(devices.size() == 1 ? ccl::DEVICE_MASK_METAL : ccl::DEVICE_MASK_ALL);
  std::erase_if(chosen, [&](const ccl::DeviceInfo& info) { return !devices.contains(MakeRenderDevice(info)); });
  if (chosen.size() == 1 && devices.size() == 1) return chosen.front();
  if (!chosen.empty()) return ccl::Device::get_multi_device(chosen, 0, false);

  // The limit is the user's, as far as there are processors that this process may use.
  ccl::DeviceInfo cpu = GetCpuDeviceInfo();
  const std::uint32_t wanted = devices.empty() ? 0 : devices.begin()->threads;
  // No device or 0 threads gives 1 thread; 64 wanted where 8 are available gives 8.
  cpu.cpu_threads = static_cast<int>(std::clamp<std::uint32_t>(wanted, 1, tbb::info::default_concurrency()));
  return cpu;
}

KernelLoadingData detail::ParseKernelLoadingStatus(const std::string& status) {
  if (status.starts_with("Loading render kernels")) return {.loading = true, .progress = std::nullopt};

  int loaded = 0, total = 0;
  // "3 / 12 render kernels loaded" gives 0.25. A total below 1 is turned away before the division.
  if (std::sscanf(status.c_str(), "%d / %d render kernels loaded", &loaded, &total) == 2 && total >= 1) {
    return {.loading = true, .progress = std::clamp(static_cast<float>(loaded) / total, 0.0f, 1.0f)};
  }
  return {};
}

}  // namespace engine

#include "pathtracing/RenderDevices.h"

#include <fmt/format.h>
#include <oneapi/tbb/info.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <mutex>
#include <vector>

#include "SessionDevice.h"
#include "util/log.h"
#include "util/path.h"

namespace engine {

namespace {

std::atomic<bool> s_cycles_initialized = false;

RenderDevice MakeRenderDevice(const ccl::DeviceInfo& info) {
  const bool cpu = info.type == ccl::DEVICE_CPU;
  return {.id = info.id,
          .description = info.description,
          .type = cpu ? RenderDeviceType::kCpu : RenderDeviceType::kGpu,
          .threads = 0};
}

}  // namespace

void InitRendering(const util::Path& resources_dir) {
  spdlog::info("Initializing the render engine, resources_dir={}", resources_dir);

  static std::once_flag once;
  std::call_once(once, [&] {
    ccl::log_init([](ccl::LogLevel, std::string_view) {});
    ccl::path_init(resources_dir.ToString(), "");
    s_cycles_initialized = true;
  });

  int number = 0;
  for (const ccl::DeviceInfo& device : ccl::Device::available_devices()) {
    spdlog::info("{:02}: {} (id={}, type={})", ++number, device.description, device.id, static_cast<int>(device.type));
  }
}

bool IsRenderingInitialized() { return s_cycles_initialized; }

RenderDevice GetFirstCpuDevice() {
  static const RenderDevice device = MakeRenderDevice(GetCpuDeviceInfo());
  return device;
}

std::set<RenderDevice> GetGpuDevices() {
  const std::vector<ccl::DeviceInfo> devices = ccl::Device::available_devices(ccl::DEVICE_MASK_METAL);
  spdlog::info("GetGpuDevices: found {} GPU device(s)", devices.size());

  std::set<RenderDevice> gpus;
  for (const ccl::DeviceInfo& device : devices) {
    spdlog::info("  GPU device: id={}, desc={}", device.id, device.description);
    gpus.insert(MakeRenderDevice(device));
  }
  return gpus;
}

std::set<RenderDevice> CreateActiveDeviceSet(const std::optional<std::set<std::string>>& enabled_ids, bool use_gpu,
                                             int cpu_threads) {
  if (use_gpu && enabled_ids) {
    std::set<RenderDevice> gpus = GetGpuDevices();
    std::erase_if(gpus, [&](const RenderDevice& gpu) { return !enabled_ids->contains(gpu.id); });
    if (!gpus.empty()) return gpus;
  }

  RenderDevice cpu = GetFirstCpuDevice();
  cpu.threads = static_cast<std::uint32_t>(std::max(cpu_threads, 0));
  return {cpu};
}

std::string GetLabel(const RenderDevice& device) {
  const bool gpu = device.type == RenderDeviceType::kGpu;
  return fmt::format("{} - {}{}", device.description, gpu ? "GPU" : "CPU",
                     gpu ? "" : fmt::format(" - {} threads", device.threads));
}

ccl::DeviceInfo GetCpuDeviceInfo() { return ccl::Device::available_devices(ccl::DEVICE_MASK_CPU).front(); }

ccl::DeviceInfo ChooseSessionDevice(const std::set<RenderDevice>& devices) {
  std::vector<ccl::DeviceInfo> chosen =
      ccl::Device::available_devices(devices.size() == 1 ? ccl::DEVICE_MASK_METAL : ccl::DEVICE_MASK_ALL);
  std::erase_if(chosen, [&](const ccl::DeviceInfo& info) { return !devices.contains(MakeRenderDevice(info)); });
  if (chosen.size() == 1 && devices.size() == 1) return chosen.front();
  if (!chosen.empty()) return ccl::Device::get_multi_device(chosen, 0, false);

  // The limit is the user's, as far as there are processors that this process may use.
  ccl::DeviceInfo cpu = GetCpuDeviceInfo();
  const std::uint32_t wanted = devices.empty() ? 0 : devices.begin()->threads;
  cpu.cpu_threads = static_cast<int>(std::clamp<std::uint32_t>(wanted, 1, tbb::info::default_concurrency()));
  return cpu;
}

KernelLoadingData detail::ParseKernelLoadingStatus(const std::string& status) {
  if (status.starts_with("Loading render kernels")) return {.loading = true, .progress = std::nullopt};

  int loaded = 0, total = 0;
  if (std::sscanf(status.c_str(), "%d / %d render kernels loaded", &loaded, &total) == 2 && total >= 1) {
    return {.loading = true, .progress = std::clamp(static_cast<float>(loaded) / total, 0.0f, 1.0f)};
  }
  return {};
}

}  // namespace engine

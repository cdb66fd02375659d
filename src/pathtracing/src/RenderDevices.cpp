/*
 * Sets up the render library once per process and translates its devices into the engine's own
 * description. InitRendering has to run before a session is made; IsRenderingInitialized lets
 * others check that. CreateActiveDeviceSet turns the user's choice into the devices to render on
 * and falls back to the CPU, so its result is never empty.
 */
#include "pathtracing/RenderDevices.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <atomic>
#include <mutex>
#include <vector>

#include "SessionDevice.h"
#include "util/log.h"
#include "util/path.h"

namespace engine {

namespace {

std::atomic<bool> s_cycles_initialized = false;

}  // namespace

void InitRendering(const util::Path& resources_dir) {
  spdlog::info("Initializing the render engine, resources_dir={}", resources_dir);

  static std::once_flag once;
  std::call_once(once, [&] {
    // The empty callback swallows the library's own log messages.
    ccl::log_init([](ccl::LogLevel, std::string_view) {});
    ccl::path_init(resources_dir.ToString(), "");
    // Set last, so whoever reads true finds the paths in place.
    s_cycles_initialized = true;
  });

  int number = 0;
  for (const ccl::DeviceInfo& device : ccl::Device::available_devices()) {
    spdlog::info("{:02}: {} (id={}, type={})", ++number, device.description, device.id, static_cast<int>(device.type));
  }
}

bool IsRenderingInitialized() { return s_cycles_initialized; }

RenderDevice GetFirstCpuDevice() {
  // Made on the first call and kept. Callers get a copy, so they can set a thread count without
  // changing it for others.
  static const RenderDevice device = MakeRenderDevice(GetCpuDeviceInfo());
  return device;
}

std::set<RenderDevice> GetGpuDevices() {
  // The mask limits the search to Metal devices.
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
    // With A and B enabled and B and C present, only B is left. If nothing is left, the CPU takes
    // over below.
    std::erase_if(gpus, [&](const RenderDevice& gpu) { return !enabled_ids->contains(gpu.id); });
    if (!gpus.empty()) return gpus;
  }

  RenderDevice cpu = GetFirstCpuDevice();
  // The clamp comes before the cast, which would turn -1 into about four billion threads.
  cpu.threads = static_cast<std::uint32_t>(std::max(cpu_threads, 0));
  return {cpu};
}

std::string GetLabel(const RenderDevice& device) {
  const bool gpu = device.type == RenderDeviceType::kGpu;
  return fmt::format("{} - {}{}", device.description, gpu ? "GPU" : "CPU",
                     gpu ? "" : fmt::format(" - {} threads", device.threads));
}

}  // namespace engine

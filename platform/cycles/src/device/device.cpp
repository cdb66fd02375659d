/*
 * Offers the CPU as the one device to render on, and joins lists of devices into one.
 */
#include "device/device.h"

#include <fstream>
#include <string_view>

namespace ccl {
namespace {

std::string GetCpuName() {
  std::ifstream info("/proc/cpuinfo");
  for (std::string line; std::getline(info, line);) {
    if (!line.starts_with("model name")) continue;
    // Without a colon find gives npos, and npos + 1 wraps to 0: the search then starts at the
    // line's beginning.
    const std::size_t start = line.find_first_not_of(" \t", line.find(':') + 1);
    if (start != std::string::npos) return line.substr(start);
  }
  return "CPU";
}

}  // namespace

std::vector<DeviceInfo> Device::available_devices(unsigned mask) {
  if (!(mask & DEVICE_MASK_CPU)) return {};
  static const std::string cpu_name = GetCpuName();
  return {{.type = DEVICE_CPU, .id = "CPU", .description = cpu_name, .cpu_threads = 0, .multi_devices = {}}};
}

DeviceInfo Device::get_multi_device(const std::vector<DeviceInfo>& devices, int threads, bool) {
  // A single device is returned unchanged, so `threads` has no effect on it.
  if (devices.size() == 1) return devices.front();
  return {.type = DEVICE_MULTI,
          .id = "MULTI",
          .description = "Several devices",
          .cpu_threads = threads,
          .multi_devices = devices};
}

}  // namespace ccl

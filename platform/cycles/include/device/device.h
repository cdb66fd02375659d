#pragma once

#include <string>
#include <vector>

namespace ccl {

enum DeviceType { DEVICE_NONE, DEVICE_CPU, DEVICE_METAL, DEVICE_MULTI };

enum DeviceTypeMask : unsigned {
  DEVICE_MASK_CPU = 1u << DEVICE_CPU,
  DEVICE_MASK_METAL = 1u << DEVICE_METAL,
  DEVICE_MASK_ALL = ~0u,
};

struct DeviceInfo {
  DeviceType type = DEVICE_NONE;
  std::string id;
  std::string description;
  int cpu_threads = 0;  // how many threads may render; 0: as many as the machine has
  std::vector<DeviceInfo> multi_devices;
};

struct Device {
  // In an order that stays the same. There is always a CPU, and in this library nothing else.
  static std::vector<DeviceInfo> available_devices(unsigned mask = DEVICE_MASK_ALL);
  // One device that renders on several. With a single one it is that device itself.
  static DeviceInfo get_multi_device(const std::vector<DeviceInfo>& devices, int threads, bool background);
};

}  // namespace ccl

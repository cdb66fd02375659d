#pragma once

#include <cstdint>
#include <string>

namespace util {

// The machine that the program runs on.
class SystemStats {
 public:
  static std::string GetCpuModel();
  static int GetNumCpus();
  static int GetNumPhysicalCpus();
  // With its version.
  static std::string GetOperatingSystemName();
  static bool IsOperatingSystem64Bit();
  static std::uint32_t GetMemorySizeInMegabytes();
};

}  // namespace util

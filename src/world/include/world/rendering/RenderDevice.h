#pragma once

#include <compare>
#include <cstdint>
#include <set>
#include <string>

namespace config {
struct AppSettings;
}

namespace engine {

enum class RenderDeviceType : std::uint32_t { kCpu = 0, kGpu = 1 };

// Something that can render. Its id alone tells it from others.
struct RenderDevice {
  std::string id;
  std::string description;  // shown to the user
  RenderDeviceType type = RenderDeviceType::kCpu;
  std::uint32_t threads = 0;  // asked for, on a CPU

  friend bool operator==(const RenderDevice& a, const RenderDevice& b) { return a.id == b.id; }
  friend std::strong_ordering operator<=>(const RenderDevice& a, const RenderDevice& b) { return a.id <=> b.id; }
};

}  // namespace engine

namespace world {

// Enables newly found GPUs, unless the user has chosen among them before. Tells whether the settings changed.
bool SelectGpusForRendering(config::AppSettings& settings, const std::set<engine::RenderDevice>& gpus);

}  // namespace world

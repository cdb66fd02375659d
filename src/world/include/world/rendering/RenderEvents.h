#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "cgmath/Size.h"

namespace imaging {
template <class T>
class Image;
}

// What the render engine reports while it works. Each scene snapshot has an update level, counted from 1; a report
// carries the level of the snapshot it speaks about.
namespace engine {

struct PreProcessingStartData {
  std::uint32_t update_level = 0;
};

struct PreProcessingDoneData {
  std::uint32_t update_level = 0;
  bool gpu = false;
  std::int64_t target_samples = 0;  // per pixel
  cgmath::Size<int> buffer_size{};
  cgmath::Size<int> resolution{};
  std::uint64_t triangle_count = 0;  // of all meshes, each counted once however often it is placed
};

struct OnRenderStartData {};

struct OnFrameDoneData {
  std::uint32_t update_level = 0;
  std::int64_t samples = 0;  // per pixel, so far
  std::int64_t target_samples = 0;
  std::shared_ptr<const imaging::Image<unsigned short>> image{};  // RGBA, half float, bottom row first
  cgmath::Size<int> size{};  // what was rendered; smaller than the image in previews
};

struct OnRenderDoneData {
  std::uint32_t update_level = 0;
  std::int64_t samples = 0;
};

struct OnRenderFailedData {
  std::uint32_t update_level = 0;
  std::string message{};
};

struct KernelLoadingData {
  bool loading = false;
  std::optional<float> progress{};  // 0 to 1

  friend bool operator==(const KernelLoadingData&, const KernelLoadingData&) = default;
};

struct ReportGpuMemoryUsageData {
  std::uint64_t used_bytes = 0;
  std::string device{};
  std::uint64_t peak_bytes = 0;
  std::uint64_t total_bytes = 0;
};

}  // namespace engine

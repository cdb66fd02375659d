#pragma once

#include <cstdint>
#include <memory>

#include "cgmath/Size.h"

namespace imaging {
template <class T>
class Image;
}

namespace world {

// Belongs to one path-traced frame and travels with it through denoising and post-processing.
struct PathTraceOutputStats {
  std::uint32_t scene_update_level = 0;
  std::uint64_t samples = 0;  // per pixel, so far
  std::uint64_t target_samples = 0;
  bool gpu = false;
  float render_time_ms = 0.0f;
  bool denoising_pending = false;      // a denoised version of this frame is still to come
  std::uint64_t denoised_samples = 0;  // of the frame whose denoised version is shown meanwhile; 0 when there is none
};

// Whether two records are about the same picture. The render time goes on while it stays.
inline bool IsSamePicture(const PathTraceOutputStats& a, const PathTraceOutputStats& b) {
  return a.scene_update_level == b.scene_update_level && a.samples == b.samples &&
         a.target_samples == b.target_samples && a.denoising_pending == b.denoising_pending &&
         a.denoised_samples == b.denoised_samples;
}

// Context value: the newest frame of the current scene. Empty between a change of the scene and its first frame.
struct PathTraceOutput {
  std::shared_ptr<const imaging::Image<unsigned short>> image{};  // RGBA, half float, bottom row first
  PathTraceOutputStats stats;
  cgmath::Size<int> size{};  // what was rendered; differs from the image's own size while a resize is in progress
};

}  // namespace world

#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

#include "world/Forward.h"

namespace world {
struct PathTraceOutputStats;
}

namespace denoise {

// How often a converging render is denoised.
struct DenoisePolicy {
  std::int64_t interval = 1000;        // milliseconds between two passes, at least
  std::uint32_t min_sample_step = 16;  // new samples a pixel, at least
};

// The samples a pixel from which on a render is denoised, or less if it ends earlier. Empty when it isn't denoised.
std::optional<std::uint64_t> GetFewestDenoisedSamples(const world::World& world);

// The last pass that ended.
struct LastPass {
  std::uint32_t level = 0;    // of the scene that was denoised last
  std::uint32_t samples = 0;  // that it had
  std::chrono::steady_clock::time_point finish;
  std::chrono::nanoseconds duration{0};
};

// Whether a frame that isn't denoised yet is worth a pass now.
bool IsPassDue(const DenoisePolicy& policy, const LastPass& last, const world::PathTraceOutputStats& frame,
               bool is_paused, std::chrono::steady_clock::time_point now);

}  // namespace denoise

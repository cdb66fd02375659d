#include "denoise/DenoisePolicy.h"

#include <algorithm>

#include "world/rendering/PathTraceOutput.h"

namespace denoise {

bool IsPassDue(const DenoisePolicy& policy, const LastPass& last, const world::PathTraceOutputStats& frame,
               bool is_paused, std::chrono::steady_clock::time_point now) {
  // Nothing better will come, or what is shown is out of date.
  if (is_paused || frame.samples >= frame.target_samples) return true;
  if (frame.scene_update_level != last.level) return true;

  // A slow pass must not take up the machine, and a few more samples change little.
  const auto wait = std::max<std::chrono::nanoseconds>(std::chrono::milliseconds(policy.interval), last.duration);
  const std::uint32_t step = std::max(policy.min_sample_step, last.samples / 2);
  return now - last.finish >= wait && last.samples + step <= frame.samples;
}

}  // namespace denoise

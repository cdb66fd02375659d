/*
 * Holds back the work of a tool until the render of the current scene has enough samples.
 * WaitForSamples does the work directly if no wait is asked for, else it returns a SampleWait,
 * which is polled and goes from samples to exposure to the work. Flags keep the first two steps
 * from being repeated once done. A wait that is given up still does the work and adds a note, but
 * a failed render fails the call.
 */
#include "tools/render/WaitForSamples.h"

#include <algorithm>
#include <cstdint>

#include "denoise/DenoisePolicy.h"
#include "tools/Schema.h"
#include "tools/render/RenderStatus.h"
#include "world/World.h"
#include "world/rendering/PostProcessingResults.h"
#include "world/rendering/SettleExposureRequest.h"

namespace mcp {
namespace {

using world::RenderState;

constexpr double kDefaultTimeoutSeconds = 45;

// A render that was just started or resumed needs a moment to say so.
constexpr std::chrono::seconds kPatienceWithStandstill{2};

class SampleWait {
 public:
  SampleWait(std::uint64_t samples, std::chrono::duration<double> timeout, RunningCall work)
      : samples_(samples), timeout_(timeout), work_(std::move(work)) {}

  std::optional<ToolResult> operator()(world::World& world, ToolProgress& progress) {
    if (!is_over_) {
      if (!Wait(world, progress)) return std::nullopt;
      is_over_ = true;
      // Or the brightness would be partly that of the scene before, by how many frames the samples took.
      const auto* exposure = world.ctx().find<world::AutoExposureResult>();
      if (exposure && exposure->metering) world.ctx().emplace<world::SettleExposureRequest>();
    }
    // The exposure counts as settled once the request is gone from the context, or right away if
    // none was made. The timeout covers this step as well, so the work can't be held back without
    // end.
    is_exposed_ = is_exposed_ || !world.ctx().contains<world::SettleExposureRequest>() || progress.elapsed > timeout_;
    if (!is_exposed_) return std::nullopt;

    std::optional<ToolResult> result = work_.Poll(world, progress);
    // The note goes on the final answer only, and stays null when the samples did arrive.
    if (result && !note_.is_null()) result->AddText(ToText(note_));
    return result;
  }

 private:
  // True when there is nothing more to wait for.
  bool Wait(const world::World& world, ToolProgress& progress) {
    const RenderState state = GetRenderState(world);
    if (state == RenderState::kFailed) Fail("The render failed: {}", world.ctx().get<world::EngineState>().error);

    // What was changed in the frame of the call has reached the engine by the next one.
    if (++polls_ == 2) {
      const auto* submitted = world.ctx().find<world::SubmittedSceneUpdateLevel>();
      baseline_level_ = submitted ? submitted->level : 0;
    }

    const auto* picture = world.ctx().find<world::ToneMappedResult>();
    const world::PathTraceOutputStats stats = picture ? picture->stats : world::PathTraceOutputStats{};
    // The number asked for is raised to the fewest that get denoised, then capped by the target,
    // as the render stops there. With 10 asked for, 32 as the fewest and a target of 16, it waits
    // for 16.
    std::uint64_t samples = std::max(samples_, denoise::GetFewestDenoisedSamples(world).value_or(0));
    if (stats.target_samples != 0) samples = std::min(samples, stats.target_samples);
    progress.text = fmt::format("waiting for {} samples", samples);
    progress.fraction = std::min(static_cast<float>(stats.samples) / static_cast<float>(samples), 1.0f);

    // The baseline is empty before the second poll, so the samples of a render from before the
    // change can't end the wait.
    const bool shows_current_scene = baseline_level_ && stats.scene_update_level >= *baseline_level_ &&
                                     state != RenderState::kIdle && state != RenderState::kPreProcessing;
    // While frames come faster than they are denoised, a pass is always pending.
    const bool is_denoised = !stats.denoising_pending || stats.denoised_samples >= samples;
    if (shows_current_scene && stats.samples >= samples && is_denoised) return true;

    // Being idle while a file loads isn't a standstill, since a render may still follow.
    const bool stands_still = (state == RenderState::kIdle && !GetLoadingFile(world)) || state == RenderState::kPaused;
    // The timeout is tested first, so a render that is still paused when it runs out is reported
    // as timed out.
    if (progress.elapsed > timeout_) {
      note_["timed_out"] = true;
    } else if (stands_still && progress.elapsed > kPatienceWithStandstill) {
      note_["note"] = fmt::format("The render is {}, so the samples won't come. Use render_control to {} it.",
                                  ToString(state), state == RenderState::kPaused ? "resume" : "start");
    } else {
      return false;
    }
    // Both ways of giving up get here. The number is the adjusted one, which can differ from the
    // argument.
    note_["waited_for_samples"] = samples;
    return true;
  }

  std::uint64_t samples_;
  std::chrono::duration<double> timeout_;
  RunningCall work_;

  std::uint64_t polls_ = 0;
  std::optional<std::uint32_t> baseline_level_;
  bool is_over_ = false;
  bool is_exposed_ = false;
  json note_;  // why the wait ended without its samples
};

}  // namespace

json WithWaitProperties(json properties) {
  properties["wait_for_samples"] = {{"type", "integer"},
                                    {"minimum", 1},
                                    {"description",
                                     "Wait until the render of the current scene has this many samples per pixel (or "
                                     "all its samples, if the render has fewer) and is denoised, if denoising is on."}};
  properties["timeout_seconds"] = {
      {"type", "number"},
      {"minimum", 1},
      {"maximum", 600.0},
      {"description", fmt::format("Seconds to wait at most for wait_for_samples, {} by default. Agent apps give up on "
                                  "a tool call after about a minute: to wait longer, call again.",
                                  kDefaultTimeoutSeconds)}};
  return properties;
}

ToolOutcome WaitForSamples(world::World& world, const json& arguments, std::function<ToolOutcome(world::World&)> work) {
  const auto samples = arguments.find("wait_for_samples");
  if (samples == arguments.end()) return work(world);
  // A number such as 1e20 arrives as floating point, and converting one of 2^64 or more to a
  // 64-bit integer is undefined, so it is refused before the conversion below.
  if (samples->is_number_float() && samples->get<double>() >= 0x1p64) {
    Refuse("{} is too large for wait_for_samples.", samples->get<double>());
  }

  const std::chrono::duration<double> timeout(arguments.value("timeout_seconds", kDefaultTimeoutSeconds));
  // Nothing is checked yet at this point. The work moves into the continuation, which outlives
  // this call.
  return SampleWait(samples->get<std::uint64_t>(), timeout, RunningCall(std::move(work)));
}

}  // namespace mcp

/*
 * Finds an exposure, in stops, from the brightness of the rendered frame. Meter counts the
 * luminances into a histogram on the GPU and queues a readback; in a later update TakeMeasurements
 * turns the counts into a target, and Adapt moves the exposure towards it. OnUpdate runs these
 * steps in the reverse order: it takes finished readbacks, publishes the result and then may start
 * a new measurement. State carries the target, the exposure and the queue from one update to the
 * next, and exists only if sokol is valid at OnInit.
 */
#include "postprocessing/AutoExposureSystem.h"

#include <cmath>
#include <cstring>
#include <deque>
#include <numeric>

#include "RenderTarget.h"
#include "Settings.h"
#include "graphics/sokol/Readback.h"
#include "postprocessing/Metering.h"
#include "shaders/Histogram.h"
#include "world/rendering/PostProcessingResults.h"
#include "world/rendering/SettleExposureRequest.h"

namespace postprocessing {
namespace {

// In the layout of std140, as the uniforms of the shaders.
struct ClearParams {
  std::int32_t num_bins = kHistogramBins;
};
// The bytes are handed over as they are, so the fields must keep the order and types of
// glsl_uniforms in DescribeHistogram.
struct HistogramParams {
  std::int32_t width = 0;
  std::int32_t height = 0;
  // A range of 24 over 128 bins makes each bin 0.1875 wide in natural logarithms, or about 0.27
  // stops.
  float log_lum_min = kLogLuminanceMin;
  float log_lum_max = kLogLuminanceMax;
  std::int32_t num_bins = kHistogramBins;
};

struct ComputePipeline {
  // Must be declared before the pipeline: members are initialized in this order, and the pipeline
  // is made from the shader.
  graphics::sokol::ScopedShader shader;
  graphics::sokol::ScopedPipeline pipeline;

  ComputePipeline(const sg_shader_desc& description, const char* label)
      : shader(sg_make_shader(description)),
        pipeline(sg_make_pipeline({.compute = true, .shader = shader.Get(), .label = label})) {}
};

// The view slots here and in DescribeHistogram must match the bindings in Meter: the bins are in
// slot 0 for clearing, but in slot 1 for counting, where the texture takes slot 0.
sg_shader_desc DescribeClear() {
  sg_shader_desc shader{.compute_func = {kHistogramClearCompute}, .label = "histogram_histogram_clear_shader"};
  shader.uniform_blocks[0] = {.stage = SG_SHADERSTAGE_COMPUTE,
                              .size = sizeof(ClearParams),
                              .layout = SG_UNIFORMLAYOUT_STD140,
                              .glsl_uniforms = {{SG_UNIFORMTYPE_INT, "clear_num_bins"}}};
  shader.views[0].storage_buffer = {.stage = SG_SHADERSTAGE_COMPUTE};
  return shader;
}

sg_shader_desc DescribeHistogram() {
  sg_shader_desc shader{.compute_func = {kHistogramCompute}, .label = "histogram_histogram_shader"};
  shader.uniform_blocks[0] = {.stage = SG_SHADERSTAGE_COMPUTE,
                              .size = sizeof(HistogramParams),
                              .layout = SG_UNIFORMLAYOUT_STD140,
                              .glsl_uniforms = {{SG_UNIFORMTYPE_INT, "width"},
                                                {SG_UNIFORMTYPE_INT, "height"},
                                                {SG_UNIFORMTYPE_FLOAT, "log_lum_min"},
                                                {SG_UNIFORMTYPE_FLOAT, "log_lum_max"},
                                                {SG_UNIFORMTYPE_INT, "num_bins"}}};
  shader.views[0].texture = {.stage = SG_SHADERSTAGE_COMPUTE};
  shader.views[1].storage_buffer = {.stage = SG_SHADERSTAGE_COMPUTE};
  shader.samplers[0] = {.stage = SG_SHADERSTAGE_COMPUTE};
  shader.texture_sampler_pairs[0] = {.stage = SG_SHADERSTAGE_COMPUTE, .glsl_name = "input_texture"};
  return shader;
}

constexpr float kDarkest = -4, kBrightest = 16;  // stops

// Follows the metered value as an eye does: slowly, but over a large step at once.
float Adapt(std::optional<float> previous, float target) {
  constexpr float kLargeStep = 2;          // stops
  constexpr float kFollowing = 0.064493f;  // 1 - e^(-1/15): 15 frames cover 63 % of the way
  constexpr float kUnseen = 0.005f;        // so that it comes to rest
  if (!previous || std::abs(target - *previous) > kLargeStep || std::abs(target - *previous) < kUnseen) return target;
  return std::fma(target - *previous, kFollowing, *previous);
}

}  // namespace

struct AutoExposureSystem::State {
  ComputePipeline clear{DescribeClear(), "auto_exposure_clear"};
  ComputePipeline histogram{DescribeHistogram(), "auto_exposure_histogram"};
  graphics::sokol::ScopedBuffer bins{sg_make_buffer(
      {.size = sizeof(Histogram), .usage = {.storage_buffer = true}, .label = "auto_exposure_histogram_buf"})};
  graphics::sokol::ScopedView bins_view{
      sg_make_view({.storage_buffer = {bins.Get()}, .label = "auto_exposure_histogram_view"})};
  graphics::sokol::ScopedSampler sampler = MakeSampler(SG_FILTER_NEAREST, "auto_exposure_sampler");

  // What was metered last.
  std::shared_ptr<const graphics::Texture> input;
  world::PathTraceOutputStats stats;

  std::optional<float> target, exposure;                                       // without the user's compensation
  std::deque<std::shared_ptr<const graphics::sokol::BufferReadback>> pending;  // oldest first

  void TakeMeasurements(float compensation) {
    // Stops at the first unfinished readback, so measurements are used in the order of their
    // frames and the newest finished one decides the target. A skipped one is still removed,
    // because continue runs pop_front.
    for (; !pending.empty() && pending.front()->done; pending.pop_front()) {
      const auto& readback = *pending.front();
      Histogram counts;
      if (readback.failed || readback.data.size() != sizeof(counts)) continue;
      std::memcpy(counts.data(), readback.data.data(), sizeof(counts));

      // The darkest parts and the light sources say little about the subject.
      const int total = std::accumulate(counts.begin(), counts.end(), 0);
      const float mean = detail::ComputeHistogramPercentileAverage(counts, total, 0.4f, 0.97f);
      // Written this way round, the test also rejects NaN. The earlier target then stays.
      if (!(mean > 0)) continue;
      // A mean of 0.72 is four times middle grey and gives -2 stops, one of 0.045 gives +2. The
      // compensation is taken off the limits because Compensated adds it later: with +3 the target
      // ends at 13, and the sum at 16.
      target = std::clamp(-std::log2(mean / kMiddleGrey), kDarkest - compensation, kBrightest - compensation);
    }
  }

  // What the user sets is there at once, also on a finished render, of which nothing new is measured.
  std::optional<float> Compensated(float compensation) const {
    // There is no value until a first measurement has succeeded. The limits apply again below
    // since the compensation may have changed after the target was clamped: 16 and a new +2 still
    // give 16.
    if (!exposure) return std::nullopt;
    return std::clamp(*exposure + compensation, kDarkest, kBrightest);
  }

  // Reads the texture in input, which the caller must have set, and size must be that of this
  // texture.
  void Meter(cgmath::Size<int> size) {
    const graphics::sokol::ScopedView input_view = MakeTextureView(*input, "auto_exposure_input");
    const auto apply = [](const ComputePipeline& compute, const sg_bindings& bindings, const auto& params) {
      sg_apply_pipeline(compute.pipeline.Get());
      sg_apply_bindings(bindings);
      sg_apply_uniforms(0, SG_RANGE(params));
    };

    // The buffer is used again for each measurement, so the old counts have to go before new ones
    // are added.
    sg_begin_pass({.compute = true, .label = "auto_exposure_clear"});
    apply(clear, {.views = {bins_view.Get()}}, ClearParams());
    sg_dispatch(1, 1, 1);
    sg_end_pass();

    sg_begin_pass({.compute = true, .label = "auto_exposure_histogram"});
    apply(histogram, {.views = {input_view.Get(), bins_view.Get()}, .samplers = {sampler.Get()}},
          HistogramParams{.width = size.width, .height = size.height});
    // One group for every 16 by 16 pixels, rounded up to reach the edges: 1080 rows need 68
    // groups, as 67 would leave out the last 8 rows.
    sg_dispatch((size.width + 15) / 16, (size.height + 15) / 16, 1);
    sg_end_pass();

    // Requested after both passes have ended, and added at the back to keep the oldest first.
    pending.push_back(graphics::sokol::RequestBufferReadback(bins.Get(), sizeof(Histogram)));
  }
};

// Defined here because the unique_ptr needs the complete State, which the header only declares.
AutoExposureSystem::AutoExposureSystem() = default;
AutoExposureSystem::~AutoExposureSystem() = default;

void AutoExposureSystem::OnInit(world::World& world) {
  world.ctx().emplace<world::AutoExposureResult>();
  GetAutoExposure(world);
  state_.reset();
  if (sg_isvalid()) state_ = std::make_unique<State>();
}

void AutoExposureSystem::OnUpdate(world::World& world) {
  if (!state_) return;

  const world::AutoExposureData settings = GetAutoExposure(world);
  // A reference to the published value, so later assignments in this update change what other
  // systems see.
  auto& result = world.ctx().emplace<world::AutoExposureResult>();
  if (!settings.enabled) {
    result = {};
    state_->target.reset();
    state_->exposure.reset();
    // Without a remembered input, the next frame counts as new once metering is enabled again,
    // even if the picture is the same. The cleared exposure lets Adapt jump straight to the first
    // target.
    state_->input.reset();
    state_->pending.clear();
    world.ctx().erase<world::SettleExposureRequest>();
    return;
  }

  state_->TakeMeasurements(settings.compensation);
  // A settle request waits until no readback is under way; the test of the queue must come first,
  // as erase would already consume the request. The exposure then skips the slow approach. While
  // the request waits, the return further down starts no measurement, so the queue can run empty.
  if (state_->pending.empty() && world.ctx().erase<world::SettleExposureRequest>()) state_->exposure = state_->target;
  if (state_->target) state_->exposure = Adapt(state_->exposure, *state_->target);
  // The second value stays true while a readback is pending or the exposure is still on its way.
  result = {state_->Compensated(settings.compensation), !state_->pending.empty() || state_->exposure != state_->target};

  // With a measurement for each new frame, one would always be under way.
  if (world.ctx().contains<world::SettleExposureRequest>()) return;

  const auto* frame = world.ctx().find<world::RawResult>();
  if (!frame || !frame->output.texture || !detail::CanMeterFrame(frame->stats)) return;
  const bool unchanged = IsSamePicture(frame->stats, state_->stats) && frame->output.texture == state_->input;
  // Changed settings call for a new measurement even of the same picture, because the limits of
  // the target depend on the compensation.
  if (unchanged && !AreDirty<world::AutoExposureData>(world)) return;

  state_->input = frame->output.texture;
  state_->stats = frame->stats;
  state_->Meter(frame->output.size);
  // The result was filled in before this measurement joined the queue, so it has to be marked
  // again.
  result.metering = true;
}

// Has to run while sokol is still set up, since dropping State releases its GPU objects.
void AutoExposureSystem::OnDestroy(world::World& world) {
  world.ctx().erase<world::AutoExposureResult>();
  state_.reset();
}

}  // namespace postprocessing

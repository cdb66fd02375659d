/*
 * Chooses the picture to show for each frame and runs denoising passes in the background. OnUpdate
 * first collects a pass that has ended, then publishes either its image or the rendered frame, and
 * last starts a new pass if one is due. A pass is described by the running_ members until
 * CollectPass moves its outcome to the denoised_ or failed_ ones; these are touched only by the
 * thread that calls the system, while the pass itself gets its own copies of the pointers. OnInit
 * must come before the first update, since passes work through impl_.
 */
#include "denoise/DenoiseSystem.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <exception>
#include <utility>

#include "Denoiser.h"
#include "world/Find.h"
#include "world/World.h"
#include "world/rendering/EngineState.h"
#include "world/rendering/PathTraceOutput.h"
#include "world/rendering/PostProcessing.h"
#include "world/rendering/PostProcessingResults.h"
#include "world/rendering/RenderMethod.h"

namespace denoise {
namespace {

using std::chrono::steady_clock;

// With fewer samples there is more guessing than denoising.
constexpr std::uint64_t kMinSamples = 16;

// Coordinates and normals are data: averaging them would make them wrong.
bool CanBeDenoised(world::RenderMethod method) {
  // There is no default case, so a compiler can warn when a new method isn't sorted in here.
  switch (method) {
    case world::RenderMethod::kAlbedo:
    case world::RenderMethod::kAmbientOcclusion:
    case world::RenderMethod::kGlobalIllumination:
      return true;
    case world::RenderMethod::kGeometricNormals:
    case world::RenderMethod::kShadingNormals:
    case world::RenderMethod::kTextureCoordinates:
    case world::RenderMethod::kWorldCoordinates:
      return false;
  }
  return true;
}

// A render that ends early is denoised at its target: with a target of 8 the limit is min(8, 16) =
// 8 samples. The image must also have the size that the frame states.
bool IsEligible(const world::World& world, const world::PathTraceOutput& frame) {
  const auto fewest = GetFewestDenoisedSamples(world);
  return fewest && frame.image->GetSize() == frame.size &&
         frame.stats.samples >= std::min(frame.stats.target_samples, *fewest);
}

}  // namespace

// Without tone mapping data denoising counts as off, but without render method data the method
// counts as one that can be denoised.
std::optional<std::uint64_t> GetFewestDenoisedSamples(const world::World& world) {
  const auto* tone_mapping = world::FindNewest<world::ToneMappingData>(world);
  const auto* render_method = world::FindNewest<world::RenderMethodData>(world);
  const bool is_on = tone_mapping && tone_mapping->denoise;
  return is_on && (!render_method || CanBeDenoised(render_method->method)) ? std::optional(kMinSamples) : std::nullopt;
}

DenoiseSystem::DenoiseSystem(DenoisePolicy policy) : policy_(policy) {}

// The pass uses a bare pointer to impl_, so it must end before impl_ is destroyed.
DenoiseSystem::~DenoiseSystem() {
  if (running_pass_.valid()) running_pass_.wait();
}

void DenoiseSystem::OnInit(world::World& world) {
  impl_ = std::make_unique<Impl>();
  impl_->InitializeOIDN();
  world.ctx().emplace<world::DenoiseOutput>();
}

void DenoiseSystem::OnUpdate(world::World& world) {
  const auto* frame = world.ctx().find<world::PathTraceOutput>();
  if (!frame || !frame->image) return;

  world::DenoiseOutput output{.image = frame->image, .stats = frame->stats, .size = frame->size};
  if (!IsEligible(world, *frame)) {
    world.ctx().insert_or_assign(std::move(output));
    return;
  }

  // Comes before the choice of the image, so that a pass that has just ended shows in this very
  // frame.
  CollectPass();

  // The image is checked too, because the level of last_pass_ is 0 before any pass has succeeded.
  // Samples added since the pass don't matter here: the denoised image stays until the scene
  // changes.
  if (denoised_output_ && last_pass_.level >= frame->stats.scene_update_level) {
    output.image = denoised_output_;
    output.denoised = true;
    output.stats.denoised_samples = last_pass_.samples;
  }
  // A failed input counts as settled as well; otherwise the same image would be tried again on
  // each update.
  const bool is_settled = frame->image == denoised_input_ || frame->image == failed_input_;
  output.stats.denoising_pending = !is_settled;
  world.ctx().insert_or_assign(std::move(output));

  const auto* engine = world.ctx().find<world::EngineState>();
  const bool is_paused = engine && engine->state == world::RenderState::kPaused;
  // A valid future means that a pass still runs. With a min_sample_step of 16 and a last pass at
  // 100 samples, an unfinished render of the same scene is due again from 100 + max(16, 50) = 150
  // samples, once the wait is over.
  if (!is_settled && !running_pass_.valid() &&
      IsPassDue(policy_, last_pass_, frame->stats, is_paused, steady_clock::now())) {
    StartPass(*frame);
  }
}

void DenoiseSystem::OnDestroy(world::World& world) {
  if (running_pass_.valid()) running_pass_.wait();
  impl_.reset();
  world.ctx().erase<world::DenoiseOutput>();
}

void DenoiseSystem::CollectPass() {
  // A wait of zero only polls, so the frame isn't held up.
  if (!running_pass_.valid() || running_pass_.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;

  const HalfImage input = std::exchange(running_input_, nullptr);
  const std::uint32_t level = std::exchange(running_level_, 0);
  try {
    // Rethrows what the pass threw, and leaves the future invalid, which lets the next pass start.
    const Pass pass = running_pass_.get();
    last_pass_.finish = pass.finish;
    last_pass_.duration = pass.finish - pass.start;
    if (pass.image) {
      denoised_input_ = input;
      denoised_output_ = pass.image;
      last_pass_.level = level;
      last_pass_.samples = running_samples_;
    } else {
      failed_input_ = input;
    }
  } catch (const std::exception& error) {
    spdlog::error("Denoising failed: {}", error.what());
    failed_input_ = input;
  }
}

void DenoiseSystem::StartPass(const world::PathTraceOutput& frame) {
  running_input_ = frame.image;
  running_level_ = frame.stats.scene_update_level;
  running_samples_ = static_cast<std::uint32_t>(frame.stats.samples);
  // The policy must be async: a deferred task would never report ready to CollectPass. The
  // captured image keeps the pixels alive when a newer frame replaces this one.
  running_pass_ = std::async(std::launch::async, [impl = impl_.get(), image = frame.image] {
    Pass pass;
    pass.start = steady_clock::now();
    pass.image = impl->DenoiseBuffer(image);
    pass.finish = steady_clock::now();
    return pass;
  });
}

// Sets up a device of its own for each call, so it shares no state with a running pass.
DenoiseSystem::HalfImage DenoiseSystem::Denoise(const HalfImage& image) {
  if (!image) return nullptr;
  Impl impl;
  impl.InitializeOIDN();
  return impl.DenoiseBuffer(image);
}

}  // namespace denoise

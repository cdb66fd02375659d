#include "postprocessing/BloomAndGlareSystem.h"

#include <array>
#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

#include "FullScreenPass.h"
#include "RenderTarget.h"
#include "Settings.h"
#include "shaders/Composite.h"
#include "shaders/DirectionalBlur.h"
#include "shaders/Downsample.h"
#include "shaders/Threshold.h"
#include "shaders/Upsample.h"
#include "world/PostProcessingResults.h"

namespace postprocessing {
namespace {

// The uniforms of the shaders, in the layout of std140.
struct Resolution {
  float width = 0;
  float height = 0;

  explicit Resolution(cgmath::Size<int> size)
      : width(static_cast<float>(size.width)), height(static_cast<float>(size.height)) {}
};
struct ThresholdParams {
  float cutoff = 0;
  float max_excess = 0;
};
struct DownsampleParams {
  Resolution resolution;
};
struct UpsampleParams {
  Resolution resolution;
  float radius = 0;
};
struct DirectionalParams {
  std::array<float, 2> direction{};
  float blur_length = 0;
  float blur_falloff = 0;
  Resolution resolution;
};
struct CompositeParams {
  float bloom_power = 0;
  float glare_power = 0;
};

constexpr sg_glsl_shader_uniform kResolution{SG_UNIFORMTYPE_FLOAT2, "resolution"};

// What is drawn in a frame, with every value in its range.
struct Effects {
  float bloom = 0;  // 0 to 1
  float glare = 0;  // 0 to 1
  int rays = 1;
  float angle_degrees = 0;
  float blur = 0;  // 0 to 1

  bool AreActive() const { return bloom > 0 || glare > 0; }
};

Effects ToEffects(const world::BloomGlareData& settings, bool disabled) {
  Effects effects{.rays = std::max(settings.glare_ray_count, 1),
                  .angle_degrees = settings.glare_angle,
                  .blur = std::clamp(settings.glare_blur, 0.0f, 1.0f)};
  if (!settings.enable || disabled) return effects;
  effects.bloom = std::clamp(settings.bloom_power, 0.0f, 1.0f);
  effects.glare = std::clamp(settings.glare_power, 0.0f, 1.0f);
  return effects;
}

cgmath::Size<int> Half(cgmath::Size<int> size) { return {std::max(size.width / 2, 1), std::max(size.height / 2, 1)}; }

RenderTarget MakeTarget(cgmath::Size<int> size, const char* label) { return {size, SG_PIXELFORMAT_RGBA16F, label}; }

// Everything drawn into for pictures of one size.
struct Targets {
  cgmath::Size<int> size;
  RenderTarget threshold;
  RenderTarget bloom;
  RenderTarget glare;
  // Drawn in turn: a new picture is a new texture, which tells tone mapping to draw again.
  std::array<RenderTarget, 2> composites;
  std::size_t next_composite = 0;
  RenderTarget glare_half;
  RenderTarget rays;
  std::vector<RenderTarget> mips;  // each half as large as the one before it

  Targets() = default;
  explicit Targets(cgmath::Size<int> size)
      : size(size),
        threshold(MakeTarget(size, "bloom_glare_threshold_texture")),
        bloom(MakeTarget(size, "bloom_glare_bloom_texture")),
        glare(MakeTarget(size, "bloom_glare_glare_texture")),
        composites{MakeTarget(size, "bloom_glare_composite_texture"),
                   MakeTarget(size, "bloom_glare_composite_texture")},
        glare_half(MakeTarget(Half(size), "bloom_glare_glare_downsampled_texture")),
        rays(MakeTarget(Half(size), "bloom_glare_glare_temp_texture")) {
    constexpr std::size_t kMostMips = 9;
    if (size.width < 2 || size.height < 2) return;
    for (cgmath::Size<int> last = size; mips.size() < kMostMips;) {
      mips.push_back(MakeTarget(Half(last), "bloom_glare_mip"));
      if (last.width < 4 || last.height < 4) break;
      last = mips.back().size;
    }
  }

  // False when the GPU had no room for all of them.
  bool AreValid() const {
    const auto valid = [](const RenderTarget& target) { return target.IsValid(); };
    return valid(threshold) && valid(bloom) && valid(glare) && valid(glare_half) && valid(rays) &&
           std::ranges::all_of(composites, valid) && std::ranges::all_of(mips, valid);
  }
};

}  // namespace

struct BloomAndGlareSystem::State {
  FullScreenQuad quad;
  FullScreenPipeline threshold{
      {.label = "threshold_extract",
       .fragment_source = kThresholdFragment,
       .uniforms = {.size = sizeof(ThresholdParams),
                    .glsl_uniforms = {{SG_UNIFORMTYPE_FLOAT, "cutoff"}, {SG_UNIFORMTYPE_FLOAT, "max_excess"}}},
       .textures = {"threshold_input_texture"},
       .target_format = SG_PIXELFORMAT_RGBA16F}};
  FullScreenPipeline downsample{{.label = "downsample",
                                 .fragment_source = kDownsampleFragment,
                                 .uniforms = {.size = sizeof(DownsampleParams), .glsl_uniforms = {kResolution}},
                                 .textures = {"input_texture"},
                                 .target_format = SG_PIXELFORMAT_RGBA16F}};
  FullScreenPipeline upsample{
      {.label = "upsample",
       .fragment_source = kUpsampleFragment,
       .uniforms = {.size = sizeof(UpsampleParams), .glsl_uniforms = {kResolution, {SG_UNIFORMTYPE_FLOAT, "radius"}}},
       .textures = {"input_texture"},
       .target_format = SG_PIXELFORMAT_RGBA16F,
       .adds_to_target = true}};
  FullScreenPipeline directional_blur{{.label = "directional_blur",
                                       .fragment_source = kDirectionalBlurFragment,
                                       .uniforms = {.size = sizeof(DirectionalParams),
                                                    .glsl_uniforms = {{SG_UNIFORMTYPE_FLOAT2, "direction"},
                                                                      {SG_UNIFORMTYPE_FLOAT, "blur_length"},
                                                                      {SG_UNIFORMTYPE_FLOAT, "blur_falloff"},
                                                                      kResolution}},
                                       .textures = {"glare_input_texture"},
                                       .target_format = SG_PIXELFORMAT_RGBA16F,
                                       .adds_to_target = true}};
  FullScreenPipeline composite{
      {.label = "composite_bloom",
       .fragment_source = kCompositeFragment,
       .uniforms = {.size = sizeof(CompositeParams),
                    .glsl_uniforms = {{SG_UNIFORMTYPE_FLOAT, "bloom_power"}, {SG_UNIFORMTYPE_FLOAT, "glare_power"}}},
       .textures = {"composite_original_texture", "composite_bloom_texture", "composite_glare_texture"},
       .target_format = SG_PIXELFORMAT_RGBA16F}};
  graphics::sokol::ScopedSampler sampler = MakeSampler(SG_FILTER_LINEAR, "bloom_glare_input");

  Targets targets;

  // What was published last, and from what.
  std::shared_ptr<const graphics::Texture> input;
  float exposure = 0;
  world::ResultTexture output;

  // One pass with one draw.
  template <class Params>
  void Pass(const char* label, const FullScreenPipeline& pipeline, std::initializer_list<sg_view> sources,
            const RenderTarget& target, const Params& params, sg_load_action load = SG_LOADACTION_CLEAR) const {
    sg_begin_pass({.action = {{{load}}}, .attachments = {.colors = {target.attachment.Get()}}, .label = label});
    quad.Bind(pipeline, sources, sampler.Get());
    FullScreenQuad::Draw(params);
    sg_end_pass();
  }

  static void Clear(const char* label, const RenderTarget& target) {
    sg_begin_pass({.attachments = {.colors = {target.attachment.Get()}}, .label = label});
    sg_end_pass();
  }

  // Down a pyramid of ever smaller pictures, and up again, each adding to the larger one.
  void DrawBloom(const Effects& effects) const {
    Clear("bloom_clear", targets.bloom);
    if (effects.bloom <= 0 || targets.mips.empty()) return;

    const RenderTarget* source = &targets.threshold;
    for (const RenderTarget& mip : targets.mips) {
      Pass("downsample", downsample, {source->view.Get()}, mip, DownsampleParams{Resolution(mip.size)});
      source = &mip;
    }
    for (std::size_t i = targets.mips.size(); i-- > 0;) {
      const RenderTarget& larger = i == 0 ? targets.bloom : targets.mips[i - 1];
      Pass("upsample", upsample, {targets.mips[i].view.Get()}, larger,
           UpsampleParams{Resolution(larger.size), effects.bloom}, SG_LOADACTION_LOAD);
    }
  }

  void DrawGlare(const Effects& effects) const {
    if (effects.glare <= 0) return Clear("glare_clear", targets.glare);

    const Resolution half(targets.glare_half.size);
    Pass("glare_downsample", downsample, {targets.threshold.view.Get()}, targets.glare_half, DownsampleParams{half});

    sg_begin_pass(
        {.attachments = {.colors = {targets.rays.attachment.Get()}}, .label = "directional_blur_downsampled"});
    quad.Bind(directional_blur, {targets.glare_half.view.Get()}, sampler.Get());
    for (int i = 0; i < effects.rays; ++i) {
      const float degrees = 360.0f / static_cast<float>(effects.rays) * static_cast<float>(i) + effects.angle_degrees;
      const float angle = degrees * std::numbers::pi_v<float> / 180;
      FullScreenQuad::Draw(DirectionalParams{.direction = {std::cos(angle), std::sin(angle)},
                                             .blur_length = effects.glare * 0.5f * half.width,
                                             .blur_falloff = 6 - 4 * effects.blur,
                                             .resolution = half});
    }
    sg_end_pass();

    Pass("glare_upsample", upsample, {targets.rays.view.Get()}, targets.glare,
         UpsampleParams{Resolution(targets.size), 0.05f + 2.5f * effects.blur});
  }

  // The picture with its effects, or as it is when the GPU has no room for them.
  world::ResultTexture Draw(const world::ResultTexture& picture, const Effects& effects) {
    if (targets.size != picture.size) targets = Targets(picture.size);
    if (!targets.AreValid()) return picture;

    // What is brighter than white after the exposure spills over.
    const graphics::sokol::ScopedView input_view = MakeTextureView(*picture.texture, "bloom_glare_input");
    const float white = std::exp2(-exposure);
    Pass("threshold_extract", threshold, {input_view.Get()}, targets.threshold, ThresholdParams{white, 2 * white});
    DrawBloom(effects);
    DrawGlare(effects);

    const RenderTarget& target = targets.composites[std::exchange(targets.next_composite, 1 - targets.next_composite)];
    Pass("composite_bloom", composite, {input_view.Get(), targets.bloom.view.Get(), targets.glare.view.Get()}, target,
         CompositeParams{effects.bloom, effects.glare});
    return {target.texture, target.size};
  }
};

BloomAndGlareSystem::BloomAndGlareSystem() = default;
BloomAndGlareSystem::~BloomAndGlareSystem() = default;

void BloomAndGlareSystem::OnInit(world::World& world) {
  world.ctx().emplace<world::BloomGlareResult>();
  state_ = sg_isvalid() ? std::make_unique<State>() : nullptr;
}

void BloomAndGlareSystem::OnUpdate(world::World& world) {
  if (!state_) return;

  const bool disabled = UpdateDisableToneMapping(world);
  auto& result = world.ctx().emplace<world::BloomGlareResult>();
  const auto* raw = world.ctx().find<world::RawResult>();
  if (!raw || !raw->output.texture) {
    state_->input.reset();
    state_->output = {};
    result = {};
    return;
  }

  const Effects effects = ToEffects(GetBloomGlare(world), disabled);
  const float exposure = GetExposure(world);
  const bool unchanged = state_->output.texture && state_->input == raw->output.texture &&
                         !AreDirty<world::BloomGlareData>(world) &&
                         !(effects.AreActive() && exposure != state_->exposure);
  if (!unchanged) {
    state_->input = raw->output.texture;
    state_->exposure = exposure;
    state_->output = effects.AreActive() ? state_->Draw(raw->output, effects) : raw->output;
  }
  result = {{raw->stats, state_->output}};
}

void BloomAndGlareSystem::OnDestroy(world::World& world) {
  world.ctx().erase<world::BloomGlareResult>();
  state_.reset();
}

}  // namespace postprocessing

/*
 * Turns the newest linear picture into an RGBA8 texture encoded for the display, with one
 * full-screen pass. OnInit creates the GPU state, and without it OnUpdate does nothing. Each
 * update picks the input, compares it and the settings with what was drawn last, redraws only on a
 * difference and publishes the output as ToneMappedResult. OnDestroy removes both the result and
 * the state.
 */
#include "postprocessing/ToneMapSystem.h"

#include <algorithm>
#include <cmath>

#include "FullScreenPass.h"
#include "RenderTarget.h"
#include "Settings.h"
#include "cgmath/Color.h"
#include "logging/Check.h"
#include "shaders/ToneMap.h"
#include "world/rendering/PostProcessingResults.h"

namespace postprocessing {
namespace {

using Color = cgmath::RgbColor<float>;

// In the layout of std140.
struct FsParams {
  std::int32_t tonemap_operator = 0;
  // A vec2 begins at a multiple of 8 in std140: after the 4 bytes of the operator it sits at
  // offset 8, and exposure follows at 16.
  alignas(8) float resolution[2] = {};
  float exposure = 1;
  float vignette = 0;
  float reinhard_white_point = 1;
  float contrast = 0;
  std::int32_t show_checkerboard = 0;
  float check_size = 0;
  // A vec3 begins at a multiple of 16. check_size ends at offset 40, so this one starts at 48 and
  // the two colours after it at 64 and 80.
  alignas(16) Color white_balance{1, 1, 1};
  alignas(16) Color check_odd_color;
  alignas(16) Color check_even_color;
};

// Order and types must match the fields of FsParams, because the offsets follow from this list.
// The names must match the uniforms of kToneMapFragment.
constexpr sg_shader_uniform_block kFsParams{.size = sizeof(FsParams),
                                            .layout = SG_UNIFORMLAYOUT_STD140,
                                            .glsl_uniforms = {{SG_UNIFORMTYPE_INT, "tonemap_operator"},
                                                              {SG_UNIFORMTYPE_FLOAT2, "resolution"},
                                                              {SG_UNIFORMTYPE_FLOAT, "exposure"},
                                                              {SG_UNIFORMTYPE_FLOAT, "vignette"},
                                                              {SG_UNIFORMTYPE_FLOAT, "reinhard_white_point"},
                                                              {SG_UNIFORMTYPE_FLOAT, "contrast"},
                                                              {SG_UNIFORMTYPE_INT, "show_checkerboard"},
                                                              {SG_UNIFORMTYPE_FLOAT, "check_size"},
                                                              {SG_UNIFORMTYPE_FLOAT3, "white_balance"},
                                                              {SG_UNIFORMTYPE_FLOAT3, "check_odd_color"},
                                                              {SG_UNIFORMTYPE_FLOAT3, "check_even_color"}}};

// Light of a black body, relative to white. Fit for 1000 to 40000 kelvin.
Color TemperatureColor(float kelvin) {
  // Hundreds of kelvin, so 6500 becomes 65. The lower bound keeps the logarithm for green defined
  // when the setting is zero or negative.
  const float t = std::max(kelvin * 0.01f, 1.0f);
  const float red = t <= 66 ? 1 : 1.2929362f * std::pow(t - 60, -0.13320476f);
  const float green = t <= 66 ? 0.39008158f * std::log(t) - 0.6318414f : 1.1298909f * std::pow(t - 60, -0.075514846f);
  // Up to 19 the fit would fall just below zero, and from 10 down its logarithm would have no
  // value. At 20 it begins with about 0.05.
  const float blue = t >= 66 ? 1 : t <= 19 ? 0 : 0.5432068f * std::log(t - 10) - 1.1962541f;
  return {std::clamp(red, 0.0f, 1.0f), std::clamp(green, 0.0f, 1.0f), std::clamp(blue, 0.0f, 1.0f)};
}

// What colours are multiplied by. A positive tint goes towards magenta, a negative one towards green.
Color WhiteBalance(float kelvin, float tint) {
  const Color wanted = TemperatureColor(kelvin);
  // The fit doesn't give pure white at 6500 kelvin: green is about 0.997 and blue 0.981. Dividing
  // by it makes 6500 with a tint of 0 leave colours exactly as they are. A tint of 100 scales red
  // and blue by 1.15 and green by 0.7.
  const Color neutral = TemperatureColor(6500);
  const float red_and_blue = 1 + tint * 0.0015f;
  const float green = 1 - tint * 0.003f;
  return {wanted.r / neutral.r * red_and_blue, wanted.g / neutral.g * green, wanted.b / neutral.b * red_and_blue};
}

// Information views keep the defaults: they show the data as it is, only encoded for the display.
FsParams MakeParams(const world::ToneMappingData& settings, float exposure, bool disabled, cgmath::Size<int> size) {
  // The shader divides by the square of the white point, hence its lower bound. The backplate is
  // filled in before the early return, so information views have it too.
  FsParams params{.resolution = {static_cast<float>(size.width), static_cast<float>(size.height)},
                  .reinhard_white_point = std::max(settings.reinhard_white_point, 0.0001f),
                  .show_checkerboard = settings.backplate_type == world::BackplateType::kCheckers,
                  .check_size = static_cast<float>(settings.checkers_size),
                  .check_odd_color = settings.checkers_color_odd,
                  .check_even_color = settings.checkers_color_even};
  // The defaults do nothing in the shader: operator 0 matches none of its curves, exposure and
  // white balance multiply by 1, and a contrast of 0 gives an exponent of 1.
  if (disabled) return params;

  // The numbers of the enum must be those the shader compares with, 1 to 4. Another number applies
  // no curve.
  params.tonemap_operator = static_cast<std::int32_t>(settings.tonemap_operator_type);
  // From stops to a factor: 2 becomes 4, and -1 becomes 0.5.
  params.exposure = std::exp2(exposure);
  params.vignette = settings.vignette;
  params.white_balance = WhiteBalance(settings.white_balance_temperature, settings.white_balance_tint);
  params.contrast = settings.contrast;
  return params;
}

// The newest linear picture on the GPU.
const world::PostProcessingResult& FindInput(const world::World& world) {
  // Static, so that the returned reference stays valid. Its missing texture tells OnUpdate that
  // there is nothing to draw.
  static const world::PostProcessingResult kNone;
  const auto* bloom_glare = world.ctx().find<world::BloomGlareResult>();
  // A result without a texture doesn't count, and the raw picture takes its place.
  if (bloom_glare && bloom_glare->output.texture) return *bloom_glare;
  const auto* raw = world.ctx().find<world::RawResult>();
  return raw ? *raw : kNone;
}

}  // namespace

struct ToneMapSystem::State {
  FullScreenQuad quad;
  FullScreenPipeline pipeline{{.label = "tone_mapping",
                               .fragment_source = kToneMapFragment,
                               .uniforms = kFsParams,
                               .textures = {"render_result_texture"},
                               .target_format = SG_PIXELFORMAT_RGBA8}};
  graphics::sokol::ScopedSampler sampler = MakeSampler(SG_FILTER_LINEAR, "tone_mapping_input");

  // Overwritten frame after frame while the size stays.
  RenderTarget target;
  // The texture and size of the target, or empty when the target couldn't be made.
  world::ResultTexture output;

  // What the output was drawn from.
  std::shared_ptr<const graphics::Texture> drawn_input;
  world::PathTraceOutputStats drawn_stats;
  float drawn_exposure = 0;

  void ResizeOutput(cgmath::Size<int> size) {
    if (output.size == size) return;
    target = RenderTarget(size, SG_PIXELFORMAT_RGBA8, "tone_mapping_output");
    // After a failure the output has no texture: Draw then returns at once, and OnUpdate publishes
    // the empty output.
    output = target.IsValid() ? world::ResultTexture{target.texture, size} : world::ResultTexture();
  }

  void Draw(const FsParams& params) {
    if (!output.texture) return;
    // OnUpdate must have set drawn_input before. The view has to outlive the pass, which it does
    // as a local of this function.
    const graphics::sokol::ScopedView input_view = MakeTextureView(*drawn_input, "tone_mapping_input");
    CHECK(input_view.IsValid(), "The picture to tone-map is not on the GPU.");

    sg_begin_pass({.attachments = {.colors = {target.attachment.Get()}}, .label = "tone_mapping"});
    quad.Bind(pipeline, {input_view.Get()}, sampler.Get());
    FullScreenQuad::Draw(params);
    sg_end_pass();
  }
};

ToneMapSystem::ToneMapSystem() = default;
ToneMapSystem::~ToneMapSystem() = default;

void ToneMapSystem::OnInit(world::World& world) {
  world.ctx().emplace<world::ToneMappedResult>();
  state_.reset();
  // Without a running sokol there is no state, and the empty result from above is what others
  // find.
  if (!sg_isvalid()) return;

  state_ = std::make_unique<State>();
  CHECK(state_->sampler.IsValid(), "The GPU device has no room for the sampler of tone mapping.");
}

void ToneMapSystem::OnUpdate(world::World& world) {
  if (!state_) return;

  // Comes before the check of the input, so that the flag follows the render method even while
  // there is no picture.
  const bool disabled = UpdateDisableToneMapping(world);
  const world::PostProcessingResult& input = FindInput(world);
  if (!input.output.texture) {
    // Lets go of the old texture and makes the next picture count as changed, since no texture
    // equals a null pointer.
    state_->drawn_input.reset();
    state_->drawn_stats = {};
    world.ctx().insert_or_assign(world::ToneMappedResult());
    return;
  }

  const world::ToneMappingData& settings = GetToneMapping(world);
  const float exposure = GetExposure(world);
  // The texture alone doesn't tell: it may be drawn over in place, as the output here is, so the
  // stats are compared too. The exposure has its own comparison because metering can change it
  // without touching the tone-mapping settings.
  const bool unchanged = IsSamePicture(input.stats, state_->drawn_stats) && exposure == state_->drawn_exposure &&
                         input.output.texture == state_->drawn_input && !AreDirty<world::ToneMappingData>(world);
  if (!unchanged) {
    // Sharing ownership keeps this texture alive, so a later one can't turn up at the same address
    // and pass for it.
    state_->drawn_input = input.output.texture;
    state_->drawn_stats = input.stats;
    state_->drawn_exposure = exposure;
    // Must come before Draw, which renders into the target. The shader fetches texel by texel, so
    // the output needs the size of the input.
    state_->ResizeOutput(input.output.size);
    state_->Draw(MakeParams(settings, exposure, disabled, input.output.size));
  }
  // Published on unchanged frames as well, with the stats of the input that the output shows.
  world.ctx().insert_or_assign(world::ToneMappedResult{{input.stats, state_->output}});
}

void ToneMapSystem::OnDestroy(world::World& world) {
  world.ctx().erase<world::ToneMappedResult>();
  state_.reset();
}

}  // namespace postprocessing

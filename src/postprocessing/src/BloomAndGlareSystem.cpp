/*
 * Adds bloom and glare to the raw result picture and publishes the sum as BloomGlareResult.
 * OnUpdate draws again when there is no output yet or when an input has changed; with both effects
 * off it hands on the raw texture itself. DrawAll runs the passes in a fixed order: DrawLight
 * extracts the bright light at half size, DrawRays smears it into a star, DrawBloom spreads it
 * over the mips, and a last pass adds both to a copy of the picture. The passes share the textures
 * in Targets, and each one reads what an earlier one has left there.
 */
#include "postprocessing/BloomAndGlareSystem.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <utility>
#include <vector>

#include "FullScreenPass.h"
#include "RenderTarget.h"
#include "Settings.h"
#include "cgmath/Angle.h"
#include "shaders/Copy.h"
#include "shaders/DirectionalBlur.h"
#include "shaders/Tent.h"
#include "shaders/Threshold.h"
#include "world/rendering/PostProcessingResults.h"

namespace postprocessing {
namespace {

// The uniforms of the shaders, in the layout of std140.
struct Vector {
  float x = 0;
  float y = 0;
};
// Holds the factor 2^exposure and not the exposure itself: DrawLight passes 4 for an exposure of
// 2.
struct ThresholdParams {
  float exposure = 1;
};
struct TentParams {
  Vector spacing;
  float strength = 1;
};
struct TilesParams {
  std::int32_t tile_size = kTileSize;
};
// The members stand in the order in which directional_blur lists them in glsl_uniforms, because
// sokol works out the offsets from that list: ray at 0, blur_falloff at 8, tile_size at 12.
struct DirectionalParams {
  Vector ray;
  float blur_falloff = 0;
  std::int32_t tile_size = kTileSize;
};

// A way of so many pixels, in parts of a picture.
Vector Pixels(float x, float y, cgmath::Size<int> size) {
  // One pixel each way in a picture of 200 x 100 is (0.005, 0.01), so equal ways in pixels give
  // unequal parts unless the picture is square.
  return {x / static_cast<float>(size.width), y / static_cast<float>(size.height)};
}
Vector Pixels(float distance, cgmath::Size<int> size) { return Pixels(distance, distance, size); }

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
  constexpr int kMostRays = 64;  // they touch each other by then, and a damaged scene may ask for any number
  Effects effects{.rays = std::clamp(settings.glare_ray_count, 1, kMostRays),
                  .angle_degrees = settings.glare_angle,
                  .blur = std::clamp(settings.glare_blur, 0.0f, 1.0f)};
  // Both powers are still 0 here, which is how AreActive tells OnUpdate that there is nothing to
  // draw.
  if (!settings.enable || disabled) return effects;
  effects.bloom = std::clamp(settings.bloom_power, 0.0f, 1.0f);
  effects.glare = std::clamp(settings.glare_power, 0.0f, 1.0f);
  return effects;
}

// Rounds down, but keeps each side at 1 or more, since a texture can't have an empty side: 5 x 1
// becomes 2 x 1.
cgmath::Size<int> Half(cgmath::Size<int> size) { return {std::max(size.width / 2, 1), std::max(size.height / 2, 1)}; }

RenderTarget MakeTarget(cgmath::Size<int> size, const char* label) { return {size, SG_PIXELFORMAT_RGBA16F, label}; }

// Everything drawn into for pictures of one size.
struct Targets {
  cgmath::Size<int> size;
  // Drawn in turn: a new picture is a new texture, which tells tone mapping to draw again.
  std::array<RenderTarget, 2> composites;
  std::size_t next_composite = 0;
  // The light that spills over, first sharp and then ever smaller and softer. The first two have half the size.
  RenderTarget threshold;
  std::vector<RenderTarget> mips;
  RenderTarget tiles;
  RenderTarget rays;

  Targets() = default;
  explicit Targets(cgmath::Size<int> size)
      : size(size),
        composites{MakeTarget(size, "bloom_glare_composite_texture"),
                   MakeTarget(size, "bloom_glare_composite_texture")},
        threshold(MakeTarget(Half(size), "bloom_glare_threshold_texture")) {
    constexpr std::size_t kMostMips = 9;
    // The check looks at the size that was just halved, so there is always at least one mip, which
    // DrawLight and DrawRays rely on. A picture of 100 x 10 gets 50 x 5, 25 x 2 and 12 x 1, and
    // stops because 25 x 2 is lower than 4. One of 1920 x 1080 reaches the limit of nine with 3 x
    // 2.
    for (cgmath::Size<int> last = size; mips.size() < kMostMips;) {
      mips.push_back(MakeTarget(Half(last), "bloom_glare_mip"));
      if (last.width < 4 || last.height < 4) break;
      last = mips.back().size;
    }

    // Rounds up, so that a partly filled tile at the edge counts too: kTileSize + 1 pixels need 2
    // tiles.
    const auto num_tiles = [](int pixels) { return (pixels + kTileSize - 1) / kTileSize; };
    const cgmath::Size<int> half = Half(size);
    tiles = MakeTarget({num_tiles(half.width), num_tiles(half.height)}, "bloom_glare_tiles_texture");
    rays = MakeTarget(half, "bloom_glare_rays_texture");
  }

  // False when the GPU had no room for all of them.
  bool AreValid() const {
    const auto valid = [](const RenderTarget& target) { return target.IsValid(); };
    return std::ranges::all_of(composites, valid) && valid(threshold) && std::ranges::all_of(mips, valid) &&
           valid(tiles) && valid(rays);
  }
};

// The pipelines made from this share TentParams and differ in their kernel and in blending:
// downsample replaces what is in its target, while add_bloom and add_glare add to it.
FullScreenShader DescribeTent(const char* label, const char* fragment_source, bool adds_to_target) {
  return {.label = label,
          .fragment_source = fragment_source,
          .uniforms = {.size = sizeof(TentParams),
                       .glsl_uniforms = {{SG_UNIFORMTYPE_FLOAT2, "spacing"}, {SG_UNIFORMTYPE_FLOAT, "strength"}}},
          .textures = {"input_texture"},
          .target_format = SG_PIXELFORMAT_RGBA16F,
          .adds_to_target = adds_to_target};
}

}  // namespace

// Building it creates GPU objects, so OnInit does so only when sokol is running. The pipelines
// name the same format as MakeTarget, because sokol wants a pipeline to match the target of the
// pass it is used in.
struct BloomAndGlareSystem::State {
  FullScreenQuad quad;
  FullScreenPipeline threshold{
      {.label = "threshold_extract",
       .fragment_source = kThresholdFragment,
       .uniforms = {.size = sizeof(ThresholdParams), .glsl_uniforms = {{SG_UNIFORMTYPE_FLOAT, "exposure"}}},
       .textures = {"input_texture"},
       .target_format = SG_PIXELFORMAT_RGBA16F}};
  FullScreenPipeline downsample{DescribeTent("downsample", kTentFragment, false)};
  FullScreenPipeline add_bloom{DescribeTent("add_bloom", kNarrowTentFragment, true)};
  FullScreenPipeline add_glare{DescribeTent("add_glare", kTentFragment, true)};
  FullScreenPipeline find_lit_tiles{
      {.label = "find_lit_tiles",
       .fragment_source = kTilesFragment,
       .uniforms = {.size = sizeof(TilesParams), .glsl_uniforms = {{SG_UNIFORMTYPE_INT, "tile_size"}}},
       .textures = {"input_texture"},
       .target_format = SG_PIXELFORMAT_RGBA16F}};
  // Takes two textures, and DrawRays has to bind them in this order: the light, then the tiles. It
  // adds to its target because the rays of one star are drawn over each other in one pass.
  FullScreenPipeline directional_blur{{.label = "directional_blur",
                                       .vertex_source = kDirectionalBlurVertex,
                                       .fragment_source = kDirectionalBlurFragment,
                                       .uniforms = {.size = sizeof(DirectionalParams),
                                                    .glsl_uniforms = {{SG_UNIFORMTYPE_FLOAT2, "ray"},
                                                                      {SG_UNIFORMTYPE_FLOAT, "blur_falloff"},
                                                                      {SG_UNIFORMTYPE_INT, "tile_size"}}},
                                       .textures = {"input_texture", "tiles_texture"},
                                       .target_format = SG_PIXELFORMAT_RGBA16F,
                                       .adds_to_target = true}};
  FullScreenPipeline copy{{.label = "copy",
                           .fragment_source = kCopyFragment,
                           .textures = {"input_texture"},
                           .target_format = SG_PIXELFORMAT_RGBA16F}};
  graphics::sokol::ScopedSampler sampler = MakeSampler(SG_FILTER_LINEAR, "bloom_glare_input");

  Targets targets;

  // What was published last, and from what.
  std::shared_ptr<const graphics::Texture> input;
  // Compared only while an effect is active, since a raw texture that is handed on doesn't depend
  // on it.
  float exposure = 0;
  world::ResultTexture output;

  // The clear value is left at zero, so a cleared target starts out black, which the adding draws
  // of the rays build on. SG_LOADACTION_LOAD keeps what the target holds instead.
  static void BeginPass(const char* label, const RenderTarget& target, sg_load_action load = SG_LOADACTION_CLEAR) {
    sg_begin_pass({.action = {{{load}}}, .attachments = {.colors = {target.attachment.Get()}}, .label = label});
  }

  template <class... Params>
  void Draw(const FullScreenPipeline& pipeline, const graphics::sokol::ScopedView& source,
            const Params&... params) const {
    quad.Bind(pipeline, {source.Get()}, sampler.Get());
    FullScreenQuad::Draw(params...);
  }

  // What is brighter than white after the exposure, at half the size.
  void DrawLight(const graphics::sokol::ScopedView& picture) const {
    BeginPass("threshold_extract", targets.threshold);
    Draw(threshold, picture, ThresholdParams{std::exp2(exposure)});
    sg_end_pass();
    // Softens the light into a second texture of the same size, as a pass can't read the texture
    // it draws into. Both DrawRays and DrawBloom start from this mip.
    DrawSmaller(targets.threshold, targets.mips.front());
  }

  void DrawSmaller(const RenderTarget& source, const RenderTarget& target) const {
    BeginPass("downsample", target);
    Draw(downsample, source.view, TentParams{Pixels(1, target.size)});
    sg_end_pass();
  }

  // Smears the light along each ray of the star.
  void DrawRays(const Effects& effects) const {
    const RenderTarget& light = targets.mips.front();
    BeginPass("find_lit_tiles", targets.tiles);
    Draw(find_lit_tiles, light.view, TilesParams());
    sg_end_pass();

    // In pixels of the light picture, measured by its width for all directions so that the rays
    // are equally long: a glare of 0.5 and a width of 960 give 240 pixels.
    const float length = effects.glare * 0.5f * static_cast<float>(light.size.width);
    BeginPass("directional_blur", targets.rays);
    // Bound once for all rays, since only the uniforms change from one to the next.
    quad.Bind(directional_blur, {light.view.Get(), targets.tiles.view.Get()}, sampler.Get());
    for (int i = 0; i < effects.rays; ++i) {
      // Spreads the rays evenly over the circle: 4 rays and an angle of 45 give 45, 135, 225 and
      // 315 degrees.
      const float degrees = 360.0f / static_cast<float>(effects.rays) * static_cast<float>(i) + effects.angle_degrees;
      const float angle = cgmath::DegreesToRadians(degrees);
      // Pixels divides by width and height separately, which keeps the angle true in pictures that
      // aren't square. The falloff goes from 6 without blur down to 2 at full blur.
      const DirectionalParams params{.ray = Pixels(length * std::cos(angle), length * std::sin(angle), light.size),
                                     .blur_falloff = 6 - 4 * effects.blur};
      // One instance for each pixel of the tiles texture, so their number has to follow its size.
      FullScreenQuad::Draw(params, targets.tiles.size.width * targets.tiles.size.height);
    }
    sg_end_pass();
  }

  // Spreads the light: down to ever smaller pictures, and up again, each adding to the larger one.
  void DrawBloom(const Effects& effects) const {
    const std::vector<RenderTarget>& mips = targets.mips;
    // Starts at 1 because DrawLight has already filled the first mip. With three mips the way is 0
    // to 1 to 2, then 2 to 1 and 1 to 0, so the first one ends up with the sum. With a single mip
    // neither loop runs.
    for (std::size_t i = 1; i < mips.size(); ++i) DrawSmaller(mips[i - 1], mips[i]);
    for (std::size_t i = mips.size() - 1; i > 0; --i) {
      // Loading matters here: a clear would throw away the light that the way down has left in
      // this mip.
      BeginPass("upsample", mips[i - 1], SG_LOADACTION_LOAD);
      Draw(add_bloom, mips[i].view, TentParams{Pixels(effects.bloom, mips[i - 1].size)});
      sg_end_pass();
    }
  }

  // The picture with its effects, or as it is when the GPU has no room for them.
  world::ResultTexture DrawAll(const world::ResultTexture& picture, const Effects& effects) {
    // Targets takes on the size even when the GPU has no room, so the same size isn't tried again
    // at each redraw.
    if (targets.size != picture.size) targets = Targets(picture.size);
    if (!targets.AreValid()) return picture;

    // The rays come first: bloom changes the light that they are made of.
    const graphics::sokol::ScopedView picture_view = MakeTextureView(*picture.texture, "bloom_glare_input");
    // A side of one pixel can't be halved any further, so such a picture gets no bloom, though it
    // may still get glare.
    const bool has_bloom = effects.bloom > 0 && picture.size.width > 1 && picture.size.height > 1;
    const bool has_glare = effects.glare > 0;
    DrawLight(picture_view);
    if (has_glare) DrawRays(effects);
    if (has_bloom) DrawBloom(effects);

    // std::exchange returns the present index and flips it, so the draws go to 0, 1, 0, 1 and the
    // composite drawn just before stays as it is.
    const RenderTarget& sum = targets.composites[std::exchange(targets.next_composite, 1 - targets.next_composite)];
    // The value in the raw picture that the exposure turns into 1, such as 0.25 for an exposure of
    // 2. It brings the light back to the scale of the raw picture, which is not exposed yet.
    const float white = std::exp2(-exposure);
    BeginPass("composite_bloom", sum);
    // Has to be the first draw, since it overwrites the target, while the draws after it add to
    // it.
    Draw(copy, picture_view);
    if (has_bloom) {
      Draw(add_bloom, targets.mips.front().view, TentParams{Pixels(effects.bloom, sum.size), effects.bloom * white});
    }
    if (has_glare) {
      // From 0.05 pixels without blur to 2.55 pixels at full blur, measured in the full-size
      // picture.
      const float radius = 0.05f + 2.5f * effects.blur;
      Draw(add_glare, targets.rays.view, TentParams{Pixels(radius, sum.size), effects.glare * white});
    }
    sg_end_pass();
    return {sum.texture, sum.size};
  }
};

// Defined here, where State is complete, because the unique_ptr to it needs that to destroy it.
BloomAndGlareSystem::BloomAndGlareSystem() = default;
BloomAndGlareSystem::~BloomAndGlareSystem() = default;

void BloomAndGlareSystem::OnInit(world::World& world) {
  world.ctx().emplace<world::BloomGlareResult>();
  // Without sokol there is no state, and OnUpdate then leaves the empty result as it is.
  state_ = sg_isvalid() ? std::make_unique<State>() : nullptr;
}

void BloomAndGlareSystem::OnUpdate(world::World& world) {
  if (!state_) return;

  const bool disabled = UpdateDisableToneMapping(world);
  auto& result = world.ctx().emplace<world::BloomGlareResult>();
  const auto* raw = world.ctx().find<world::RawResult>();
  if (!raw || !raw->output.texture) {
    // Lets go of the textures, and the missing output makes the next picture count as changed.
    state_->input.reset();
    state_->output = {};
    result = {};
    return;
  }

  const Effects effects = ToEffects(GetBloomGlare(world), disabled);
  const float exposure = GetExposure(world);
  // The pointers can be compared because input keeps its texture alive, so a new one can't turn up
  // at the same address. When DrawAll falls back to the raw picture, that counts as output too and
  // isn't tried again until something changes.
  const bool unchanged = state_->output.texture && state_->input == raw->output.texture &&
                         !AreDirty<world::BloomGlareData>(world) &&
                         !(effects.AreActive() && exposure != state_->exposure);
  if (!unchanged) {
    state_->input = raw->output.texture;
    state_->exposure = exposure;
    state_->output = effects.AreActive() ? state_->DrawAll(raw->output, effects) : raw->output;
  }
  // Done also when the picture is unchanged, so that the statistics stay up to date.
  result = {{raw->stats, state_->output}};
}

void BloomAndGlareSystem::OnDestroy(world::World& world) {
  world.ctx().erase<world::BloomGlareResult>();
  // Releases the textures and pipelines now, and not only when the system itself is destroyed.
  state_.reset();
}

}  // namespace postprocessing

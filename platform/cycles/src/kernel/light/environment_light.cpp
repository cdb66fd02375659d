/*
 * Tells how much light comes from outside the scene in a direction, and picks directions in which
 * to look for it. Build prepares a table of the directions that stand out, from an image or by
 * evaluating the shader all around, and sets a sun apart as a cone. Sample chooses between table
 * and cone by the shares from ShareOut, and Pdf rates a direction for both together.
 */
#include "kernel/light/environment_light.h"

#include <algorithm>

#include "image/texture.h"
#include "kernel/geometry/shading_point.h"
#include "kernel/sampling/sampler.h"
#include "svm/program.h"

namespace ccl {
namespace {

// Of the map, which has twice as many columns. A computed sky is smooth but for its sun, and is made anew in every
// frame while somebody drags that.
constexpr int kSkyRows = 128;

}  // namespace

std::shared_ptr<const EnvironmentLight> EnvironmentLight::Build(const SceneData& scene,
                                                                std::shared_ptr<const EnvironmentLight> previous,
                                                                const std::atomic<bool>& cancelled) {
  std::shared_ptr<const ShaderProgram> program;
  if (scene.background.is_used && scene.background.shader < scene.shaders.size()) {
    program = scene.shaders[scene.background.shader];
  }
  // Compares addresses, so a program edited in place would go unnoticed. Two missing backgrounds
  // match as well.
  if (previous && previous->program_ == program) return previous;

  auto background = std::make_shared<EnvironmentLight>();
  background->program_ = program;
  // Leaves the map null and both importances at 0, so that IsSampled() is false.
  if (!program || program->is_constant_emission) return background;
  if (program->sun.is_present) {
    background->has_sun_ = true;
    background->sun_ = FrameAround(program->sun.direction);
    // Equals 1 - cos(half_angle) but keeps its digits for small angles: 0.005 gives about 1.25e-5,
    // while floats just below 1 are 6e-8 apart.
    background->sun_one_minus_cos_ = 2 * sqr(std::sin(0.5f * program->sun.half_angle));
  }
  if (program->environment_image.texture) {
    background->MakeImageMap(previous.get());
  } else {
    background->MakeSkyMap(cancelled);
  }
  // Rows skipped after a cancellation hold zeros, so such a map must not get out.
  return cancelled ? nullptr : background;
}

float3 EnvironmentLight::Radiance(float3 direction, uint32_t ray, ClosureList& result) const {
  result.Clear();
  if (!program_) return {0, 0, 0};
  // Camera rays go on to the shader even here, because `result` takes its aov too.
  if (program_->is_constant_emission && !(ray & kRayCamera)) return program_->constant_emission;
  ShadingPoint point;
  point.position = point.object_position = direction;
  point.normal = point.geometric_normal = point.object_normal = point.incoming = -direction;
  point.ray = ray;
  result.wants_bsdf = false;
  EvaluateShader(*program_, point, result);
  return result.emission;
}

void EnvironmentLight::MakeImageMap(const EnvironmentLight* previous) {
  image_ = program_->environment_image.texture;
  to_map_ = program_->environment_image.to_image;
  from_map_ = transform_inverse(to_map_);
  // The table depends on the pixels alone, so a turned image can share it.
  map_ = previous && previous->image_ == image_ ? previous->map_
                                                : std::make_shared<EnvironmentMap>(EnvironmentMap::OfImage(*image_));
  if (!(map_->excess() > 0)) return;

  // The program may show the image brighter or darker than it is.
  constexpr uint32_t kPlaces = 64;
  // Sums over the same places, drawn from the map in its own space and turned into the scene for
  // the shader. If the shader doubles the image, shown / stored is 2 and so the importance
  // doubles.
  float stored = 0, shown = 0;
  for (uint32_t i = 0; i < kPlaces; ++i) {
    float3 direction;
    map_->Sample(Sampler(0, i).Get(0)[0], direction);
    const float4 pixel = image_->SampleDirection(direction);
    stored += pixel.x + pixel.y + pixel.z;
    ClosureList scratch;
    shown += reduce_add(Radiance(transform_direction(from_map_, direction), kRayToLight, scratch));
  }
  const float scale = stored > 0 ? shown / stored : 1;
  // The third makes a mean of the three summed channels. A scale that is not finite switches the
  // map off.
  map_importance_ = std::isfinite(scale) ? std::max(scale, 0.0f) * map_->excess() * (0.5f / 3) : 0;
}

void EnvironmentLight::MakeSkyMap(const std::atomic<bool>& cancelled) {
  to_map_ = from_map_ = Transform();
  constexpr int kColumns = 2 * kSkyRows;
  map_ = std::make_shared<EnvironmentMap>(kColumns, kSkyRows, [&](int row, std::span<float> cells) {
    if (cancelled) return;
    ClosureList scratch;
    for (int column = 0; column < kColumns; ++column) {
      const float3 direction = ImagePlaceToDirection(
          {(static_cast<float>(column) + 0.5f) / kColumns, (static_cast<float>(row) + 0.5f) / kSkyRows});
      const float brightness = reduce_add(Radiance(direction, kRayToLight, scratch));
      // Between unit vectors the squared distance is 2 * (1 - cos), so 2.2 reaches a tenth beyond
      // the disc. A cell whose centre hit the sun would otherwise spread that brightness over its
      // whole 1.4 degrees, and the sun would count twice.
      const bool is_sun = has_sun_ && len_squared(direction - sun_.z) <= 2.2f * sun_one_minus_cos_ + 2e-5f;
      cells[column] = std::isfinite(brightness) && !is_sun ? std::max(brightness, 0.0f) : 0;
    }
  });
  map_importance_ = map_->excess() * (0.5f / 3);
  if (has_sun_) {
    ClosureList scratch;
    const float solid_angle = 2 * kPi * sun_one_minus_cos_;
    // The brightness at the centre stands for the whole disc.
    sun_irradiance_ = reduce_add(Radiance(sun_.z, kRayToLight, scratch)) * solid_angle / 3;
  }
}

// The map's share is the same for every receiver. The sun's follows the cosine, so a one-sided
// surface turned well away from it spends no samples there.
EnvironmentLight::Shares EnvironmentLight::ShareOut(const Receiver& receiver) const {
  Shares shares{0, map_importance_};
  if (has_sun_) {
    const float cosine = dot(receiver.normal, sun_.z);
    shares.sun =
        sun_irradiance_ * std::max(receiver.two_sided ? std::abs(cosine) : cosine + 2 * sun_one_minus_cos_, 0.0f);
  }
  return shares;
}

float EnvironmentLight::Importance(const Receiver& receiver) const { return ShareOut(receiver).Sum(); }

[[gnu::noinline]] float EnvironmentLight::Sample(const Receiver& receiver, float2 u, float3& direction) const {
  const Shares shares = ShareOut(receiver);
  // One number both chooses and samples. With shares 3 and 1, u.x = 0.6 gives 2.4, which picks the
  // sun and leaves 2.4 / 3 = 0.8; u.x = 0.9 gives 3.6, which picks the map and leaves 0.6.
  float pick = u.x * shares.Sum();
  if (pick < shares.sun) {
    direction = sun_.ToWorld(SquareToCone({pick / shares.sun, u.y}, sun_one_minus_cos_));
    return Pdf(receiver, direction);
  }
  if (!(shares.map > 0)) return 0;
  // Rounding must not give 1 here, for which Find would index one past the end of a guide.
  pick = std::min((pick - shares.sun) / shares.map, 0x1.fffffep-1f);

  map_->Sample({pick, u.y}, direction);
  direction = transform_direction(from_map_, direction);
  return Pdf(receiver, direction);
}

[[gnu::noinline]] float EnvironmentLight::Pdf(const Receiver& receiver, float3 direction) const {
  const Shares shares = ShareOut(receiver);
  float pdf = 0;
  // A share above 0 implies that map_ exists. Rotating and mirroring keep solid angles, so the pdf
  // needs no correction.
  if (shares.map > 0) pdf += shares.map * map_->Pdf(transform_direction(to_map_, direction));
  if (shares.sun > 0 && len_squared(direction - sun_.z) <= 2 * sun_one_minus_cos_) {
    pdf += shares.sun * ConePdf(sun_one_minus_cos_);
  }
  // The test avoids 0 / 0 when neither way has a share.
  return pdf > 0 ? pdf / shares.Sum() : 0;
}

}  // namespace ccl

#include "kernel/integrator.h"

#include <algorithm>

#include "kernel/aov.h"
#include "kernel/bsdf/bsdf.h"
#include "kernel/camera.h"
#include "kernel/geometry/ray_offset.h"
#include "kernel/guiding/path_recorder.h"
#include "kernel/guiding/strategy.h"
#include "kernel/transmittance.h"
#include "svm/program.h"

namespace ccl {
namespace {

// Light samples that bring less than this share of the noise scale are traced in proportion to what they bring. On the
// first surface that would spoil their stratification.
constexpr float kFaintLight = 0.2f, kFaintFirstLight = 0.02f;

// Limits the sum of the channels to three times the clamp.
float3 Clamp(float3 light, float limit) {
  const float sum = reduce_add(light);
  return limit > 0 && sum > 3 * limit ? light * (3 * limit / sum) : light;
}

// A place where a path meets a surface. Its closures are those of the shading space.
struct Surface {
  const Hit& hit;
  const ShaderProgram& program;
  ShadingPoint point;
  bool transmits = false;
  float matte_share = 0;  // of its samples; 0 if it transmits
  float opacity = 0;      // sum of the sample weights

  void Classify(const ClosureList& closures) {
    for (int i = 0; i < closures.size; ++i) {
      const ClosureType type = closures.closures[i].type;
      transmits |= type == ClosureType::kTranslucent || type == ClosureType::kRefraction || type == ClosureType::kGlass;
      opacity += closures.closures[i].sample_weight;
      if (type == ClosureType::kDiffuse) matte_share += closures.closures[i].sample_weight;
    }
    matte_share = transmits || !(opacity > 0) ? 0 : matte_share / opacity;
    point.is_curved = dot(point.normal, point.geometric_normal) < 0.99999f && !transmits;
  }
};

// Whether something with this chance happens. Then what is left of `pick` comes back evenly spread again.
bool Happens(float chance, float& pick) {
  if (!(pick < chance)) return false;
  pick = std::min(pick / chance, 0x1.fffffep-1f);
  return true;
}

// Unidirectional path tracing (Kajiya, 1986) with next-event estimation.
class Path {
 public:
  Path(const RenderScene& scene, const Guide& guide, const Sampler& sampler, ShadingSpace& space,
       PathRecorder* recorder)
      : scene_(scene),
        settings_(scene.data->integrator),
        guide_(guide),
        sampler_(sampler),
        space_(space),
        recorder_(recorder) {}

  float4 Trace(const Ray& ray, Hit hit) {
    ray_ = ray;
    for (bool has_hit = std::isfinite(hit.distance); Step(has_hit, hit);) {
      HoleFilter filter(*this);
      const bool needs_filter = scene_.has_transparency || ray_.inside != Ray::kOutside;
      has_hit = scene_.geometry->Intersect(ray_, Visibility(), hit, needs_filter ? &filter : nullptr);
    }
    return {light_.x, light_.y, light_.z, 1 - see_through_};
  }

 private:
  // Takes light that came over so many bounces. Returns the mean of what it adds to the pixel.
  float Add(float3 light, int bounces) {
    light = Clamp(throughput_ * light, bounces <= 1 ? settings_.clamp_direct : settings_.clamp_indirect);
    if (!std::isfinite(reduce_add(light))) return 0;
    light_ += light;
    if (recorder_) recorder_->Found(average(light));
    return average(light);
  }

  // Skips what the ray has passed, and places where a surface isn't there at all, such as around a leaf that is cut
  // out of its texture: that is quicker than to stop and go on.
  class HoleFilter final : public HitFilter {
   public:
    explicit HoleFilter(const Path& path) : path_(path) {}

    bool LetsThrough(const Hit& hit) override {
      const ShaderProgram& program = path_.scene_.ProgramOf(hit.instance, hit.triangle);
      if (path_.passed_.Holds(hit, program)) return true;
      if (!program.has_transparency) return false;
      ClosureList& closures = path_.space_.lights;
      path_.scene_.surfaces.ShadeThrough(path_.ray_, hit, program, path_.ray_kind_, hit.distance, closures);
      const float3 t = closures.transparency;
      return std::min({t.x, t.y, t.z}) > 0.9999f && is_zero(closures.emission);
    }

   private:
    const Path& path_;
  };

  // Whether the path has met nothing but mirrors and clear glass so far.
  bool IsFirst() const { return !std::isfinite(min_pdf_); }

  uint32_t Visibility() const { return bounces_ == 0 ? kSeenByCamera : kSeenByOthers; }

  // Takes the light where the ray ends and decides where it goes on. False at the end of the path.
  bool Step(bool has_hit, Hit& hit) {
    if (HoleFilter filter(*this); has_hit) scene_.flush_lights.PutInFront(scene_, ray_, Visibility(), filter, hit);
    Ray way = ray_;
    way.near_distance = lit_distance_;
    way.far_distance = lit_distance_ = has_hit ? hit.distance : kFarAway;
    float3 lamps{};
    scene_.lights.VisitLampsAlong(way, Visibility(), strategy_.receiver, space_.lights,
                                  [&](float3 light, LightGroup group, float pdf) {
                                    lamps += light * PowerHeuristic(pdf_, strategy_.LightPdf(group, pdf));
                                  });
    if (!is_zero(lamps)) Add(lamps, bounces_);

    if (!has_hit) {
      LeaveScene();
      return false;
    }

    const ShaderProgram& program = scene_.ProgramOf(hit.instance, hit.triangle);
    if (is_last_ && !program.has_transparency && !program.Emits()) return false;
    Surface surface{hit, program, scene_.surfaces.Shade(ray_, hit, program, Footprint(hit.distance))};
    surface.point.ray = ray_kind_;
    surface.point.ray_length = hit.distance;

    ClosureList& closures = space_.closures;
    closures.Clear();
    closures.wants_bsdf = !is_last_;
    closures.min_alpha = min_alpha_;
    EvaluateShader(program, surface.point, closures);
    surface.Classify(closures);

    if (!is_zero(closures.emission)) {
      const float light_pdf = std::isfinite(pdf_) ? strategy_.TrianglePdf(hit, ray_.direction) : 0;
      Add(closures.emission * PowerHeuristic(pdf_, light_pdf), bounces_);
    }

    const Sampler::Points random = sampler_.Get(++surfaces_);
    Strategy strategy;
    if (closures.size > 0) {
      strategy = Arrive(surface);
      NextEventEstimation(surface, strategy, random);
    }

    // Straight through, or on to scattering.
    float pick = random[kSampleBsdfLobe].y;
    if (const float transparency = average(closures.transparency); transparency > 0) {
      const float chance = transparency / (transparency + surface.opacity);
      if (pick < chance) return GoThrough(surface, chance);
      pick = (pick - chance) / (1 - chance);
      throughput_ *= 1 / (1 - chance);
    }
    if (!(pick < strategy.scatter_rate)) return false;
    strategy_ = strategy;
    return Scatter(surface, random);
  }

  void LeaveScene() {
    if (bounces_ == 0 && scene_.data->background.transparent) {
      see_through_ = std::min(average(throughput_), 1.0f);
      return;
    }
    const float3 light = scene_.lights.background().Radiance(ray_.direction, ray_kind_, space_.lights);
    if (is_zero(light)) return;
    if (!std::isfinite(pdf_)) {
      Add(light, bounces_);
      return;
    }
    const float opening_pdf = strategy_.OpeningPdf(ray_.direction);
    const float light_pdf = strategy_.BackgroundPdf(ray_.direction);
    const float added = Add(light * PowerHeuristic(pdf_, light_pdf, opening_pdf), bounces_);
    if (recorder_) recorder_->Escaped(added, ray_.direction, pdf_ + opening_pdf);
  }

  // Asks the guide which rays are worth sending from a surface.
  Strategy Arrive(const Surface& surface) {
    const ShadingPoint& point = surface.point;
    const Region& region = guide_.Find(point.position, Guide::Facing(point.geometric_normal));
    const float weight = std::max(average(throughput_ * space_.closures.albedo), 1e-6f);
    const bool is_first = IsFirst();
    if (is_first) noise_scale_ = NoiseScale(average(light_) + weight * region.light, guide_);
    if (recorder_) {
      // What lies behind a surface would pass for light on it.
      recorder_->Arrive(point, is_zero(space_.closures.transparency) ? weight : 0, is_first,
                        surface.matte_share > 0.3f);
    }
    return ChooseStrategy(region, scene_.lights,
                          {point.position, point.normal, surface.transmits, PositionError(point)},
                          {weight, noise_scale_, surface.matte_share, is_first}, recorder_);
  }

  // Samples a far light, a near one and an opening to the sky. They are weighted against each other and against the
  // scattered ray by multiple importance sampling (MIS; Veach and Guibas, 1995).
  void NextEventEstimation(const Surface& surface, const Strategy& strategy, const Sampler::Points& random) {
    const float2 choice = random[kSampleLightChoice], place = random[kSampleLightPoint];
    for (const LightGroup group : {kFarLights, kNearLights}) {
      const float rate = strategy.light_rates[group];
      float pick = choice.y;
      LightSample sample;
      if (!Happens(rate, pick)) continue;
      if (!scene_.lights.Sample(group, strategy.receiver, choice.x, place, space_.lights, sample)) continue;
      const BsdfValue bsdf = EvaluateBsdf(space_.closures, surface.point, sample.direction);
      if (!(bsdf.pdf > 0)) continue;
      float3 light = sample.light * bsdf.value / rate;
      if (sample.pdf > 0) {
        const float opening_pdf = sample.is_background ? strategy.OpeningPdf(sample.direction) : 0;
        light *= PowerHeuristic(strategy.LightPdf(group, sample.pdf), strategy.ScatterPdf(sample.direction, bsdf.pdf),
                                opening_pdf);
      }
      const float added = AddIfVisible(surface, sample.direction, sample.distance, light, pick);
      if (recorder_) recorder_->SampledLight(group, added, sample.direction);
    }

    if (float pick = choice.y; Happens(strategy.opening_rate, pick)) {
      float pdf;
      const float3 direction = strategy.region->openings->Sample(place, pdf);
      pdf *= strategy.opening_rate;
      const BsdfValue bsdf = EvaluateBsdf(space_.closures, surface.point, direction);
      if (!(bsdf.pdf > 0)) return;
      const float scatter_pdf = strategy.ScatterPdf(direction, bsdf.pdf);
      const float mis = PowerHeuristic(pdf, scatter_pdf, strategy.BackgroundPdf(direction));
      const float3 sky = scene_.lights.background().Radiance(direction, kRayToLight, space_.lights);
      const float added = AddIfVisible(surface, direction, kFarAway, sky * bsdf.value * (mis / pdf), pick);
      if (recorder_) recorder_->SampledOpening(added, direction, pdf + scatter_pdf);
    }
  }

  // Traces the shadow ray of a light sample. Returns as Add does.
  float AddIfVisible(const Surface& surface, float3 direction, float distance, float3 light, float pick) {
    const float brightness = reduce_max(light * throughput_);
    const float faint = recorder_ ? 0 : (IsFirst() ? kFaintFirstLight : kFaintLight) * noise_scale_;
    if (!(brightness > pick * faint)) return 0;
    light *= std::max(faint / brightness, 1.0f);

    PassedFaces passed;
    Ray shadow = SpawnRay(surface, direction, Ray::kOutside, passed);
    if (distance < kFarAway) {
      // From the ray's origin, which is off the surface, the same direction might end inside the light's own mesh.
      const float3 to_light = surface.point.position + direction * distance - shadow.origin;
      distance = len(to_light);
      shadow.direction = safe_normalize(to_light, direction);
    }
    shadow.far_distance = distance * 0.9999f;
    light *= Transmittance(scene_, shadow, passed, space_.lights);
    return is_zero(light) ? 0 : Add(light, bounces_ + 1);
  }

  bool GoThrough(const Surface& surface, float chance) {
    // Behind the last surface that is allowed, only what shines by itself is seen.
    const int surfaces_left = settings_.max_transparent_bounce - transparent_surfaces_++;
    if (surfaces_left < 0) return false;
    is_last_ |= surfaces_left == 0;
    throughput_ *= space_.closures.transparency / chance;
    passed_.GoThrough(surface.hit, surface.program, surface.point, ray_);
    return true;
  }

  // Takes the next direction from the BSDF or from the guide.
  bool Scatter(const Surface& surface, const Sampler::Points& random) {
    const ClosureList& closures = space_.closures;
    const float share = strategy_.guided_share;
    float2 place = random[kSampleBsdfDirection];
    BsdfSample sample;
    if (Happens(share, place.x)) {
      float guided_pdf;
      sample.outgoing = strategy_.region->scatter->Sample(place, guided_pdf);
      const BsdfValue bsdf = EvaluateBsdf(closures, surface.point, sample.outgoing);
      if (!(bsdf.pdf > 0)) return false;
      sample.pdf = bsdf.pdf;
      // The bounce counts as it would have if the BSDF had chosen this direction.
      const bool is_glossy = random[kSampleBsdfLobe].x * bsdf.pdf < bsdf.glossy_pdf;
      sample.ray = (is_glossy ? kRayGlossy : kRayDiffuse) | kRayReflection;
      pdf_ = strategy_.scatter_rate * mix(bsdf.pdf, guided_pdf, share);
      throughput_ *= bsdf.value / pdf_;
    } else {
      if (share > 0) place.x = (place.x - share) / (1 - share);
      if (!SampleBsdf(closures, surface.point, random[kSampleBsdfLobe].x, place, sample)) return false;
      pdf_ = sample.is_delta ? sample.pdf : strategy_.ScatterPdf(sample.outgoing, sample.pdf);
      throughput_ *= sample.weight * (sample.is_delta ? 1 / (strategy_.scatter_rate * (1 - share)) : sample.pdf / pdf_);
    }

    ray_ = SpawnRay(surface, sample.outgoing, ray_.inside, passed_);
    ray_kind_ = sample.ray;
    lit_distance_ = 0;
    traveled_ += surface.hit.distance;
    CountBounce(sample);
    if (recorder_) recorder_->Scattered(sample.outgoing, pdf_, sample.pdf);
    return true;
  }

  void CountBounce(const BsdfSample& sample) {
    ++bounces_;
    int& count = sample.ray & kRayTransmission ? transmissions_ : sample.ray & kRayDiffuse ? diffuse_ : glossy_;
    ++count;
    is_last_ = bounces_ > settings_.max_bounce || diffuse_ > settings_.max_diffuse_bounce ||
               glossy_ > settings_.max_glossy_bounce || transmissions_ > settings_.max_transmission_bounce;

    // What was spread out once can't become sharp again: rougher surfaces from then on save a lot of noise.
    min_pdf_ = std::min(min_pdf_, sample.pdf);
    const float blur = settings_.filter_glossy > 0 ? min_pdf_ * settings_.filter_glossy : 1;
    if (blur < 1) min_alpha_ = 0.5f * std::sqrt(1 - blur);
  }

  // The ray from a surface in a direction. Rays that graze a coarse, smooth mesh begin above its facets, which would
  // otherwise cast a staircase of shadows on each other.
  Ray SpawnRay(const Surface& surface, float3 direction, uint32_t inside, PassedFaces& passed) const {
    const ShadingPoint& point = surface.point;
    constexpr float kGrazing = 0.1f;
    Ray ray{.inside = inside};
    passed.Leave(surface.hit, surface.program, point, direction, ray);
    const float cosine = dot(point.geometric_normal, direction);
    if (point.is_curved && cosine < kGrazing) {
      ray.origin += scene_.surfaces.TerminatorOffset(surface.hit, point) * saturate(1 - cosine / kGrazing);
    }
    return ray;
  }

  float Footprint(float length) const {
    const float distance = scene_.data->camera.type == CameraType::kOrthographic ? 1 : traveled_ + length;
    return scene_.pixel_footprint * distance;
  }

  const RenderScene& scene_;
  const IntegratorData& settings_;
  const Guide& guide_;
  const Sampler& sampler_;
  ShadingSpace& space_;
  PathRecorder* const recorder_;  // of a training path

  Ray ray_;
  uint32_t ray_kind_ = kRayCamera;
  PassedFaces passed_;                                  // since the last scattering
  float lit_distance_ = 0;                              // up to which the lamps along the ray have counted
  float traveled_ = 0;                                  // before the last scattering
  Strategy strategy_;                                   // of the surface that scattered the ray
  float pdf_ = std::numeric_limits<float>::infinity();  // of its direction

  float3 throughput_{1, 1, 1};
  float noise_scale_ = 1;  // of the pixel
  float3 light_{};
  float see_through_ = 0;

  uint32_t surfaces_ = 0;
  int bounces_ = 0, diffuse_ = 0, glossy_ = 0, transmissions_ = 0, transparent_surfaces_ = 0;
  bool is_last_ = false;  // nothing but light may follow
  float min_pdf_ = std::numeric_limits<float>::infinity();
  float min_alpha_ = 0;
};

// A call costs more than most functions on the way of a path, so it is compiled as one. The large ones for lights are
// left out of it (gnu::noinline): a copy at each of their places crowds the processor's cache.
[[gnu::flatten, gnu::noinline]] float4 TracePath(const RenderScene& scene, const Guide& guide, const Sampler& sampler,
                                                 const Ray& ray, const Hit& hit, ShadingSpace& space,
                                                 PathRecorder* recorder) {
  return Path(scene, guide, sampler, space, recorder).Trace(ray, hit);
}

}  // namespace

void TakeSamples(const RenderScene& scene, const Guide& guide, const CameraSample* samples, int count,
                 ShadingSpace& space, float4* colors) {
  Ray rays[TracedGeometry::kPacket];
  for (int i = 0; i < count; ++i) rays[i] = CameraRay(scene.data->camera, samples[i].place, samples[i].lens);

  if (scene.data->film.pass != PassType::kCombined) {
    for (int i = 0; i < count; ++i) {
      const float3 color = SampleAov(scene, rays[i], samples[i].sampler, space);
      colors[i] = {color.x, color.y, color.z, 1};
    }
    return;
  }
  Hit hits[TracedGeometry::kPacket];
  scene.geometry->IntersectTogether(rays, count, kSeenByCamera, hits);
  scene.surfaces.Prefetch(hits, count);
  for (int i = 0; i < count; ++i)
    colors[i] = TracePath(scene, guide, samples[i].sampler, rays[i], hits[i], space, nullptr);
}

void TraceTrainingPath(const RenderScene& scene, const Guide& guide, const CameraSample& sample, ShadingSpace& space,
                       std::vector<PathVertex>& vertices) {
  const Ray ray = CameraRay(scene.data->camera, sample.place, sample.lens);
  Hit hit;
  if (!scene.geometry->Intersect(ray, kSeenByCamera, hit)) return;
  PathRecorder recorder(vertices);
  TracePath(scene, guide, sample.sampler, ray, hit, space, &recorder);
}

}  // namespace ccl

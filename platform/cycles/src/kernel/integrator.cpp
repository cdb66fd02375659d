#include "kernel/integrator.h"

#include <algorithm>

#include "kernel/aov.h"
#include "kernel/bsdf/bsdf.h"
#include "kernel/camera.h"
#include "kernel/geometry/ray_offset.h"
#include "svm/program.h"

namespace ccl {
namespace {

// Light samples that bring less than this are traced in proportion to what they bring.
constexpr float kFaintLight = 0.03f;

// Multiplies up what the surfaces between a place and a light let through.
class TintedShadow final : public HitFilter {
 public:
  TintedShadow(const RenderScene& scene, const Ray& ray, const PassedFaces& passed, ClosureList& scratch)
      : scene_(scene),
        ray_(ray),
        passed_(passed),
        scratch_(scratch),
        surfaces_left_(scene.data->integrator.max_transparent_bounce) {}

  bool LetsThrough(const Hit& hit) override {
    const ShaderProgram& program = scene_.ProgramOf(hit.instance, hit.triangle);
    if (passed_.Holds(hit, program)) return true;
    if (!program.has_transparency || surfaces_left_-- <= 0) return false;
    scene_.surfaces.ShadeThrough(ray_, hit, program, kRayShadow, hit.distance, scratch_);
    tint *= scratch_.transparency;
    return reduce_max(tint) > 1e-5f;
  }

  float3 tint{1, 1, 1};

 private:
  const RenderScene& scene_;
  const Ray& ray_;
  const PassedFaces& passed_;
  ClosureList& scratch_;
  int surfaces_left_;
};

float3 Transmittance(const RenderScene& scene, const Ray& ray, const PassedFaces& passed, ClosureList& scratch) {
  if (!scene.has_transparency && passed.IsEmpty()) {
    return make_float3(scene.geometry->IsOccluded(ray, kSeenByOthers) ? 0.0f : 1.0f);
  }
  TintedShadow shadow(scene, ray, passed, scratch);
  return scene.geometry->IsOccluded(ray, kSeenByOthers, &shadow) ? float3{0, 0, 0} : shadow.tint;
}

// Limits the sum of the channels to three times the clamp.
float3 Clamp(float3 light, float limit) {
  const float sum = reduce_add(light);
  return limit > 0 && sum > 3 * limit ? light * (3 * limit / sum) : light;
}

bool Transmits(const ClosureList& closures) {
  return std::any_of(closures.closures, closures.closures + closures.size, [](const Closure& closure) {
    const ClosureType type = closure.type;
    return type == ClosureType::kTranslucent || type == ClosureType::kRefraction || type == ClosureType::kGlass;
  });
}

// Unidirectional path tracing (Kajiya, 1986) with next-event estimation.
class Path {
 public:
  Path(const RenderScene& scene, const Sampler& sampler, ShadingSpace& space)
      : scene_(scene), settings_(scene.data->integrator), sampler_(sampler), space_(space) {}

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
  void Add(float3 light) {
    const bool is_direct = bounces_ <= 1;
    light = Clamp(throughput_ * light, is_direct ? settings_.clamp_direct : settings_.clamp_indirect);
    if (is_finite(light)) light_ += light;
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

  uint32_t Visibility() const { return bounces_ == 0 ? kSeenByCamera : kSeenByOthers; }

  // Takes the light where the ray ends and decides where it goes on. False at the end of the path.
  bool Step(bool has_hit, const Hit& hit) {
    Ray way = ray_;
    way.near_distance = lit_distance_;
    way.far_distance = lit_distance_ = has_hit ? hit.distance : kFarAway;
    const float3 lamps = scene_.lights.LampsAlong(way, Visibility(), from_, pdf_, space_.lights);
    if (!is_zero(lamps)) Add(lamps);

    if (!has_hit) {
      LeaveScene();
      return false;
    }

    const Sampler::Points random = sampler_.Get(++surfaces_);
    float2 choice = random[kSampleBsdfLobe];
    if (bounces_ > 0 && !is_last_) RussianRoulette(choice.y);

    const ShaderProgram& program = scene_.ProgramOf(hit.instance, hit.triangle);
    if (is_last_ && !program.has_transparency && !IsEmissive(program)) return false;
    ShadingPoint point = scene_.surfaces.Shade(ray_, hit, program, Footprint(hit.distance));
    point.ray = ray_kind_;
    point.ray_length = hit.distance;

    ClosureList& closures = space_.closures;
    closures.Clear();
    closures.wants_bsdf = !is_last_;
    closures.min_alpha = min_alpha_;
    EvaluateShader(program, point, closures);

    if (!is_zero(closures.emission)) {
      const float other =
          bounces_ > 0 && std::isfinite(pdf_) ? scene_.lights.TrianglePdf(from_, hit, ray_.direction) : 0;
      Add(closures.emission * PowerHeuristic(pdf_, other));
    }
    point.is_curved = dot(point.normal, point.geometric_normal) < 0.99999f && !Transmits(closures);
    if (closures.size > 0) NextEventEstimation(hit, program, point, random);
    return SampleNextRay(hit, program, point, choice, random[kSampleBsdfDirection]);
  }

  static bool IsEmissive(const ShaderProgram& program) {
    return !is_zero(program.mean_emission) || !is_zero(program.mean_emission_behind);
  }

  // Arvo and Kirk, 1990. Most paths that carry little are not scattered any further, and the others make up for them.
  // The light that they have already met, and what lies behind transparent surfaces, still counts for all. Under a
  // bright sky, which only scattered rays find, more of them are worth to go on; among many lights fewer are. What is
  // left of `pick` comes back evenly spread again.
  void RussianRoulette(float& pick) {
    const float patience =
        mix(scene_.lights.AreMany() ? 0.8f : 1.25f, 3.0f, std::min(scene_.lights.background().Mean(), 1.0f));
    const float chance = std::min(patience * reduce_max(throughput_), 1.0f);
    if (pick < chance) {
      pick /= chance;
      survival_ *= chance;
    } else {
      pick = (pick - chance) / (1 - chance);
      is_last_ = true;
    }
  }

  void LeaveScene() {
    const BackgroundData& background = scene_.data->background;
    if (bounces_ == 0 && background.transparent) {
      see_through_ = std::min(average(throughput_), 1.0f);
      return;
    }
    const float3 light = scene_.lights.background().Radiance(ray_.direction, ray_kind_, space_.lights);
    if (is_zero(light)) return;
    const float other = bounces_ > 0 && std::isfinite(pdf_) ? scene_.lights.BackgroundPdf(from_, ray_.direction) : 0;
    Add(light * PowerHeuristic(pdf_, other));
  }

  // Samples one light at the surface, weighted against the BSDF by multiple importance sampling (MIS; Veach and Guibas,
  // 1995).
  void NextEventEstimation(const Hit& hit, const ShaderProgram& program, const ShadingPoint& point,
                           const Sampler::Points& random) {
    const ClosureList& closures = space_.closures;
    const Receiver receiver = ReceiverAt(point);
    const float2 choice = random[kSampleLightChoice];
    LightSample sample;
    if (!scene_.lights.Sample(receiver, choice.x, random[kSampleLightPoint], space_.lights, sample)) return;
    const BsdfValue bsdf = EvaluateBsdf(closures, point, sample.direction);
    if (!(bsdf.pdf > 0)) return;
    float3 light = sample.light * bsdf.value / survival_;
    if (sample.pdf > 0) light *= PowerHeuristic(sample.pdf, bsdf.pdf);

    const float brightness = reduce_max(light * throughput_);
    if (!(brightness > 0)) return;
    if (brightness < kFaintLight) {
      if (choice.y * kFaintLight >= brightness) return;
      light *= kFaintLight / brightness;
    }

    PassedFaces passed;
    Ray shadow = SpawnRay(hit, program, point, sample.direction, Ray::kOutside, passed);
    if (point.is_curved && sample.distance < kFarAway) {
      // From another origin the same direction would end inside the light's own mesh.
      const float3 to_light = point.position + sample.direction * sample.distance - shadow.origin;
      sample.distance = len(to_light);
      shadow.direction = safe_normalize(to_light, sample.direction);
    }
    shadow.far_distance = sample.distance * 0.9999f;
    light *= Transmittance(scene_, shadow, passed, space_.lights);
    if (is_zero(light)) return;
    ++bounces_;
    Add(light);
    --bounces_;
  }

  bool SampleNextRay(const Hit& hit, const ShaderProgram& program, const ShadingPoint& point, float2 choice,
                     float2 place) {
    const ClosureList& closures = space_.closures;

    // Straight through, or on to scattering.
    const float transparency = average(closures.transparency);
    if (transparency > 0) {
      float opacity = 0;
      for (int i = 0; i < closures.size; ++i) opacity += closures.closures[i].sample_weight;
      const float chance = transparency / (transparency + opacity);
      if (choice.y < chance) {
        // Behind the last surface that is allowed, only what shines by itself is seen.
        const int surfaces_left = settings_.max_transparent_bounce - transparent_surfaces_++;
        if (surfaces_left < 0) return false;
        is_last_ |= surfaces_left == 0;
        throughput_ *= closures.transparency / chance;
        passed_.GoThrough(hit, program, point, ray_);
        return true;
      }
      choice.y = (choice.y - chance) / (1 - chance);
      throughput_ *= 1 / (1 - chance);
    }
    if (is_last_) return false;

    BsdfSample sample;
    if (!SampleBsdf(closures, point, choice.x, place, sample)) return false;
    throughput_ *= sample.weight / survival_;
    survival_ = 1;

    from_ = ReceiverAt(point);
    pdf_ = sample.pdf;
    ray_ = SpawnRay(hit, program, point, sample.outgoing, ray_.inside, passed_);
    ray_kind_ = sample.ray;
    lit_distance_ = 0;
    traveled_ += hit.distance;
    CountBounce(sample);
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

  Receiver ReceiverAt(const ShadingPoint& point) const {
    return {point.position, point.normal, Transmits(space_.closures)};
  }

  // The ray from a surface in a direction. Rays that graze a coarse, smooth mesh begin above its facets, which would
  // otherwise cast a staircase of shadows on each other.
  Ray SpawnRay(const Hit& hit, const ShaderProgram& program, const ShadingPoint& point, float3 direction,
               uint32_t inside, PassedFaces& passed) const {
    constexpr float kGrazing = 0.1f;
    Ray ray{.inside = inside};
    passed.Leave(hit, program, point, direction, ray);
    const float cosine = dot(point.geometric_normal, direction);
    if (point.is_curved && cosine < kGrazing) {
      ray.origin += scene_.surfaces.TerminatorOffset(hit, point) * saturate(1 - cosine / kGrazing);
    }
    return ray;
  }

  float Footprint(float length) const {
    const float distance = scene_.data->camera.type == CameraType::kOrthographic ? 1 : traveled_ + length;
    return scene_.pixel_footprint * distance;
  }

  const RenderScene& scene_;
  const IntegratorData& settings_;
  const Sampler& sampler_;
  ShadingSpace& space_;

  Ray ray_;
  uint32_t ray_kind_ = kRayCamera;
  PassedFaces passed_;                                  // since the last scattering
  float lit_distance_ = 0;                              // up to which the lamps along the ray have counted
  float traveled_ = 0;                                  // before the last scattering
  Receiver from_;                                       // where the ray was scattered
  float pdf_ = std::numeric_limits<float>::infinity();  // with which

  float3 throughput_{1, 1, 1};
  float survival_ = 1;  // chance that the path got this far, not yet made up for
  float3 light_{};
  float see_through_ = 0;

  uint32_t surfaces_ = 0;
  int bounces_ = 0, diffuse_ = 0, glossy_ = 0, transmissions_ = 0, transparent_surfaces_ = 0;
  bool is_last_ = false;  // nothing but light may follow
  float min_pdf_ = std::numeric_limits<float>::infinity();
  float min_alpha_ = 0;
};

}  // namespace

void TakeSamples(const RenderScene& scene, const CameraSample* samples, int count, ShadingSpace& space,
                 float4* colors) {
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
  for (int i = 0; i < count; ++i) colors[i] = Path(scene, samples[i].sampler, space).Trace(rays[i], hits[i]);
}

}  // namespace ccl

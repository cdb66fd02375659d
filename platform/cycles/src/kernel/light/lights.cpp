/*
 * Gathers the lamps, emissive mesh instances and background of a scene and picks points on them
 * for light sampling. The constructor puts distant lamps into the far group with the background,
 * and the other lamps ahead of the mesh instances in one emitter list under a light tree. Sampling
 * picks a light by its estimated worth to the receiver, then a direction towards it, and
 * multiplies both chances into one pdf. TrianglePdf and BackgroundPdf work out the same product
 * for what scattered rays found, so they have to change together with the sampling steps.
 */
#include "kernel/light/lights.h"

#include <algorithm>
#include <array>
#include <utility>

#include "svm/program.h"

namespace ccl {
namespace {

// Of a lamp that was chosen with some chance.
bool SampleChosenLamp(const Lamp& lamp, float chance, const Receiver& receiver, float2 u, ClosureList& scratch,
                      LightSample& sample) {
  LampPoint point;
  if (!SampleLamp(lamp, receiver, u, point)) return false;
  sample.direction = point.direction;
  sample.distance = point.distance;
  sample.pdf = point.pdf * chance;
  // A lamp without a size has a point pdf of 0, so its light is divided by the chance of the
  // choice alone, while sample.pdf stays 0.
  sample.light = LampRadiance(lamp, receiver.position, point, scratch) / (point.pdf > 0 ? sample.pdf : chance);
  return true;
}

// An order that comes from the lamps alone, whatever their numbers in the scene.
auto LooksOf(const Lamp& lamp) {
  const float3 position = lamp.position, axis = lamp.frame.z, radiance = lamp.radiance;
  return std::array{position.x, position.y, position.z, axis.x,     axis.y,
                    axis.z,     radiance.x, radiance.y, radiance.z, lamp.radius};
}

}  // namespace

Lights::Lights(const SceneData& scene, const Surfaces& surfaces, std::shared_ptr<const EnvironmentLight> background,
               const Lights* previous)
    : surfaces_(&surfaces), background_(std::move(background)) {
  for (const auto& program : scene.shaders) programs_.push_back(program.get());

  std::vector<std::pair<Lamp, Emitter>> lamps;
  for (const LightData& light : scene.lights) {
    if (light.visibility == 0 || light.shader >= programs_.size() || !programs_[light.shader]) continue;
    Lamp lamp;
    const Emitter emitter = MakeLamp(light, *programs_[light.shader], lamp);
    if (emitter.intensity > 0) lamps.emplace_back(lamp, emitter);
  }
  // Sorted by looks, lamps that merely changed places in the scene give the same emitters as
  // before, and the tree can be taken over below.
  std::ranges::stable_sort(lamps, {}, [](const auto& entry) { return LooksOf(entry.first); });
  for (const auto& [lamp, emitter] : lamps) {
    if (lamp.HasSize()) lamp_visibility_ |= lamp.visibility;
    if (lamp.type == LightType::kDistant) {
      distant_.push_back({lamp, emitter.intensity});
    } else {
      // Both vectors grow in step, so an emitter number below lamps_.size() is also the index of
      // its lamp. The mesh lights append their emitters after these.
      emitters_.push_back(emitter);
      lamps_.push_back(lamp);
    }
  }
  mesh_lights_ = MeshLights(scene, surfaces, previous ? &previous->mesh_lights_ : nullptr, emitters_);
  tree_ = previous && previous->emitters_ == emitters_ ? previous->tree_ : LightTree(emitters_);
  has_far_ = background_->IsSampled() || !distant_.empty();
}

float Lights::DistantLamp::Importance(const Receiver& receiver) const {
  const float cosine = dot(receiver.normal, lamp.frame.z);
  // Part of a light that is below the horizon may still be above it.
  const float radius = std::sqrt(2 * lamp.one_minus_cos);
  // For a small cone the radius is close to its angle: a one_minus_cos of 0.005 gives 0.1, so a
  // light with a cosine of -0.05 still counts with 0.05 of its irradiance.
  return irradiance * std::max((receiver.two_sided ? std::abs(cosine) : cosine) + radius, 0.0f);
}

float Lights::FarImportance(const Receiver& receiver) const {
  float sum = background_->Importance(receiver);
  for (const DistantLamp& distant : distant_) sum += distant.Importance(receiver);
  return sum;
}

bool Lights::Sample(LightGroup group, const Receiver& receiver, float pick, float2 u, ClosureList& scratch,
                    LightSample& sample) const {
  return group == kFarLights ? SampleFar(receiver, pick, u, scratch, sample)
                             : SampleNear(receiver, pick, u, scratch, sample);
}

bool Lights::SampleFar(const Receiver& receiver, float pick, float2 u, ClosureList& scratch,
                       LightSample& sample) const {
  const float sum = FarImportance(receiver);
  if (!(sum > 0)) return false;
  // Walks along the importances laid end to end. With lamps of 1 and 3 and a background of 4, a
  // pick of 0.25 becomes 2, passes the first lamp with 1 left and takes the second with a chance
  // of 3/8.
  pick *= sum;
  for (const DistantLamp& distant : distant_) {
    const float importance = distant.Importance(receiver);
    if (pick < importance) return SampleChosenLamp(distant.lamp, importance / sum, receiver, u, scratch, sample);
    pick -= importance;
  }

  // What the lamps leave over belongs to the background. If rounding leads here although its
  // importance is 0, the pdf is 0 and the sample is dropped.
  sample.pdf = background_->Sample(receiver, u, sample.direction) * background_->Importance(receiver) / sum;
  if (!(sample.pdf > 0)) return false;
  sample.distance = kFarAway;
  sample.light = background_->Radiance(sample.direction, kRayToLight, scratch) / sample.pdf;
  sample.is_background = true;
  return true;
}

bool Lights::SampleNear(const Receiver& receiver, float pick, float2 u, ClosureList& scratch,
                        LightSample& sample) const {
  const auto [emitter, chance] = tree_.Sample(receiver, pick);
  if (!(chance > 0)) return false;
  if (emitter < lamps_.size()) return SampleChosenLamp(lamps_[emitter], chance, receiver, u, scratch, sample);

  Hit hit;
  // Emitters behind the lamps are mesh instances, numbered from 0 in mesh_lights_.
  const auto number = static_cast<uint32_t>(emitter - lamps_.size());
  if (!mesh_lights_.Sample(number, receiver, pick, u, hit, sample.direction, sample.pdf)) return false;
  sample.pdf *= chance;
  sample.distance = hit.distance;
  const ShaderProgram& program = *programs_[surfaces_->FindShader(hit.instance, hit.triangle)];
  sample.light = surfaces_->Emission({receiver.position, sample.direction}, hit, program, scratch) / sample.pdf;
  return true;
}

float Lights::TrianglePdf(const Receiver& receiver, const Hit& hit, float3 direction) const {
  const uint32_t number = mesh_lights_.Find(hit.instance);
  if (number == MeshLights::kNone) return 0;
  // The tree counts lamps first, so the instance's number is shifted by them, the reverse of the
  // subtraction in SampleNear.
  const float chance = tree_.Probability(receiver, static_cast<uint32_t>(lamps_.size()) + number);
  return chance > 0 ? chance * mesh_lights_.Pdf(number, receiver, hit, direction) : 0;
}

float Lights::BackgroundPdf(const Receiver& receiver, float3 direction) const {
  const float importance = background_->Importance(receiver);
  // An importance above zero also makes the sum above zero, as no distant lamp counts less than
  // zero.
  return importance > 0 ? background_->Pdf(receiver, direction) * importance / FarImportance(receiver) : 0;
}

}  // namespace ccl

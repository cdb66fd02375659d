#include "kernel/light/lights.h"

#include <algorithm>

#include "svm/program.h"

namespace ccl {

Lights::Lights(const SceneData& scene, const Surfaces& surfaces, std::shared_ptr<const EnvironmentLight> background,
               const Lights* previous)
    : surfaces_(&surfaces), background_(std::move(background)) {
  for (const auto& program : scene.shaders) programs_.push_back(program.get());

  for (const LightData& light : scene.lights) {
    if (light.visibility == 0 || light.shader >= programs_.size() || !programs_[light.shader]) continue;
    Lamp lamp;
    const Emitter emitter = MakeLamp(light, *programs_[light.shader], lamp);
    if (!(emitter.intensity > 0)) continue;
    if (lamp.HasSize()) lamp_visibility_ |= lamp.visibility;
    if (lamp.type == LightType::kDistant) {
      distant_.push_back({lamp, emitter.intensity});
    } else {
      emitters_.push_back(emitter);
      lamps_.push_back(lamp);
    }
  }
  mesh_lights_ = MeshLights(scene, surfaces, previous ? &previous->mesh_lights_ : nullptr, emitters_);
  tree_ = previous && previous->emitters_ == emitters_ ? previous->tree_ : LightTree(emitters_);
  are_many_ = emitters_.size() >= 100;
}

float Lights::DistantLamp::Importance(const Receiver& receiver) const {
  const float cosine = dot(receiver.normal, lamp.frame.z);
  // Part of a light that is below the horizon may still be above it.
  const float radius = std::sqrt(2 * lamp.one_minus_cos);
  return irradiance * std::max((receiver.two_sided ? std::abs(cosine) : cosine) + radius, 0.0f);
}

Lights::Shares Lights::ShareOut(const Receiver& receiver) const {
  Shares shares{background_->Importance(receiver), 0, 0};
  for (const DistantLamp& distant : distant_) shares.distant += distant.Importance(receiver);
  // Without the others it doesn't matter how much the rest brings.
  if (!tree_.empty()) shares.local = shares.background + shares.distant > 0 ? tree_.Importance(receiver) : 1;
  return shares;
}

bool Lights::Sample(const Receiver& receiver, float pick, float2 u, ClosureList& scratch, LightSample& sample) const {
  const Shares shares = ShareOut(receiver);
  const float sum = shares.Sum();
  if (!(sum > 0)) return false;
  pick *= sum;

  if (pick < shares.background) {
    sample.pdf = background_->Sample(receiver, u, sample.direction) * shares.background / sum;
    if (!(sample.pdf > 0)) return false;
    sample.distance = kFarAway;
    sample.light = background_->Radiance(sample.direction, kRayToLight, scratch) / sample.pdf;
    return true;
  }
  pick -= shares.background;

  const Lamp* lamp = nullptr;
  float chance = 0;
  if (pick < shares.distant) {
    for (const DistantLamp& distant : distant_) {
      const float importance = distant.Importance(receiver);
      if (importance > 0) {
        lamp = &distant.lamp;
        chance = importance / sum;
      }
      if (pick < importance) break;
      pick -= importance;
    }
  } else {
    if (!(shares.local > 0)) return false;
    pick = std::min((pick - shares.distant) / shares.local, 0x1.fffffep-1f);
    const LightTree::Choice choice = tree_.Sample(receiver, pick);
    chance = choice.probability * shares.local / sum;
    if (!(chance > 0)) return false;

    if (choice.emitter >= lamps_.size()) {
      Hit hit;
      const auto number = static_cast<uint32_t>(choice.emitter - lamps_.size());
      if (!mesh_lights_.Sample(number, receiver, pick, u, hit, sample.direction, sample.pdf)) return false;
      sample.pdf *= chance;
      sample.distance = hit.distance;
      const ShaderProgram& program = *programs_[surfaces_->FindShader(hit.instance, hit.triangle)];
      sample.light = surfaces_->Emission({receiver.position, sample.direction}, hit, program, scratch) / sample.pdf;
      return true;
    }
    lamp = &lamps_[choice.emitter];
  }

  LampPoint point;
  if (!lamp || !SampleLamp(*lamp, receiver.position, u, point)) return false;
  sample.direction = point.direction;
  sample.distance = point.distance;
  sample.pdf = point.pdf * chance;
  sample.light = LampRadiance(*lamp, receiver.position, point, scratch) / (point.pdf > 0 ? sample.pdf : chance);
  return true;
}

float Lights::TrianglePdf(const Receiver& receiver, const Hit& hit, float3 direction) const {
  const uint32_t number = mesh_lights_.Find(hit.instance);
  if (number == MeshLights::kNone) return 0;
  const Shares shares = ShareOut(receiver);
  if (!(shares.local > 0)) return 0;
  const float chance =
      tree_.Probability(receiver, static_cast<uint32_t>(lamps_.size()) + number) * shares.local / shares.Sum();
  return chance > 0 ? chance * mesh_lights_.Pdf(number, receiver, hit, direction) : 0;
}

float Lights::BackgroundPdf(const Receiver& receiver, float3 direction) const {
  const Shares shares = ShareOut(receiver);
  if (!(shares.background > 0)) return 0;
  return background_->Pdf(receiver, direction) * shares.background / shares.Sum();
}

float3 Lights::LampsAlong(const Ray& ray, uint32_t visibility, const Receiver& receiver, float pdf,
                          ClosureList& scratch) const {
  float3 sum{};
  if (!(lamp_visibility_ & visibility)) return sum;
  const auto add = [&](const Lamp& lamp, auto chance) {
    LampPoint point;
    if (!(lamp.visibility & visibility) || !IntersectLamp(lamp, ray.origin, ray.direction, point)) return;
    if (point.distance <= ray.near_distance || point.distance > ray.far_distance) return;
    const float3 light = LampRadiance(lamp, ray.origin, point, scratch);
    if (!is_zero(light)) sum += light * PowerHeuristic(pdf, point.pdf * chance());
  };

  if (ray.far_distance >= kFarAway) {
    for (const DistantLamp& distant : distant_) {
      add(distant.lamp, [&] { return distant.Importance(receiver) / ShareOut(receiver).Sum(); });
    }
  }
  tree_.VisitAlong(ray.origin, ray.direction, [&](uint32_t emitter) {
    if (emitter >= lamps_.size()) return;
    add(lamps_[emitter], [&] {
      const Shares shares = ShareOut(receiver);
      return tree_.Probability(receiver, emitter) * shares.local / shares.Sum();
    });
  });
  return sum;
}

}  // namespace ccl

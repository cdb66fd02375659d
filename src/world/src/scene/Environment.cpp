/*
 * Manages the environment entity, whose data is either an image or a sky, and the sun of the
 * Nishita sky. A reset removes the old image and the linked sun light, installs the default sky
 * and then points its sun where SketchUp has it, if tracking is on.
 */
#include "world/scene/Environment.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "CreateEntityWith.h"
#include "cgmath/Angle.h"
#include "world/scene/Light.h"
#include "world/sketchup/SketchUpShadows.h"

namespace world {

namespace {

// Below it a vector has no direction to speak of.
constexpr float kMinimumLengthSquared = 1e-6f;

}  // namespace

EnvironmentData MakeDefaultEnvironment() { return {.type = EnvironmentType::kProceduralSky, .data = NishitaSky{}}; }

Entity CreateEnvironmentEntity(World& world, EnvironmentData environment) {
  return CreateEntityWith(world, std::move(environment));
}

void ResetEnvironment(World& world, Entity environment) {
  // Must precede the replacement below, because the image id is read from the old data.
  DeleteEnvironmentImage(world, environment);
  DeleteSketchUpLinkedSun(world);

  auto& data = environment.EmplaceOrReplace<EnvironmentData>(MakeDefaultEnvironment());
  // The default is a NishitaSky, which std::get relies on; it would throw for any other kind. The
  // sun is written straight into the stored component.
  ApplySketchUpSunIfTracked(world, std::get<NishitaSky>(data.data));
  environment.MarkDirty();
}

void DeleteEnvironmentImage(World& world, Entity environment) {
  const auto* texture = std::get_if<TextureEnvironment>(&environment.Get<EnvironmentData>().data);
  if (!texture) return;
  if (const auto image = world.GetByUUID(texture->image_id)) world.DeleteEntity(*image);
}

util::UUID GetEnvironmentDependencies(const World&, ConstEntity environment) {
  const auto* texture = std::get_if<TextureEnvironment>(&environment.Get<EnvironmentData>().data);
  return texture ? texture->image_id : util::UUID();
}

float GetNishitaHaze(const NishitaSky& sky) {
  // Inverts SetNishitaHaze from dust alone: a haze of 0.5 sets dust to 1.5, and the root of 1.5 /
  // 6 is 0.5 again. Dust above 6 reads as 1.
  return std::min(1.0f, std::sqrt(std::max(0.0f, sky.dust_density) / 6.0f));
}

void SetNishitaHaze(NishitaSky& sky, float haze) {
  haze = std::clamp(haze, 0.0f, 1.0f);
  sky.air_density = 0.3f + 2.2f * haze;
  sky.dust_density = 6.0f * haze * haze;
}

bool ApplyNishitaSunDirection(NishitaSky& sky, const cgmath::Vector3f& direction) {
  // Written as a negated comparison so that NaN is rejected too.
  if (!(cgmath::LengthSquared(direction) >= kMinimumLengthSquared)) return false;

  const cgmath::Vector3f d = cgmath::Normalize(direction);
  // Rounding can push z just past 1, where asin would return NaN.
  sky.sun_elevation_degrees = cgmath::RadiansToDegrees(std::asin(std::clamp(d.z, -1.0f, 1.0f)));

  // Measured clockwise from +y: +x gives 90 degrees, and -x gives -90, which wraps to 270.
  float rotation = 90.0f - cgmath::RadiansToDegrees(std::atan2(d.y, d.x));
  if (rotation < 0.0f) rotation += 360.0f;
  // A tiny negative angle plus 360 can round to exactly 360.
  if (rotation >= 360.0f) rotation -= 360.0f;
  sky.sun_rotation_degrees = rotation;
  return true;
}

bool ApplySketchUpSunIfTracked(const World& world, NishitaSky& sky) {
  const auto* tracking = world.ctx().find<SketchUpNishitaSunTracking>();
  const auto* shadows = world.ctx().find<SketchUpShadows>();
  // False leaves the sky's own sun as it was.
  if (!tracking || !tracking->enabled || !shadows) return false;

  return ApplyNishitaSunDirection(sky, GetSunDirection(*shadows));
}

}  // namespace world

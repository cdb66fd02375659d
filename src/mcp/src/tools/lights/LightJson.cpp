/*
 * Finds the light that an agent means and describes it in JSON. FindLight takes an id or a name,
 * and SummarizeLight gives the short form on which LightToJson builds the full one. The keys match
 * the arguments of set_light, so an answer can be sent back as arguments; the few that only
 * inform, such as placed_in, are dropped again by TakeBackLightSettings.
 */
#include "tools/lights/LightJson.h"

#include <algorithm>

#include "tools/Entities.h"
#include "tools/FieldSettings.h"
#include "world/scene/LightFields.h"
#include "world/scene/LightSelection.h"
#include "world/sketchup/SketchUpIds.h"

namespace mcp {
namespace {

// By the values of LightPlacement.
constexpr const char* kPlacementNames[] = {"Lumentide", "SketchUp", "SketchUp sun", "SketchUp environment sun"};

// Whether they are all the appearances of one light.
bool AreCopies(const world::World& world, const std::vector<util::UUID>& lights) {
  // Needs at least one light. The order doesn't matter but the number does: two named lights of a
  // linked group of three are no match.
  return std::ranges::is_permutation(lights, world::GetLinkedLightIds(world, lights.front()));
}

void WriteKind(const world::Light& light, json& answer) {
  std::visit([&](const auto& kind) { WriteFields(kind, answer); }, light.data);

  // These settings are written by hand, beside the ones that WriteFields takes care of.
  if (const auto* area = std::get_if<world::AreaLight>(&light.data)) {
    answer["shape"] = area->shape;
    answer["size"] = {{"width", Round(area->size.width)}, {"height", Round(area->size.height)}};
  }
  if (const auto* spot = std::get_if<world::SpotLight>(&light.data)) {
    answer["distribution"] = spot->distribution;
    if (const auto& profile = spot->ies_profile) {
      // A profile without a built-in id goes by its display name, which ResolveIesProfile can turn
      // back into the profile once RememberIesProfile has stored it.
      answer["ies_profile"] = profile->builtin_id.value_or(profile->display_name);
      answer["ies_profile_name"] = profile->display_name;
    }
  }
}

}  // namespace

// The suns are tested first, so one that also has a persistent id still counts as a sun.
LightPlacement GetLightPlacement(world::ConstEntity light) {
  if (light.Has<world::SketchUpSun>()) return LightPlacement::kSketchUpSun;
  if (light.Has<world::SketchUpEnvironmentLinkedSun>()) return LightPlacement::kSketchUpEnvironmentSun;
  return light.Has<world::SketchUpPersistentInstanceId>() ? LightPlacement::kSketchUp : LightPlacement::kLumentide;
}

cgmath::Vector3f GetLightDirection(world::LightType type, const world::LightToWorld& light_to_world) {
  // The third column is the light's own z axis. Under an identity transform a spot shines along
  // (0, 0, 1) and a directional light along (0, 0, -1). AimLight builds its matrix by the same
  // convention.
  const cgmath::Vector3f axis = Normalize(Column(light_to_world.transform.m, 2));
  return type == world::LightType::kDirectional ? -axis : axis;
}

json DescribeLightArgument() { return {"light", MakeStringSchema("The id of the light from get_scene, or its name.")}; }

world::Entity FindLight(world::World& world, const json& arguments) {
  const std::string key = arguments["light"];
  std::vector<util::UUID> named;
  for (const auto id : world.view<world::Light>()) {
    const world::Entity light = world.GetEntity(id);
    // An id wins at once, even if other lights were already collected because their name equals
    // the key.
    if (GetId(light) == key) return light;
    if (light.Get<world::Light>().name == key || GetEntityName(light) == key) named.push_back(light.Get<util::UUID>());
  }
  if (named.empty()) Fail("There's no light with the id or name '{}', get_scene lists them.", key);
  // Copies of one light share their settings, so a name that means exactly one such group isn't
  // ambiguous, and any of them will do.
  if (named.size() > 1 && !AreCopies(world, named)) {
    Fail("There are several lights named '{}', use the id of one from get_scene.", key);
  }
  return *world.GetByUUID(named.front());
}

json SummarizeLight(world::ConstEntity entity) {
  const auto& light = entity.Get<world::Light>();
  // The fallback is a name that FindLight accepts as well.
  return {
      {"id", GetId(entity)}, {"name", light.name.empty() ? GetEntityName(entity) : light.name}, {"type", light.type}};
}

json LightToJson(const world::World& world, world::ConstEntity entity) {
  const auto& light = entity.Get<world::Light>();
  json answer = SummarizeLight(entity);
  answer["placed_in"] = kPlacementNames[static_cast<int>(GetLightPlacement(entity))];
  answer["color_mode"] = light.mode;
  answer["color"] = ToJson(light.color);
  WriteFields(light, answer);
  WriteKind(light, answer);

  if (const auto* light_to_world = entity.TryGet<world::LightToWorld>()) {
    answer["position"] = ToJson(light_to_world->transform.t);
    // A Point light gets no direction, which CheckLightSettingsApply would refuse if it came back.
    if (light.type != world::LightType::kPoint) {
      answer["direction"] = ToJson(GetLightDirection(light.type, *light_to_world));
    }
  }
  // The count includes the light itself, so a light on its own gets no "copies".
  const std::size_t copies = world::GetLinkedLightIds(world, entity.Get<util::UUID>()).size();
  if (copies > 1) answer["copies"] = copies;
  return answer;
}

}  // namespace mcp

/*
 * Changes the settings of an existing light and, if position, direction or aim_at is given, its
 * place. TakeBack prepares the arguments so that an earlier answer about the light can be sent
 * back whole. SetLight then reads and checks all of them before its first change, so a call that
 * these checks refuse leaves the light as it was. The settings are applied here at once, while the
 * move of a SketchUp light goes through AskSketchUp.
 */
#include "tools/Schema.h"
#include "tools/TakeBack.h"
#include "tools/ToolSet.h"
#include "tools/Values.h"
#include "tools/lights/AskSketchUp.h"
#include "tools/lights/LightJson.h"
#include "tools/lights/LightSettings.h"
#include "world/World.h"
#include "world/sketchup/SketchUpIds.h"

namespace mcp {
namespace {

// Refuses both kinds of sun, and a SketchUp light when the context has no SketchUpLightRequests to
// pass the move on. Lumentide lights pass.
void CheckMovable(const world::World& world, LightPlacement placement) {
  if (placement == LightPlacement::kSketchUpSun || placement == LightPlacement::kSketchUpEnvironmentSun) {
    Refuse("The SketchUp sun follows the time and date of SketchUp's Shadows panel and can't be moved.");
  }
  if (placement == LightPlacement::kSketchUp && !world.ctx().contains<world::SketchUpLightRequests>()) {
    Refuse("This light can't be moved here.");
  }
}

std::optional<ToolOutcome> TakeBack(world::World& world, json& arguments) {
  TakeIdentity<world::Light>(world, arguments, "light");
  // A missing light, or one that isn't a string, is left alone here, since FindLight below needs a
  // usable key.
  if (!arguments.contains("light") || !arguments["light"].is_string()) return std::nullopt;

  const world::Entity light = FindLight(world, arguments);
  const json current = LightToJson(world, light);
  const std::string type = current["type"], given_type = TakeString(arguments, "type");
  // An answer sent back includes the type, so the light's own type is accepted: for a Spot light
  // 'Spot' passes and 'Area' is refused.
  if (!given_type.empty() && given_type != type) {
    Refuse("This is a {} light, and a light keeps its type. Place a {} light with place_light instead.", type,
           given_type);
  }
  // This key marks the arguments as an answer sent back. Without it nothing more is passed over,
  // so a setting that doesn't fit the light in an ordinary call still gets refused by SetLight.
  if (!arguments.contains("placed_in")) return std::nullopt;

  // Sent back with all the rest, the place is no wish to move the light.
  const LightPlacement placement = GetLightPlacement(light);
  // aim_at isn't passed over, so a call that aims the sun still ends in the refusal of
  // CheckMovable.
  if (placement == LightPlacement::kSketchUpSun || placement == LightPlacement::kSketchUpEnvironmentSun) {
    PassOver(arguments, {"position", "direction"});
  }
  // An unchanged name needs no loading of the profile. When no name is given, null is compared
  // with a string, which is never equal.
  if (arguments.value("ies_profile", json()) == current.value("ies_profile", "")) PassOver(arguments, {"ies_profile"});
  TakeBackLightSettings(arguments);
  PassOver(arguments, {"size"});
  // A position or direction equal to the current one is dropped too, so it doesn't count as a move
  // in SetLight.
  PassOverUnchanged(arguments, current);
  return std::nullopt;
}

ToolOutcome SetLight(world::World& world, const json& arguments) {
  const world::Entity light = FindLight(world, arguments);
  const world::LightType type = light.Get<world::Light>().type;
  const LightPlacement placement = GetLightPlacement(light);
  const bool moves = FindGiven(arguments, {"position", "direction", "aim_at"}).has_value();

  // Check everything.
  CheckLightSettingsApply(arguments, type);
  const LightSettings settings(world, arguments);
  if (moves) CheckMovable(world, placement);
  const auto* current = light.TryGet<world::LightToWorld>();
  // A light without a transform starts at the origin, shining straight down, and the given parts
  // then replace their half of it.
  cgmath::Affine3d transform = current ? current->transform : cgmath::Affine3d{AimLight(type, kStraightDown), {}};
  const auto position = ReadPoint(arguments, "position");
  if (position) transform.t = ToVector(*position);
  // Must follow the new position, because aim_at is seen from where the light will be. Moved to
  // {0, 0, 2} and aimed at {0, 0, 0}, it gets the direction {0, 0, -1}.
  const auto direction = GetRequestedDirection(arguments, cgmath::Point3f{} + transform.t);
  if (direction) transform.m = AimLight(type, *direction);

  // The settings are always ours; the place may be SketchUp's.
  const json previous = LightToJson(world, light);
  RememberIesProfile(world, light.Get<world::Light>());
  settings.ApplyToCopies(world, light);
  if (moves && placement == LightPlacement::kSketchUp) {
    // Position and direction are each sent only if the call asked for them, so a light that is
    // just turned sends no position.
    return AskSketchUp(world,
                       {.kind = world::SketchUpLightRequest::Kind::kMove,
                        .persistent_id = light.Get<world::SketchUpPersistentInstanceId>().Value(),
                        .position = position ? std::optional(transform.t) : std::nullopt,
                        .direction = direction},
                       [settings, previous](world::World& world, std::optional<world::Entity> moved) {
                         return settings.Answer(world, *moved, previous);
                       });
  }
  // Adds the transform if the light had none. Calls without a move leave the component untouched.
  if (moves) light.EmplaceOrReplace<world::LightToWorld>(transform);
  return settings.Answer(world, light, previous);
}

}  // namespace

// The schema asks for at least two properties, so naming the light without anything to change
// isn't enough.
Tool MakeSetLightTool() {
  return {
      .name = "set_light",
      .title = "Set Light",
      .description =
          "Changes a light like the light editor, and moves or turns it. Only the given settings change, and they must "
          "belong to the light type: get_light shows them. A light placed in SketchUp is moved in SketchUp, as a step "
          "the user can undo there. The SketchUp sun follows SketchUp's shadow settings and can't be moved. Returns "
          "the new and the previous settings: set the previous settings to undo a change of the settings.",
      .input_schema = MakeObjectSchema(WithLightProperties(json::object({DescribeLightArgument()})),
                                       {{"required", {"light"}}, {"minProperties", 2}}),
      .progress_label = "changing a light",
      .prepare = TakeBack,
      .handler = SetLight,
  };
}

}  // namespace mcp

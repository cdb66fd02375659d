/*
 * Removes the light that the arguments name and answers with its settings from before the removal.
 * Where the light was placed decides the way: the two kinds of sun are refused, a SketchUp light
 * is deleted through AskSketchUp, and a Lumentide light is deleted from the world directly.
 */
#include "tools/Schema.h"
#include "tools/ToolSet.h"
#include "tools/lights/AskSketchUp.h"
#include "tools/lights/LightJson.h"
#include "tools/lights/LightSettings.h"
#include "world/World.h"
#include "world/sketchup/SketchUpIds.h"

namespace mcp {
namespace {

ToolOutcome RemoveLight(world::World& world, const json& arguments) {
  const world::Entity light = FindLight(world, arguments);
  // The answer holds just the name of the profile, so the profile itself must be kept while the
  // light still has it.
  RememberIesProfile(world, light.Get<world::Light>());
  // Written before the deletion, because afterwards there is no light to read. The SketchUp
  // callback returns its own copy.
  const ToolResult removed = ToolResult::Json({{"removed", LightToJson(world, light)}});

  // The sun cases have no break and rely on Refuse leaving the function.
  switch (GetLightPlacement(light)) {
    case LightPlacement::kSketchUpSun:
      Refuse(
          "The SketchUp sun is there while 'Use SketchUp Sun for Directional Light' in the Lumentide menu is on, ask "
          "the user to turn it off.");
    case LightPlacement::kSketchUpEnvironmentSun:
      Refuse("This sun comes with the SketchUp environment, it goes when the environment no longer has one.");
    case LightPlacement::kSketchUp:
      if (!world.ctx().contains<world::SketchUpLightRequests>()) Refuse("This light can't be removed here.");
      return AskSketchUp(world,
                         {.kind = world::SketchUpLightRequest::Kind::kRemove,
                          .persistent_id = light.Get<world::SketchUpPersistentInstanceId>().Value()},
                         [removed](world::World&, std::optional<world::Entity>) { return removed; });
    case LightPlacement::kLumentide:
      world::DeleteLightEntity(world, light);
  }
  return removed;
}

}  // namespace

Tool MakeRemoveLightTool() {
  return {
      .name = "remove_light",
      .title = "Remove Light",
      .description =
          "Removes a light. A light placed in SketchUp is deleted there, as a step the user can undo. Returns the "
          "settings of the removed light, so place_light can bring it back. The SketchUp sun can't be removed: it's "
          "there while 'Use SketchUp Sun for Directional Light' is on.",
      .input_schema = MakeObjectSchema(json::object({DescribeLightArgument()}), {{"required", {"light"}}}),
      .progress_label = "removing a light",
      .handler = RemoveLight,
  };
}

}  // namespace mcp

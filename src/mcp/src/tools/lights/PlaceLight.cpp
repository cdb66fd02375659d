/*
 * Turns the arguments of a place_light call into a request for a new light and carries it out in
 * one of two ways. With SketchUpLightRequests in the world's context the request goes through
 * AskSketchUp, otherwise CreateLight builds the entity right here. Both ways end in the same
 * finish step, which resets the light, applies the settings and writes the answer. TakeBack
 * prepares the arguments of a removed light that comes back, and leaves its old id in the context
 * for PlaceLight.
 */
#include <utility>

#include "tools/Schema.h"
#include "tools/TakeBack.h"
#include "tools/ToolSet.h"
#include "tools/Values.h"
#include "tools/lights/AskSketchUp.h"
#include "tools/lights/LightSettings.h"
#include "world/Find.h"
#include "world/World.h"
#include "world/sketchup/SketchUpLights.h"

namespace mcp {
namespace {

constexpr cgmath::Size<float> kDefaultAreaSize{0.5f, 0.5f};  // metres
// Each side of an Area light may be from 1 cm to 100 m by the schema.
constexpr world::Range kAreaSideRange{0.01, 100};

world::SketchUpLightRequest ReadNewLight(const json& arguments) {
  world::SketchUpLightRequest light{.kind = world::SketchUpLightRequest::Kind::kAdd,
                                    .type = arguments["type"].get<world::LightType>(),
                                    .name = arguments.value("name", "")};
  // Checked before a light exists or SketchUp is asked, so a call refused here leaves nothing
  // behind.
  CheckLightSettingsApply(arguments, light.type);

  // The optional is read without a test because the schema lists position as required.
  const cgmath::Point3f position = *ReadPoint(arguments, "position");
  light.position = ToVector(position);
  // A Point light gets no direction in the request. The others get {0, 0, -1} unless direction or
  // aim_at is given.
  if (light.type != world::LightType::kPoint) {
    light.direction = GetRequestedDirection(arguments, position).value_or(kStraightDown);
  }
  // Without a size the field stays empty, and CreateLight falls back to 0.5 by 0.5 m.
  if (arguments.contains("size"))
    light.size = cgmath::Size<float>{arguments["size"]["width"], arguments["size"]["height"]};
  return light;
}

// What SketchUp would do for the request.
world::Entity CreateLight(world::World& world, const world::SketchUpLightRequest& request) {
  world::Light light;
  light.ChangeType(request.type);
  light.name = request.name.empty() ? fmt::format("{} Light", GetName(request.type)) : request.name;
  if (auto* area = std::get_if<world::AreaLight>(&light.data)) area->size = request.size.value_or(kDefaultAreaSize);

  // The fallback is needed here too, since a Point request arrives without a direction.
  const cgmath::Affine3d transform{AimLight(request.type, request.direction.value_or(kStraightDown)),
                                   *request.position};
  return world::CreateLightEntity(world, light.name, light, transform);
}

// In SketchUp, a new light that looks like another one begins with its settings.
void MakePlain(world::Entity entity, world::LightType type) {
  auto& light = entity.Get<world::Light>();
  // The exchange puts a default light in place and keeps the old one, from which only the name and
  // the size of an Area light are carried over.
  const world::Light before = std::exchange(light, {});
  light.ChangeType(type);
  light.name = before.name;
  world::SwitchLight(entity, true);
  const auto* placed_area = std::get_if<world::AreaLight>(&before.data);
  if (auto* area = std::get_if<world::AreaLight>(&light.data); area && placed_area) area->size = placed_area->size;
  entity.MarkDirty();
}

// Context value from TakeBack to PlaceLight: the id that the light had when it was removed.
struct ReturningLight {
  std::string id;
};

std::optional<ToolOutcome> TakeBack(world::World& world, json& arguments) {
  // A light that was brought back before has a new id, so an old id is first followed to the one
  // it has now.
  const std::string id = world.ctx().emplace<RenewedIds>().GetNewest(TakeString(arguments, "id"));
  for (const auto entity : world.view<world::Light>()) {
    if (GetId(world.GetEntity(entity)) == id) Refuse("The light with the id {} is still there.", id);
  }
  // Stored even when no id was given, and replaces any value already there. PlaceLight tests for
  // the empty id before it records a renewal.
  world.ctx().insert_or_assign(ReturningLight{id});
  TakeBackLightSettings(arguments);
  return std::nullopt;
}

ToolOutcome PlaceLight(world::World& world, const json& arguments) {
  const auto returning = world::TakeRequest<ReturningLight>(world);
  const world::SketchUpLightRequest request = ReadNewLight(arguments);
  // The settings are read here and not inside the lambda, so a profile that can't be loaded
  // refuses the call before there is a light. The lambda holds copies and doesn't depend on the
  // arguments later.
  const auto finish = [type = request.type, returning, settings = LightSettings(world, arguments)](
                          world::World& world, std::optional<world::Entity> light) {
    // Has to come before the settings are applied, as the reset would wipe them out.
    MakePlain(*light, type);
    settings.ApplyToCopies(world, *light);
    if (returning && !returning->id.empty()) {
      // If a light had the id A and comes back as B, this stores A -> B, so a later TakeBack that
      // is given A looks for B.
      world.ctx().emplace<RenewedIds>().by_old_id[returning->id] = GetId(*light);
    }
    return settings.Answer(world, *light);
  };
  if (world.ctx().contains<world::SketchUpLightRequests>()) return AskSketchUp(world, request, finish);
  return finish(world, CreateLight(world, request));
}

}  // namespace

Tool MakePlaceLightTool() {
  using enum world::LightType;
  // Position is required below but isn't described here: it comes with the settings that
  // WithLightProperties adds.
  const json properties = {
      {"type", MakeEnumSchema({kPoint, kSpot, kArea, kDirectional},
                              "Point shines in every direction like a bulb, Spot in a cone, Area from a rectangle or "
                              "ellipse like a softbox or a window, Directional from far away like the sun.")},
      {"name", MakeStringSchema("A name for the light, e.g. 'Reading Lamp'.")},
      {"size", MakeObjectSchema({{"width", MakeNumberSchema(kAreaSideRange, "Width in meters.")},
                                 {"height", MakeNumberSchema(kAreaSideRange, "Height in meters.")}},
                                {{"required", {"width", "height"}},
                                 {"description", "Size of an Area light, 0.5 by 0.5 m by default."}})},
  };
  return {
      .name = "place_light",
      .title = "Place Light",
      .description =
          "Places a new light, with the settings of set_light. In SketchUp the light becomes a Lumentide light "
          "component in the model, added as a step the user can undo, so it's saved with the model and can be moved "
          "there like any other. pick_point finds positions in the scene, e.g. the table to put a lamp above. Spot and "
          "Area lights shine down unless direction or aim_at says otherwise.",
      .input_schema = MakeObjectSchema(WithLightProperties(properties), {{"required", {"type", "position"}}}),
      .progress_label = "placing a light",
      .prepare = TakeBack,
      .handler = PlaceLight,
  };
}

}  // namespace mcp

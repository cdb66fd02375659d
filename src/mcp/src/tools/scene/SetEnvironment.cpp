/*
 * Changes the environment, which is a plain colour, an HDRI or a procedural sky, and describes it
 * as JSON. The environment holds its type beside a variant with the data of that type, and
 * overloads of ReadKind and WriteKind handle each alternative. TakeBack first trims arguments that
 * repeat an earlier answer. SetEnvironment then checks the call, records the previous state and
 * switches the type if needed, and ApplySettings writes the settings last, for an HDRI only once
 * its asset has been applied.
 */
#include "tools/Entities.h"
#include "tools/FieldSettings.h"
#include "tools/Presets.h"
#include "tools/SceneJson.h"
#include "tools/TakeBack.h"
#include "tools/ToolSet.h"
#include "tools/assets/Assets.h"
#include "world/images/ImageData.h"
#include "world/scene/EnvironmentFields.h"
#include "world/sketchup/SketchUpEnvironment.h"
#include "world/sketchup/SketchUpShadows.h"

namespace mcp {
namespace {

using world::EnvironmentData;
using world::EnvironmentType;
using world::NishitaSky;
using SunTracking = world::SketchUpNishitaSunTracking;
using EnvironmentTracking = world::SketchUpEnvironmentTracking;

// Agents give the altitude in kilometres.
constexpr float kMetresPerKilometre = 1000;

// The name is the `type` in the JSON, the phrase goes into messages. CheckSettings refuses the
// listed settings for the other types, so a new setting of one type belongs in its list.
struct TypeInfo {
  std::string_view name;
  std::string_view phrase;
  std::vector<std::string_view> settings;  // that no other type has
};

// By the values of EnvironmentType.
const TypeInfo kTypes[] = {
    {"Color", "a Color environment", {"color"}},
    {"HDRI", "an HDRI environment", {"hdri_rotation", "hdri"}},
    {"Sky",
     "a Sky environment",
     {"sky_preset", "haze", "ground", "ground_albedo", "sun_elevation", "sun_rotation", "sun_disk", "sun_size",
      "sun_intensity", "altitude", "air_density", "dust_density", "ozone_density"}},
};

// A new environment type needs its entry at the index of its value, or this reads the wrong one or
// past the end.
const TypeInfo& GetInfo(EnvironmentType type) { return kTypes[static_cast<std::size_t>(type)]; }

// Tracking that is missing from the context, as outside SketchUp, counts as off.
template <class Tracking>
bool IsOn(const world::World& world) {
  const auto* tracking = world.ctx().find<Tracking>();
  return tracking && tracking->enabled;
}

void WriteKind(const world::World&, const world::ColorEnvironment& color, json& answer) {
  WriteFields(color, answer);
  answer["color"] = ToJson(color.rgb);
}

// The `hdri` key is there even without an image, as an empty text. CollectNotes relies on it to
// tell that the previous environment was an HDRI.
void WriteKind(const world::World& world, const world::TextureEnvironment& hdri, json& answer) {
  WriteFields(hdri, answer);
  answer["hdri_rotation"] = Round(hdri.transform.rotation.z);
  answer["hdri"] = "";
  if (const auto* image = world::FindComponent<world::ImageData>(world, hdri.image_id)) {
    answer["hdri"] = image->GetCacheKey().GetFileName().ToString();
    // Only an image of the asset library gets an id. Its absence later means that the HDRI can't
    // be brought back.
    if (const auto id = GetHdriAssetId(world, image->GetCacheKey())) answer["hdri_id"] = *id;
  }
}

// Preset and haze aren't stored but worked out from the sky's values, so they follow each change
// of the densities.
void WriteKind(const world::World&, const NishitaSky& sky, json& answer) {
  WriteFields(sky, answer);
  answer["sky_preset"] = kSkyPresets.GetName(world::SkyPresets::Resolve(sky));
  answer["haze"] = Round(world::GetNishitaHaze(sky));
  // Replaces the metres that WriteFields may have written under the same key: 2000 is answered as
  // 2.
  answer["altitude"] = Round(sky.altitude / kMetresPerKilometre);
}

void ReadKind(const json& arguments, world::ColorEnvironment& color) {
  ReadFields(arguments, color);
  ReadIfGiven(arguments, "color", color.rgb);
}

void ReadKind(const json& arguments, world::TextureEnvironment& hdri) {
  ReadFields(arguments, hdri);
  // Only the rotation around the vertical axis is a setting, the other two stay as they are.
  ReadIfGiven(arguments, "hdri_rotation", hdri.transform.rotation.z);
}

// From the coarse to the fine, so that each overrides those before it.
void ReadKind(const json& arguments, NishitaSky& sky) {
  // Has to come first, as a preset sets several values at once. With sky_preset Hazy and
  // dust_density 3, the preset's density is replaced by 3 in ReadFields.
  world::SkyPresets::Apply(sky, kSkyPresets.Read(arguments, "sky_preset"));
  // Sets air and dust density together, so either of them given in the same call still wins below.
  if (arguments.contains("haze")) world::SetNishitaHaze(sky, arguments["haze"]);
  ReadFields(arguments, sky);
  // ReadFields has just stored the given kilometres as they are: 2 becomes 2000 here. Without the
  // check, an altitude already in metres would be multiplied again with each call.
  if (arguments.contains("altitude")) sky.altitude *= kMetresPerKilometre;
}

// By its preset.
bool SetsSunElevation(const json& arguments) {
  // Lets a preset that brings its own sun elevation be treated like sun_elevation itself.
  return world::SkyPresets::SetsSunElevation(kSkyPresets.Read(arguments, "sky_preset"));
}

// An answer names the file of an HDRI, and beside it the asset, if it is one; a wish names the asset as `hdri`.
void TakeBackHdri(const world::World& world, const json& current, json& arguments) {
  // Null stands for a key that isn't given, here and in the comparisons below.
  const json image = arguments.value("hdri", json()), asset = arguments.value("hdri_id", json());
  // Dropped first and `hdri` put back below only if the image has to be applied. `type` must stay
  // out, as ReadType refuses it beside `hdri`.
  PassOver(arguments, {"type", "hdri", "hdri_id"});

  // What isn't given counts as current, so a call with only one of the two keys is judged by that
  // one.
  const bool is_current_image = image.is_null() || image == current.value("hdri", json());
  const bool is_current_asset = asset.is_null() || asset == current.value("hdri_id", json());
  // The HDRI is in place already, so the remaining settings apply to it without loading it again,
  // which would also reset those not given. With no other settings left, the call goes on as a
  // wish for the image.
  if (current["type"] == "HDRI" && is_current_image && is_current_asset && !arguments.empty()) return;
  if (image.is_null() && asset.is_null()) Refuse("Give the id of an HDRI as hdri, find_hdris lists them.");

  // An answer pairs a file with its asset: "sunny.hdr" beside the id "sunny" has the same stem and
  // means that asset.
  const bool is_file_of_asset = image.is_string() && asset == util::Path(image).GetStem().ToString();
  // The asset wins if `hdri` is absent, the current file or the asset's own file. Otherwise `hdri`
  // is a new wish: "studio" beside a leftover id "sunny" picks "studio".
  arguments["hdri"] = !asset.is_null() && (is_current_image || is_file_of_asset) ? asset : image;
  // With these three keys it's a whole environment sent back. If it has no asset id, its `hdri` is
  // just a file name, which can't be applied unless it happens to be the id of an asset.
  if (asset.is_null() && HasAll(arguments, {"enabled", "transparent", "power"}) && !IsHdriAsset(world, image)) {
    Refuse("The HDRI {} was replaced and isn't from the asset library, so it can't be brought back with this tool.",
           ToText(image));
  }
}

std::optional<ToolOutcome> TakeBack(world::World& world, json& arguments) {
  const json current = GetEnvironment(world);
  // Compared here because TakeBackHdri drops `type`. A call without a type doesn't count as
  // keeping it.
  const bool keeps_type = arguments.value("type", json()) == current["type"];
  // Custom describes a sky that matches no preset, so there is nothing to apply.
  if (arguments.value("sky_preset", json()) == "Custom") PassOver(arguments, {"sky_preset"});

  // Sent back with all the rest, the sun's place is no wish to move it.
  if (arguments.contains("sketchup_sun_tracking") && IsOn<SunTracking>(world)) {
    // CheckSettings would refuse them while the sun follows SketchUp, and with them the whole
    // call.
    PassOver(arguments, {"sun_elevation", "sun_rotation"});
    // A preset like Sunset would be refused for the same reason. The single values of the sky in
    // the arguments still carry its look.
    if (SetsSunElevation(arguments)) PassOver(arguments, {"sky_preset"});
  }
  // Parts of the answer, but no settings of this tool. They go only now, as the check above needs
  // sketchup_sun_tracking to recognize a state sent back.
  PassOver(arguments, {"sketchup_sun_tracking", "sketchup_environment_tracking"});

  if (arguments.value("type", json()) == "HDRI") TakeBackHdri(world, current, arguments);
  // Together these three are taken as the sign of a whole environment sent back. A shorter call is
  // a plain wish and keeps its settings, even those that equal the current ones.
  if (HasAll(arguments, {"enabled", "transparent", "power"})) {
    // An HDRI that replaces another one begins with the defaults.
    if (keeps_type && !arguments.contains("hdri")) PassOverUnchanged(arguments, current);
    // A switch, but one that presets set, too.
    if (arguments.value("sun_disk", json()) == current.value("sun_disk", json())) PassOver(arguments, {"sun_disk"});
    // The densities of another state tell its haze better.
    if (FindGiven(arguments, {"air_density", "dust_density"})) PassOver(arguments, {"haze"});
  }
  return std::nullopt;
}

// The type that the call leaves.
EnvironmentType ReadType(const json& arguments, EnvironmentType current) {
  // An `hdri` decides the type on its own, and without either key the type stays.
  if (arguments.contains("hdri")) {
    if (arguments.contains("type")) Refuse("Leave out type with hdri, which makes the environment an HDRI.");
    return EnvironmentType::kTexture;
  }
  if (!arguments.contains("type")) return current;
  // The schema admits just Color and Sky here, so what isn't Sky is Color.
  return arguments["type"] == "Sky" ? EnvironmentType::kProceduralSky : EnvironmentType::kColor;
}

// Runs before the environment is changed, and against the type that the call leaves: a call may
// switch to Sky and set its haze at once.
void CheckSettings(const world::World& world, const json& arguments, EnvironmentType current, EnvironmentType target) {
  for (const TypeInfo& type : kTypes) {
    for (const std::string_view setting : type.settings) {
      // Compares addresses, which works because GetInfo returns a reference into the same table.
      if (&type == &GetInfo(target) || !arguments.contains(setting)) continue;
      // For haze on a Color environment this says "is", and "would be" if the same call switches
      // from a Sky to Color.
      Refuse("{} only applies to {}, and the environment {} {}.", setting, type.phrase,
             target == current ? "is" : "would be", GetInfo(target).phrase);
    }
  }

  // These settings reach this point only with a sky as the target, as the loop has refused them
  // for the other types.
  const bool moves_sun = FindGiven(arguments, {"sun_elevation", "sun_rotation"}) || SetsSunElevation(arguments);
  if (moves_sun && IsOn<SunTracking>(world)) {
    Refuse(
        "The sun follows the SketchUp sun, because 'Use SketchUp Sun for Sky' in the Lumentide menu is on. Set the "
        "time and date in SketchUp's Shadows panel instead, or ask the user to turn it off.");
  }
}

// Gathered before the change, because the old HDRI and its missing id are only known from
// `previous`.
std::vector<std::string> CollectNotes(const world::World& world, const json& arguments, const json& previous,
                                      EnvironmentType target) {
  std::vector<std::string> notes;
  // An HDRI stays only if the type remains and no new image is given. In all other cases the
  // previous one is lost.
  const bool keeps_hdri = target == EnvironmentType::kTexture && !arguments.contains("hdri");
  if (previous.contains("hdri") && !previous.contains("hdri_id") && !keeps_hdri) {
    notes.push_back(fmt::format(
        "The HDRI {} was replaced. It isn't from the asset library, so it can't be brought back with this tool.",
        previous["hdri"].get<std::string>()));
  }
  // Holds for each target type, since the SketchUp environment would replace a colour or a sky as
  // well.
  if (IsOn<EnvironmentTracking>(world)) {
    notes.push_back(
        "'Use SketchUp Environment for HDRI' is on, so the SketchUp environment replaces this one again when the user "
        "changes or switches the environment in SketchUp.");
  }
  if (IsOn<SunTracking>(world) && target == EnvironmentType::kProceduralSky) {
    notes.push_back(
        "The sun follows the SketchUp sun ('Use SketchUp Sun for Sky' is on), set its position with the time and date "
        "in SketchUp's Shadows panel.");
  }
  return notes;
}

// To a plain colour or a sky, with its defaults.
void SwitchType(world::World& world, world::Entity entity, EnvironmentType type) {
  // Before the data is replaced, which discards the image's id together with the old HDRI
  // settings.
  world::DeleteEnvironmentImage(world, entity);
  auto& environment = entity.Get<EnvironmentData>();
  // Type and data must change together: the JSON takes its type name from the one and its settings
  // from the other.
  environment.type = type;
  if (type == EnvironmentType::kColor) {
    environment.data = world::ColorEnvironment{};
  } else {
    // A new sky starts with the default sun, so a tracked one has to get SketchUp's position right
    // away.
    world::ApplySketchUpSunIfTracked(world, environment.data.emplace<NishitaSky>());
  }
}

// The first three parameters are bound by SetEnvironment. The world comes last, to be passed when
// the settings are finally applied.
ToolResult ApplySettings(const json& arguments, const json& previous, const std::vector<std::string>& notes,
                         world::World& world) {
  // An HDRI may have to be downloaded first, and the environment can be gone by then, so it's
  // looked up again.
  const auto entity = world::FindNewestEntity<EnvironmentData>(world);
  if (!entity) Fail("The environment was deleted.");

  auto& environment = entity->Get<EnvironmentData>();
  ReadFields(arguments, environment);
  // Goes by the data that is there now, so the switch of type or the new HDRI has to be in place
  // before.
  std::visit([&](auto& kind) { ReadKind(arguments, kind); }, environment.data);
  entity->MarkDirty();
  return AnswerWithNotes({{"environment", GetEnvironment(world)}, {"previous", previous}}, notes);
}

ToolOutcome SetEnvironment(world::World& world, const json& arguments) {
  // A world without environment settings gets the default ones, so there is always something to
  // change and report.
  const world::Entity entity = world::FindOrCreateSettings(world, world::MakeDefaultEnvironment());

  const EnvironmentType current = entity.Get<EnvironmentData>().type;
  const EnvironmentType target = ReadType(arguments, current);
  CheckSettings(world, arguments, current, target);

  // Must be taken before SwitchType or ApplyAsset, as both replace the old settings.
  const json previous = GetEnvironment(world);
  // bind_front copies the arguments, the previous state and the notes, so `finish` can outlive
  // this call.
  const auto finish =
      std::bind_front(ApplySettings, arguments, previous, CollectNotes(world, arguments, previous, target));
  // Hands over `finish`, so that power or hdri_rotation of the same call land on the new HDRI and
  // not on the old one.
  if (arguments.contains("hdri")) return ApplyAsset(world, entity, kHdriAssets, arguments["hdri"], finish);
  // Never reached with a switch to an HDRI: without `hdri`, ReadType returns that type only if
  // it's the current one.
  if (target != current) SwitchType(world, entity, target);
  return finish(world);
}

}  // namespace

// Takes the default environment as a fallback and, unlike SetEnvironment, creates nothing in the
// world.
json GetEnvironment(const world::World& world) {
  const EnvironmentData environment = GetSettings(world, world::MakeDefaultEnvironment());
  json answer = {{"type", GetInfo(environment.type).name}};
  WriteFields(environment, answer);
  std::visit([&](const auto& kind) { WriteKind(world, kind, answer); }, environment.data);

  // The key shows only where the context has this tracking. TakeBack takes its presence as the
  // sign of an answer sent back.
  if (world.ctx().contains<SunTracking>()) answer["sketchup_sun_tracking"] = IsOn<SunTracking>(world);
  if (world.ctx().contains<EnvironmentTracking>()) {
    answer["sketchup_environment_tracking"] = IsOn<EnvironmentTracking>(world);
  }
  return answer;
}

Tool MakeSetEnvironmentTool() {
  // Kept in metres like the stored altitude, so both limits are divided for the schema, which asks
  // for kilometres.
  const world::Range altitude = world::GetField(&NishitaSky::altitude).range;
  const json properties = {
      {"type", MakeEnumSchema({"Color", "Sky"},
                              "Switches the environment to a plain color or a procedural sky, starting from the "
                              "defaults of the new type. An HDRI can't be chosen with this tool yet.")},
      DescribeField(&EnvironmentData::enabled, "Whether the environment lights the scene and shows in the background."),
      DescribeField(&EnvironmentData::transparent,
                    "Shows the background as transparent, for compositing the render on another image. The environment "
                    "still lights the scene."),
      {"power", MakeNumberSchema(RoundToFloat(world::kEnvironmentPowerRange), "The brightness.")},
      {"color", MakeColorSchema("The color of a Color environment, in linear RGB.")},
      {"hdri", MakeStringSchema("The id of an HDRI of the asset library, from find_hdris, to make the environment. "
                                "It's downloaded first if needed, which can take a minute. Other HDRI settings of the "
                                "call (power, hdri_rotation) are applied to it.")},
      {"hdri_rotation", MakeNumberSchema(world::kHdriRotationRange,
                                         "Turns the HDRI around the vertical axis in degrees, e.g. to move its sun.")},
      {"sky_preset",
       MakeEnumSchema(kSkyPresets.names,
                      "Sets the sky to a preset, before the other settings of the call. Clear, Hazy, Overcast and "
                      "SoftLight set the weather and keep the sun position; GoldenHour, Sunset and BlueHour also set "
                      "the sun elevation, which isn't possible while the sky follows the SketchUp sun. All presets use "
                      "the default power 1.2: with auto exposure off, raise the exposure for the evening presets.")},
      {"haze", MakeNumberSchema(world::kHazeRange,
                                "How clear the air is, the Haze slider of the editor: 0 crystal clear and deep blue, 1 "
                                "very hazy. Sets air_density and dust_density together.")},
      DescribeField(&NishitaSky::sun_elevation_degrees,
                    "Height of the sun above the horizon in degrees: 0 is sunrise or sunset, 90 straight up, negative "
                    "values put it below the horizon (dusk)."),
      DescribeField(&NishitaSky::sun_rotation_degrees,
                    "Compass direction of the sun in degrees: 0 is north, 90 east, 180 south, 270 west."),
      DescribeField(&NishitaSky::sun_disk, "Whether the disk of the sun shows in the sky."),
      DescribeField(&NishitaSky::sun_size_degrees,
                    "Angular diameter of the sun disk in degrees, 0.53 is the real sun."),
      DescribeField(&NishitaSky::sun_intensity, "Brightness of the sun disk."),
      DescribeField(&NishitaSky::ground,
                    "Whether the sky shows a ground below the horizon, lit by the sun and the sky, instead of black. "
                    "It also lights the scene from below."),
      DescribeField(&NishitaSky::ground_albedo, "How much light the ground below the horizon reflects."),
      {"altitude", MakeNumberSchema({altitude.minimum / kMetresPerKilometre, altitude.maximum / kMetresPerKilometre},
                                    "Altitude of the viewer in km. Higher makes a thinner, darker sky.")},
      DescribeField(&NishitaSky::air_density, "Blue of the sky: higher values make a deeper blue."),
      DescribeField(&NishitaSky::dust_density, "Haze and the warm glow around the sun."),
      DescribeField(&NishitaSky::ozone_density, "Purple and pink tones, especially at sunset."),
  };
  // With TakeBack as `prepare`, the previous environment can be sent back whole, including keys
  // that the schema doesn't list, such as hdri_id.
  return {
      .name = "set_environment",
      .title = "Set Environment",
      .description =
          "Changes the environment, the light and background around the scene, like the Environment panel: a plain "
          "color, an HDRI or a procedural sky with a sun. Only the given settings change, and they must belong to the "
          "environment type: get_scene shows the current one under environment. Changing the environment restarts the "
          "render. Returns the new and the previous environment: the user can't undo a change, so set the previous "
          "settings to undo one. find_hdris finds the HDRIs of the asset library, the previous environment has the "
          "hdri_id of an HDRI from there. Another HDRI can't be brought back.",
      .input_schema = MakeObjectSchema(properties, {{"minProperties", 1}}),
      .progress_label = "changing the environment",
      .prepare = TakeBack,
      .handler = SetEnvironment,
  };
}

}  // namespace mcp

/*
 * Describes, checks and applies the settings that tools can change on a light.
 * CheckLightSettingsApply refuses settings that don't fit the light's type, the constructor of
 * LightSettings resolves the IES profile, ApplyToCopies writes to all linked copies, and Answer
 * reports the new state with notes. GetRequestedDirection and AimLight turn direction or aim_at
 * into a rotation. TakeBackLightSettings and RememberIesProfile let an agent send back what an
 * earlier answer told it.
 */
#include "tools/lights/LightSettings.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "resources/CustomIesProfile.h"
#include "resources/IesProfileCatalog.h"
#include "tools/FieldSettings.h"
#include "tools/TakeBack.h"
#include "tools/lights/LightJson.h"
#include "util/Path.h"
#include "world/World.h"
#include "world/scene/LightFields.h"
#include "world/scene/LightSelection.h"
#include "world/sketchup/SketchUpLights.h"

namespace mcp {
namespace {

using world::AreaLight;
using world::Light;
using world::LightType;
using world::SpotLight;

// In meters for aim_at. A `direction` is held to it as well, so [0, 0, 1e-7] is refused.
constexpr float kMinDirectionLength = 1e-6f;

// The kinds of light that have a setting of their own by this name. None for what a light has whatever its kind.
std::vector<std::string_view> GetKindsWith(std::string_view setting) {
  // These four aren't looked up in the field tables, so they have to be listed by hand, as do
  // further settings that Apply reads by name.
  if (setting == "distribution" || setting == "ies_profile") return {GetName(LightType::kSpot)};
  if (setting == "shape" || setting == "size") return {GetName(LightType::kArea)};

  std::vector<std::string_view> kinds;
  // The light passed in only serves to deduce Kind; its values aren't used.
  const auto add = [&]<class Kind>(const Kind&, LightType type) {
    const auto& fields = world::kFields<Kind>;
    if (std::ranges::count(fields, setting, &world::Field<Kind>::name) > 0) kinds.push_back(GetName(type));
  };
  add(AreaLight(), LightType::kArea);
  add(world::DirectionalLight(), LightType::kDirectional);
  add(world::PointLight(), LightType::kPoint);
  add(SpotLight(), LightType::kSpot);
  return kinds;
}

// The catalog is written into the text when the schema is made, so agents learn the ids without a
// further call.
std::string DescribeIesProfiles() {
  std::string text =
      "The IES profile of a Spot light, which also makes its distribution IES: the id of a built-in profile, or the "
      "absolute path of an .ies file of a manufacturer. The built-in profiles are:";
  for (const auto& builtin : resources::GetBuiltinIesProfileCatalog()) {
    text += fmt::format(" {} ({}: {})", builtin.id, builtin.profile.display_name, builtin.description);
  }
  return text;
}

// Context value.
struct AnsweredIesProfiles {
  // Profiles from earlier answers by display name, for which there may be no path to load them
  // from again.
  std::unordered_map<std::string, world::IesProfile> by_name;
};

std::optional<world::IesProfile> ResolveIesProfile(const world::World& world, const json& arguments) {
  if (!arguments.contains("ies_profile")) return std::nullopt;
  // A missing distribution counts as IES and passes, so only an explicit other value is refused.
  if (arguments.value("distribution", "IES") != "IES") {
    Refuse("ies_profile makes the distribution IES, leave out distribution Cone.");
  }

  const std::string name = arguments["ies_profile"];
  // Built-in ids come first, then remembered names, then files. A remembered name is usually no
  // absolute path, so the path check below would refuse it if it came earlier.
  if (const auto* builtin = resources::FindBuiltinIesProfile(name)) return builtin->profile;
  if (const auto* answered = world.ctx().find<AnsweredIesProfiles>()) {
    if (const auto found = answered->by_name.find(name); found != answered->by_name.end()) return found->second;
  }
  if (!util::Path(name).HasRootDirectory()) {
    Refuse("'{}' is no built-in IES profile and no absolute path of an .ies file.", name);
  }
  auto [profile, status] = resources::LoadCustomIesProfile(name);
  if (!profile) Refuse("The IES profile {} can't be used: {}", name, status.message);
  // The move is spelled out because a structured binding isn't moved from implicitly on return.
  return std::move(profile);
}

// Covers settings that were accepted but have no visible effect at present. It judges by the light
// as it is now, so it has to run after the settings are applied: a call that sets both temperature
// and color_mode Temperature gets no note about the temperature.
std::vector<std::string> CollectLightNotes(const json& arguments, world::ConstEntity entity) {
  const auto& light = entity.Get<Light>();
  std::vector<std::string> notes;
  if (const auto* spot = std::get_if<SpotLight>(&light.data)) {
    const bool is_ies = spot->distribution == world::SpotLightDistribution::kIES;
    if (is_ies && arguments.contains("intensity")) {
      notes.push_back("This spot uses an IES profile, whose brightness is ies_strength, not intensity.");
    }
    if (!is_ies && arguments.contains("ies_strength")) {
      notes.push_back("ies_strength only applies to a spot with an IES profile, this one is a cone, use intensity.");
    }
  }
  if (arguments.contains("temperature") && light.mode == world::LightMode::kColor) {
    notes.push_back("temperature only applies with color_mode Temperature, this light uses its color.");
  }
  if (arguments.contains("color") && light.mode == world::LightMode::kTemperature) {
    notes.push_back("color only applies with color_mode Color, this light uses its temperature.");
  }
  if (entity.Has<world::HiddenByHost>()) {
    notes.push_back("This light is hidden in SketchUp, it shines when it's shown there.");
  }
  if (GetLightPlacement(entity) == LightPlacement::kSketchUpEnvironmentSun) {
    notes.push_back("This sun comes with the SketchUp environment, which resets it when the environment changes.");
  }
  return notes;
}

}  // namespace

json WithLightProperties(json properties) {
  // Adds to the properties that the caller brought along, and replaces those of the same name. The
  // keys written out here must stay the ones that Apply, ResolveIesProfile and
  // GetRequestedDirection read.
  properties.update({
      DescribeField(&Light::enabled, "Whether the light is on."),
      {"color_mode", MakeEnumSchema({world::LightMode::kTemperature, world::LightMode::kColor},
                                    "Whether the light's color comes from temperature or from color.")},
      DescribeField(&Light::temperature, "Color temperature in Kelvin: 2700 a warm bulb, 4000 neutral, 5600 daylight."),
      {"color", MakeColorSchema("The color of the light in linear RGB, with color_mode Color.")},
      DescribeField(&SpotLight::intensity,
                    "Power in Watt, like the light editor. A Directional light's intensity is its irradiance: 10 is a "
                    "bright sun."),
      DescribeField(&SpotLight::radius, "Size of a Point or Spot light in meters: larger gives softer shadows."),
      DescribeField(&SpotLight::cone_angle_degrees, "Half the opening angle of a Spot light's cone in degrees."),
      DescribeField(&SpotLight::falloff, "How soft the edge of a Spot light's cone is."),
      DescribeField(&SpotLight::ies_strength, "Brightness of a Spot light with an IES profile."),
      {"distribution",
       MakeEnumSchema<world::SpotLightDistribution>(
           "How a Spot light spreads its light: a Cone with cone_angle and falloff, or the measured beam of "
           "a real fixture from an IES profile, with ies_profile and ies_strength.")},
      {"ies_profile", MakeStringSchema(DescribeIesProfiles())},
      DescribeField(&world::DirectionalLight::angle_degrees,
                    "Angular size of a Directional light in degrees: 0.53 is the sun, larger softens the shadows."),
      DescribeField(&AreaLight::normalize, "Keeps an Area light's power the same when its size changes."),
      {"shape", MakeEnumSchema({AreaLight::Shape::kRectangle, AreaLight::Shape::kEllipse}, "Shape of an Area light.")},
      DescribeField(&AreaLight::spread_degrees,
                    "How widely an Area light spreads its light in degrees, 180 is diffuse."),
      {"position", MakeNumberArraySchema("Where the light is, in meters in model space (Z is up).")},
      {"direction",
       MakeNumberArraySchema(
           "The direction the light shines in, for Spot, Area and Directional lights, e.g. [0, 0, -1] shines down.")},
      {"aim_at", MakeNumberArraySchema("A point in meters the light shines at, instead of direction.")},
  });
  return properties;
}

void CheckLightSettingsApply(const json& arguments, LightType type) {
  for (const auto& [setting, value] : arguments.items()) {
    const auto kinds = GetKindsWith(setting);
    // An empty list means that no kind claims the setting, so it passes for each type. "shape"
    // yields only Area and is refused for a Spot light.
    if (!kinds.empty() && std::ranges::count(kinds, GetName(type)) == 0) {
      Refuse("{} doesn't apply to a {} light, only to {}.", setting, GetName(type), fmt::join(kinds, ", "));
    }
  }
  if (type == LightType::kPoint && FindGiven(arguments, {"direction", "aim_at"})) {
    Refuse("A Point light shines in every direction, leave out direction and aim_at.");
  }
  // Has to be refused here, since GetRequestedDirection would quietly take direction and ignore
  // aim_at.
  if (arguments.contains("direction") && arguments.contains("aim_at")) {
    Refuse("Give either direction or aim_at, not both.");
  }
}

// Empty when neither argument is given, so the caller can keep the present direction. `position`
// matters only for aim_at.
std::optional<cgmath::Vector3f> GetRequestedDirection(const json& arguments, const cgmath::Point3f& position) {
  const auto given = FindGiven(arguments, {"direction", "aim_at"});
  if (!given) return std::nullopt;

  // A direction is treated as a point seen from the origin, so both arguments go through the same
  // normalization. A direction of [0, 0, -5] gives (0, 0, -1), and so does aim_at [0, 0, 0] from a
  // light at (0, 0, 3).
  const cgmath::Point3f from = given == "aim_at" ? position : cgmath::Point3f{};
  const auto direction = GetDirection(from, *ReadPoint(arguments, *given), kMinDirectionLength);
  if (!direction) Refuse("The direction has no length, e.g. aim_at is the position.");
  return direction;
}

// Builds a rotation whose third column is the axis that GetLightDirection reads back. The
// direction must be a unit vector. The turn around that axis is left to the construction, so an
// Area light's earlier roll isn't kept.
cgmath::Matrix3x3 AimLight(LightType type, const cgmath::Vector3f& direction) {
  if (type == LightType::kPoint) return cgmath::kIdentity3x3;

  // Duff et al., "Building an Orthonormal Basis, Revisited", 2017.
  const cgmath::Vector3f n = type == LightType::kDirectional ? -direction : direction;
  // Taking the sign of n.z keeps the divisor at a magnitude of at least 1, also for a light that
  // points straight down. For a spot with n = (0, 0, -1), sign is -1, a is 0.5 and b is 0, which
  // gives the columns (1, 0, 0), (0, -1, 0) and (0, 0, -1).
  const float sign = std::copysign(1.0f, n.z);
  const float a = -1 / (sign + n.z);
  const float b = n.x * n.y * a;
  return cgmath::FromColumns({1 + sign * n.x * n.x * a, sign * b, -sign * n.x}, {b, sign + n.y * n.y * a, -n.y}, n);
}

// Arguments with placed_in are taken for an answer of LightToJson that was sent back; others stay
// as they are. The keys that only inform are passed over. For a cone the profile goes too, because
// ResolveIesProfile refuses ies_profile together with Cone.
void TakeBackLightSettings(json& arguments) {
  if (!arguments.contains("placed_in")) return;
  PassOver(arguments, {"placed_in", "copies", "ies_profile_name"});
  // A cone may have kept the profile that it had before.
  if (arguments.value("distribution", json()) == "Cone") PassOver(arguments, {"ies_profile"});
}

void RememberIesProfile(world::World& world, const world::Light& light) {
  const auto* spot = std::get_if<SpotLight>(&light.data);
  // Built-in profiles are left out, as their id is enough to find them again.
  if (!spot || !spot->ies_profile || spot->ies_profile->builtin_id) return;
  // Keyed by what LightToJson shows as ies_profile. A later profile with the same display name
  // replaces the earlier one.
  world.ctx().emplace<AnsweredIesProfiles>().by_name[spot->ies_profile->display_name] = *spot->ies_profile;
}

// Resolving the profile here means that an unusable one refuses the call before Apply has touched
// a light, and that a file is loaded once however many copies there are.
LightSettings::LightSettings(const world::World& world, const json& arguments)
    : arguments_(arguments), ies_profile_(ResolveIesProfile(world, arguments)) {}

void LightSettings::ApplyToCopies(world::World& world, world::ConstEntity light) const {
  // Each linked copy holds its own Light, so the settings are written to every one of them to keep
  // them alike.
  for (const util::UUID id : world::GetLinkedLightIds(world, light.Get<util::UUID>())) {
    const world::Entity copy = *world.GetByUUID(id);
    Apply(copy.Get<Light>());
    // Runs after Apply, which has already stored the new value in the copy that is read here.
    if (arguments_.contains("enabled")) world::SwitchLight(copy, copy.Get<Light>().enabled);
    copy.MarkDirty();
  }
}

// Changes only what the arguments name and leaves the kind of light as it is. Settings of another
// kind are skipped here without a word; refusing them is up to CheckLightSettingsApply.
void LightSettings::Apply(Light& light) const {
  ReadFields(arguments_, light);
  ReadIfGiven(arguments_, "color_mode", light.mode);
  ReadIfGiven(arguments_, "color", light.color);
  // Reads into whichever kind the light holds, by that kind's own field table.
  std::visit([&](auto& kind) { ReadFields(arguments_, kind); }, light.data);

  if (auto* area = std::get_if<AreaLight>(&light.data)) ReadIfGiven(arguments_, "shape", area->shape);
  if (auto* spot = std::get_if<SpotLight>(&light.data)) {
    ReadIfGiven(arguments_, "distribution", spot->distribution);
    // Comes after the distribution was read, because a given profile decides it: naming one turns
    // a cone into an IES spot.
    if (ies_profile_) {
      spot->ies_profile = ies_profile_;
      spot->distribution = world::SpotLightDistribution::kIES;
    } else if (spot->distribution == world::SpotLightDistribution::kIES && !spot->ies_profile) {
      // A spot switched to IES without a profile gets the default one, so it doesn't end up with
      // nothing to shine by. A profile that it kept from before is used again instead.
      spot->ies_profile = resources::GetDefaultBuiltinIesProfile().profile;
    }
  }
}

// Shows the light as it is at this moment, so it belongs after ApplyToCopies. A null `previous` is
// left out of the answer.
ToolResult LightSettings::Answer(const world::World& world, world::ConstEntity light, const json& previous) const {
  json answer = {{"light", LightToJson(world, light)}};
  if (!previous.is_null()) answer["previous"] = previous;
  return AnswerWithNotes(std::move(answer), CollectLightNotes(arguments_, light));
}

}  // namespace mcp

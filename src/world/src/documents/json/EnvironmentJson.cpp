/*
 * Converts environments to and from JSON. The kind, held in a variant, is written as a type name
 * with its members, beside settings that all kinds share. Reading takes the shared settings first
 * and then the kind, and it also accepts a power that stands beside the kind instead of among its
 * members. The sky has two more levels of nesting, which are built and searched separately.
 */
#include <optional>
#include <stdexcept>

#include "documents/json/KindJson.h"
#include "world/documents/Json.h"

namespace world {

namespace {

using EnvironmentKind = decltype(EnvironmentData::data);

// Both written and compared on reading: with another value, skies in existing documents would be
// read as default ones.
constexpr const char* kSkyModel = "Nishita";

nlohmann::json WriteData(const ColorEnvironment& color) { return color; }
nlohmann::json WriteData(const TextureEnvironment& texture) { return texture; }
// There was to be more than one model of the sky: its members stand two levels deeper.
nlohmann::json WriteData(const NishitaSky& sky) {
  // With the level that to_json adds, the members stand in data.data.data of the environment,
  // counted from its own "data".
  return {{"sky_type", kSkyModel}, {"data", WriteKind(kSkyModel, sky)}};
}

// The members of the sky, or null when they aren't where they are written.
const nlohmann::json* FindSky(const nlohmann::json& data) {
  // `data` is the object that WriteData returns for a sky, so its "data" holds the model's type
  // and members.
  if (!data.is_object() || !data.contains("data")) return nullptr;
  const nlohmann::json& model = data["data"];
  if (!model.is_object() || !model.contains("data") || model.value("type", "") != kSkyModel) return nullptr;
  return &model["data"];
}

// Older documents hold the power beside the kind.
void ApplyLegacyPower(const nlohmann::json* members, float power, EnvironmentKind& environment) {
  // A power among the kind's own members wins. Without members the sky is a default one and keeps
  // its default power.
  if (!members || members->contains("power")) return;
  std::visit([&](auto& kind) { kind.power = power; }, environment);
}

// The "type" inside `json` picks the alternative, not the one among the shared settings.
void ReadData(const nlohmann::json& json, std::optional<float> legacy_power, EnvironmentKind& environment) {
  if (!json.is_object() || !json.contains("type")) {
    throw std::invalid_argument("Missing 'type' field in environment JSON");
  }
  const auto type = json.at("type").get<EnvironmentType>();
  const nlohmann::json* members = &json.at("data");
  if (type == EnvironmentType::kProceduralSky) {
    members = FindSky(*members);
    // A sky whose members can't be found becomes a default sky instead of an error.
    environment = members ? members->get<NishitaSky>() : NishitaSky{};
  } else {
    // The type serves as an index here, so the enum's values must follow the order of the
    // variant's alternatives.
    ReadKind(*members, static_cast<std::size_t>(type), environment);
  }
  // Has to come last, because the assignments above replace the whole alternative, its power
  // included.
  if (legacy_power) ApplyLegacyPower(members, *legacy_power, environment);
}

EnvironmentKind MakeDefault(EnvironmentType type) {
  switch (type) {
    case EnvironmentType::kColor:
      return ColorEnvironment{};
    case EnvironmentType::kTexture:
      return TextureEnvironment{};
    case EnvironmentType::kProceduralSky:
      return NishitaSky{};
  }
  // Reached only by a value outside the enum; it gives the variant's first alternative.
  return {};
}

// The members that stand beside the kind.
struct EnvironmentSettings {
  bool enabled = true;
  EnvironmentType type = EnvironmentType::kColor;
  bool transparent = false;
  // Empty stands for no power beside the kind, which differs from a power of 0.
  std::optional<float> power;
};

constexpr auto JsonFields(const EnvironmentSettings&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"enabled", &EnvironmentSettings::enabled},
      JsonField{"type", &EnvironmentSettings::type},
      JsonField{"transparent", &EnvironmentSettings::transparent},
      JsonField{"power", &EnvironmentSettings::power},
  };
}

}  // namespace

void to_json(nlohmann::json& json, const EnvironmentData& environment) {
  const auto data = std::visit([](const auto& kind) { return WriteData(kind); }, environment.data);
  json = {{"enabled", environment.enabled},
          {"type", environment.type},
          {"data", WriteKind(GetName(EnvironmentType(environment.data.index())), data)},
          {"transparent", environment.transparent}};
}

void from_json(const nlohmann::json& json, EnvironmentData& environment) {
  EnvironmentSettings settings;
  util::ReadStrict(json, settings);
  environment.enabled = settings.enabled;
  environment.type = settings.type;
  environment.transparent = settings.transparent;

  if (const auto data = json.find("data"); data != json.end()) {
    ReadData(*data, settings.power, environment.data);
  } else {
    // Without "data", the shared "type" alone decides which kind is made, with its default
    // members.
    environment.data = MakeDefault(settings.type);
  }
}

void from_json(const nlohmann::json& json, NishitaSky& sky) { util::ReadStrict(json, sky); }

}  // namespace world

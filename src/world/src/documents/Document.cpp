#include "documents/Document.h"

#include <spdlog/spdlog.h>

#include <optional>
#include <utility>
#include <vector>

#include "config/AppGlobals.h"
#include "util/JsonNumber.h"
#include "world/documents/KeyName.h"
#include "world/materials/LegacyMaterial.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"

namespace world {

namespace {

constexpr const char* kVersion = "lumentide_version";
constexpr const char* kEntities = "entities";

// Names come from files and from the host, in any encoding.
constexpr auto kReplaceInvalidText = nlohmann::json::error_handler_t::replace;

std::optional<nlohmann::json> Parse(const std::string& text) {
  try {
    return nlohmann::json::parse(text);
  } catch (const nlohmann::json::exception& error) {
    spdlog::error("Failed to parse JSON: {}", error.what());
    return std::nullopt;
  }
}

std::optional<util::UUID> ReadUuid(const nlohmann::json& entity) {
  constexpr const char* kKey = KeyName<util::UUID>::value;
  if (!entity.is_object() || !entity.contains(kKey)) return std::nullopt;
  const auto uuid = entity[kKey].get<util::UUID>();
  return uuid == util::UUID(0) ? std::nullopt : std::optional(uuid);
}

// The tints of PBR materials were single values once.
void ConvertTint(World& world, util::UUID texture_id) {
  const auto entity = world.GetByUUID(texture_id);
  Texture* texture = entity ? entity->TryGet<Texture>() : nullptr;
  const auto* constant = texture ? std::get_if<FloatConstantTexture>(&texture->data) : nullptr;
  if (!constant) return;

  const float value = constant->value;
  *texture = ConstantTexture{{value, value, value}};
  entity->MarkDirty();
  spdlog::debug("Migrated FloatConstant texture {} to Constant (RGB) texture", texture_id);
}

void UpdateMaterials(World& world) {
  for (const auto& [id, material] : world.view<Material>().each()) {
    if (const auto* pbr = std::get_if<PBRMaterial>(&material.data)) {
      ConvertTint(world, pbr->specular_tint_id);
      ConvertTint(world, pbr->sheen_tint_id);
    }
    material.EnsureTexturesExist(world);
  }
}

}  // namespace

std::string WriteDocument(nlohmann::json entities) {
  const nlohmann::json document = {{kVersion, config::AppGlobals::GetVersionNumber()},
                                   {kEntities, std::move(entities)}};
  return document.dump(4, ' ', false, kReplaceInvalidText);
}

bool ReadDocument(const std::string& text, VersionKey version_key, World& world,
                  const std::function<void(const nlohmann::json&, Entity)>& read_entity) {
  auto document = Parse(text);
  if (!document) return false;

  const bool has_entities = document->is_object() && document->contains(kEntities);
  if (!has_entities) {
    spdlog::error("No entities found in the JSON data.");
    // The current version may have had nothing to write. Anything else is somebody else's text.
    return document->is_object() && document->contains(kVersion);
  }

  std::vector<Entity> created;
  try {
    // It must make sense, but documents of every version are read alike.
    if (version_key == VersionKey::kRequired) document->at(kVersion).get<util::VersionNumber>();

    ConvertLegacyMaterials(*document);
    for (const nlohmann::json& entity : (*document)[kEntities]) {
      if (const auto uuid = ReadUuid(entity)) {
        created.push_back(world.CreateEntity(*uuid, ""));
        read_entity(entity, created.back());
      } else {
        spdlog::error("Skipped an entity without a UUID.");
      }
    }
  } catch (const std::exception& error) {
    spdlog::error("Failed to read the document: {}", error.what());
    for (const Entity entity : created) world.DeleteEntity(entity);
    // An entity that was there before may have had the UUID of one of them.
    world.RebuildUuidIndex();
    return false;
  }

  UpdateMaterials(world);
  return true;
}

}  // namespace world

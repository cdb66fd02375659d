#include "documents/Document.h"

#include <spdlog/spdlog.h>

#include <optional>
#include <unordered_set>
#include <utility>

#include "config/AppGlobals.h"
#include "util/JsonNumber.h"
#include "world/documents/KeyName.h"
#include "world/materials/LegacyMaterial.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"

namespace world {

namespace {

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

// The tints of PBR materials were single values once. 0 meant no tint, whereas black would take the reflections away.
void ConvertTint(World& world, util::UUID texture_id) {
  const auto entity = world.GetByUUID(texture_id);
  Texture* texture = entity ? entity->TryGet<Texture>() : nullptr;
  const auto* constant = texture ? std::get_if<FloatConstantTexture>(&texture->data) : nullptr;
  if (!constant) return;

  const float value = constant->value == 0.0f ? 1.0f : constant->value;
  *texture = ConstantTexture{{value, value, value}};
  entity->MarkDirty();
  spdlog::debug("Migrated FloatConstant texture {} to Constant (RGB) texture", texture_id);
}

}  // namespace

std::string WriteDocument(nlohmann::json entities) {
  const nlohmann::json document = {{kDocumentVersionKey, config::AppGlobals::GetVersionNumber()},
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
    return document->is_object() && document->contains(kDocumentVersionKey);
  }

  try {
    // It must make sense, but documents of every version are read alike.
    if (version_key == VersionKey::kRequired) document->at(kDocumentVersionKey).get<util::VersionNumber>();

    ConvertLegacyMaterials(*document);
    AddAllOrNothing(world, [&] {
      for (const nlohmann::json& entity : (*document)[kEntities]) {
        if (const auto uuid = ReadUuid(entity)) {
          read_entity(entity, world.CreateEntity(*uuid, ""));
        } else {
          spdlog::error("Skipped an entity without a UUID.");
        }
      }
    });
  } catch (const std::exception& error) {
    spdlog::error("Failed to read the document: {}", error.what());
    return false;
  }

  UpdateMaterials(world);
  return true;
}

void AddAllOrNothing(World& world, const std::function<void()>& add) {
  std::unordered_set<entt::entity> before;
  for (const auto id : world.view<util::UUID>()) before.insert(id);
  try {
    add();
  } catch (...) {
    for (const auto id : world.view<util::UUID>()) {
      if (!before.contains(id)) world.DeleteEntity(world.GetEntity(id));
    }
    // An entity that was there before may have had the UUID of one of them.
    world.RebuildUuidIndex();
    throw;
  }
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

}  // namespace world

/*
 * Applies an override document to the world: whole sections of settings first, then changes to
 * materials and lights found by name. A material or light is written out as JSON, patched with its
 * entry and read back, and it replaces the old one only after the checks have passed. Textures in
 * the document become new entities, inner ones before those that use them, and are referred to by
 * id. A mismatch in one entry is logged and skips that change, but exceptions from reading values
 * reach the caller and end the document.
 */
#include "command_line/JsonOverride.h"

#include <spdlog/spdlog.h>

#include <nlohmann/json.hpp>
#include <stdexcept>
#include <string>

#include "command_line/OverrideEntities.h"
#include "resources/IesProfileCatalog.h"
#include "world/Find.h"
#include "world/SceneSettings.h"
#include "world/documents/Json.h"
#include "world/documents/KeyName.h"

namespace application {
namespace {

using nlohmann::json;

// Documents keep the settings of a kind of material, light or texture under "data"/"data", beside the kind's name.
// People also write them directly under "data".
json ToDocumentDepth(json entry) {
  // So {"data": {"roughness": 0.5}} becomes {"data": {"data": {"roughness": 0.5}}}. An entry
  // without an object under "data" comes back unchanged.
  const auto data = entry.find("data");
  if (data == entry.end() || !data->is_object()) return entry;

  json nested = json::object();
  for (const auto& [key, value] : data->items()) {
    if (key == "type") {
      nested[key] = value;
    } else {
      // Merging lets both ways of writing be mixed: the contents of an inner "data" and the
      // members beside it end up in one object.
      nested["data"].merge_patch(key == "data" ? value : json{{key, value}});
    }
  }
  *data = std::move(nested);
  return entry;
}

// ---- Settings of the scene

template <class Component>
void ApplySection(world::World& world, const json& document) {
  const char* key = world::KeyName<Component>::value;
  const auto section = document.find(key);
  if (section == document.end()) return;
  // The readers of the scene document would take anything else for an empty section.
  if (!section->is_object()) throw std::invalid_argument(fmt::format("'{}' must be an object", key));

  // Read before the entity is looked up or created, so a value that throws leaves the world alone.
  // The section replaces the whole component; unlike for materials, the present settings aren't
  // merged in.
  const auto settings = section->template get<Component>();
  const world::Entity entity = world::FindOrCreateSettings<Component>(world);
  entity.Get<Component>() = settings;
  entity.MarkDirty();
  spdlog::info("JSON override applied: {}", key);
}

// ---- Materials

// The member of a material that names the texture of a slot, such as "roughness". Null when it has no such slot.
json* FindSlot(json& material, const std::string& slot) {
  const std::string key = slot + "_id";
  // Looks at the material itself, then at the data of its kind, then at its normal map; the first
  // match wins. The pointer leads into the given JSON and lives no longer than that.
  for (json* place : {&material, &material["data"]["data"], &material["normal_map"]}) {
    if (place->contains(key)) return &(*place)[key];
  }
  return nullptr;
}

bool HasKindOfType(const world::Material& material) {
  // Works because the variant's alternatives stand in the order of the enum's values. A change to
  // one order has to be made in the other.
  return material.data.index() == static_cast<std::size_t>(material.type);
}

bool ReplaceTextures(world::World& world, const std::string& name, const json& textures, world::Material& material) {
  // The ids are set in a JSON copy, so the material stays as it was unless every texture could be
  // made.
  json written = material;
  for (const auto& [slot, description] : textures.items()) {
    json* id = FindSlot(written, slot);
    if (!id) {
      spdlog::error("JSON override: material '{}' has no texture '{}'", name, slot);
      return false;
    }
    const auto texture = CreateTextureFromOverride(world, description);
    if (!texture) return false;
    *id = *texture;
  }
  material = written.get<world::Material>();
  return true;
}

void ApplyToMaterial(world::World& world, const std::string& name, const json& entry, world::Entity entity) {
  auto& material = entity.Get<world::Material>();
  const auto type = entry.contains("type") ? entry["type"].get<world::MaterialType>() : material.type;

  const auto data = entry.find("data");
  // The type may stand at both levels of the document. Both must name the same one, or it would be
  // unclear which data is meant.
  if (data != entry.end() && data->is_object() && data->contains("type") &&
      data->at("type").get<world::MaterialType>() != type) {
    spdlog::error("JSON override: material '{}' has conflicting type discriminators", name);
    return;
  }

  world::Material base = material;
  // The new kind's data has to be there before the merge, or the entry would be laid over members
  // of the old kind.
  if (type != material.type) base.Init(type, world);

  json merged = base;
  json changes = entry;
  // "textures" holds descriptions by slot and isn't a member of a material, so ReplaceTextures
  // deals with it separately below.
  changes.erase("textures");
  // A merge patch changes the members that the entry names and keeps the rest; a null removes a
  // member.
  merged.merge_patch(changes);
  auto changed = merged.get<world::Material>();
  if (changed.type != type || !HasKindOfType(changed)) {
    spdlog::error("JSON override: material '{}' produced inconsistent type data", name);
    return;
  }

  const auto textures = entry.find("textures");
  // Comes after the merge, so the slots are those of the new kind. On failure the material in the
  // world is still untouched.
  if (textures != entry.end() && !ReplaceTextures(world, name, *textures, changed)) return;

  material = changed;
  entity.MarkDirty();
  spdlog::info("JSON override applied: material '{}'", name);
}

// ---- Lights

// A profile of the catalogue can be given by its id alone.
bool CompleteIesProfile(const std::string& name, world::Light& light) {
  auto* spot = std::get_if<world::SpotLight>(&light.data);
  // Only a profile with an id and no content needs completing. Content in the document is kept,
  // even beside an id.
  if (!spot || !spot->ies_profile || !spot->ies_profile->builtin_id || !spot->ies_profile->content.empty()) return true;

  const std::string& id = *spot->ies_profile->builtin_id;
  const auto* builtin = resources::FindBuiltinIesProfile(id);
  if (!builtin) {
    spdlog::error("JSON override: light '{}' references unknown IES profile '{}'", name, id);
    return false;
  }
  // The id refers into the profile that is replaced here, so it must not be used after this.
  spot->ies_profile = builtin->profile;
  return true;
}

void ApplyToLight(world::World&, const std::string& name, const json& entry, world::Entity entity) {
  auto& light = entity.Get<world::Light>();
  world::Light base = light;
  if (entry.contains("type")) {
    const auto type = entry["type"].get<world::LightType>();
    // As for materials, the kind changes before the merge, so that the entry is laid over the
    // right data.
    if (type != light.type) base.ChangeType(type);
  }

  json merged = base;
  merged.merge_patch(entry);
  auto changed = merged.get<world::Light>();
  // Catches an entry whose inner type differs from the outer one, as the two are read into
  // separate members.
  if (changed.data.index() != static_cast<std::size_t>(changed.type)) {
    spdlog::error("JSON override: light '{}' has conflicting type discriminators", name);
    return;
  }
  if (!CompleteIesProfile(name, changed)) return;

  light = changed;
  entity.MarkDirty();
  spdlog::info("JSON override applied: light '{}'", name);
}

// ---- Both

// Applies each entry of a list to all entities with its name.
template <class Component, class ApplyEntry>
void ApplyEntries(world::World& world, const json& document, const char* key, const char* kind, ApplyEntry apply) {
  const auto entries = document.find(key);
  if (entries == document.end()) return;

  for (const json& entry : *entries) {
    // An entry without a name throws, which ends the whole document; entries before it stay
    // applied.
    const auto name = entry.at("name").get<std::string>();
    bool found = false;
    for (const entt::entity id : world.view<Component, world::EntityName>()) {
      const world::Entity entity = world.GetEntity(id);
      // The search goes on after a match, as several entities can share a name.
      if (entity.Get<world::EntityName>().name != name) continue;
      apply(world, name, ToDocumentDepth(entry), entity);
      found = true;
    }
    if (!found) spdlog::error("JSON override: no {} named '{}' in the scene", kind, name);
  }
}

// ---- Textures

// The member of a pattern that names one of its inner textures.
std::string GetInputKey(const std::string& input) {
  // So "even" gives "even_texture_id", while an input "a" gives "texture_a_id".
  return input == "even" || input == "odd" ? input + "_texture_id" : "texture_" + input + "_id";
}

std::optional<world::Texture> MakeTypedTexture(world::World& world, const json& description) {
  const json& type = description["type"];
  json data = ToDocumentDepth(description).value("/data/data"_json_pointer, json::object());
  if (const auto image = description.find("image"); image != description.end()) {
    data["image_id"] = CreateOverrideImage(world, image->get<std::string>());
  }
  if (const auto inputs = description.find("textures"); inputs != description.end()) {
    for (const auto& [input, inner_description] : inputs->items()) {
      // Calls back into the function that called this one, so patterns can be nested to any depth.
      // The inner texture must exist first, because its id is stored in the outer one.
      const auto inner = CreateTextureFromOverride(world, inner_description);
      if (!inner) return std::nullopt;
      data[GetInputKey(input)] = *inner;
    }
  }
  // Builds the full form of a document, with the type at both levels, so that the usual reader can
  // make the texture.
  return json{{"type", type}, {"data", {{"type", type}, {"data", data}}}}.get<world::Texture>();
}

bool IsTextureType(const json& type) {
  return type.is_string() && world::FindByName<world::TextureType>(type.get_ref<const std::string&>());
}

}  // namespace

void ApplyJsonOverrideDocument(world::World& world, const nlohmann::json& document) {
  // A document that is no object, such as a list, changes nothing and isn't reported.
  if (!document.is_object()) return;

  world::ForEachKindOfSettings(
      [&]<class Settings>(std::type_identity<Settings>) { ApplySection<Settings>(world, document); });
  ApplyEntries<world::Material>(world, document, "materials", "material", ApplyToMaterial);
  ApplyEntries<world::Light>(world, document, "lights", "light", ApplyToLight);
}

// A number gives a constant value, an object with a "type" a texture of that kind, and one with an
// "r" a colour. A "type" wins over an "r". Null means that nothing usable was described, and the
// reason has been logged.
std::optional<util::UUID> CreateTextureFromOverride(world::World& world, const nlohmann::json& description) {
  std::optional<world::Texture> texture;
  if (description.is_number()) {
    texture = world::FloatConstantTexture{description.get<float>()};
  } else if (description.is_object() && description.contains("type")) {
    if (IsTextureType(description["type"])) {
      texture = MakeTypedTexture(world, description);
      // The inner texture that failed has already been logged, so this returns without a second
      // message.
      if (!texture) return std::nullopt;
    }
  } else if (description.is_object() && description.contains("r")) {
    texture = world::ConstantTexture{description.get<cgmath::RgbColor<float>>()};
  }

  if (!texture) {
    // Invalid UTF-8 is replaced in the output, since dump would otherwise throw while reporting
    // the error.
    spdlog::error("JSON override: unsupported texture {}",
                  description.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace));
    return std::nullopt;
  }
  return world::CreateTextureEntity(world, *texture).Get<util::UUID>();
}

}  // namespace application

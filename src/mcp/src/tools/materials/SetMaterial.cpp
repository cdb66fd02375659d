/*
 * Changes a material on an agent's call: restores it, replaces it by a library asset, or edits its
 * type, preset, settings, texture placement and emission. TakeBack works on the arguments first
 * and recognizes an earlier answer that is passed back, which it restores or trims to what can be
 * set. SetMaterial then picks the path. An edit is checked against the material before anything is
 * touched, then shared textures are split off, the state is kept in a snapshot, and the values are
 * applied. A successful call reports the new state beside the earlier one.
 */
#include <unordered_map>

#include "tools/Entities.h"
#include "tools/Presets.h"
#include "tools/Schema.h"
#include "tools/TakeBack.h"
#include "tools/ToolSet.h"
#include "tools/Values.h"
#include "tools/assets/Assets.h"
#include "tools/materials/MaterialJson.h"
#include "tools/materials/MaterialSettings.h"
#include "tools/materials/MaterialSnapshots.h"
#include "tools/materials/TexturePlacement.h"
#include "world/materials/Texture.h"
#include "world/materials/TextureInputs.h"

namespace mcp {
namespace {

using world::Material;
using world::MaterialType;

// Each preset argument with the one type it applies to. CheckChange refuses it for other types,
// and TakeBack drops it when it reads Custom. A new preset needs a row here and a branch in
// ApplyPreset.
constexpr std::pair<std::string_view, MaterialType> kPresetArguments[] = {
    {"finish", MaterialType::kPBR}, {"metal", MaterialType::kMetal}, {"water_preset", MaterialType::kWater}};

// Reads the material when called, so `previous` has to be taken before the change and passed in.
ToolResult Report(const world::World& world, world::ConstEntity material, const json& previous,
                  const std::vector<std::string>& notes = {}) {
  return AnswerWithNotes({{"material", MaterialToJson(world, material)}, {"previous", previous}}, notes);
}

// The first argument beside one that must come alone.
std::optional<std::string> FindOther(const json& arguments, std::string_view alone) {
  for (const auto& [name, value] : arguments.items()) {
    if (name != "material" && name != alone) return name;
  }
  return std::nullopt;
}

ToolOutcome Restore(world::World& world, world::Entity material, const json& arguments) {
  if (const auto other = FindOther(arguments, "restore")) Refuse("Give restore on its own, not with {}.", *other);

  const json previous = MaterialToJson(world, material);
  if (!RestoreMaterial(world, material))
    Fail("This material wasn't changed with set_material, so there's nothing to restore.");
  return Report(world, material, previous);
}

ToolOutcome ApplyMaterialAsset(world::World& world, world::Entity material, const json& arguments) {
  if (const auto other = FindOther(arguments, "asset")) {
    Refuse(
        "Give asset on its own, it decides the type and settings of the material. Change {} in another call once it's "
        "applied.",
        *other);
  }

  const json previous = MaterialToJson(world, material);
  SnapshotMaterial(world, material, previous);
  // Holds the id instead of the entity and looks it up again when the answer is due, since the
  // material may be gone by then. Fail must not return, because the line after it dereferences
  // `replaced`.
  const auto answer = [id = material.Get<util::UUID>(), previous](world::World& world) {
    const auto replaced = world.GetByUUID(id);
    if (!replaced) Fail("The material was deleted.");
    return Report(world, *replaced, previous);
  };
  return ApplyAsset(world, material, kMaterialAssets, arguments["asset"], answer);
}

// Checks the image settings against the textures the material will have under `type`, not those it
// has now. For a PBR material that becomes Metal, only its color and normal map count, so an image
// in its roughness can't justify a texture_scale.
void CheckImageSettings(const world::World& world, const json& arguments, const Material& material, MaterialType type) {
  // Only these outlast a change of the type.
  std::vector<util::UUID> textures = {material.color_id, material.normal_map.normal_id};
  if (type == MaterialType::kPBR) textures.push_back(material.opacity_id);
  if (type == material.type) textures = material.GetTextureIds();
  const std::vector<util::UUID> images = CollectImageTextures(world, textures);

  const auto placement = FindGiven(
      arguments, {"texture_mapping", "texture_scale", "texture_rotation", "texture_offset", "triplanar_blend"});
  if (placement && images.empty()) {
    Refuse("{} only applies to a material with image textures, and this one has none.", *placement);
  }
  const auto relief = FindGiven(arguments, {"normal_map", "normal_strength", "normal_format"});
  if (relief && !IsImageTexture(world, material.normal_map.normal_id)) {
    Refuse("{} only applies to a material with a normal map image, and this one has none.", *relief);
  }
  // `images` can't be empty here, the refusal above has seen to that. The first image stands for
  // all of them when the call doesn't name a mapping.
  if (placement) CheckTexturePlacement(world, arguments, images.front());
}

// Whether a plain value would take the place of an image or a pattern.
bool HoldsTexture(const world::World& world, const Material& material, std::string_view key) {
  const world::Texture* texture = nullptr;
  // Walks the fields of the material as it is before a change of type. Only fields that hold an id
  // can refer to a texture, the others leave `texture` null and count as plain.
  ForEachSetting(material, [&]<class T>(const auto& field, const T& value) {
    if constexpr (std::is_same_v<T, util::UUID>) {
      if (field.name == key) texture = world::FindComponent<world::Texture>(world, value);
    }
  });
  return texture && texture->type != world::TextureType::kConstant &&
         texture->type != world::TextureType::kFloatConstant;
}

// Refuses what doesn't fit before Change touches the world. `type` is the type after the call: one
// that turns a PBR material into Metal may give metal, but not finish.
void CheckChange(const world::World& world, const json& arguments, const Material& material, MaterialType type) {
  for (const auto& [preset, preset_type] : kPresetArguments) {
    if (arguments.contains(preset) && type != preset_type)
      Refuse("{} doesn't apply to a {} material.", preset, GetName(type));
  }
  CheckImageSettings(world, arguments, material, type);

  std::vector<std::string_view> textured;
  for (const MaterialSetting& setting : GetMaterialSettings()) {
    if (!arguments.contains(setting.key)) continue;
    if (!setting.AppliesTo(type)) {
      std::vector<std::string_view> names;
      for (const MaterialType other : setting.types) names.push_back(GetName(other));
      Refuse("{} doesn't apply to a {} material, only to {}.", setting.key, GetName(type), fmt::join(names, ", "));
    }
    // After a change of type, only color and opacity can still hold a texture that the call would
    // replace, the other settings of the type start from their defaults. So a new roughness needs
    // replace_textures while the type stays, but not along with a new type.
    const bool is_kept = type == material.type || setting.key == "color" || setting.key == "opacity";
    if (is_kept && HoldsTexture(world, material, setting.key)) textured.push_back(setting.key);
  }
  if (!textured.empty() && !arguments.value("replace_textures", false)) {
    Refuse(
        "{} of this material is a texture (get_material shows which). Pass replace_textures to replace it by the plain "
        "value, restore brings the texture back.",
        fmt::join(textured, ", "));
  }
}

// Textures are changed in place, and the materials of a file may have the same ones.
void UnshareTextures(world::World& world, Material& material) {
  // Counts how often the materials of the world list each texture, this one included. A texture
  // listed once here and once by another material counts 2: the decrement leaves 1, so this slot
  // gets a copy. One that is listed only here counts 1, drops to 0 and stays.
  std::unordered_map<util::UUID, int> uses;
  for (const auto id : world.view<Material>()) {
    for (const util::UUID texture : world.get<Material>(id).GetTextureIds()) ++uses[texture];
  }

  for (util::UUID* id : world::GetTextureSlots(material)) {
    const auto* texture = world::FindComponent<world::Texture>(world, *id);
    if (texture && --uses[*id] > 0) *id = world::CreateTextureEntity(world, *texture).Get<util::UUID>();
  }
}

// A preset that isn't given changes nothing.
void ApplyPreset(world::World& world, const json& arguments, world::MaterialData& data) {
  // CheckChange has refused presets of other types, so at most the branch for the current kind has
  // a preset to read. A kind with no branch here, such as Glass, stays as it is.
  if (auto* pbr = std::get_if<world::PBRMaterial>(&data)) {
    world::StandardPresets::Apply(world, *pbr, kFinishPresets.Read(arguments, "finish"));
  } else if (auto* metal = std::get_if<world::MetalMaterial>(&data)) {
    world::MetalPresets::Apply(*metal, kMetalPresets.Read(arguments, "metal"));
  } else if (auto* water = std::get_if<world::WaterMaterial>(&data)) {
    world::WaterPresets::Apply(*water, kWaterPresets.Read(arguments, "water_preset"));
  }
}

// The texture keeps its id, so that a snapshot can bring it back.
void ReplaceTexture(world::World& world, util::UUID& id, const world::Texture& constant, std::string_view key,
                    std::vector<std::string>& notes) {
  auto* texture = world::FindComponent<world::Texture>(world, id);
  if (!texture) {
    id = world::CreateTextureEntity(world, constant).Get<util::UUID>();
    return;
  }
  // The note has to be written before the assignment below, which overwrites the old texture. A
  // constant replaced by one of the same type gets no note.
  if (texture->type != constant.type) {
    notes.push_back(fmt::format("{} replaced the texture {}.", key, ToText(TextureToJson(world, id))));
  }
  *texture = constant;
  world.GetByUUID(id)->MarkDirty();
}

// Sets the one field named `key`. A field of plain type is read directly. A field that holds a
// texture id gets a constant texture instead, and field.constant decides whether the argument is
// read as a color or as a number.
void ReadSetting(world::World& world, const json& arguments, std::string_view key, Material& material,
                 std::vector<std::string>& notes) {
  ForEachSetting(material, [&]<class T>(const auto& field, T& value) {
    if (field.name != key) return;
    if constexpr (std::is_same_v<T, util::UUID>) {
      const auto replace = [&]<class Constant>(Constant constant) {
        constexpr bool kIsColor = std::is_same_v<Constant, cgmath::RgbColor<float>>;
        using Texture = std::conditional_t<kIsColor, world::ConstantTexture, world::FloatConstantTexture>;
        ReadIfGiven(arguments, key, constant);
        ReplaceTexture(world, value, Texture{constant}, key, notes);
      };
      std::visit(replace, field.constant);
    } else {
      ReadIfGiven(arguments, key, value);
    }
  });
}

ToolOutcome Change(world::World& world, world::Entity entity, const json& arguments) {
  const MaterialType type = arguments.value("type", entity.Get<Material>().type);
  CheckChange(world, arguments, entity.Get<Material>(), type);

  const json previous = MaterialToJson(world, entity);
  // Comes before the snapshot, which has to hold the ids of the copies. A snapshot with the shared
  // ids would make a restore write into textures of other materials.
  UnshareTextures(world, entity.Get<Material>());
  SnapshotMaterial(world, entity, previous);
  // The fields are set on a copy that is stored at the end. The textures behind its ids are
  // changed in the world at once.
  Material material = entity.Get<Material>();

  // From the coarse to the fine, so that each overrides those before it.
  std::vector<std::string> notes;
  // Has to come before the preset and the settings, because both act on the kind of data that the
  // new type brings.
  if (type != material.type) material.ChangeType(type, world);
  ApplyPreset(world, arguments, material.data);
  for (const MaterialSetting& setting : GetMaterialSettings()) {
    if (arguments.contains(setting.key)) ReadSetting(world, arguments, setting.key, material, notes);
  }
  // Clamped once the preset and the single settings are both in, so the limits hold for the mix of
  // the two.
  if (auto* water = std::get_if<world::WaterMaterial>(&material.data)) *water = world::Clamped(*water);
  ApplyTexturePlacement(world, arguments, material);
  ReadIfGiven(arguments, "emission_mode", material.emission.mode);
  ReadFields(arguments, material.normal_map);
  ReadIfGiven(arguments, "normal_format", material.normal_map.type);

  entity.Get<Material>() = material;
  entity.MarkDirty();
  if (!material.emission.enabled &&
      FindGiven(arguments, {"emission_power", "emission_color", "emission_temperature"})) {
    notes.push_back("Emission is off, turn on emission for the material to glow.");
  }
  return Report(world, entity, previous, notes);
}

// What an answer says of a texture that is still there means as it is.
std::optional<ToolOutcome> TakeBack(world::World& world, json& arguments) {
  // A copy from before TakeIdentity works on `arguments`. Without the call's own material it can
  // be compared with the json that the snapshots are kept under.
  json answer = arguments;
  answer.erase("material");
  TakeIdentity<Material>(world, arguments, "material");
  if (!arguments.contains("material") || !arguments["material"].is_string()) return std::nullopt;

  const world::Entity material = FindMaterial(world, arguments);
  // Serves twice: as the previous state in the report, and as the key for the present state, so
  // that going back can itself be taken back.
  const json current = MaterialToJson(world, material);
  if (RestoreMaterial(world, material, answer, current)) return Report(world, material, current);

  for (const auto& [preset, type] : kPresetArguments) {
    if (arguments.value(preset, json()) == "Custom") PassOver(arguments, {preset});
  }
  // Mixed is what WriteTexturePlacement reports when the images differ in kind. It can't be set,
  // so each image keeps its mapping.
  if (arguments.value("texture_mapping", json()) == "Mixed") PassOver(arguments, {"texture_mapping"});
  // Only while the type stays. After a change of type the settings start from defaults, so a value
  // equal to the current one still has to be set.
  if (answer.contains("id") && answer.value("type", json()) == current["type"]) PassOverUnchanged(arguments, current);
  for (const MaterialSetting& setting : GetMaterialSettings()) {
    const json value = arguments.value(setting.key, json());
    // False for numbers, arrays and null, so plain values and settings that aren't given are
    // skipped.
    if (!value.contains("texture")) continue;
    // An unchanged texture is dropped from the arguments, since a setting only takes plain values.
    // A different one can't be put back this way.
    if (value == current.value(setting.key, json())) {
      PassOver(arguments, {setting.key});
    } else {
      Refuse("The texture {} of {} was replaced. restore brings the textures back.", ToText(value), setting.key);
    }
  }
  return std::nullopt;
}

// restore is looked at before asset, so a call with both ends in the refusal that restore stands
// alone.
ToolOutcome SetMaterial(world::World& world, const json& arguments) {
  const world::Entity material = FindMaterial(world, arguments);
  if (arguments.value("restore", false)) return Restore(world, material, arguments);
  if (arguments.contains("asset")) return ApplyMaterialAsset(world, material, arguments);
  return Change(world, material, arguments);
}

json MakeSetMaterialSchema() {
  using enum world::EmissionMode;
  const auto two_or_three = [](const json& item) -> json {
    return {{"type", "array"}, {"items", item}, {"minItems", 2}, {"maxItems", 3}};
  };
  const json factor = {{"type", "number"}, {"exclusiveMinimum", 0}};
  json offset = two_or_three({{"type", "number"}});
  offset["description"] = "Shifts the image textures, in repeats: [0.5, 0] moves them half a tile sideways.";

  json properties = {
      DescribeMaterialArgument(),
      {"type",
       MakeEnumSchema<MaterialType>(
           "Switches the material type, like the editor: color, opacity and emission are kept, the settings of the "
           "type start from their defaults. PBR (Standard in the editor) covers most materials, finish sets its look; "
           "Glass for windows and bottles, Metal for physically based metals, Water for pools and ponds.")},
      {"asset",
       MakeStringSchema("The id of a material of the asset library, from find_materials, that replaces this material, "
                        "like dropping it on the material editor: its type, textures and settings. It's downloaded "
                        "first if needed. Give it on its own, change the settings of the result in another call.")},
      {"texture_mapping",
       MakeEnumSchema(
           {"UV", "TriPlanar"},
           "How the image textures of the material are placed: UV follows the texture coordinates of the model, like "
           "SketchUp's, TriPlanar projects them from the sides, for models without good coordinates.")},
      {"texture_scale",
       {{"oneOf", {factor, two_or_three(factor)}},
        {"description",
         "How often the image textures repeat, on top of their size from SketchUp: 2 repeats them twice as often, so "
         "the bricks or planks become half as big, 0.5 makes them twice as big. A number, or [x, y] (and z for "
         "TriPlanar) to stretch them."}}},
      {"texture_rotation", MakeNumberSchema({-360, 360}, "Rotation of the image textures in degrees.")},
      {"texture_offset", offset},
      {"triplanar_blend",
       MakeNumberSchema({0, 1}, "How softly TriPlanar mapping blends between the sides: 0 is sharp.")},
      DescribeField(&world::NormalMap::enabled,
                    "Whether the normal map image of the material is used, for its surface relief."),
      DescribeField(&world::NormalMap::strength, "Strength of the relief of the normal map."),
      {"normal_format", MakeEnumSchema<world::NormalMapType>(
                            "The convention of the normal map image: wrong makes dents look like bumps.")},
      {"replace_textures", MakeBooleanSchema("Allows replacing a setting that holds a texture, e.g. an image, by a "
                                             "plain value. restore brings the texture back.")},
      {"restore",
       MakeBooleanSchema("Puts the material back as it was before the first set_material call that changed it, with "
                         "its image textures, also after an asset replaced it. Give it on its own.")},
      {"finish",
       MakeEnumSchema(kFinishPresets.names,
                      "Sets the roughness, metallic, coating and sheen of a PBR material to a common finish, before "
                      "the other settings of the call. Keeps the color, replaces roughness and metallic images.")},
      {"metal", MakeEnumSchema(kMetalPresets.names,
                               "Makes a Metal material this metal, with its measured index of refraction.")},
      {"water_preset",
       MakeEnumSchema(kWaterPresets.names,
                      "Sets all settings of a Water material to a preset, before the other settings of the call.")},
      {"emission_mode", MakeEnumSchema({kTemperature, kColor, kTexture},
                                       "Whether the light color comes from emission_temperature, emission_color or the "
                                       "material's color texture (Texture, for TV screens and illuminated signs).")},
  };
  // The single settings come from the same list that CheckChange and Change use, so a setting
  // added there is offered, checked and applied without an entry above.
  for (const MaterialSetting& setting : GetMaterialSettings()) properties[setting.key] = setting.schema;
  // material is one of the two, so a call has to give at least one more argument.
  return MakeObjectSchema(std::move(properties), {{"required", {"material"}}, {"minProperties", 2}});
}

}  // namespace

Tool MakeSetMaterialTool() {
  return {
      .name = "set_material",
      .title = "Set Material",
      .description =
          "Changes a material like the material editor: its type and the settings of that type. Only the given "
          "settings change; get_material shows them. Colors are linear RGB from 0 to 1. Returns the new and the "
          "previous settings. The user can't undo a change: restore puts the material back as it was before your first "
          "change, textures included. The change is Lumentide's, the SketchUp material stays as it is. asset replaces "
          "the material with one of the asset library, see find_materials.",
      .input_schema = MakeSetMaterialSchema(),
      .progress_label = "changing a material",
      .prepare = TakeBack,
      .handler = SetMaterial,
  };
}

}  // namespace mcp

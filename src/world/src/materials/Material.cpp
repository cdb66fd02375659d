/*
 * Creates and changes materials and lists what they depend on. A `Material` has common parts and a
 * variant with the data of its kind; both refer to textures by id, where 0 means none yet. `Init`
 * and `ChangeType` replace the variant, and `EnsureTexturesExist` then puts constant textures
 * where an id is 0. The dependencies are built from `GetTextureIds`.
 */
#include "world/materials/Material.h"

#include <algorithm>
#include <cmath>

#include "util/Text.h"
#include "world/World.h"
#include "world/materials/MaterialFields.h"
#include "world/materials/Texture.h"

namespace world {

namespace {

util::UUID CreateConstant(World& world, const std::variant<float, cgmath::RgbColor<float>>& value) {
  const auto* color = std::get_if<cgmath::RgbColor<float>>(&value);
  const Entity texture = color ? CreateConstantTextureEntity(world, *color)
                               : CreateFloatConstantTextureEntity(world, std::get<float>(value));
  return texture.Get<util::UUID>();
}

MaterialData MakeMaterialData(MaterialType type) {
  switch (type) {
    case MaterialType::kGlass:
      return GlassMaterial{};
    case MaterialType::kMetal:
      return MetalMaterial{};
    case MaterialType::kPBR:
      return PBRMaterial{};
    case MaterialType::kWater:
      return WaterMaterial{};
  }
  return {};
}

float Clamp(const Field<WaterMaterial>& field, float value) {
  const float minimum = static_cast<float>(field.range.minimum), maximum = static_cast<float>(field.range.maximum);
  if (field.unit != Unit::kDegrees) return std::clamp(value, minimum, maximum);

  // Directions go round: the maximum means the same as the minimum.
  float wrapped = std::fmod(value, maximum);
  // `fmod` keeps the sign. With a maximum of 360, -90 stays -90 and becomes 270 here, while 450 is
  // already 90.
  if (wrapped < 0.0f) wrapped += maximum;
  // A tiny negative value can round to the maximum itself in the addition above, hence this check.
  return wrapped >= maximum ? 0.0f : wrapped;
}

}  // namespace

WaterMaterial Clamped(const WaterMaterial& water) {
  WaterMaterial clamped = water;
  for (const auto& field : kFields<WaterMaterial>) {
    // Only members that are a plain float are handled here; the tint follows channel by channel.
    const auto* member = std::get_if<float WaterMaterial::*>(&field.member);
    if (member) clamped.*(*member) = Clamp(field, water.*(*member));
  }
  for (float* channel : {&clamped.tint.r, &clamped.tint.g, &clamped.tint.b})
    *channel = std::clamp(*channel, 0.0f, 1.0f);
  return clamped;
}

// The ids of colour and opacity are kept if they are set; the normal map, the emission and the
// data of the kind start anew.
void Material::Init(MaterialType new_type, World& world) {
  type = new_type;
  data = MakeMaterialData(new_type);
  normal_map = {};
  emission = {};
  EnsureTexturesExist(world);
}

void Material::ChangeType(MaterialType new_type, World& world) {
  // `Init` resets both, so they are put aside and restored after it.
  const NormalMap kept_normal_map = normal_map;
  const Emission kept_emission = emission;
  Init(new_type, world);
  normal_map = kept_normal_map;
  emission = kept_emission;

  // Only a PBR material keeps its opacity. The others get a new constant, which leaves the earlier
  // texture unchanged for whatever else uses it.
  if (new_type != MaterialType::kPBR) opacity_id = CreateConstant(world, 1.0f);
}

void Material::EnsureTexturesExist(World& world) {
  const auto ensure = [&](util::UUID& id, const auto& field) {
    // An id other than 0 is left alone, even if no entity has it.
    if (id == util::UUID(0)) id = CreateConstant(world, field.constant);
  };
  ForEachTexture(*this, ensure);
  std::visit([&](auto& kind) { ForEachTexture(kind, ensure); }, data);
}

std::vector<util::UUID> Material::GetTextureIds() const {
  // `GetMaterialDependencies` relies on the normal map being at index 2.
  std::vector<util::UUID> ids = {color_id, opacity_id, normal_map.normal_id};
  std::visit([&](const auto& kind) { ForEachTexture(kind, [&](util::UUID id, const auto&) { ids.push_back(id); }); },
             data);
  return ids;
}

Entity CreateMaterialEntity(World& world, const std::string& name, const Material& material) {
  Entity entity = world.CreateEntity(name);
  entity.Emplace<Material>(material);
  // In lower case, so that sorting by this key ignores case.
  entity.Emplace<SortKey>(util::ToLowerCase(name));
  return entity;
}

EntityDependencies GetMaterialDependencies(const World& world, ConstEntity material) {
  EntityDependencies dependencies{.id = material.Get<util::UUID>()};

  // The normal map comes last.
  std::vector<util::UUID> ids = material.Get<Material>().GetTextureIds();
  // Moves the element at index 2 to the end: colour, opacity, normal, a, b becomes colour,
  // opacity, a, b, normal. With just three ids nothing moves.
  std::rotate(ids.begin() + 2, ids.begin() + 3, ids.end());
  for (const util::UUID id : ids) {
    const auto texture = world.GetByUUID(id);
    if (!texture) continue;

    const EntityDependencies inputs = GetTextureDependencies(world, *texture);
    // Duplicates stay: a texture that serves two inputs is listed twice, with its own inputs.
    dependencies.texture_ids.push_back(id);
    dependencies.texture_ids.insert(dependencies.texture_ids.end(), inputs.texture_ids.begin(),
                                    inputs.texture_ids.end());
    dependencies.image_ids.insert(dependencies.image_ids.end(), inputs.image_ids.begin(), inputs.image_ids.end());
  }
  return dependencies;
}

void SelectMaterial(World& world, util::UUID material_id) {
  auto* selected = world.ctx().find<SelectedMaterial>();
  if (!selected) return;

  selected->id = material_id;
  // `emplace` keeps a request that is already in the context, so repeated calls leave one of each
  // kind.
  world.ctx().emplace<SelectMaterialTabRequest>();
  world.ctx().emplace<ScrollToMaterialSelectionRequest>();
}

}  // namespace world

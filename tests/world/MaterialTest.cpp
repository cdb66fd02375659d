/*
 * Checks how materials own their textures, change kind, report what they depend on, and match
 * presets. A material holds only the UUIDs of its textures, which are entities of the world, so
 * the tests follow those ids through TextureOf to see the values. Presets work in both directions:
 * Apply writes the values of a named type, and Resolve finds the type from the values or answers
 * kCustom.
 */
#include "world/materials/Material.h"

#include <gmock/gmock.h>

#include <cmath>

#include "world/World.h"
#include "world/materials/MaterialPresets.h"
#include "world/materials/Texture.h"

namespace world {
namespace {

using testing::ElementsAre;

class MaterialTest : public testing::Test {
 protected:
  // The lookup is used unchecked, so the id must belong to an entity that has a texture.
  Texture& TextureOf(util::UUID id) { return world.GetByUUID(id)->Get<Texture>(); }

  World world;
};

TEST_F(MaterialTest, NewOneHasATextureForEveryInput) {
  Material material;
  material.Init(MaterialType::kPBR, world);

  EXPECT_EQ(world.view<Texture>().size(), 12);
  const auto& pbr = std::get<PBRMaterial>(material.data);
  EXPECT_EQ(TextureOf(material.color_id), Texture(ConstantTexture{{0.8f, 0.8f, 0.8f}}));
  EXPECT_EQ(TextureOf(pbr.roughness_id), Texture(FloatConstantTexture{0.5f}));
  EXPECT_EQ(TextureOf(pbr.sheen_tint_id), Texture(ConstantTexture{{1, 1, 1}}));
  // The list has 13 places for 12 textures: the third place is empty, and its id of 0 is kept so
  // that the later places do not shift.
  EXPECT_THAT(material.GetTextureIds(),
              ElementsAre(material.color_id, material.opacity_id, util::UUID(0), pbr.metallic_id, pbr.roughness_id,
                          pbr.specular_tint_id, pbr.anisotropic_id, pbr.sheen_id, pbr.sheen_tint_id,
                          pbr.sheen_roughness_id, pbr.clearcoat_id, pbr.clearcoat_roughness_id, pbr.transmission_id));
}

TEST_F(MaterialTest, KeepsItsColourAndEmissionWhenItsKindChanges) {
  Material material;
  material.Init(MaterialType::kPBR, world);
  material.emission.enabled = true;
  // ChangeType works in place, so the old ids have to be copied first.
  const Material before = material;

  material.ChangeType(MaterialType::kGlass, world);

  EXPECT_EQ(material.color_id, before.color_id);
  EXPECT_EQ(material.emission, before.emission);
  // Opacity is not carried over: it gets a new texture with the constant 1.
  EXPECT_NE(material.opacity_id, before.opacity_id);
  EXPECT_EQ(TextureOf(material.opacity_id), Texture(FloatConstantTexture{1}));
  EXPECT_EQ(TextureOf(std::get<GlassMaterial>(material.data).roughness_id), Texture(FloatConstantTexture{0}));
}

TEST_F(MaterialTest, DependenciesEndWithTheNormalMap) {
  Material material;
  material.Init(MaterialType::kGlass, world);
  // No entity has the id 9. The image is still reported, as the id is taken from the texture
  // without needing the image to exist.
  material.normal_map.normal_id = CreateTextureEntity(world, ImageTexture{.image_id = util::UUID(9)}).Get<util::UUID>();
  const Entity entity = CreateMaterialEntity(world, "Green GLASS", material);

  const EntityDependencies found = GetMaterialDependencies(world, entity);

  EXPECT_THAT(found.texture_ids,
              ElementsAre(material.color_id, material.opacity_id, std::get<GlassMaterial>(material.data).roughness_id,
                          material.normal_map.normal_id));
  EXPECT_THAT(found.image_ids, ElementsAre(util::UUID(9)));
  // The sort key is in lower case, so names are ordered without regard to capitals.
  EXPECT_EQ(entity.Get<SortKey>().text, "green glass");
}

TEST_F(MaterialTest, WaterIsClampedToItsRanges) {
  // Each value lies outside its range on one side, except the blue of the tint, which must come
  // through unchanged. For example, a clarity of 0 is raised to 0.1 and a wave size of 99 is
  // lowered to 10.
  const WaterMaterial clamped = Clamped({.tint = {2, -1, 0.5f}, .clarity_m = 0, .wave_size_m = 99, .reflection = 3});

  EXPECT_EQ(clamped.tint, (cgmath::RgbColor<float>{1, 0, 0.5f}));
  EXPECT_EQ(clamped.clarity_m, 0.1f);
  EXPECT_EQ(clamped.wave_size_m, 10.0f);
  EXPECT_EQ(clamped.reflection, 1.0f);
  // An angle is wrapped and not cut off: -30 + 360 = 330, and 720 is two full turns, so 0.
  for (const auto& [degrees, wrapped] : {std::pair{-30.0f, 330.0f}, {720.0f, 0.0f}, {359.99f, 359.99f}}) {
    EXPECT_FLOAT_EQ(Clamped({.wave_direction_deg = degrees}).wave_direction_deg, wrapped);
  }
}

TEST_F(MaterialTest, FinishesReplaceTexturesByConstants) {
  Material material;
  material.Init(MaterialType::kPBR, world);
  auto& pbr = std::get<PBRMaterial>(material.data);
  // With an image in place of a constant, the roughness has no single value that a finish could be
  // compared with.
  TextureOf(pbr.roughness_id) = Texture(FloatImageTexture{});
  EXPECT_EQ(StandardPresets::Resolve(world, pbr), StandardPresets::Type::kCustom);

  // The same material goes through all six types, so each must overwrite whatever the one before
  // it set, starting with the image texture.
  for (std::uint32_t value = 1; value <= 6; ++value) {
    EXPECT_TRUE(StandardPresets::Apply(world, pbr, StandardPresets::Type(value)));
    EXPECT_EQ(StandardPresets::Resolve(world, pbr), StandardPresets::Type(value));
  }
  EXPECT_EQ(TextureOf(pbr.metallic_id), Texture(FloatConstantTexture{1}));
  // The types end at 6, and a number beyond them is refused.
  EXPECT_FALSE(StandardPresets::Apply(world, pbr, StandardPresets::Type(7)));
}

TEST_F(MaterialTest, MetalsAndWatersAreRecognisedByTheirExactValues) {
  MetalMaterial metal;
  EXPECT_EQ(MetalPresets::Resolve(metal), MetalPresets::Type::kGold);
  // This is the smallest step a float can take, which shows that the comparison allows no
  // tolerance.
  metal.metallic_ior.x = std::nextafter(metal.metallic_ior.x, 1.0f);
  EXPECT_EQ(MetalPresets::Resolve(metal), MetalPresets::Type::kCustom);
  EXPECT_TRUE(MetalPresets::Apply(metal, MetalPresets::Type::kTitanium));
  EXPECT_EQ(MetalPresets::Resolve(metal), MetalPresets::Type::kTitanium);

  WaterMaterial water;
  // Unlike a new metal, which is gold, a new water has values that match no preset.
  EXPECT_EQ(WaterPresets::Resolve(water), WaterPresets::Type::kCustom);
  EXPECT_TRUE(WaterPresets::Apply(water, WaterPresets::Type::kSpa));
  EXPECT_EQ(WaterPresets::Resolve(water), WaterPresets::Type::kSpa);
}

// Until a SelectedMaterial is in the context, selecting does nothing that asks for the tab.
// Afterwards the id is stored, although no entity with it exists here.
TEST_F(MaterialTest, SelectingNeedsSomebodyWhoShowsIt) {
  SelectMaterial(world, util::UUID(1));
  EXPECT_FALSE(world.ctx().contains<SelectMaterialTabRequest>());

  auto& selected = world.ctx().emplace<SelectedMaterial>();
  SelectMaterial(world, util::UUID(1));
  EXPECT_EQ(selected.id, util::UUID(1));
  EXPECT_TRUE(world.ctx().contains<ScrollToMaterialSelectionRequest>());
}

}  // namespace
}  // namespace world

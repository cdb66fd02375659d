/*
 * Checks how textures get their defaults and how the textures and images they are made of are
 * collected. A pattern refers to its inputs by UUID, so Init creates entities for them in the
 * world, and GetTextureDependencies follows the ids from entity to entity.
 */
#include "world/materials/Texture.h"

#include <gmock/gmock.h>

#include "world/World.h"

namespace world {
namespace {

using testing::ElementsAre;

TEST(Texture, InitGivesEveryKindItsDefaultsAndPatternsTheirInputs) {
  World world;
  const auto constant_of = [&](util::UUID id) { return world.GetByUUID(id)->Get<Texture>(); };

  for (std::uint32_t value = 0; value <= 9; ++value) {
    Texture texture;
    texture.Init(TextureType(value), world);
    // The type and the alternative held in the data must agree after Init, whatever the type is.
    EXPECT_EQ(texture.type, TextureType(value));
    EXPECT_EQ(GetTextureType(texture.data), texture.type);
  }

  Texture mix;
  mix.Init(TextureType::kMix, world);
  const auto& colors = std::get<BaseMixTexture<false>>(mix.data);
  EXPECT_EQ(constant_of(colors.texture_a_id), Texture(ConstantTexture{{1, 1, 1}}));
  EXPECT_EQ(constant_of(colors.texture_b_id), Texture(ConstantTexture{{0, 0, 0}}));

  // Uses the same texture again: Init replaces the old data, and the inputs are now float
  // constants, 1 for odd and 0 for even.
  mix.Init(TextureType::kFloatCheckers, world);
  const auto& values = std::get<BaseCheckersTexture<true>>(mix.data);
  EXPECT_EQ(constant_of(values.odd_texture_id), Texture(FloatConstantTexture{1}));
  EXPECT_EQ(constant_of(values.even_texture_id), Texture(FloatConstantTexture{0}));
}

TEST(Texture, DependenciesListWhatEachInputIsMadeOfOnce) {
  World world;
  const auto create = [&](TextureData data) {
    return CreateTextureEntity(world, Texture(std::move(data))).Get<util::UUID>();
  };
  // No entity has one of these ids. The image id is listed all the same, while the missing texture
  // is left out.
  const util::UUID image_id(100), missing(200);
  const util::UUID image = create(ImageTexture{.image_id = image_id});
  const util::UUID inner = create(BaseMixTexture<false>{image, missing});
  const util::UUID outer = create(BaseCheckersTexture<false>{inner, inner});

  const EntityDependencies found = GetTextureDependencies(world, *world.GetByUUID(outer));

  EXPECT_EQ(found.id, outer);
  // Both inputs of outer are listed, but what inner is made of follows only its first mention:
  // inner, image, then inner again.
  EXPECT_THAT(found.texture_ids, ElementsAre(inner, image, inner));
  EXPECT_THAT(found.image_ids, ElementsAre(image_id));
}

TEST(Texture, ThatReachesItselfHasFiniteDependencies) {
  World world;
  const Entity first = CreateTextureEntity(world, {});
  const Entity second = CreateTextureEntity(world, {});
  const util::UUID first_id = first.Get<util::UUID>(), second_id = second.Get<util::UUID>();
  // Each of the two has the other and itself as inputs.
  first.Get<Texture>() = Texture(BaseMixTexture<false>{second_id, first_id});
  second.Get<Texture>() = Texture(BaseMixTexture<false>{first_id, second_id});

  // From first the walk lists second and enters it, lists its inputs first and second without
  // entering them again, and ends with first's own second input.
  EXPECT_THAT(GetTextureDependencies(world, first).texture_ids, ElementsAre(second_id, first_id, second_id, first_id));
}

}  // namespace
}  // namespace world

/*
 * Checks the lookup of entities by UUID, the marks for changed entities and the copying of
 * entities between worlds. The world keeps an index from UUID to entity beside the entities
 * themselves, so several tests look at what happens when the two disagree.
 */
#include "world/World.h"

#include <gmock/gmock.h>

#include "world/CopyEntity.h"

namespace world {
namespace {

using testing::Optional;

struct Weight {
  float kilograms;
};
// Has no data, so only its presence can be copied.
struct Selected {};

TEST(World, FindsAnEntityByItsUuid) {
  World world;
  const Entity entity = world.CreateEntity("Lamp");

  EXPECT_TRUE((entity.Has<util::UUID, EntityName, Dirty>()));
  EXPECT_THAT(world.GetByUUID(entity.Get<util::UUID>()), Optional(entity));
  EXPECT_TRUE(world.HasEntity(entity));
  EXPECT_EQ(fmt::format("{}", world.CreateEntity(util::UUID(7), "Table")), "Entity(id=7, name=Table)");

  world.DeleteEntity(entity);
  EXPECT_FALSE(world.HasEntity(entity));
  EXPECT_FALSE(entity.IsValid());
  // Deleting an entity that is gone, or a UUID that was never there, does nothing.
  world.DeleteEntity(entity);
  world.DeleteEntityByUUID(util::UUID(8));
  EXPECT_TRUE(world.HasEntityUUID(util::UUID(7)));
}

TEST(World, TheLastEntityWithAUuidIsFoundByIt) {
  World world;
  const Entity first = world.CreateEntity(util::UUID(1), "first");
  const Entity second = world.CreateEntity(util::UUID(1), "second");
  EXPECT_THAT(world.GetByUUID(util::UUID(1)), Optional(second));

  // The index holds one entity for each UUID, so nothing is found now, although first still
  // exists. Rebuilding the index from the entities brings it back.
  world.DeleteEntity(second);
  EXPECT_FALSE(world.HasEntityUUID(util::UUID(1)));

  world.RebuildUuidIndex();
  EXPECT_THAT(world.GetByUUID(util::UUID(1)), Optional(first));
}

TEST(World, ClearsTheDirtyMarksOnceAFrame) {
  World world;
  const Entity entity = world.CreateEntity("changed");
  world.CreateEntity("changed too");

  ClearDirtyFlagsSystem().OnUpdate(world);
  EXPECT_TRUE(world.view<Dirty>().empty());

  // Marking twice is allowed and leaves one mark.
  entity.MarkDirty();
  entity.MarkDirty();
  EXPECT_EQ(world.view<Dirty>().size(), 1u);
}

TEST(CopyEntity, CopiesTheListedComponentsAndTheIdentity) {
  World source, target;
  const Entity original = source.CreateEntity(util::UUID(5), "Chair");
  original.Emplace<Weight>(4.5f);
  original.Emplace<Selected>();

  // The name comes along without being listed, the Dirty mark doesn't.
  const Entity copy = CopyEntity<util::UUID, Weight, Selected>(target, original);

  EXPECT_THAT(target.GetByUUID(util::UUID(5)), Optional(copy));
  EXPECT_EQ(copy.Get<EntityName>().name, "Chair");
  EXPECT_EQ(copy.Get<Weight>().kilograms, 4.5f);
  EXPECT_TRUE(copy.Has<Selected>());
  EXPECT_FALSE(copy.Has<Dirty>());

  original.Get<Weight>().kilograms = 9;
  // The target has UUID 5 already, so that entity is returned and keeps its 4.5 instead of taking
  // the new 9.
  EXPECT_EQ(CopyEntity<Weight>(target, original), copy);
  EXPECT_EQ(copy.Get<Weight>().kilograms, 4.5f) << "an entity that is there already must stay as it is";
}

}  // namespace
}  // namespace world

/*
 * Checks the tree of entities that is kept as linked lists inside Relationship components. A
 * parent points to its first child, and the children are chained by links to the next and previous
 * sibling. AddChild, DeleteChild and the deletion of an entity must keep all these links and the
 * child count in step, which the Children helper verifies on each walk.
 */
#include "world/scene/Relationship.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "world/World.h"

namespace world {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The names of an entity's children, checking that the links back agree.
std::vector<std::string> Children(Entity parent) {
  std::vector<std::string> names;
  std::optional<Entity> previous;
  // An entity may have no Relationship at all, which counts as having no children.
  const auto* list = parent.TryGet<Relationship>();
  for (auto child = list ? list->first_child : std::nullopt; child; child = child->Get<Relationship>().next_sibling) {
    EXPECT_TRUE(child->IsValid());
    EXPECT_TRUE(IsChildOf({parent, *child}));
    // The first child must have no previous sibling, as previous is still empty then.
    EXPECT_EQ(child->Get<Relationship>().previous_sibling, previous);
    names.push_back(child->Get<EntityName>().name);
    previous = child;
  }
  EXPECT_EQ(GetChildCount(parent), names.size());
  return names;
}

struct RelationshipTest : testing::Test {
  World world;
  Entity parent = world.CreateEntity("parent");
  Entity other = world.CreateEntity("other");
  Entity a = world.CreateEntity("a");
  Entity b = world.CreateEntity("b");
  Entity c = world.CreateEntity("c");

  // New children go to the front, so adding a, b and c gives the order c, b, a that the tests
  // start from.
  void SetUp() override {
    EXPECT_EQ(GetChildCount(parent), 0u);
    for (const Entity child : {a, b, c}) AddChild({parent, child});
  }
};

TEST_F(RelationshipTest, ListsTheNewestChildFirst) {
  // Adding a child to the parent it already has changes nothing; otherwise a would move to the
  // front or appear twice.
  AddChild({parent, a});
  EXPECT_THAT(Children(parent), ElementsAre("c", "b", "a"));

  // The middle child goes first and then the head of the list, since the two mend different links.
  DeleteChild(b);
  EXPECT_THAT(Children(parent), ElementsAre("c", "a"));
  DeleteChild(c);
  EXPECT_THAT(Children(parent), ElementsAre("a"));
  // With neither parent nor children left, the component itself is removed.
  EXPECT_FALSE(b.Has<Relationship>());
}

TEST_F(RelationshipTest, AMovedChildKeepsItsOwnChildren) {
  const Entity grandchild = world.CreateEntity("grandchild");
  AddChild({b, grandchild});

  // There is no DeleteChild before this: AddChild takes b out of its old list first, and b's own
  // list goes with it.
  AddChild({other, b});

  EXPECT_THAT(Children(parent), ElementsAre("c", "a"));
  EXPECT_THAT(Children(other), ElementsAre("b"));
  EXPECT_THAT(Children(b), ElementsAre("grandchild"));
}

TEST_F(RelationshipTest, ADeletedEntityLeavesNoLinksToItself) {
  AddChild({b, world.CreateEntity("x")});
  const Entity y = world.CreateEntity("y");
  AddChild({b, y});
  AddChild({y, world.CreateEntity("z")});

  world.DeleteEntity(b);

  // Deleting b closes the gap among its siblings and sets its children free. They are not deleted,
  // and y keeps z.
  EXPECT_THAT(Children(parent), ElementsAre("c", "a"));
  EXPECT_THAT(Children(y), ElementsAre("z"));
  EXPECT_FALSE(y.Get<Relationship>().parent);
}

TEST_F(RelationshipTest, FollowsAMovedWorld) {
  const World moved = std::move(world);

  // The fixture's handle still refers to the old world, so only its id is used, to find the same
  // entity in the new one.
  const auto moved_parent = moved.GetByUUID(moved.get<util::UUID>(parent.GetId()));
  ASSERT_TRUE(moved_parent);
  const auto first = moved_parent->Get<Relationship>().first_child;
  ASSERT_TRUE(first);
  // The stored links hold a registry as well as an id, so they have to be redirected when the
  // world moves.
  EXPECT_EQ(&first->GetRegistry(), &moved);
  EXPECT_THAT(Children(*first), IsEmpty());
}

}  // namespace
}  // namespace world

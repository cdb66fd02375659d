/*
 * Pins down the behaviour of entt::registry and entt::context that code using them can rely on.
 * The registry tests cover how entities are named and reused, the order in which views list them,
 * what may change during a walk, and when listeners are told. The order matters most: storages are
 * walked from the newest entry to the oldest, and a removed entry is replaced by the last one. The
 * context tests cover lookup by type.
 */
#include <gmock/gmock.h>

#include <cstdint>
#include <entt/entt.hpp>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

namespace {

using testing::ElementsAre;

struct Position {
  float x, y;
};
struct Name {
  std::string text;
};
// Has no members, so views treat it as a tag: it selects entities but yields no value.
struct Selected {};

template <typename Range>
std::vector<entt::entity> Listed(const Range& range) {
  return {range.begin(), range.end()};
}

TEST(Registry, ReleasedNamesComeBackWithAHigherVersion) {
  entt::registry registry;
  const entt::entity first = registry.create();
  registry.emplace<Name>(first, "first");

  registry.destroy(first);
  // The freed index is handed out again, and only the higher version tells the new entity from
  // stale copies of the old one. Without it, first would find the component of second.
  const entt::entity second = registry.create();

  EXPECT_EQ(entt::to_entity(second), entt::to_entity(first));
  EXPECT_GT(entt::to_version(second), entt::to_version(first));
  EXPECT_FALSE(registry.valid(first));
  EXPECT_TRUE(registry.valid(second));
  EXPECT_FALSE(registry.valid(entt::null));

  registry.emplace<Name>(second, "second");
  EXPECT_EQ(registry.try_get<Name>(first), nullptr);
  EXPECT_EQ(registry.get<Name>(second).text, "second");
}

TEST(Registry, VersionsWrapWithoutReachingTheNullEntity) {
  entt::registry registry;
  // Each round frees the one index and takes it again, so a single entity goes through all its
  // versions. With 12 version bits there are 4096 of them, fewer than the 5000 rounds.
  for (int i = 0; i < 5000; ++i) {
    const entt::entity entity = registry.create();
    ASSERT_NE(entt::to_version(entity), entt::to_version(entt::null));
    registry.destroy(entity);
    ASSERT_FALSE(registry.valid(entity));
  }
}

TEST(Registry, RefusesMoreEntitiesThanThereAreNames) {
  entt::registry registry;
  // Of the index_mask + 1 values that the index bits can form, one is never handed out, so
  // index_mask creations succeed and the next one throws.
  for (std::uint32_t i = 0; i < entt::index_mask; ++i) registry.create();

  EXPECT_THROW(registry.create(), std::length_error);

  // The failed creation must leave the registry usable: one freed index is enough for one more
  // entity.
  registry.destroy(registry.view<entt::entity>().front());
  EXPECT_TRUE(registry.valid(registry.create()));
}

TEST(Registry, ListsTheNewestFirstAndMovesItIntoGaps) {
  entt::registry registry;
  std::vector<entt::entity> e;
  for (int i = 0; i < 5; ++i) {
    e.push_back(registry.create());
    registry.emplace<Name>(e.back(), std::to_string(i));
  }
  EXPECT_THAT(Listed(registry.view<Name>()), ElementsAre(e[4], e[3], e[2], e[1], e[0]));

  registry.remove<Name>(e[1]);
  // The storage held 0 1 2 3 4. Removing 1 moves the last entry, 4, into its place, which leaves 0
  // 4 2 3, read from the back as 3 2 4 0.
  EXPECT_THAT(Listed(registry.view<Name>()), ElementsAre(e[3], e[2], e[4], e[0]));
  EXPECT_EQ(registry.get<Name>(e[4]).text, "4");
  // Removing a component leaves the list of entities as it was.
  EXPECT_THAT(Listed(registry.view<entt::entity>()), ElementsAre(e[4], e[3], e[2], e[1], e[0]));

  registry.destroy(e[2]);
  // Destroying fills the gap in the entity list in the same way: 0 1 2 3 4 becomes 0 1 4 3, so the
  // front is now 3 and no longer the newest entity.
  EXPECT_THAT(Listed(registry.view<entt::entity>()), ElementsAre(e[3], e[4], e[1], e[0]));
  EXPECT_EQ(registry.view<entt::entity>().front(), e[3]);
}

TEST(Registry, AViewFollowsItsSmallestStorage) {
  entt::registry registry;
  std::vector<entt::entity> e;
  for (int i = 0; i < 4; ++i) {
    e.push_back(registry.create());
    registry.emplace<Position>(e.back(), float(i), 0.0f);
  }
  // The order of insertion differs from that of creation, so the result shows whose order the view
  // takes. Names went in as 2 0 3 and come out as 3 0 2, although Position, with four entries, is
  // listed first in the view.
  for (int i : {2, 0, 3}) registry.emplace<Name>(e[i], "named");
  for (int i : {0, 2}) registry.emplace<Selected>(e[i]);

  EXPECT_THAT(Listed(registry.view<Position, Name>()), ElementsAre(e[3], e[0], e[2]));
  EXPECT_THAT(Listed(registry.view<Position, Name, Selected>()), ElementsAre(e[2], e[0]));

  std::vector<float> xs;
  // The binding holds references, so the new text lands in the storage. Entity 3 has a name but no
  // tag and must stay untouched.
  for (auto [entity, position, name] : registry.view<const Position, Name, Selected>().each()) {
    name.text = "visited";
    xs.push_back(position.x);
  }
  EXPECT_THAT(xs, ElementsAre(2, 0));
  EXPECT_EQ(registry.get<Name>(e[0]).text, "visited");
  EXPECT_EQ(registry.get<Name>(e[3]).text, "named");
}

TEST(Registry, EachLeavesTagsOutAndTheEntityIfNotWanted) {
  entt::registry registry;
  const entt::entity entity = registry.create();
  registry.emplace<Selected>(entity);
  registry.emplace<Name>(entity, "a");

  // With only a tag in the view, the tuple holds nothing but the entity.
  for (auto [selected] : registry.view<Selected>().each()) EXPECT_EQ(selected, entity);
  // A callback may leave the entity out; the tag is not passed in either case.
  registry.view<Selected, Name>().each([](Name& name) { name.text += "b"; });
  registry.view<Name>().each([&](entt::entity named, Name& name) {
    EXPECT_EQ(named, entity);
    name.text += "c";
  });
  EXPECT_EQ((registry.view<Selected, Name>().get<Name>(entity).text), "abc");
}

TEST(Registry, MayChangeDuringAWalk) {
  constexpr int kCount = 3000;  // more than a page of components
  entt::registry registry;
  for (int i = 0; i < kCount; ++i) registry.emplace<Name>(registry.create(), std::to_string(i));
  // The walk starts with the newest, so the last of the 3000 steps reaches the oldest, whose text
  // is "0". The reference is held across all the changes below.
  const std::string& oldest = registry.get<Name>(*std::next(registry.view<Name>().begin(), kCount - 1)).text;

  int visited = 0;
  for (auto [entity, name] : registry.view<Name>().each()) {
    ++visited;
    registry.emplace<Selected>(entity);
    // The new entry goes behind the starting point of the walk, so it isn't visited. A removal
    // then moves it into the gap just visited, which the walk has already passed.
    registry.emplace<Name>(registry.create(), "added");
    // This reads name after an addition, which must not have moved the component.
    if (name.text == "0") continue;
    if (visited % 2) {
      registry.remove<Name>(entity);
    } else {
      registry.destroy(entity);
    }
  }

  EXPECT_EQ(visited, kCount);
  // 3000 at the start and 3000 added, less the 2999 removed or destroyed, leaves 3001.
  EXPECT_EQ(registry.view<Name>().size(), kCount + 1u);
  EXPECT_EQ(oldest, "0") << "a reference must survive additions and the removal of others";
}

TEST(Registry, SurvivesTheDeletionOfOthersDuringAWalk) {
  entt::registry registry;
  for (int i = 0; i < 10; ++i) registry.emplace<Selected>(registry.create());
  int visited = 0;
  for (entt::entity entity : registry.view<Selected>()) {
    ASSERT_TRUE(registry.valid(entity));
    ++visited;
    // Empties the registry under the iterator. The walk has to end here instead of going on to the
    // nine entities that are gone.
    registry.clear();
  }
  EXPECT_EQ(visited, 1);
}

// Each handler reads the component, so it has to be in place already when construction is
// announced and still be there when destruction is.
struct Listener {
  std::vector<std::string> heard;
  void Constructed(entt::registry& registry, entt::entity entity) {
    heard.push_back("+" + registry.get<Name>(entity).text);
  }
  void Updated(entt::registry& registry, entt::entity entity) {
    heard.push_back("=" + registry.get<Name>(entity).text);
  }
  void Destroyed(entt::registry& registry, entt::entity entity) {
    heard.push_back("-" + registry.get<Name>(entity).text);
  }
};

TEST(Registry, TellsListenersWhatHappensToAComponent) {
  entt::registry registry;
  Listener listener;
  registry.on_construct<Name>().connect<&Listener::Constructed>(listener);
  registry.on_update<Name>().connect<&Listener::Updated>(listener);
  registry.on_destroy<Name>().connect<&Listener::Destroyed>(listener);

  const entt::entity entity = registry.create();
  registry.emplace_or_replace<Name>(entity, "a");
  registry.emplace_or_replace<Name>(entity, "b");
  // The component exists, so "c" is ignored and nobody is told.
  registry.get_or_emplace<Name>(entity, "c");
  registry.patch<Name>(entity, [](Name& name) { name.text += "!"; });
  registry.remove<Name>(entity);
  // Removing what is no longer there is allowed and silent.
  registry.remove<Name>(entity);
  registry.emplace<Name>(entity, "d");
  // Destroying an entity announces the end of its components as well.
  registry.destroy(entity);
  EXPECT_THAT(listener.heard, ElementsAre("+a", "=b", "=b!", "-b!", "+d", "-d"));

  // Only the construct signal is cut, and the six earlier lines stay the only ones.
  registry.on_construct<Name>().disconnect(listener);
  registry.emplace<Name>(registry.create(), "unheard");
  EXPECT_EQ(listener.heard.size(), 6u);
}

TEST(Registry, ReadingAConstRegistryCreatesNothing) {
  const entt::registry registry;
  // A const registry can't add a storage on demand, so a type that was never used gives null here
  // and an empty view below.
  EXPECT_EQ(registry.storage<Name>(), nullptr);
  EXPECT_TRUE((registry.view<Name, Position>().empty()));
  EXPECT_EQ(registry.view<Name>().front(), entt::null);
  EXPECT_FALSE(registry.all_of<Name>(entt::entity{0}));
  EXPECT_EQ(registry.storage<Name>(), nullptr);
}

TEST(Registry, MovesWithEverythingInIt) {
  entt::registry source;
  const entt::entity entity = source.create();
  source.emplace<Name>(entity, "moved");
  source.ctx().emplace<int>(7);

  entt::registry target;
  target.emplace<Name>(target.create(), "dropped");
  // The assignment drops what the target held; its own entity must not show up among the moved
  // ones.
  target = std::move(source);

  EXPECT_EQ(target.get<Name>(entity).text, "moved");
  EXPECT_EQ(target.view<Name>().size(), 1u);
  EXPECT_EQ(target.ctx().get<int>(), 7);
  // The source has to be left empty but usable, not merely destructible.
  EXPECT_TRUE(source.view<entt::entity>().empty());
  EXPECT_TRUE(source.valid(source.create()));
}

TEST(Registry, UsingAMissingComponentNamesItsType) {
  entt::registry registry;
  const entt::entity entity = registry.create();
  EXPECT_DEATH(registry.get<Position>(entity), "no such component on this entity in .*Position");
}

TEST(Context, KeepsOneValueOfEachType) {
  entt::context context;
  std::string& text = context.emplace<std::string>("first");
  // A second emplace of the same type returns the first value and ignores its argument; only
  // insert_or_assign replaces it.
  EXPECT_EQ(&context.emplace<std::string>("second"), &text);
  EXPECT_EQ(text, "first");

  context.insert_or_assign(std::string("third"));
  EXPECT_EQ(context.get<std::string>(), "third");
  EXPECT_EQ(context.find<int>(), nullptr);

  EXPECT_TRUE(context.erase<std::string>());
  EXPECT_FALSE(context.erase<std::string>());
  EXPECT_FALSE(context.contains<std::string>());
}

TEST(Context, FindsValuesUnderTheTypeTheyWerePutInAs) {
  entt::context context;
  Name name{"elsewhere"};
  const Position position{1, 2};
  // Emplacing a reference type stores no copy: the context hands out the very object, which
  // therefore has to outlive its use.
  context.emplace<Name&>(name);
  context.emplace<const Position&>(position);
  context.emplace<std::shared_ptr<const int>>(std::make_shared<int>(5));

  EXPECT_EQ(&context.get<Name>(), &name);
  EXPECT_EQ(&context.get<const Position>(), &position);
  EXPECT_EQ(context.find<Position>(), nullptr) << "a constant object must not be handed out as a changeable one";
  // Asking whether a value exists disregards const, while find refuses to hand out a changeable
  // pointer to it.
  EXPECT_TRUE(context.contains<Position>());
  EXPECT_EQ(*std::as_const(context).get<std::shared_ptr<const int>>(), 5);
  // A pointer to const int is a type of its own, even though it was made from a pointer to int.
  EXPECT_FALSE(context.contains<std::shared_ptr<int>>());
}

}  // namespace

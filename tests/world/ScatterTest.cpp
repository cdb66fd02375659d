/*
 * Checks how scatters are named, filled from the host's selection, selected and deleted. A scatter
 * is an entity with a list of inputs, each either a surface or an object, and instances picked in
 * the host are turned into one or the other. The world's context holds the requests and notices
 * that these calls leave behind, and the Dirty component marks a scatter that has changed.
 */
#include "world/scatter/Scatter.h"

#include <gmock/gmock.h>

#include "world/Dirty.h"
#include "world/World.h"
#include "world/scatter/ScatterInstances.h"
#include "world/scatter/ScatterSelection.h"

namespace world {
namespace {

using testing::Optional;

// The definition's id is the instance's plus 100, so a test can tell from the stored number which
// of the two was used.
SketchUpSelectedInstance MakeInstance(std::int64_t id, bool top_level = true) {
  return {.instance = {ScatterRefType::kInstance, id, "instance"},
          .definition = {ScatterRefType::kDefinition, id + 100, "definition"},
          .top_level = top_level};
}

TEST(Scatter, GetsTheFirstFreeName) {
  World world;
  EXPECT_EQ(MakeUniqueScatterName(world), "Scatter");

  for (const char* name : {"Scatter", "scatter 2", "Scatter 3"}) CreateScatterEntity(world, name, {});
  // Upper and lower case count as different here, so "scatter 2" does not occupy "Scatter 2". Once
  // that is taken too, 3 is skipped and 4 is the first free number.
  EXPECT_EQ(MakeUniqueScatterName(world), "Scatter 2");
  CreateScatterEntity(world, "Scatter 2", {});
  EXPECT_EQ(MakeUniqueScatterName(world), "Scatter 4");
}

TEST(Scatter, TakesEachSurfaceAndEachObjectInAMaterialOnce) {
  const auto surface = [](ScatterRefType type, std::int64_t id, std::string name) {
    return ScatterInput{.ref = {type, id, std::move(name)}};
  };
  const auto object = [](std::optional<ScatterMaterialRef> material) {
    return ScatterInput{.role = ScatterInputRole::kObject,
                        .ref = {ScatterRefType::kDefinition, 1, "tree"},
                        .material = std::move(material)};
  };
  // The cases build on each other in this order. Instances with a positive id are matched by it,
  // whatever their name; with -1 the name decides, so a second "lawn" is refused and "path" is
  // taken. The model root counts once under any id, and an object counts once for each material.
  const struct {
    ScatterInput input;
    bool is_new;
  } cases[] = {
      {surface(ScatterRefType::kInstance, 1, "lawn"), true},  {surface(ScatterRefType::kInstance, 1, "renamed"), false},
      {surface(ScatterRefType::kInstance, 2, "lawn"), true},  {surface(ScatterRefType::kInstance, -1, "lawn"), false},
      {surface(ScatterRefType::kInstance, -1, "path"), true}, {surface(ScatterRefType::kModelRoot, 1, "a"), true},
      {surface(ScatterRefType::kModelRoot, 2, "b"), false},   {object({}), true},
      {object(ScatterMaterialRef{5, "bark"}), true},          {object(ScatterMaterialRef{5, "bark"}), false},
  };

  Scatter scatter;
  for (const auto& [input, is_new] : cases) EXPECT_EQ(AddScatterInput(scatter, input), is_new) << input.ref.name;
  EXPECT_EQ(scatter.inputs.size(), 6);
}

TEST(Scatter, TogglingASurfaceMaterialTwiceChangesNothing) {
  ScatterInput surface{.materials = {{1, "grass"}}};
  const ScatterInput before = surface;

  ToggleScatterSurfaceMaterial(surface, {-1, "moss"});
  // Stored with the id -1, the material can only be recognised by its name, so the id 2 still
  // finds it and the second toggle removes it.
  EXPECT_TRUE(HasScatterSurfaceMaterial(surface, {2, "moss"}));
  ToggleScatterSurfaceMaterial(surface, {2, "moss"});

  EXPECT_EQ(surface, before);
}

TEST(Scatter, OnlyTheTopOfTheModelIsASurface) {
  World world;
  const SketchUpSelectedInstance nested[] = {MakeInstance(1, false)};
  // If no instance qualifies, no empty scatter is left behind.
  EXPECT_FALSE(CreateScatterOnInstances(world, nested));
  EXPECT_EQ(world.view<Scatter>().size(), 0);

  const SketchUpSelectedInstance mixed[] = {MakeInstance(1, false), MakeInstance(2)};
  const auto scatter = CreateScatterOnInstances(world, mixed);

  ASSERT_TRUE(scatter);
  ASSERT_EQ(scatter->Get<Scatter>().inputs.size(), 1);
  // A surface refers to the instance itself, hence 2; the definition would give 102.
  EXPECT_EQ(scatter->Get<Scatter>().inputs[0].ref.persistent_id, 2);
  EXPECT_THAT(GetSelectedScatter(world), Optional(*scatter));
  EXPECT_TRUE(world.ctx().contains<SelectScatterTabRequest>());

  // The marks left by creating the scatter are cleared, so a Dirty found below could only come
  // from adding surfaces that it already has.
  world.clear<Dirty>();
  EXPECT_EQ(AddScatterSurfaces(*scatter, mixed), 0);
  EXPECT_FALSE(scatter->Has<Dirty>());
}

TEST(Scatter, ObjectsGoToTheSelectedScatterOrToTheFirstByName) {
  World world;
  const SketchUpSelectedInstance nested[] = {MakeInstance(1, false)};
  // Unlike a surface, an object may be nested. As there is no scatter yet, one is created for it.
  const auto created = AddObjectsToSelectedScatter(world, nested);
  ASSERT_TRUE(created);
  EXPECT_EQ(created->Get<EntityName>().name, "Scatter");
  // An object refers to the definition, so the id is 1 + 100.
  EXPECT_EQ(created->Get<Scatter>().inputs[0].ref.persistent_id, 101);

  DeleteScatterEntity(world, *created);
  EXPECT_FALSE(GetSelectedScatter(world));
  EXPECT_TRUE(world.ctx().contains<ScatterDeleted>());

  // The scatter called b is created first, so taking the first by creation would give the wrong
  // one.
  CreateScatterEntity(world, "b", {});
  const Entity first = CreateScatterEntity(world, "a", {});
  EXPECT_THAT(AddObjectsToSelectedScatter(world, nested), Optional(first));
}

}  // namespace
}  // namespace world

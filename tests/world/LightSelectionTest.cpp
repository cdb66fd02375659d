/*
 * Checks how selecting one light spreads to its linked copies and what the selection leaves in the
 * world's context. The fixture makes four lights, two of which share a host id. Each test then
 * calls the selection functions and reads back the SelectedLights object and the request markers,
 * all of which live in world.ctx().
 */
#include "world/scene/LightSelection.h"

#include <gmock/gmock.h>

#include "world/World.h"
#include "world/scene/Light.h"
#include "world/sketchup/SketchUpIds.h"

namespace world {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Optional;
using testing::UnorderedElementsAre;

// A lamp on its own and two copies of one lamp of the host.
class LightSelection : public testing::Test {
 protected:
  // An empty host_id leaves the component off altogether. The check is for presence, so an id of 0
  // would still be attached.
  util::UUID CreateLight(std::optional<long long> host_id) {
    const Entity light = CreateLightEntity(world, "", {}, {});
    if (host_id) light.Emplace<SketchUpPersistentInstanceId>(*host_id);
    return light.Get<util::UUID>();
  }

  // Members are initialised in the order of declaration, so the world has to stand before the
  // lights that are created in it.
  World world;
  util::UUID alone = CreateLight({});
  util::UUID copy_a = CreateLight(5);
  util::UUID unplaced = CreateLight(-1);
  util::UUID copy_b = CreateLight(5);
};

TEST_F(LightSelection, CopiesOfOneLightAreSelectedTogether) {
  SelectLight(world, copy_a);
  EXPECT_FALSE(world.ctx().contains<SelectLightTabRequest>());  // nobody shows lights

  auto& selected = world.ctx().emplace<SelectedLights>();
  SelectLight(world, copy_a);
  EXPECT_THAT(selected.ids, UnorderedElementsAre(copy_a, copy_b));
  // The order of the two copies is left open, so the primary light is compared with whichever came
  // last.
  EXPECT_THAT(selected.primary, Optional(selected.ids.back()));
  EXPECT_TRUE(world.ctx().contains<ScrollToLightSelectionRequest>());

  SelectLight(world, unplaced);
  EXPECT_THAT(selected.ids, ElementsAre(unplaced));
}

TEST_F(LightSelection, TogglingKeepsThePrimaryLightWhileItIsSelected) {
  auto& selected = world.ctx().emplace<SelectedLights>();
  SelectLight(world, alone);

  // Toggling one copy brings in the other as well, so 1 + 2 = 3 lights are selected.
  ToggleLightSelection(world, copy_b);
  EXPECT_EQ(selected.ids.size(), 3);
  EXPECT_THAT(selected.primary, Optional(alone));

  // This takes out the primary light itself, so the role passes to the last light that remains.
  ToggleLightSelection(world, alone);
  EXPECT_THAT(selected.ids, UnorderedElementsAre(copy_a, copy_b));
  EXPECT_THAT(selected.primary, Optional(selected.ids.back()));

  SetLightSelection(world, {});
  EXPECT_THAT(selected.ids, IsEmpty());
  EXPECT_FALSE(selected.primary);
}

TEST_F(LightSelection, GroupsListEveryLightOnce) {
  // The order counts on both levels, and here it is the reverse of creation: four lights in three
  // groups, with copy_b before copy_a.
  EXPECT_THAT(GetLinkedLightGroups(world),
              ElementsAre(ElementsAre(copy_b, copy_a), ElementsAre(unplaced), ElementsAre(alone)));
}

}  // namespace
}  // namespace world

/*
 * Feeds the mirror of a host's model with messages, frame by frame, and checks the entities that
 * come out. A drawn triangle is told by the x of its far corner, so that one number holds both
 * place and size. Marks and notices belong to the latest frame and have to be read before the next
 * Apply. At the end a random editor keeps plain records of its own and works out from them what
 * should be seen, while a reader that goes by marks and notices rebuilds the same from the world.
 * Their lines of text must agree after each frame.
 */
#include <map>
#include <random>
#include <set>

#include "LogLines.h"
#include "MirroredModel.h"
#include "world/app/Notifications.h"
#include "world/scatter/ScatterSources.h"
#include "world/scene/LightSelection.h"
#include "world/scene/Relationship.h"

namespace su {
namespace {

using Geometry = MirrorTest;
using Tags = MirrorTest;
using Lights = MirrorTest;
using Scatters = MirrorTest;
using testing::UnorderedElementsAre;

TEST_F(Geometry, InstancesShareTheMeshOfTheirDefinitionAtAnyDepth) {
  // The outer definition comes before the one that it holds.
  Apply(AddFaces(0, {Face(5, 3)}), AddDefinition(2, {Instance(20, 1, 2, 10)}), AddDefinition(1),
        AddFaces(1, {Face(10)}), AddComponentInstanceMessage{Instance(30, 2, 0, 100)},
        AddComponentInstanceMessage{Instance(31, 1, 0, 200)});
  // The model's own face gives 3, instance 20 inside 30 gives 100 + 10 + 1 = 111, and instance 31
  // gives 200 + 1 = 201.
  EXPECT_THAT(Drawn(), ElementsAre(3, 111, 201));
  // Fewer meshes than objects: the model itself, 30, the 20 inside it and 31 are four objects, and
  // two of them draw definition 1.
  EXPECT_THAT(All<world::Mesh>(), SizeIs(3));

  Apply(UpdateFacesMessage{DefinitionId(1), {Face(10, 2)}});
  EXPECT_THAT(Drawn(), ElementsAre(3, 112, 202));
  // The new face reaches both places through the shared mesh, so the objects that show it have
  // nothing to tell.
  EXPECT_THAT((All<world::Dirty, world::Object>()), IsEmpty());

  // The first number is the definition that holds the entity, with 0 for the model.
  Apply(RemoveEntityMessage{1, 10});
  EXPECT_THAT(Drawn(), ElementsAre(3));
}

TEST_F(Geometry, OnlyWhatChangedIsMarkedAndOnlyWhatWentIsNoticed) {
  Apply(AddDefinition(1), AddFaces(1, {Face(10), Face(11)}), AddDefinition(2, {Instance(20, 1, 2), Instance(21, 1, 2)}),
        AddComponentInstanceMessage{Instance(30, 2)}, AddComponentInstanceMessage{Instance(31, 1)});
  // Apply clears the marks before it sends, so this counts what the last frame alone has touched.
  const auto marked = [&] {
    return All<world::Dirty, world::Object>().size() + All<world::Dirty, world::Mesh>().size();
  };

  Apply(UpdateComponentInstanceMessage{Instance(30, 2, 0, 5)});
  // Moving 30 also moves what hangs below it: its own object and those of 20 and 21.
  EXPECT_EQ(marked(), 3u);
  Apply(UpdateComponentInstanceMessage{Instance(21, 1, 2, 5)});
  // Definition 2 stands in the scene once, so its child 21 is a single object. With a second copy
  // of 2 this would be two.
  EXPECT_EQ(marked(), 1u);
  EXPECT_FALSE(world.ctx().contains<world::ObjectDeleted>());

  // Two sources of events tell the same again.
  Apply(AddDefinition(1), AddFaces(1, {Face(10)}), AddComponentInstanceMessage{Instance(20, 1, 2)},
        AddComponentInstanceMessage{Instance(31, 1)}, AddMaterialMessage{Paint(7)}, RemoveEntityMessage{2, 99});
  // Equal records mark nothing, nor does a paint that nobody uses or the removal of the unknown
  // entity 99.
  EXPECT_EQ(marked(), 0u);
  // Three places of definition 1, with two faces each. Face 11 is still there although the second
  // message names only face 10: faces are added or replaced by their id, not as a whole list.
  EXPECT_THAT(Drawn(), SizeIs(6));

  Apply(RemoveEntityMessage{2, 20});
  EXPECT_TRUE(world.ctx().contains<world::ObjectDeleted>());
  // Each kind has its own notice, so a reader of lights need not look for losses when an object
  // goes.
  EXPECT_FALSE(world.ctx().contains<world::LightDeleted>());
}

TEST_F(Geometry, ChildrenStandInTheOrderOfTheirRecords) {
  Apply(AddDefinition(1), AddDefinition(2, {Instance(20, 1, 2, 1), Instance(21, 3, 2, 2), Instance(22, 1, 2, 3)}),
        AddComponentInstanceMessage{Instance(30, 2)});
  // Instance 21 has been waiting for definition 3, so its object is made after that of 22 and must
  // still be put before it.
  Apply(AddDefinition(3), AddComponentInstanceMessage{Instance(23, 1, 2, 4)}, RemoveEntityMessage{2, 20});

  std::vector<float> places;
  // The newest tree root is that of instance 30, and its children form a chain through
  // next_sibling. Their local transforms leave out the place of 30, so x is the number given in
  // each record.
  auto child = Get<world::Relationship>(Newest<world::ObjectTreeRoot>().id).first_child;
  for (; child; child = child->Get<world::Relationship>().next_sibling) {
    places.push_back(child->Get<world::Object>().local.t.x);
  }
  EXPECT_THAT(places, ElementsAre(2, 3, 4));
}

TEST_F(Geometry, ADefinitionThatContainsItselfEndsAtTheRepeat) {
  Apply(AddDefinition(1, {Instance(20, 2, 1, 10)}), AddDefinition(2, {Instance(21, 1, 2, 10)}), AddFaces(1, {Face(10)}),
        AddFaces(2, {Face(11, 2)}), AddComponentInstanceMessage{Instance(30, 1)});
  // Definition 1 gives 0 + 1, and definition 2 inside it gives 10 + 2. The next step down would be
  // definition 1 again at 20, with a corner at 21 and no end after it, so the descent stops there.
  EXPECT_THAT(Drawn(), ElementsAre(1, 12));
}

TEST_F(Geometry, AModelThatIsTooLargeLeavesRoomAndTellsTheUser) {
  // Two million instances, from three levels.
  for (int level = 1; level <= 3; ++level) {
    std::vector<Record> children;
    // Each level holds 128 of the next, so the lowest alone would have 128 * 128 * 128 = 2,097,152
    // objects from only 384 records.
    for (int i = 0; i < 128; ++i) children.push_back(Instance(level * 1000 + i, level + 1, level));
    system.Send(AddDefinition(level, children));
  }
  Apply(AddDefinition(4), AddComponentInstanceMessage{Instance(30, 1)});
  // One message to the user, however many instances are left out.
  EXPECT_THAT(world.ctx().get<world::DisplayNotificationRequests>().notifications, SizeIs(1));

  Apply(AddMaterialMessage{Paint(7)}, RemoveEntityMessage{0, 30});
  EXPECT_THAT(All<world::Material>(), SizeIs(1));
  // The object that remains is the model's own. The material came in with the same frame that took
  // the big instance away.
  EXPECT_THAT(All<world::Object>(), SizeIs(1));
}

TEST_F(Geometry, CopiesAtTheTopOfALargeModelLeaveRoomForLightsAndMaterials) {
  system.Send(AddDefinition(1));
  // These 599,900 copies are more than the mirror makes objects for. The lamp follows them in the
  // same frame, so it is met when the objects have already used up their share.
  for (int id = 100; id < 600'000; ++id) system.Send(AddComponentInstanceMessage{Instance(id, 1)});
  Apply(AddComponentInstanceMessage{Lamp(30, 1)});
  EXPECT_GT(All<world::Object>().size(), 499'000u);
  // The user is told once here too, not once for each copy.
  EXPECT_THAT(world.ctx().get<world::DisplayNotificationRequests>().notifications, SizeIs(1));

  Apply(AddMaterialMessage{Paint(7)}, AddComponentInstanceMessage{Lamp(31, 1)});
  EXPECT_THAT(All<world::Light>(), SizeIs(2));
  EXPECT_THAT(All<world::Material>(), SizeIs(1));

  // One that was left out comes at its next edit, once there is room.
  for (int id = 100; id < 200; ++id) system.Send(RemoveEntityMessage{0, id});
  Apply();
  // Counted after the removals, because the room that they make isn't filled by itself: the copies
  // that were left out stay away until something touches them.
  const auto left = All<world::Object>().size();
  Apply(UpdateComponentInstanceMessage{Instance(599'999, 1)});
  // Just the edited copy comes in, not the others that were left out with it.
  EXPECT_EQ(All<world::Object>().size(), left + 1);
}

TEST_F(Geometry, UnknownIdsAreWarningsAndUndoMayComeInAnyOrder) {
  LogLines log;
  Apply(AddFaces(9, {Face(10)}), AddComponentInstanceMessage{Instance(20, 1, 9)},
        UpdateLayerFolderMessage{Folder(8, true)}, RemoveLayerFolderMessage{*FolderId(8)},
        AddLayerMessage{Layer(7, true, 8)}, UpdateComponentInstanceMessage{Instance(31, 1)},
        AddComponentInstanceMessage{Instance(30, 1, 0, 10)});
  EXPECT_THAT(log.Take(), testing::AllOf(HasSubstr("unknown component definition 9"), HasSubstr("instance 31"),
                                         HasSubstr("Layer folder with id '8' not found.")));

  Apply(AddDefinition(1), AddFaces(1, {Face(10)}));
  // Instance 30 was kept while definition 1 was unknown, and now shows at 10 + 1. An update
  // doesn't create a record, so 31 stays away; it would have shown as 1.
  EXPECT_THAT(Drawn(), ElementsAre(11));
}

TEST_F(Geometry, SkatterReplacesTheCopiesOfOneCompositionAndDefinition) {
  // Builds the full list of copies for one composition and one definition, each moved along x.
  const auto copies = [](const char* name, int definition, std::vector<float> places) {
    UpdateSkatterCompositionMessage message{name, DefinitionId(definition), {}};
    for (const float x : places) message.instances.push_back({cgmath::Translation({x, 0, 0}), {}});
    return message;
  };
  Apply(AddDefinition(1), AddFaces(1, {Face(10)}), AddDefinition(2), AddFaces(2, {Face(11, 2)}),
        copies("Trees", 1, {10, 20, 30}), copies("Trees", 2, {40}), copies("Rocks", 1, {50}));
  Apply(copies("Trees", 1, {60}));
  // Name and definition together choose what is replaced. The three copies of "Trees" with
  // definition 1 become one at 60 + 1, while "Trees" with definition 2 stays at 40 + 2 and "Rocks"
  // at 50 + 1.
  EXPECT_THAT(Drawn(), ElementsAre(42, 51, 61));

  Apply(BeginNewModelMessage{});
  EXPECT_THAT(All<Record>(), IsEmpty());
  // A new model takes the Skatter copies along with the records, and leaves the object of the
  // model itself.
  EXPECT_THAT(All<world::Object>(), SizeIs(1));
}

TEST_F(Tags, WhatIsDrawnIsHiddenNeitherItselfNorByItsTag) {
  Apply(AddLayerFolderMessage{Folder(50, false)}, AddLayerFolderMessage{Folder(51, true, 50)},
        AddLayerMessage{Layer(60, true, 51)}, AddFaces(0, {Face(5, 3, 60)}), AddDefinition(1), AddFaces(1, {Face(10)}),
        AddDefinition(2, {OnLayer(Instance(20, 1, 2, 10), 60)}), AddComponentInstanceMessage{Instance(30, 2)},
        AddComponentInstanceMessage{OnLayer(Instance(31, 1, 0, 20), 60)},
        AddComponentInstanceMessage{Hidden(OnLayer(Instance(32, 1, 0, 30), 60))});
  // Tag 60 and folder 51 are visible themselves, but folder 50 above them is hidden, and that
  // hides the model's face, instance 31 and the nested instance 20.
  EXPECT_THAT(Drawn(), IsEmpty());

  Apply(UpdateLayerFolderMessage{Folder(51, true)});
  // Folder 51 now has no parent. Instance 32 would add 31 to the list, but it is hidden itself, so
  // its tag can't bring it back.
  EXPECT_THAT(Drawn(), ElementsAre(3, 11, 21)) << "moved out of the hidden folder";
  EXPECT_THAT(All<world::SketchUpRootLayerFolder>(), SizeIs(2));

  Apply(UpdateLayerMessage{Layer(60, true, 50)});
  EXPECT_THAT(Drawn(), IsEmpty());
  Apply(RemoveLayerFolderMessage{*FolderId(50)});
  // Without its folder the tag moves to the top level and is judged by its own switch alone.
  EXPECT_THAT(Drawn(), SizeIs(3));
  EXPECT_THAT(All<world::SketchUpRootLayer>(), SizeIs(1));

  Apply(UpdateLayerMessage{Layer(60, false)});
  EXPECT_THAT(Drawn(), IsEmpty());
  Apply(RemoveLayerMessage{world::SketchUpLayerId(60)});
  // The records still name tag 60, and a tag that isn't known hides nothing.
  EXPECT_THAT(Drawn(), SizeIs(3));
}

TEST_F(Lights, TakeTheirPlaceNameAndSizeFromTheHost) {
  Record area = Lamp(20, 1, 0, world::LightType::kArea);
  area.transform = cgmath::Scaling({2, 1, 1});
  Record sun = Lamp(21, 1, 0, world::LightType::kDirectional);
  sun.name = "Sun";
  Apply(AddDefinition(1), AddComponentInstanceMessage{area}, AddComponentInstanceMessage{sun});

  const auto lights = All<world::Light>();
  ASSERT_THAT(lights, SizeIs(2));
  // The record has no name, so one is made from the persistent id, 20 + 1000.
  EXPECT_EQ(lights[0].Get<world::EntityName>().name, "Light-1020");
  // Only x is stretched by the transform, so the width comes out twice the height.
  EXPECT_EQ(std::get<world::AreaLight>(lights[0].Get<world::Light>().data).size, (cgmath::Size<float>{1.0f, 0.5f}));
  EXPECT_EQ(lights[1].Get<world::Light>().name, "Sun");
  // The third column is where the light points: straight down for a record that isn't turned.
  EXPECT_EQ(Column(lights[1].Get<world::LightToWorld>().transform.m, 2), (cgmath::Vector3f{0, 0, -1}));
}

TEST_F(Lights, KeepTheUsersSettingsThroughEveryEdit) {
  Apply(AddDefinition(1), AddDefinition(2, {Lamp(20, 1, 2)}), AddComponentInstanceMessage{Instance(30, 2)});
  // Set on the light inside instance 30, but it is kept for lamp 20 of definition 2, so later
  // copies of that definition get it as well.
  Newest<world::Light>().temperature = 2700.0f;

  Apply(AddComponentInstanceMessage{Instance(21, 1, 2)}, UpdateComponentInstanceMessage{Hidden(Instance(30, 2, 0, 5))});
  // Hiding 30 switches off the light in it, although the lamp's own record is visible.
  EXPECT_FALSE(Newest<world::Light>().enabled);
  Apply(AddComponentInstanceMessage{Instance(31, 2)});
  EXPECT_TRUE(Newest<world::Light>().enabled) << "though its twin is hidden";
  EXPECT_EQ(Newest<world::Light>().temperature, 2700.0f);

  // Takes the lamp out of the definition, so the lights in 30 and in 31 both go.
  Apply(RemoveEntityMessage{2, 20});
  EXPECT_THAT(All<world::Light>(), IsEmpty());
  EXPECT_TRUE(world.ctx().contains<world::LightDeleted>());
  // The same id comes back in a later frame, so the settings have to outlast the light they were
  // set on.
  Apply(AddComponentInstanceMessage{Lamp(20, 1, 2)});
  EXPECT_EQ(Newest<world::Light>().temperature, 2700.0f) << "after undo";

  // Lamp 20 of the next model has the same id by chance, so the kept settings must go with the old
  // model.
  Apply(BeginNewModelMessage{}, AddDefinition(1), AddComponentInstanceMessage{Lamp(20, 1)});
  EXPECT_EQ(Newest<world::Light>().temperature, world::Light().temperature) << "in another model";
}

std::vector<float> GetTemperatures(MirroredModel& mirror) {
  std::vector<float> temperatures;
  for (const world::Entity light : mirror.All<world::Light>()) {
    temperatures.push_back(light.Get<world::Light>().temperature);
  }
  return temperatures;
}

TEST_F(Lights, GoOnWithTheSettingsOfTheOneThatWentFromTheirPlace) {
  Apply(AddDefinition(1), AddDefinition(2, {Lamp(20, 1, 2), Lamp(21, 1, 2, world::LightType::kSpot)}),
        AddComponentInstanceMessage{Instance(30, 2)}, AddComponentInstanceMessage{Instance(31, 2, 0, 5)});
  // Four lights, a point and a spot in each of two copies. The settings differ by type, so a
  // mix-up between them would show.
  for (const world::Entity light : All<world::Light>()) {
    auto& settings = light.Get<world::Light>();
    settings.temperature = settings.type == world::LightType::kSpot ? 3000.0f : 2700.0f;
  }

  // Lamp 22 is a spot and 23 a point, the reverse of the old order, so neither id nor order can
  // pair them. What pairs them is place and type.
  std::vector<Record> others = {Lamp(22, 1, 3, world::LightType::kSpot), Lamp(23, 1, 3), Lamp(24, 1, 3)};
  others[2].transform.t.x = 1;
  // Other names show that the name has no say when a light takes over from one that went in the
  // same frame.
  for (Record& record : others) record.name = "Not a copy";
  others[2].name = "Not one of these";
  Apply(AddDefinition(3, others), UpdateComponentInstanceMessage{Instance(31, 3, 0, 5)});
  // In 30 the settings stay at 2700 and 3000. In 31 the spot takes 3000 and the point at 5 takes
  // 2700, while the point at 5 + 1 = 6 finds no light that stood there and begins with 5600.
  EXPECT_THAT(GetTemperatures(*this), UnorderedElementsAre(2700, 3000, 3000, 2700, 5600)) << "made unique";

  Record exploded = Lamp(40, 1);
  // Slightly off 5, since a place that was computed along another path needn't be equal to the
  // last digit.
  exploded.transform.t.x = 5.0001f;
  exploded.name = "Not a copy either";
  Apply(RemoveEntityMessage{0, 31}, AddComponentInstanceMessage{exploded});
  EXPECT_THAT(GetTemperatures(*this), UnorderedElementsAre(2700, 3000, 2700)) << "exploded";
}

TEST_F(Lights, InOnePlaceAreToldApartByTheirDirection) {
  const auto lamps = [](int up_id, int down_id, int parent) {
    Record down = Lamp(down_id, 1, parent, world::LightType::kSpot);
    // A half turn about x: the place stays the same, and the light points the opposite way.
    down.transform = cgmath::Scaling({1, -1, -1});
    return std::vector{Lamp(up_id, 1, parent, world::LightType::kSpot), down};
  };
  Apply(AddDefinition(1), AddDefinition(2, lamps(20, 21, 2)), AddComponentInstanceMessage{Instance(30, 2)});
  All<world::Light>().at(0).Get<world::Light>().temperature = 2700.0f;

  const std::vector<Record> exploded = lamps(41, 40, 0);
  // The one that points down comes first and has the lower id, so order would give it the 2700 of
  // the other one. Direction gives them to 41, which is the newest and so the last in the list.
  Apply(RemoveEntityMessage{0, 30}, AddComponentInstanceMessage{exploded[1]}, AddComponentInstanceMessage{exploded[0]});
  EXPECT_THAT(GetTemperatures(*this), ElementsAre(5600, 2700));
}

TEST_F(Lights, AreTheSameWhenTheyAreCutAndPastedInPlace) {
  const auto at_place = [](int id, float x) {
    Record record = Lamp(id, 1);
    record.transform.t.x = x;
    return record;
  };
  Apply(AddDefinition(1), AddComponentInstanceMessage{at_place(20, 5)}, AddComponentInstanceMessage{at_place(21, 6)});
  const auto lights = All<world::Light>();
  // The handles in `lights` are used again below. Those of 21 stay valid, while 20 goes with its
  // entity.
  lights[0].Get<world::Light>().temperature = 2700.0f;
  lights[0].Get<world::Light>().enabled = false;
  // A copy by value, because the light itself is removed in the next step.
  const world::Light before = lights[0].Get<world::Light>();

  Apply(RemoveEntityMessage{0, 20});
  // An empty frame between cut and paste: the settings must be remembered for longer than the
  // frame of the removal.
  Apply();
  Apply(AddComponentInstanceMessage{at_place(22, 5)});
  EXPECT_EQ(Newest<world::Light>().temperature, before.temperature);
  EXPECT_FALSE(Newest<world::Light>().enabled);

  // Whoever stands there now is followed, not the one before.
  Newest<world::Light>().temperature = 3000.0f;
  // Both lights that are left now have 3000, so 2700 could come only from the memory of lamp 20
  // and 5600 only from a fresh start.
  lights[1].Get<world::Light>().temperature = 3000.0f;
  Apply(AddComponentInstanceMessage{at_place(23, 5)});
  EXPECT_EQ(Newest<world::Light>().temperature, 3000.0f);
}

TEST_F(Lights, BeginLikeTheOneThatTheyWereCopiedFrom) {
  const auto& selected = world.ctx().emplace<world::SelectedLights>();
  Record original = Lamp(20, 1, 0, world::LightType::kSpot);
  original.name = "Shelf";
  Apply(AddDefinition(1), AddComponentInstanceMessage{original});
  Newest<world::Light>().temperature = 2700.0f;
  Newest<world::Light>().enabled = false;

  // Adds a changed copy of the original in a frame of its own, under a new id, and returns the
  // settings it began with. The result is a value, so later frames don't alter it.
  const auto add = [&](int id, auto change) {
    Record record = original;
    record.id = {world::SketchUpComponentInstanceId(id)};
    record.light->persistent_id = id + 1000;
    change(record);
    Apply(AddComponentInstanceMessage{record});
    return Newest<world::Light>();
  };
  const world::Light copy = add(21, [](Record& record) { record.transform.t.x = 7; });
  EXPECT_EQ(copy.temperature, 2700.0f);
  // The copy takes the temperature but not the switch: the original is off, the copy is on.
  EXPECT_TRUE(copy.enabled) << "somebody wants its light";
  // Same place, direction and type as the original, but another name, which is enough to make it a
  // light of its own.
  EXPECT_EQ(add(22, [](Record& record) { record.name = "Desk"; }).temperature, 5600.0f);
  const auto turn = [](Record& record) { record.transform = cgmath::Scaling({1, -1, -1}); };
  EXPECT_EQ(add(23, turn).temperature, 2700.0f) << "known by its name";
  // A name doesn't carry settings over to another type.
  EXPECT_EQ(add(24, [](Record& record) { record.light->type = world::LightType::kPoint; }).temperature, 5600.0f);

  // The second oldest is 21, so the spots named "Shelf" now disagree: 3000 here and 2700 at 20 and
  // 23.
  All<world::Light>().at(1).Get<world::Light>().temperature = 3000.0f;
  const auto move = [](Record& record) { record.transform.t.x = 8; };
  EXPECT_EQ(add(25, move).temperature, 5600.0f) << "of two that differ";
  Apply(SelectLightsMessage{{world::SketchUpComponentInstanceId(21)}});
  EXPECT_THAT(selected.ids, SizeIs(1));
  // Light 25 stands in the same place with 5600, but the selected 21 goes before it.
  EXPECT_EQ(add(26, move).temperature, 3000.0f) << "of the selected one";

  // Without a name there is still the place: 28 lands exactly on 27, which has no name either, and
  // takes its 3500.
  original.name.clear();
  add(27, move);
  Newest<world::Light>().temperature = 3500.0f;
  EXPECT_EQ(add(28, move).temperature, 3500.0f);
  // It has the place and direction of 23, but that one is called "Shelf".
  EXPECT_EQ(add(29, turn).temperature, 5600.0f) << "nothing tells that it is a copy";
}

TEST_F(Lights, ThatTheUserSwitchedOffStayOffWhateverTheHostDoes) {
  Apply(AddDefinition(1), AddComponentInstanceMessage{Lamp(20, 1)});
  Newest<world::Light>().enabled = false;
  Record moved = Lamp(20, 1);
  moved.transform.t.x = 5;
  // Moved, then hidden by the host, then shown again. The last step is the one that could wrongly
  // switch it on.
  for (const Record& record : {moved, Hidden(moved), moved}) {
    Apply(UpdateComponentInstanceMessage{record});
    EXPECT_FALSE(Newest<world::Light>().enabled);
  }
}

TEST_F(Lights, AreSelectedWithTheirTwinsInTheFrameThatMadeThem) {
  const auto& selected = world.ctx().emplace<world::SelectedLights>();
  Apply(AddDefinition(1), AddDefinition(2, {Lamp(20, 1, 2)}), AddComponentInstanceMessage{Instance(30, 2)},
        AddComponentInstanceMessage{Instance(31, 2)}, AddComponentInstanceMessage{Lamp(21, 1)},
        SelectLightsMessage{{world::SketchUpComponentInstanceId(99), world::SketchUpComponentInstanceId(20)}});
  EXPECT_THAT(selected.ids, SizeIs(2));
  Apply(ClearLightSelectionMessage{});
  EXPECT_THAT(selected.ids, IsEmpty());
}

// Refers to a definition by its persistent id, which is why 1000 is added.
world::ScatterInput Strewn(int definition) {
  return {world::ScatterInputRole::kObject, {world::ScatterRefType::kDefinition, definition + 1000, ""}, {}, {}};
}

TEST_F(Scatters, APrototypeIsWhatIsDrawnOfADefinitionInOneMesh) {
  Record mirrored = Painted(OnLayer(Instance(20, 1, 2), 60), 7);
  // Together the factors are -2, -1 and -1. Three negative signs make a mirror image, so the order
  // of the corners has to be turned round.
  mirrored.transform = cgmath::Scaling({-2, 1, -1}) * cgmath::Scaling({1, -1, 1});
  Apply(AddMaterialMessage{Paint(7)}, AddLayerMessage{Layer(60, true)}, AddDefinition(1), AddFaces(1, {Face(10)}),
        AddDefinition(2, {mirrored, Hidden(Instance(21, 1, 2)), Lamp(22, 1, 2), Instance(23, 2, 2)}));
  world::Scatter settings;
  settings.inputs = {Strewn(2), Strewn(99), Strewn(2)};
  const world::Entity scatter = world::CreateScatterEntity(world, "Grass", settings);
  Apply();

  const auto& sources = scatter.Get<world::ScatterSources>();
  // The last input repeats the first. `objects` skips the one that wasn't found, so its second
  // entry belongs to the third input, and both share one mesh.
  EXPECT_THAT(sources.resolved, ElementsAre(true, false, true));
  EXPECT_EQ(sources.objects.at(0).mesh_id, sources.objects.at(1).mesh_id);
  // The corners (1, 0, 0) and (0, 1, 0) go to (-2, 0, 0) and (0, -1, 0). The hidden instance, the
  // lamp and the definition inside itself add nothing.
  EXPECT_EQ(sources.objects[0].bounds, (cgmath::Bounds3f{{-2, -1, 0}, {0, 0, 0}}));
  const util::UUID mesh_id = sources.objects[0].mesh_id;
  const auto baked = Get<world::Mesh>(mesh_id).mesh;
  // With the last two corners swapped, the triangle faces down, in agreement with its normal of -1
  // along z.
  EXPECT_THAT(baked->index, ElementsAre(cgmath::Tuple3<int>{0, 2, 1}));
  EXPECT_EQ(baked->normal[0], (cgmath::Normal3f{0, 0, -1}));
  // The face has no paint, so baking writes the paint of its instance into the triangle.
  EXPECT_THAT(baked->triangle_material, ElementsAre(All<world::Material>()[0].Get<util::UUID>()));

  Apply(AddComponentInstanceMessage{Instance(30, 1)});
  // Another copy of definition 1 in the model changes nothing inside definition 2, so neither the
  // version nor the mesh is made anew.
  EXPECT_EQ(sources.version, 1u);
  EXPECT_EQ(Get<world::Mesh>(mesh_id).mesh, baked);

  Apply(UpdateLayerMessage{Layer(60, false)});
  EXPECT_THAT(Get<world::Mesh>(mesh_id).mesh->index, IsEmpty());
  // The entity gets another mesh under the same id, and the old one isn't edited in place.
  EXPECT_THAT(baked->index, SizeIs(1)) << "a snapshot may still hold it";

  world::DeleteScatterEntity(world, scatter);
  Apply();
  EXPECT_FALSE(world.HasEntityUUID(mesh_id));
  EXPECT_TRUE(world.ctx().contains<world::MeshDeleted>());
}

TEST_F(Scatters, AndObjectsShowAnInheritedPictureInItsSize) {
  world::SketchUpMaterial bricks = Paint(7);
  bricks.texture.scale = {0.5f, 0.25f};
  const auto with_uv = [](world::SketchUpFace face) {
    // The face shares its mesh by pointer, so the coordinates are changed in a copy.
    auto mesh = std::make_shared<world::FaceMesh>(*face.mesh);
    mesh->texture_coordinates.assign(3, {8, 8});
    face.mesh = mesh;
    return face;
  };
  // Face 10 has no paint and inherits 7 from instance 21, two levels up from the model's instance.
  // Face 11 has paint 8 of its own.
  Apply(AddMaterialMessage{bricks}, AddMaterialMessage{Paint(8)}, AddDefinition(1),
        AddFaces(1, {with_uv(Face(10)), with_uv(Face(11, 1, -1, 8))}), AddDefinition(2, {Instance(20, 1, 2)}),
        AddDefinition(3, {Painted(Instance(21, 2, 3), 7)}), AddComponentInstanceMessage{Instance(30, 3)});
  world::Scatter settings;
  settings.inputs = {Strewn(3)};
  const world::Entity scatter = world::CreateScatterEntity(world, "Walls", settings);

  // The first round resolves the new scatter with the size that is already known. The second
  // changes the size alone, which must reach both the object and the baked mesh.
  for (const float scale : {0.5f, 2.0f}) {
    bricks.texture.scale.x = scale;
    Apply(UpdateMaterialMessage{bricks});

    EXPECT_THAT(Newest<world::Object>().texture_scale, testing::FieldsAre(scale, 0.25f));
    const auto baked = Get<world::Mesh>(scatter.Get<world::ScatterSources>().objects.at(0).mesh_id).mesh;
    // The inherited picture scales the coordinates when it is baked: 8 * 0.5 = 4 and 8 * 0.25 = 2,
    // then 16 and 2 in the second round. The three corners of the painted face keep 8 and 8.
    EXPECT_THAT(baked->texture_coord, testing::Contains(testing::FieldsAre(8 * scale, 2)).Times(3));
    EXPECT_THAT(baked->texture_coord, testing::Contains(testing::FieldsAre(8, 8)).Times(3));
  }
}

TEST_F(Scatters, SurfacesAreFoundByPersistentIdOrElseByName) {
  using enum world::ScatterRefType;
  Record lawn = Instance(30, 2);
  lawn.name = "Lawn";
  Apply(AddMaterialMessage{Paint(7)}, AddDefinition(1), AddDefinition(2, {Instance(20, 1, 2), Lamp(21, 1, 2)}),
        AddComponentInstanceMessage{lawn});

  struct Case {
    world::ScatterRef ref;
    std::vector<world::ScatterMaterialRef> materials;
    std::size_t objects;  // 0 for not found
    std::size_t missing_materials = 0;
  };
  // The lawn counts two objects, itself and instance 20, as the lamp isn't one. An id of -1 lets
  // the name decide, while an id of 5 that fits nothing isn't rescued by "Lawn". For materials the
  // name does help: 5 is unknown, yet "Paint 7" is found. A surface whose materials are all gone
  // counts as not found.
  for (const Case& c : std::vector<Case>{{{kInstance, 1030, ""}, {}, 2},
                                         {{kInstance, -1, "Lawn"}, {}, 2},
                                         {{kInstance, 5, "Lawn"}, {}, 0},
                                         {{kModelRoot, -1, ""}, {{5, "Paint 7"}, {6, "Gone"}}, 1, 1},
                                         {{kModelRoot, -1, ""}, {{6, "Gone"}}, 0}}) {
    world::Scatter settings;
    settings.inputs = {{world::ScatterInputRole::kSurface, c.ref, c.materials, {}}};
    const world::Entity scatter = world::CreateScatterEntity(world, "Grass", settings);
    Apply();

    const auto& surfaces = scatter.Get<world::ScatterSources>().surfaces;
    ASSERT_THAT(surfaces, SizeIs(c.objects > 0 ? 1 : 0));
    if (c.objects == 0) continue;
    EXPECT_THAT(surfaces[0].objects, SizeIs(c.objects));
    EXPECT_EQ(surfaces[0].missing_materials, c.missing_materials);
  }
}

// A model that is edited at random, and that knows by itself what is to be seen of it.
class RandomModel {
 public:
  RandomModel(unsigned seed, SketchUpSystem& system) : random_(seed), system_(system) {
    for (int id = 1; id <= kDefinitions; ++id) system.Send(AddDefinition(id));
  }

  void Edit() {
    // The parent follows from the id, so an entity never changes its holder: 113 belongs to 113 %
    // 5 = 3, and 0 is the model.
    const int id = 100 + Pick(40), parent = id % kDefinitions;
    const int layer = 60 + Pick(3), folder = 50 + Pick(2), material = 70 + Pick(3);
    switch (Pick(8)) {
      case 0:
      case 1:
      case 2: {
        // Into a later definition, so that none contains itself. The last one is the light's.
        const int definition = parent + 1 + Pick(kDefinitions - parent);
        Record record = definition == kDefinitions ? Lamp(id, definition, parent, world::LightType(Pick(4)))
                                                   : Instance(id, definition, parent);
        // Whole numbers, so that sums along any path are exact in float and give the same text on
        // both sides.
        record.transform.t.x = static_cast<float>(Pick(100));
        record.visible = Pick(5) > 0;
        record = OnLayer(Pick(2) ? Painted(record, material) : record, layer);
        const bool is_new = instances_.insert_or_assign(id, record).second;
        // One in four known records is sent as an addition again, which must work like an update.
        return is_new || Pick(4) == 0 ? system_.Send(AddComponentInstanceMessage{record})
                                      : system_.Send(UpdateComponentInstanceMessage{record});
      }
      case 3:
        // Faces have ids from 200 on, apart from the instances. As 100 is a multiple of 5, the
        // parent is the same for both.
        faces_[id + 100] = Face(id + 100, static_cast<float>(1 + Pick(9)), layer, Pick(2) ? material : -1);
        return system_.Send(AddFaces(parent, {faces_[id + 100]}));
      case 4:
        if (Pick(2)) {
          // The id may not be there at all, so removals of unknown entities are tried as well.
          instances_.erase(id);
          return system_.Send(RemoveEntityMessage{parent, id});
        }
        faces_.erase(id + 100);
        return system_.Send(RemoveEntityMessage{parent, id + 100});
      case 5:
        // A tag that isn't there can't be removed, so the edit then adds it instead. Records that
        // name a removed tag are left as they are.
        if (Pick(4) == 0 && layers_.erase(layer))
          return system_.Send(RemoveLayerMessage{world::SketchUpLayerId(layer)});
        layers_[layer] = Layer(layer, Pick(4) > 0, folders_.contains(folder) ? folder : -1);
        return system_.Send(AddLayerMessage{layers_[layer]});
      case 6:
        // Only 51 may go into 50, so folders can't form a ring. Folders are never removed, which
        // lets IsShown look up each parent without a check.
        folders_[folder] = Folder(folder, Pick(4) > 0, folder == 51 && folders_.contains(50) && Pick(2) ? 50 : -1);
        return system_.Send(AddLayerFolderMessage{folders_[folder]});
      case 7:
        // Removes the paint if it is there and adds it otherwise. Faces and instances may go on
        // naming one that is gone.
        if (materials_.erase(material)) return system_.Send(DeleteMaterialMessage{world::SketchUpMaterialId(material)});
        materials_.insert(material);
        return system_.Send(AddMaterialMessage{Paint(material)});
    }
  }

  // A line for each triangle that is drawn and for each light.
  void Describe(std::multiset<std::string>& lines, int definition = 0, float x = 0, bool visible = true,
                int paint = -1) const {
    for (const auto& [id, face] : faces_) {
      if ((id - 100) % kDefinitions != definition || !visible || !IsShown(face.layer_id)) continue;
      const int own = face.mesh->material_id.value_or(world::SketchUpMaterialId()).Value();
      // A paint that no longer exists counts as none, so the face falls back to the inherited one,
      // and to -1 if that is gone too.
      const int shown = materials_.contains(own) ? own : materials_.contains(paint) ? paint : -1;
      lines.insert(fmt::format("face to {} in {}", x + face.mesh->vertices[1].x, shown));
    }
    for (const auto& [id, record] : instances_) {
      if (id % kDefinitions != definition) continue;
      const bool is_drawn = visible && record.visible && IsShown(*record.layer_id);
      const float place = x + record.transform.t.x;
      if (record.light) {
        // A hidden light keeps its line and says that it is off, whereas a hidden face has no
        // line. That is why the walk goes on below hidden instances.
        lines.insert(fmt::format("light {} kind {} at {} {}", id, int(record.light->type), place, is_drawn));
      } else {
        // The nearest paint is handed down even if it is gone: with 70 outside and a removed 71
        // inside, an unpainted face shows -1 and not 70. The walk ends because a definition holds
        // only later ones.
        Describe(lines, record.definition_id.Value(), place, is_drawn,
                 record.material_id ? record.material_id->Value() : paint);
      }
    }
  }

 private:
  static constexpr int kDefinitions = 5;

  int Pick(int count) { return static_cast<int>(random_() % static_cast<unsigned>(count)); }

  bool IsShown(world::SketchUpLayerId id) const {
    const auto layer = layers_.find(id.Value());
    if (layer == layers_.end()) return true;
    for (auto up = layer->second.parent_folder_id; up; up = folders_.at(up->Value()).parent_folder_id) {
      if (!folders_.at(up->Value()).visible) return false;
    }
    return layer->second.visible;
  }

  std::mt19937 random_;
  SketchUpSystem& system_;
  std::map<int, Record> instances_;  // the ids of these two tell which definition holds them
  std::map<int, world::SketchUpFace> faces_;
  std::map<int, world::SketchUpLayer> layers_;
  std::map<int, world::SketchUpLayerFolder> folders_;
  std::set<int> materials_;
};

// Reads objects, meshes and lights like the renderer: what isn't marked stays as it was last seen.
class MarkedCopy {
 public:
  // Has to be called after each Apply, since the next one clears the marks. A change without its
  // mark leaves an old value in the copies, and a removal without its notice leaves an entry too
  // many.
  std::multiset<std::string> Describe(MirroredModel& mirror) {
    Capture(mirror, objects_, mirror.world.ctx().contains<world::ObjectDeleted>());
    Capture(mirror, meshes_, mirror.world.ctx().contains<world::MeshDeleted>());
    Capture(mirror, lights_, mirror.world.ctx().contains<world::LightDeleted>());

    std::multiset<std::string> lines;
    for (const auto& [id, object] : objects_) {
      const world::TriangleMesh& mesh = *meshes_.at(object.mesh_id).mesh;
      for (std::size_t i = 0; object.visible && i < mesh.index.size(); ++i) {
        const util::UUID own = mesh.triangle_material[i];
        // The triangle's own material goes first, and the object's is for triangles that have
        // none.
        const auto material = own != util::UUID(0) ? own : object.material_id;
        lines.insert(fmt::format("face to {} in {}", object.object_to_world.t.x + mesh.vertex[mesh.index[i].y].x,
                                 material ? mirror.Get<world::SketchUpMaterialId>(*material).Value() : -1));
      }
    }
    for (const auto& [id, light] : lights_) {
      lines.insert(fmt::format("light {} kind {} at {} {}", mirror.Get<world::SketchUpComponentInstanceId>(id),
                               int(light.type), mirror.Get<world::LightToWorld>(id).transform.t.x, light.enabled));
    }
    return lines;
  }

 private:
  template <class Component>
  static void Capture(MirroredModel& mirror, std::map<util::UUID, Component>& copies, bool some_deleted) {
    // Lost entries are looked for only after a notice. They go before the marked ones are read, so
    // the copies end up with what exists now.
    if (some_deleted)
      std::erase_if(copies, [&](const auto& entry) { return !mirror.world.HasEntityUUID(entry.first); });
    for (const world::Entity entity : mirror.All<world::Dirty, Component>()) {
      copies[entity.Get<util::UUID>()] = entity.Get<Component>();
    }
  }

  std::map<util::UUID, world::Object> objects_;
  std::map<util::UUID, world::Mesh> meshes_;
  std::map<util::UUID, world::Light> lights_;
};

TEST(RandomEdits, TheRendererSeesTheModelAfterEveryFrame) {
  const LogLines quiet;
  // Single edits test each step alone. Large frames let additions, updates and removals of the
  // same id meet in one update. The number is also the seed, so a failure comes back in the next
  // run.
  for (const int edits_per_frame : {1, 7, 100}) {
    MirroredModel mirror;
    RandomModel model(edits_per_frame, mirror.system);
    MarkedCopy renderer;
    for (int edit = 1; edit <= 1000; ++edit) {
      model.Edit();
      // With 7 a frame, the last six of the 1000 edits are sent but never looked at.
      if (edit % edits_per_frame != 0) continue;
      mirror.Apply();

      std::multiset<std::string> expected;
      model.Describe(expected);
      ASSERT_EQ(renderer.Describe(mirror), expected)
          << "after edit " << edit << " of " << edits_per_frame << " a frame";
    }
  }
}

}  // namespace
}  // namespace su

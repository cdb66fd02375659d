/*
 * Checks the tools that list, set and remove scatters on a small SketchUp model which the fixture
 * builds. set_scatter is a Call that waits for two later results, first the looked up inputs and
 * then the instances. Nothing produces them here, so Set polls until the tool answers without
 * them, and one test writes them into the scatter itself. Answers such as "previous" and "removed"
 * are passed back as arguments, so their format has to stay valid input.
 */
#include "ToolTest.h"
#include "world/Find.h"
#include "world/scatter/ScatterInstances.h"
#include "world/scene/Mesh.h"
#include "world/scene/Object.h"
#include "world/scene/Relationship.h"
#include "world/sketchup/Skatter.h"
#include "world/sketchup/SketchUpComponents.h"
#include "world/sketchup/SketchUpMaterial.h"
#include "world/sketchup/SketchUpModel.h"

namespace mcp {
namespace {

// A model with a wide lawn, two tall beds and a tuft of grass.
class ScatterTools : public ToolTest {
 protected:
  ScatterTools() {
    Context<world::SketchUpModel>();
    green_.Emplace<world::SketchUpMaterial>(world::SketchUpMaterial{.persistent_id = 70, .name = "Green"});
    // The beds are 50 high but cover 1 and 2 square units, while the flat lawn covers 50, so
    // sorting by footprint gives another order than sorting by height.
    Place(1, "Bed", {1, 1, 50});
    Place(2, "Lawn", {10, 5, 0});
    Place(3, "Bed", {2, 1, 50});
    Place(4, "", {0.1f, 0.1f, 0.3f}, "Grass");
    // Its footprint of 99 by 99 is the largest, but the Skatter mark keeps it out of the list of
    // surfaces and out of reach by name.
    Place(5, "", {99, 99, 0}, "Copied").Emplace<world::SkatterCompositionId>();
  }

  // A group, or with the name of a definition a component. Its faces are nested one level down.
  world::Entity Place(int id, const std::string& name, cgmath::Vector3f size, const std::string& definition = "") {
    const world::SketchUpComponentDefinitionId definition_id(100 + id);
    world::CreateComponentDefinitionEntity(world_, {.id = definition_id, .name = definition, .persistent_id = 100 + id})
        .GetOrEmplace<world::SketchUpMeshRef>();

    // The vertices are just two opposite corners of a unit cube, so scaling by size gives bounds
    // of exactly that size.
    const auto mesh =
        world::CreateMeshEntity(world_, {std::make_shared<world::TriangleMesh>(world::TriangleMesh{
                                            .vertex = {{0, 0, 0}, {1, 1, 1}}, .triangle_material = {util::UUID(0)}})});
    const auto root = world::CreateObjectEntity(world_, {});
    world::AddChild({root, world::CreateObjectEntity(world_, {.mesh_id = mesh.Get<util::UUID>(),
                                                              .object_to_world = cgmath::Scaling(size),
                                                              .material_id = green_.Get<util::UUID>()})});

    world::SketchUpInstanceOrGroup instance{.definition_id = definition_id, .name = name, .persistent_id = id};
    // Without a definition name the instance gets a group id, which makes it a group to the tools.
    // Both kinds have a definition, numbered 100 above the instance, so Grass is object 104.
    if (definition.empty()) instance.id = {world::SketchUpGroupId(id)};
    const world::Entity entity = world::CreateComponentInstanceEntity(world_, instance);
    entity.EmplaceOrReplace<world::ObjectTreeRoot>(root.Get<util::UUID>());
    return entity;
  }

  // With nobody there who looks the inputs up.
  json Set(const std::string& arguments) {
    // The loop has no limit of its own and relies on the tool giving up after a number of polls,
    // more than the four that stay empty in the test of the instances.
    Call call = Start("set_scatter", arguments);
    std::optional<ToolResult> result;
    while (!result) result = call.Poll();
    return GetAnswer(result);
  }

  const world::Entity green_ = world::CreateMaterialEntity(world_, "Green", {});
};

TEST_F(ScatterTools, ListSurfacesByFootprintAndComponentsAsObjects) {
  EXPECT_EQ(Ask("get_scatters", R"({"max_surfaces": 1})"), R"({"scatters": [], "more_surfaces": 3,
      "surfaces": [{"id": "2", "name": "Lawn", "kind": "group", "size": [10, 5, 0], "materials": ["Green"],
                    "bounds": {"min": [0, 0, 0], "max": [10, 5, 0]}}],
      "objects": [{"id": "104", "name": "Grass", "instances_in_model": 1, "size": [0.1, 0.1, 0.3]}]})"_json);
  EXPECT_THAT(Ask("get_scatters")["surfaces"][3],
              Holds(R"({"name": "Grass", "kind": "component", "definition": "Grass"})"));

  world_.ctx().erase<world::SketchUpModel>();
  ExpectRefusals("get_scatters", {{"{}", "Scatters need a model that is open in SketchUp itself."}});
}

TEST_F(ScatterTools, MakeChangeAndRemove) {
  const json made = Set(
      R"({"scatter": "Meadow", "surfaces": ["Lawn"], "surface_materials": ["Green"],
          "objects": [{"object": "Grass", "weight": 2}]})");
  EXPECT_THAT(made["scatter"],
              Holds(R"({"density": 10, "instances": 0, "objects": [{"id": "104", "name": "Grass", "weight": 2}]})"));
  EXPECT_TRUE(made["previous"].is_null() && made.contains("note"));

  // These must leave the scatter as it was, which the next "previous" confirms. scale_min 2 is
  // refused without a scale_max in the call, so it is compared with the one the scatter has.
  ExpectRefusals("set_scatter",
                 {{R"({"scatter": "New", "surfaces": ["Lawn"]})", "There's no scatter 'New' yet."},
                  {R"({"scatter": "Meadow", "surfaces": ["Bed"]})",
                   "There are 2 surfaces named 'Bed', use the id of one. Nothing was changed."},
                  {R"({"scatter": "Meadow", "surfaces": ["Copied"]})", "There's no surface 'Copied'"},
                  {R"({"scatter": "Meadow", "surface_materials": ["Red"]})", "There's no SketchUp material 'Red'"},
                  {R"({"scatter": "Meadow", "objects": [{"object": "Lawn"}]})", "There's no component 'Lawn'"},
                  {R"({"scatter": "Meadow", "density": 1, "scale_min": 2})", "scale_min is larger than scale_max."}});

  // The surfaces are replaced as a whole, while the material filter isn't mentioned and carries
  // over to the new ones.
  const json changed = Set(R"({"scatter": "Meadow", "surfaces": ["3", "model"], "mode": "Wrap"})");
  EXPECT_EQ(changed["previous"], made["scatter"]);
  EXPECT_THAT(changed["scatter"],
              Holds(R"({"mode": "Wrap", "surfaces": [{"id": "3", "name": "Bed", "materials": ["Green"]},
      {"id": "model", "name": "Loose geometry of the model", "materials": ["Green"]}]})"));

  // A surface counts once, and an answer is taken back whole.
  EXPECT_EQ(Set(R"({"scatter": "Meadow", "surfaces": ["3", "Lawn", "3", "2"]})")["scatter"]["surfaces"].size(), 2u);
  EXPECT_EQ(Set(changed["previous"].dump())["scatter"], changed["previous"]);
  EXPECT_EQ(Set(changed["scatter"].dump())["scatter"], changed["scatter"]);
  const json removed = Ask("remove_scatter", R"({"scatter": "Meadow"})")["removed"];
  EXPECT_EQ(removed, changed["scatter"]);
  // Setting what was removed makes the scatter anew and may give it another id, so the id is put
  // back before comparing.
  json again = Set(removed.dump())["scatter"];
  again["id"] = removed["id"];
  EXPECT_EQ(again, removed);
  again["density"] = 3;
  EXPECT_EQ(Set(again.dump())["scatter"]["density"], 3);
  again = Ask("remove_scatter", R"({"scatter": "Meadow"})")["removed"];
  again["density"] = 4;
  EXPECT_EQ(Set(again.dump())["scatter"]["surfaces"], again["surfaces"]) << "with their materials";
  Ask("remove_scatter", R"({"scatter": "Meadow"})");
  ExpectRefusals("remove_scatter", {{R"({"scatter": "Meadow"})", "There's no scatter with the id or name 'Meadow'"}});
}

TEST_F(ScatterTools, KeepThePaintOfAnObjectThatAppearsMoreOften) {
  Set(R"({"scatter": "Meadow", "surfaces": ["Lawn"], "objects": [{"object": "Grass"}]})");
  // Looked up at each use, as a Set may replace the inputs that a kept reference would point to.
  // Input 0 is the lawn, input 1 the grass.
  const auto get_grass = [&]() -> world::ScatterInput& {
    return world::FindNewestEntity<world::Scatter>(world_)->Get<world::Scatter>().inputs.at(1);
  };
  const world::ScatterMaterialRef green{70, "Green"};
  get_grass().material = green;
  Set(R"({"scatter": "Meadow", "objects": [{"object": "Grass", "weight": 3}]})");
  EXPECT_EQ(get_grass().weight, 3);
  EXPECT_EQ(get_grass().material, green);
}

TEST_F(ScatterTools, AnswerOnceTheInstancesAreThere) {
  Call call = Start("set_scatter", R"({"scatter": "Meadow", "surfaces": ["Lawn"], "objects": [{"object": "104"}]})");
  EXPECT_FALSE(call.Poll() || call.Poll() || call.Poll() || call.Poll());

  const world::Entity scatter = *world::FindNewestEntity<world::Scatter>(world_);
  // The lawn is found and the grass isn't, which later gives "not_found". The call still waits,
  // since inputs that are looked up aren't instances yet.
  scatter.Get<world::ScatterSources>() = {.inputs = scatter.Get<world::Scatter>().inputs, .resolved = {true, false}};
  EXPECT_FALSE(call.Poll() || call.Poll());
  scatter.Get<world::ScatterInstances>() = {
      .data = std::make_shared<world::ScatterInstanceData>(world::ScatterInstanceData{.transforms = {{}, {}}}),
      .effective_density = 0.04f};
  EXPECT_THAT(GetAnswer(call.Poll())["scatter"],
              Holds(R"({"instances": 2, "effective_density": 0.04, "not_found": ["Grass"]})"));

  // The instances from before are still there but belong to the old seed, so they don't answer
  // this call.
  Call overtaken = Start("set_scatter", R"({"scatter": "Meadow", "seed": 2})");
  EXPECT_FALSE(overtaken.Poll());
  world::DeleteScatterEntity(world_, scatter);
  EXPECT_EQ(GetError(overtaken.Poll()), "The scatter was deleted.");
}

}  // namespace
}  // namespace mcp

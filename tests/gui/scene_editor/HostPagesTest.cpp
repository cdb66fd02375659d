/*
 * Works through the scatter page and the inspector pages as a user would, and compares the
 * components behind them. Scatter tests set the host's selection by hand and then click, type and
 * undo choices row by row. The inspector tests draw a page in a window of their own, once without
 * any reports from the host and once with the model from AddHostModel. Many steps build on the
 * state that the one before left, so their order matters.
 */
#include "EditorTest.h"
#include "HostModel.h"
#include "scene_editor/Pages.h"
#include "scene_editor/inspectors/SketchUpBlocks.h"
#include "world/scatter/ScatterSelection.h"

namespace {

using namespace world;

class ScatterPage : public EditorTest {
 protected:
  // A missing selection throws here and fails the test, instead of giving an empty name.
  std::string GetSelectedName() { return GetSelectedScatter(world).value().Get<EntityName>().name; }
};

TEST_F(ScatterPage, MakesRenamesAndDeletesScatters) {
  Open(Section::kScatter);
  EXPECT_TRUE(user.Sees("A scatter covers a surface"));
  EXPECT_FALSE(user.IsEnabled("Scatter on SketchUp Selection"));
  // A top-level instance is what the button needs. Before this line nothing is selected, so it is
  // disabled.
  world.ctx().get<SketchUpSelection>().instances = {{.instance = {.name = "Hill"}, .top_level = true}};
  user.Click("Scatter on SketchUp Selection");
  EXPECT_TRUE(user.Sees("Hill"));
  user.ClickByTooltip("Duplicate");
  // The copy gets the next free name, is selected at once, and keeps the surface of the original.
  EXPECT_EQ(GetSelectedName(), "Scatter 2");
  EXPECT_TRUE(user.Sees("Hill"));

  // "##" and "%s" mean something to ImGui. The name has to survive both the list and the field
  // unchanged.
  user.Enter("Scatter 2", "Trees ##%s");
  user.Click("New Empty");
  EXPECT_TRUE(user.Sees("No surface yet."));
  user.Click("Trees ##%s");
  user.Press("Ctrl+A");
  user.Type("Woods");
  // No Enter is pressed. The click elsewhere takes the focus away, and that alone must store the
  // name.
  user.Click("Surfaces");
  EXPECT_EQ(GetSelectedName(), "Woods") << "leaving the field keeps what was typed";
  user.ClickByTooltip("Delete");
  EXPECT_EQ(GetSelectedName(), "Scatter");
  // Three were made, by the selection, the copy and the empty one, and one was deleted.
  EXPECT_EQ(world.view<Scatter>().size(), 2);
}

TEST_F(ScatterPage, EditsAScatter) {
  const auto& scatter = (edited = CreateScatterEntity(world, "Lawn", {})).Get<Scatter>();
  Open(Section::kScatter);
  ExpectClick("Wrap", scatter.mode, ScatterMode::kWrap);
  // The typed number is above the limit and ends at 2000. Seed, limit and offset below are cut off
  // in the same way.
  ExpectSlider("Density per m²", "5000", scatter.density, 2000);
  // The seed is set to 5 first, so that the lowest value, 1, is a change whatever it was before.
  // The assignment yields the field itself, which is then watched.
  ExpectSlider("Seed", "0", (edited.Get<Scatter>().seed = 5), 1);
  ExpectSlider("Instance Limit", "9000000", scatter.max_instances, 5'000'000);
  // The two scales push each other: a smallest of 3 lifts the largest to 3, and then a largest of
  // 2 pulls the smallest down to 2. The second row relies on the first.
  ExpectSlider("Smallest Scale", "3", scatter.scale_max, 3);
  ExpectSlider("Largest Scale", "2", scatter.scale_min, 2);
  ExpectSlider("Rotation", "10", scatter.rotation_max_degrees, 10);
  // The row shows percent and the field holds a fraction, so 50 becomes 0.5.
  ExpectSlider("Follow Surface", "50", scatter.align_to_normal, 0.5f);
  ExpectClick("Swap Y and Z", scatter.swap_y_and_z, true);
  ExpectField(Control("Height Offset").Below(), "-50", scatter.offset, -10);

  const auto data = std::make_shared<ScatterInstanceData>();
  data->transforms.resize(1234);
  // An effective density of 2.5 is far below the 2000 entered above, which is what brings up the
  // hint. It goes away once the scatter is disabled.
  edited.Get<ScatterInstances>() = {.data = data, .effective_density = 2.5f, .surface_area = 493.6f};
  EXPECT_TRUE(user.Sees("Instances 1,234 Surface Area 493.6 m²"));
  EXPECT_TRUE(user.Sees("lowers the density to 2.50 per m²."));
  ExpectClick("###Enabled", scatter.enabled, false);
  EXPECT_FALSE(user.Sees("lowers the density"));
}

TEST_F(ScatterPage, EditsSurfacesAndObjects) {
  const Entity object = AddHostModel(world);
  const auto& inputs = (edited = CreateScatterEntity(world, "Lawn", {})).Get<Scatter>().inputs;
  Open(Section::kScatter);
  // Only a definition is given and no top-level instance, so it can serve as an object to scatter
  // but not as a surface.
  world.ctx().get<SketchUpSelection>().instances = {{.definition = {ScatterRefType::kDefinition, 4, "Daisy"}}};
  EXPECT_FALSE(user.IsEnabled("Add SketchUp Selection")) << "what is nested can't be a surface";
  // The label appears twice on the page, and the 1 picks the second, which adds an object. Loose
  // geometry can be added once, so its button is disabled afterwards.
  user.Choose({"Add Loose Geometry", {"Add SketchUp Selection", 1}});
  ASSERT_EQ(inputs.size(), 2);
  EXPECT_FALSE(user.IsEnabled("Add Loose Geometry"));
  ExpectSlider("Weight", "50", inputs[1].weight, 10);

  // The resolved inputs are filled in by hand. The first leads to the grass object, whose material
  // the page can then offer, and the second is not found, but can still be removed.
  edited.Get<ScatterSources>() = {.surfaces = {{.objects = {GetId(object)}}}, .resolved = {true, false}};
  EXPECT_EQ(user.ReadTooltip(Control("Daisy")), "Remove from the scatter");
  user.Click("All materials");
  ExpectClick("Grass", inputs[0].materials, {{77, "Grass"}});
  // An empty list stands for all materials, so this undoes the choice above.
  ExpectClick("All materials", inputs[0].materials, {});
  // The expected list is copied before the click, while `inputs[1]` is still the second entry.
  ExpectClick("Loose geometry", inputs, {inputs[1]});
}

// Those of the internal build.
class Inspectors : public EditorTest {
 protected:
  void Show(void (*page)(World&)) {
    // `widgets` is set before Open, whose frames already draw the inspector.
    widgets = [this, page] {
      ImGui::SetNextWindowPos({0, 100});
      ImGui::SetNextWindowSize({950, 2500});
      ImGui::Begin("Inspector");
      page(world);
      ImGui::End();
    };
    Open(Section::kRender);
  }

  // Opens a block, clicks through it, and closes it again.
  void ExpectBlock(const char* title, const std::vector<Control>& clicks, const std::vector<std::string>& texts) {
    user.Click(title);
    user.Choose(clicks);
    for (const std::string& text : texts) EXPECT_TRUE(user.Sees(text)) << title << ": " << text;
    // Closing the block keeps its texts from being found by the checks of the next one.
    user.Click(title);
  }
};

TEST_F(Inspectors, ShowMeshesAndObjects) {
  const Entity object = AddHostModel(world);
  Show(gui::DrawGeometryEditor);
  // Meshes and objects are listed under their UUIDs, so the formatted id is the label to click.
  user.Click(fmt::to_string(object.Get<Object>().mesh_id));
  user.Click(fmt::to_string(GetId(object)));
  EXPECT_TRUE(user.Sees("Vertex Count 3 Index Count 1"));
  user.Click(Control("Object UUID").Below());
  EXPECT_EQ(ImGui::GetClipboardText(), fmt::to_string(GetId(object)));
  // The object is deleted while its details are open. The page must notice and drop them in the
  // next frame.
  world.DeleteEntity(object);
  EXPECT_FALSE(user.Sees("Object UUID"));
}

TEST_F(Inspectors, SayWhatTheHostHasNotReported) {
  // The fixture's empty model is taken away as well, so the blocks have to draw without it.
  world.ctx().erase<SketchUpModel>();
  Show(gui::DrawSketchUpViewer);
  // No text is expected of these blocks. Opening them and drawing them without data is the check.
  user.Choose({"Model", "SketchUp View", "SketchUp Shadows", "Component Definitions", "Object Tree"});
  ExpectBlock("Scenes", {}, {"No SketchUp scenes detected."});
  ExpectBlock("Layers", {}, {"No active layer selected"});
  ExpectBlock("Environments", {}, {"No environments found"});
  ExpectBlock("Materials", {}, {"No material map found"});
  ExpectBlock("Skatter", {}, {"No Skatter compositions found"});
}

TEST_F(Inspectors, ShowTheModelOfTheHost) {
  const std::string root = fmt::to_string(GetId(AddHostModel(world)));
  Show(gui::DrawSketchUpViewer);
  ExpectBlock("Model", {"Copy"}, {"house.skp", "Triangle Count"});
  // The copied text is the model's JSON, as AddHostModel set it.
  EXPECT_STREQ(ImGui::GetClipboardText(), "{}");
  ExpectBlock("SketchUp View", {}, {"Perspective"});
  ExpectBlock("SketchUp Shadows", {}, {"2024-06-21 12:00:00 UTC"});
  ExpectBlock("Component Definitions", {"Bench"}, {"Of oak", "SketchUp Faces Count"});
  ExpectBlock("Component Instances / Groups", {"Left bench", root}, {"No Texture Scale", "No Parent [Root Object]"});
  ExpectBlock("Layers", {"Outside"}, {"Plants"});
  ExpectBlock("Environments", {"Studio"}, {"Active Environment", "-0.707", "0.707"});
  ExpectBlock("Materials", {"Grass"}, {"No Image", "Roughness Factor"});
  ExpectBlock("Skatter", {"Meadow"}, {"Bench"});
  ExpectBlock("Object Tree", {root}, {"Spot", "Lantern"});

  // Loading a camera changes the fixture's own, so the Dirty mark is looked for on that entity.
  const auto& loaded = (edited = camera).Get<Camera>();
  user.Choose({"Scenes", "Front"});
  // The scene's 60 degrees are a height. At 16:9 the width is 2 * atan(tan(30) * 16 / 9) = 91.493
  // degrees.
  ExpectClick("Load Camera", loaded.perspective_horizontal_fov_deg, 91.493f);
  user.Click("Plan");
  // 100 inches * 0.0254 = 2.54 m.
  ExpectClick("Load Camera", loaded.ortho_height, 2.54f);
  EXPECT_EQ(loaded.projection_type, ProjectionType::kOrthographic);

  // Zero counts as no time at all, and the largest number has no date that could be shown.
  EXPECT_EQ(gui::FormatUtcTimestamp(0), "N/A");
  EXPECT_EQ(gui::FormatUtcTimestamp(INT64_MAX), "N/A");
}

}  // namespace

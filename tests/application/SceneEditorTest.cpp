/*
 * Works the scene editor as a user would and judges the edits by the colour in the middle of the
 * rendered picture. The fixture hides the objects of the first scene and lays out its own floor,
 * camera and sky. A test opens a page, clicks or types through user and then calls Await, because
 * the picture needs time to follow an edit. Answers to file dialogs are set before the click that
 * opens them.
 */
#include "WindowTest.h"
#include "dialogs/FileDialogs.h"
#include "imaging/ImageOutput.h"
#include "nfd_control.h"
#include "scene_editor/Sections.h"
#include "world/Find.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/rendering/RenderMethod.h"
#include "world/scatter/ScatterSources.h"
#include "world/scene/Camera.h"
#include "world/scene/Environment.h"
#include "world/scene/Light.h"
#include "world/scene/Mesh.h"
#include "world/scene/Object.h"

namespace application {
namespace {

using Section = gui::SceneEditorSection;

// A white floor under a white sky, seen from above. What the editor does shows in its middle.
class SceneEditor : public WindowTest {
 protected:
  SceneEditor() {
    WaitForPicture();
    world::World& world = GetWorld();
    for (const auto [id, object] : world.view<world::Object>().each()) {
      object.visible = false;
      // Writing the field doesn't announce the change, so the object has to be marked as well.
      world.GetEntity(id).MarkDirty();
    }
    const util::UUID floor_material = AddMaterial("Floor", {1, 1, 1});
    // The material page works on the selected material, so the tests that open it change the
    // floor.
    world::SelectMaterial(world, floor_material);
    floor = CreateObjectEntity(
        world, {.mesh_id = AddSquare(10, floor_material), .object_to_world = cgmath::kIdentityTransform});
    // The camera stands 2 above the origin and looks straight down. Up has to be y, since z would
    // be parallel to the view.
    CreateCameraEntity(world, {.resolution = {100, 100}, .look_at = {{0, 0, 2}, {0, 0, 0}, {0, 1, 0}}});
    CreateRenderMethodEntity(world, {.samples_per_pixel = 1});
    CreateEnvironmentEntity(world, {});
  }

  util::UUID AddMaterial(const std::string& name, cgmath::RgbColor<float> color) {
    world::Material material{.color_id = CreateConstantTextureEntity(GetWorld(), color).Get<util::UUID>()};
    material.Init(world::MaterialType::kPBR, GetWorld());
    return CreateMaterialEntity(GetWorld(), name, material).Get<util::UUID>();
  }

  util::UUID AddSquare(float half, util::UUID material) {
    // Seen from the camera's side the corners run counter-clockwise. Both triangles need an entry
    // of their own in triangle_material.
    const world::TriangleMesh square{.vertex = {{-half, -half, 0}, {half, -half, 0}, {half, half, 0}, {-half, half, 0}},
                                     .index = {{0, 1, 2}, {0, 2, 3}},
                                     .triangle_material = {material, material}};
    return CreateMeshEntity(GetWorld(), {std::make_shared<const world::TriangleMesh>(square)}).Get<util::UUID>();
  }

  void Open(Section section) { GetWorld().ctx().insert_or_assign(gui::SceneEditorSelection{section}); }

  // The channels that are bright in the middle of the picture: "rgb" is white, "" black.
  std::string GetColor() {
    const auto [left, top, width, height] = GetRenderResult(GetContext<world::ViewportCamera>());
    const auto capture = user.Play({}, true);
    const auto [columns, rows] = capture->framebuffer_size;
    const int x = static_cast<int>(left + width / 2);
    // The view is measured from the top and the pixels are stored from the bottom row up. With 600
    // rows, a middle 250 from the top is in row 349.
    const int y = rows - 1 - static_cast<int>(top + height / 2);
    const auto [r, g, b, a] = capture->pixels.at(static_cast<std::size_t>(y * columns + x));
    return std::string(r > 120 ? "r" : "") + (g > 120 ? "g" : "") + (b > 120 ? "b" : "");
  }

  void Await(const std::string& color) {
    SCOPED_TRACE("waiting for '" + color + "'");
    // A wait that throws becomes a failed check, with the awaited colour from the trace, and the
    // test goes on.
    EXPECT_NO_THROW(user.WaitFor([&] { return GetColor() == color; }));
  }

  world::Entity floor;
};

// Each colour builds on the one before. Without red the white floor shows gb, and under a sky
// without green just b is left. The exposure goes back to 0 because the later steps need a visible
// picture.
TEST_F(SceneEditor, ChangesThePictureFromEveryPage) {
  Await("rgb");

  Open(Section::kCamera);
  user.Enter(Control("Width").Below().Next(), "120");
  user.WaitFor([&] { return GetContext<world::ViewportCamera>().render_result_size.width == 120; });

  Open(Section::kMaterials);
  user.Enter("R:255", "0");
  Await("gb");

  Open(Section::kEnvironment);
  user.Enter(Control("Environment Color").Below().Next(), "0");
  Await("b");

  Open(Section::kPostProcessing);
  user.Enter(Control("Exposure", 1).Below().Next(), "-10");
  Await("");
  user.Enter(Control("Exposure", 1).Below().Next(), "0");
  Await("b");

  // The light is green, which the sky now lacks and the floor still reflects, so turning it on
  // brings back gb.
  CreateLightEntity(GetWorld(), "Sun",
                    {.type = world::LightType::kDirectional,
                     .data = world::DirectionalLight{.intensity = 3},
                     .enabled = false,
                     .mode = world::LightMode::kColor,
                     .color = {0, 1, 0}},
                    cgmath::kIdentityTransform);
  Open(Section::kLights);
  user.Click("On");
  Await("gb");

  const world::Entity scatter = CreateScatterEntity(
      GetWorld(), "Tiles",
      {.enabled = false, .inputs = {{}, {.role = world::ScatterInputRole::kObject}}, .offset = 0.1f});
  // Fills in the sources as if they had been resolved: the floor is the surface, and the tile
  // belongs to input 1, the one with the object role. The inputs are copied from the scatter so
  // that both agree.
  scatter.Get<world::ScatterSources>() = {
      .inputs = scatter.Get<world::Scatter>().inputs,
      .surfaces = {{.objects = {floor.Get<util::UUID>()}}},
      .objects = {{.input_index = 1, .mesh_id = AddSquare(0.6f, AddMaterial("Tile", {1, 0, 0}))}},
      .resolved = {true, true},
      .version = 1};
  Open(Section::kScatter);
  user.Click("###Enabled");
  // Red tiles reflect nothing of the green light and the blue in the sky.
  Await("r");

  Open(Section::kRender);
  user.Choose({Control("Render Method").Below(), "Ambient Occlusion (AO)"});
  // Ambient occlusion ignores materials and lights, so the red tiles turn white.
  Await("rgb");
}

TEST_F(SceneEditor, ShowsAFileAsItIsAfterAReload) {
  const util::Path path = folder / "paint.png";
  // Writes one colour over the same file and makes it the answer to the next dialog. The path
  // stays the same, so just the contents tell one load from the next.
  const auto paint = [&](cgmath::Tuple4<unsigned char> color) {
    ASSERT_TRUE(imaging::ImageOutput().SaveRgba8AsPng(path, std::vector(4, color), 2, 2));
    nfd::AnswerNextDialog(nfd::DialogKind::kOpen, {path.ToString()});
  };

  paint({255, 255, 0, 255});
  Open(Section::kMaterials);
  user.Click(Control("Color").Below().Next());
  Await("rg");

  paint({0, 255, 255, 255});
  user.Click(Control("Color").Below());
  user.Click(Control("New").Next());
  // A kept copy of the yellow image would leave the picture at rg.
  Await("gb");

  paint({0, 0, 255, 255});
  Open(Section::kEnvironment);
  user.Click("HDRI");
  // The floor is still cyan. A blue sky makes it b, while the cyan image from before would give
  // gb.
  Await("b");
}

TEST_F(SceneEditor, KeepsTheSkyUntilThereIsAnImage) {
  const std::string damaged = folder.Write("damaged.png", "no picture");
  const auto environment = world::FindNewestEntity<world::EnvironmentData>(GetWorld()).value();
  const world::EnvironmentData before = environment.Get<world::EnvironmentData>();
  Await("rgb");
  Open(Section::kEnvironment);
  user.Wait(2);

  nfd::AnswerNextDialog(nfd::DialogKind::kOpen, {});
  user.Click("HDRI");
  // A dialog without a choice changes nothing that could be awaited in the picture. Comparing
  // before it has ended would prove nothing.
  user.WaitFor([] { return gui::DrawDialog(gui::DialogType::kPickFolder).state != gui::DialogState::kBusy; });
  EXPECT_EQ(environment.Get<world::EnvironmentData>(), before);

  nfd::AnswerNextDialog(nfd::DialogKind::kOpen, {damaged});
  user.Click("HDRI");
  // The message shows that the load was tried and failed; until then an unchanged environment says
  // little.
  user.WaitFor([&] { return user.Sees("Failed to load image"); });
  EXPECT_EQ(environment.Get<world::EnvironmentData>(), before);
}

}  // namespace
}  // namespace application

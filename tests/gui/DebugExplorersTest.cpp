/*
 * Loads a sample scene and looks through it with the entity and image explorers. Putting a Show
 * value into the context opens an explorer, and closing its window takes the value out again.
 */
#include "HomeFolder.h"
#include "InterfaceTest.h"
#include "TestFolder.h"
#include "importers/ImporterFactory.h"
#include "main_window/PanelRequests.h"
#include "world/Find.h"
#include "world/scene/Camera.h"

namespace {

class DebugExplorers : public InterfaceTest {
 protected:
  DebugExplorers() : InterfaceTest({1024, 800}) {
    world.ctx().get<config::AppSettings>().layout_show_scene_editor = false;
    const util::Path scene = util::Path(kTestFolder) / "../../samples/materials.glb";
    importer::CreateImporter(scene, world::GetImageCache(world))->LoadFromFile(scene, world);
  }

  HomeFolder home;  // embedded images are unpacked there
};

TEST_F(DebugExplorers, FindAnEntityAndEditItWhileItLives) {
  const world::Entity camera = *world::FindNewestEntity<world::Camera>(world);
  world.ctx().emplace<gui::ShowEntityExplorer>();
  user.Wait(3);
  // The camera's UUID narrows the list to one entity, so there is a first "Edit" button but no
  // second one, which would have index 1.
  user.Type(std::to_string(camera.Get<util::UUID>().Value()));
  EXPECT_FALSE(user.Finds({"Edit", 1}));
  user.Click("Edit");
  EXPECT_TRUE(user.Sees("Orthographic"));

  // The editor's window outlives its entity and has to drop the component's fields instead of
  // reading them from a deleted entity.
  world.DeleteEntity(camera);
  EXPECT_TRUE(user.Sees("Entity Editor"));
  EXPECT_FALSE(user.Sees("Orthographic"));
}

TEST_F(DebugExplorers, ListTheImages) {
  world.ctx().emplace<gui::ShowImageExplorer>();
  EXPECT_TRUE(user.Sees("LDR Images"));
  user.Click("Image Textures");
  EXPECT_TRUE(user.Sees("Varnished wood"));
  user.Click("Gui Cache");
  EXPECT_TRUE(user.Sees("resources/cursors/picker.png"));

  user.Click("#CLOSE");
  EXPECT_FALSE(world.ctx().contains<gui::ShowImageExplorer>());
}

}  // namespace

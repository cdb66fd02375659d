/*
 * Runs the import as the application does, frame by frame. A test puts a SceneImportRequest into
 * the world's context, lets the task system and then the import system update until no request or
 * loader display is left, and looks at what has arrived: entities, render requests and messages to
 * the user. The fixture's world lives through a whole test, so entities and messages of several
 * imports add up in it.
 */
#include "importers/ImportSystem.h"

#include <gmock/gmock.h>

#include <thread>

#include "HomeFolder.h"
#include "SceneValues.h"
#include "SkpWriter.h"
#include "TemporaryFolder.h"
#include "imaging/ImageCache.h"
#include "world/app/AppRequests.h"
#include "world/app/Notifications.h"
#include "world/documents/SketchUpSerializer.h"
#include "world/images/ImageCache.h"
#include "world/materials/Material.h"
#include "world/rendering/PostProcessing.h"
#include "world/rendering/RenderRequests.h"
#include "world/scene/Camera.h"
#include "world/scene/Mesh.h"
#include "world/systems/TaskSystem.h"

namespace importer {
namespace {

class SceneImport : public testing::Test {
 protected:
  SceneImport() {
    world::SetImageCache(world_, imaging::AggregateImageCache::MakeCache());
    tasks_.OnInit(world_);
  }
  ~SceneImport() override { tasks_.OnDestroy(world_); }

  void RunFrame() {
    tasks_.OnUpdate(world_);
    system_.OnUpdate(world_);
  }

  // Runs at least one frame, so a request just made is seen. Both marks have to be gone, since a
  // second request can still wait while the first scene loads. An import that fails must clear
  // them as well, or the loop doesn't return. The pause leaves time for work on other threads.
  void RunUntilIdle() {
    do {
      RunFrame();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    } while (world_.ctx().contains<world::DisplaySceneLoaderRequest>() ||
             world_.ctx().contains<world::SceneImportRequest>());
  }

  // Copies the messages and leaves them in place, so a later call returns the earlier ones again.
  // Before the first notification there is no list in the context, which counts as no messages.
  std::vector<std::string> GetMessages() {
    std::vector<std::string> messages;
    const auto* requests = world_.ctx().find<world::DisplayNotificationRequests>();
    if (!requests) return messages;
    for (const auto& notification : requests->notifications) messages.push_back(notification.message);
    return messages;
  }

  // Has to stand before scene_, whose initializer writes a file into it: members are set up in the
  // order of their declaration.
  TemporaryFolder folder_;
  const std::string scene_ = folder_.Write("a.obj", "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n");
  world::World world_;
  world::TaskSystem tasks_{2};
  ImportSystem system_;
};

TEST_F(SceneImport, AddsTheSceneToWhatIsThere) {
  const world::Entity old = world::CreateCameraEntity(world_, {});
  // Taken off so that finding it again after the import shows that the import marked the old
  // camera as changed.
  old.Remove<world::Dirty>();
  world_.ctx().emplace<world::SceneImportRequest>(scene_);

  RunUntilIdle();

  // The OBJ file names no camera, so the second one is made by the import itself.
  EXPECT_EQ(Count<world::Camera>(world_), 2);
  EXPECT_EQ(Count<world::Mesh>(world_), 1);
  EXPECT_EQ(Count<world::SortKey>(world_), 1);  // or the editor can't list the materials by name
  EXPECT_TRUE(old.Has<world::Dirty>());
  EXPECT_TRUE(world_.ctx().contains<world::StartRenderingRequest>());
  EXPECT_TRUE(world_.ctx().contains<world::ResumeRenderingRequest>());
  EXPECT_THAT(GetMessages(), testing::IsEmpty());
}

TEST_F(SceneImport, TakesBloomAndAutoExposureFromAStoredSceneOnly) {
  const HomeFolder home;
  const world::BloomGlareData bloom{.enable = true, .bloom_power = 0.5f};
  const world::AutoExposureData auto_exposure{.enabled = true, .compensation = 2};
  world::World stored;
  world::CreateBloomGlareEntity(stored, bloom);
  world::CreateAutoExposureEntity(stored, auto_exposure);
  skp_writer::Model model{.root = {.faces = {{{skp_writer::Square(1)}}}}};
  const std::string plain = folder_.Write("plain.skp", skp_writer::WriteSkp(model, 21));
  // Set after the plain file is written, so the two files have the same geometry and differ in the
  // stored scene alone.
  model.scene_document = world::SketchUpSerializer::Serialize(stored);
  const std::string with_scene = folder_.Write("stored.skp", skp_writer::WriteSkp(model, 21));
  world::CreateBloomGlareEntity(world_, {});
  world::CreateAutoExposureEntity(world_, {});

  // The order matters. The stored scene comes first and replaces the default settings; the plain
  // SketchUp file and the OBJ file come after it and must leave its values as they are.
  for (const std::string& path : {with_scene, plain, scene_}) {
    world_.ctx().emplace<world::SceneImportRequest>(path);
    RunUntilIdle();

    EXPECT_EQ(GetNewest<world::BloomGlareData>(world_), bloom) << path;
    EXPECT_EQ(GetNewest<world::AutoExposureData>(world_), auto_exposure) << path;
  }
}

TEST_F(SceneImport, LetsASecondRequestWait) {
  world_.ctx().emplace<world::SceneImportRequest>(scene_);
  // One frame lets the system take up the first request before the second is put into the same
  // context.
  RunFrame();
  world_.ctx().emplace<world::SceneImportRequest>(scene_);

  RunUntilIdle();

  // Two meshes show that neither request was lost. The single message belongs to one of the two
  // imports: a scene that comes into a world without meshes is no surprise to the user.
  EXPECT_EQ(Count<world::Mesh>(world_), 2);
  EXPECT_THAT(GetMessages(),
              testing::ElementsAre("Added to the open scene. To see it alone, start Lumentide with it."));
}

TEST_F(SceneImport, TellsTheUserThatAPartOfASceneIsMissing) {
  const HomeFolder home;
  const skp_writer::Model model{.root = {.faces = {{{skp_writer::Square(1)}}, {{skp_writer::Square(1, 5)}}}}};
  std::string file = skp_writer::WriteSkp(model, 8);
  // Only the last byte is missing, so what was read before it can still be shown. The import then
  // brings a mesh along with the message, instead of failing.
  file.pop_back();
  world_.ctx().emplace<world::SceneImportRequest>(folder_.Write("cut.skp", file));

  RunUntilIdle();

  EXPECT_EQ(Count<world::Mesh>(world_), 1);
  EXPECT_THAT(GetMessages(), testing::ElementsAre(testing::HasSubstr("'cut.skp' is incomplete")));
}

TEST_F(SceneImport, TellsTheUserWhyASceneDoesNotAppear) {
  std::filesystem::create_directory(folder_ / "scenes");
  // The cases fail at different stages: a folder instead of a file, a type without an importer, a
  // file that can be read but holds just a line and no face, and content that doesn't fit its
  // type.
  const std::pair<std::string, std::string> cases[] = {
      {(folder_ / "scenes").string(), "Failed to load scene: scenes"},
      {folder_.Write("notes.txt", "hello"), "Failed to load scene 'notes.txt': Failed to create importer for scene"},
      {folder_.Write("b.obj", "v 0 0 0\nv 1 0 0\nl 1 2\n"),
       "Failed to load scene 'b.obj': the scene contains no geometry"},
      {folder_.Write("c.glb", "no scene"), "Failed to load scene 'c.glb': the file is damaged"},
  };
  for (const auto& [path, message] : cases) {
    world_.ctx().emplace<world::SceneImportRequest>(path);
    RunUntilIdle();
    // Looks for the message among the others, because those of the earlier cases are still in the
    // list.
    EXPECT_THAT(GetMessages(), testing::Contains(message));
    EXPECT_TRUE(world_.ctx().contains<world::SceneImportFailed>());
  }
  // Checked after the loop, so it covers all four failures: none may leave a mesh behind or start
  // the renderer.
  EXPECT_EQ(Count<world::Mesh>(world_), 0);
  EXPECT_FALSE(world_.ctx().contains<world::StartRenderingRequest>());
}

}  // namespace
}  // namespace importer

/*
 * Checks how a world is copied into the snapshot that a render works from. A snapshot consists of
 * parts held by pointers, and a capture replaces only the parts whose entities were marked or
 * deleted, so an unchanged part is the same object as before. Marks and deletion notices last for
 * one frame, hence a capture comes before they are cleared.
 */
#include "SceneSnapshot.h"

#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "world/World.h"

namespace engine {
namespace {

class SceneSnapshotTest : public testing::Test {
 protected:
  // Makes one entity for most of the parts and captures them, so each test begins with nothing
  // left to report.
  SceneSnapshotTest() {
    mesh_ = world::CreateMeshEntity(world_, {});
    object_ = world::CreateObjectEntity(world_, {});
    camera_ = world::CreateCameraEntity(world_, {});
    texture_ = world::CreateConstantTextureEntity(world_, {1, 0, 0});
    light_ = world::CreateLightEntity(world_, "Lamp", {}, cgmath::kIdentityTransform);
    environment_ = world::CreateEnvironmentEntity(world_, {});
    method_ = world::CreateRenderMethodEntity(world_, {});
    Capture();
  }

  // One frame: capture, then the marks go.
  bool Capture() {
    // Must run before the marks are cleared, or the changes of this frame would be lost.
    const bool changed = snapshot_.Capture(world_);
    world::ClearDirtyFlagsSystem().OnUpdate(world_);
    return changed;
  }

  world::World world_;
  world::Entity mesh_, object_, camera_, texture_, light_, environment_, method_;
  SceneSnapshot snapshot_;
};

// Which parts of a snapshot are other ones than before.
std::vector<std::string> GetChanges(const world::RenderData& before, const world::RenderData& after) {
  std::vector<std::string> changes;
  // Compares pointers and not contents. A part that was copied without need counts as changed,
  // even if its values are equal.
  const auto compare = [&](const char* name, const auto& a, const auto& b) {
    if (a != b) changes.push_back(name);
  };
  compare("images", before.images, after.images);
  compare("textures", before.textures, after.textures);
  compare("materials", before.materials, after.materials);
  compare("camera", before.camera, after.camera);
  compare("render_method", before.render_method, after.render_method);
  compare("environment", before.environment, after.environment);
  compare("lights", before.lights, after.lights);
  compare("meshes", before.meshes, after.meshes);
  compare("objects", before.objects, after.objects);
  compare("scatters", before.scatters, after.scatters);
  return changes;
}

TEST_F(SceneSnapshotTest, CopiesOnlyWhatChanged) {
  // The cases share one world and run in this order. The deletions come last because the cases
  // above still mark those entities.
  const struct {
    const char* part;
    std::function<void()> change;
  } cases[] = {
      {"textures", [&] { texture_.MarkDirty(); }},
      {"camera", [&] { camera_.MarkDirty(); }},
      {"camera", [&] { camera_.Get<world::Camera>().resolution.width = 7; }},  // without a mark
      {"render_method", [&] { method_.MarkDirty(); }},
      {"environment", [&] { environment_.MarkDirty(); }},
      {"lights", [&] { light_.MarkDirty(); }},
      {"meshes", [&] { mesh_.MarkDirty(); }},
      {"objects", [&] { object_.MarkDirty(); }},
      {"lights", [&] { world::DeleteLightEntity(world_, light_); }},
      {"meshes", [&] { world_.DeleteEntity(mesh_), world_.ctx().emplace<world::MeshDeleted>(); }},
      {"objects", [&] { world_.DeleteEntity(object_), world_.ctx().emplace<world::ObjectDeleted>(); }},
      {"scatters", [&] { world_.ctx().emplace<world::ScatterDeleted>(); }},
  };
  for (const auto& [part, change] : cases) {
    // Holds on to the old parts, so that a new one can't be created at the same address and look
    // unchanged.
    const auto before = snapshot_.Get();
    change();
    EXPECT_TRUE(Capture());
    EXPECT_EQ(GetChanges(*before, *snapshot_.Get()), std::vector<std::string>{part});
    // A second frame without edits must find nothing, or each frame would start another render.
    EXPECT_FALSE(Capture()) << "the notice of a deletion must be gone";
  }
  EXPECT_EQ(snapshot_.Get()->meshes->GetSize(), 0u);
}

TEST_F(SceneSnapshotTest, KeepsNothingDeletedWhereAsMuchIsNew) {
  world_.DeleteEntity(object_);
  world_.ctx().emplace<world::ObjectDeleted>();
  // One object goes and one comes, so a comparison of counts, 1 before and 1 after, would see no
  // difference.
  const world::Entity successor = world::CreateObjectEntity(world_, {});
  // Removes the mark of the new object too. Only the notice of the deletion is left to tell that
  // something happened.
  world_.clear<world::Dirty>();

  EXPECT_TRUE(Capture());
  EXPECT_EQ(snapshot_.Get()->objects->GetSize(), 1u);
  EXPECT_TRUE(snapshot_.Get()->objects->Find(successor.Get<util::UUID>()));
}

TEST_F(SceneSnapshotTest, LeavesOutLightsWithoutAPlace) {
  // Without a transform the light can't be placed. It leaves the table, and that counts as a
  // change.
  light_.Remove<world::LightToWorld>();
  light_.MarkDirty();
  EXPECT_TRUE(Capture());
  EXPECT_EQ(snapshot_.Get()->lights->GetSize(), 0u);
}

TEST(SceneSnapshot, AnEmptyWorldHasEveryPart) {
  world::World world;
  SceneSnapshot snapshot;
  // Nothing has changed, yet all parts must exist, so that readers needn't check for null.
  EXPECT_FALSE(snapshot.Capture(world));
  const auto data = snapshot.Get();
  EXPECT_TRUE(data->images && data->textures && data->materials && data->camera && data->render_method);
  EXPECT_TRUE(data->environment && data->lights && data->meshes && data->objects && data->scatters);
}

// The first generation of a scatter is still to come.
TEST(SceneSnapshot, LeavesOutScattersWithoutInstances) {
  world::World world;
  // The component is there but holds no instance data. The capture reports a change and still
  // lists no scatter.
  world.CreateEntity("Scatter").Emplace<world::ScatterInstances>();
  SceneSnapshot snapshot;
  EXPECT_TRUE(snapshot.Capture(world));
  EXPECT_EQ(snapshot.Get()->scatters->GetSize(), 0u);
}

}  // namespace
}  // namespace engine

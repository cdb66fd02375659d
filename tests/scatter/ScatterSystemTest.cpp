/*
 * Runs ScatterSystem on a small world and checks when it generates instances and what it makes of
 * changed inputs. The fixture builds a lawn, an object showing it and a scatter on that object,
 * then updates once, so every test starts from a generated state. A test changes components, calls
 * Step and reads the results from the scatter entity or from the ScatterPreview in the world's
 * context.
 */
#include "scatter/ScatterSystem.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <algorithm>
#include <memory>

#include "cgmath/Affine3d.h"
#include "world/World.h"
#include "world/scatter/Scatter.h"
#include "world/scatter/ScatterInstances.h"
#include "world/scatter/ScatterPreview.h"
#include "world/scatter/ScatterSources.h"
#include "world/scene/Mesh.h"
#include "world/scene/Object.h"

namespace scatter {
namespace {

using testing::Each;
using testing::Field;
using world::Entity;

constexpr util::UUID kGrass(100), kStone(101);

// Ten by ten metres, one half grass, the other painted with what the object is painted with.
world::Mesh MakeLawn() {
  world::TriangleMesh mesh;
  mesh.vertex = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}};
  mesh.index = {{0, 1, 2}, {0, 2, 3}};
  mesh.triangle_material = {kGrass, util::UUID(0)};
  return {std::make_shared<const world::TriangleMesh>(std::move(mesh))};
}

class ScatterSystemTest : public testing::Test {
 protected:
  ScatterSystemTest() {
    mesh = world::CreateMeshEntity(world, MakeLawn());
    world::Object object{.mesh_id = mesh.Get<util::UUID>(), .object_to_world = cgmath::kIdentityTransform};
    object.material_id = kStone;
    lawn = world::CreateObjectEntity(world, object);

    scatter = world::CreateScatterEntity(world, "Daisies", {.density = 1});
    auto& sources = scatter.Get<world::ScatterSources>();
    sources.surfaces = {{.objects = {lawn.Get<util::UUID>()}}};
    sources.objects = {{.mesh_id = util::UUID(5), .bounds = {{0, 0, 0}, {1, 1, 1}}}};

    system.OnInit(world);
    Step();
  }

  // Stands for one frame. The Dirty flag of the scatter tells whether it was generated, so it has
  // to be read before the flags are cleared. The validity check comes first because a test may
  // have deleted the scatter.
  void Step() {
    system.OnUpdate(world);
    was_generated = scatter.IsValid() && scatter.Has<world::Dirty>();
    world::ClearDirtyFlagsSystem().OnUpdate(world);
  }

  const world::ScatterInstances& Instances() const { return scatter.Get<world::ScatterInstances>(); }
  std::size_t Count() const { return Instances().data->transforms.size(); }
  std::uint64_t PreviewVersion() const { return world.ctx().get<world::ScatterPreview>().version; }

  world::World world;
  Entity mesh, lawn, scatter;
  ScatterSystem system;
  bool was_generated = false;
};

TEST_F(ScatterSystemTest, GeneratesAgainOnlyWhenSomethingChanged) {
  EXPECT_TRUE(was_generated);
  // 100 square metres at a density of 1 give about 100 copies.
  EXPECT_NEAR(Count(), 100, 2);
  EXPECT_EQ(Instances().surface_area, 100);
  EXPECT_EQ(Instances().data->sources, scatter.Get<world::ScatterSources>().objects);
  EXPECT_EQ(PreviewVersion(), 1u);

  // Holding on to the old data keeps its address from being used again, so equal pointers below
  // really mean that nothing was generated.
  const auto first = Instances().data;
  Step();
  EXPECT_FALSE(was_generated);
  EXPECT_EQ(Instances().data, first);
  EXPECT_EQ(PreviewVersion(), 1u);

  // The scatter is not marked dirty here: the system has to notice changed settings by itself.
  scatter.Get<world::Scatter>().seed = 2;
  Step();
  EXPECT_TRUE(was_generated);
  EXPECT_NE(Instances().data->transforms, first->transforms);
  EXPECT_EQ(PreviewVersion(), 2u);
}

TEST_F(ScatterSystemTest, DropsARemovedInputWithoutAHost) {
  using enum world::ScatterInputRole;
  auto& inputs = scatter.Get<world::Scatter>().inputs;
  inputs = {{kSurface, {.name = "Lawn"}}, {kObject, {.name = "Daisy"}}, {kObject, {.name = "Clover"}}};
  auto& sources = scatter.Get<world::ScatterSources>();
  // Records the inputs to which the input_index values of the sources refer, so the system can
  // tell later which input has gone.
  sources.inputs = inputs;
  sources.objects = {{.input_index = 1, .mesh_id = util::UUID(5)}, {.input_index = 2, .mesh_id = util::UUID(6)}};
  Step();

  // Clover moves from index 2 to index 1, while its source still says 2. The system has to drop
  // the daisy and renumber the clover, even though its weight changes in the same step.
  inputs.erase(inputs.begin() + 1);
  inputs[1].weight = 2;
  Step();
  EXPECT_THAT(Instances().data->sources,
              testing::ElementsAre(world::ScatterObjectSource{.input_index = 1, .mesh_id = util::UUID(6)}));
  EXPECT_NEAR(Count(), 100, 2);

  // This removes the surface, and without one there is nowhere to put copies.
  inputs.erase(inputs.begin());
  Step();
  EXPECT_EQ(Count(), 0u);
}

TEST_F(ScatterSystemTest, FollowsItsSurface) {
  lawn.Get<world::Object>().object_to_world = cgmath::Translation({0, 0, 5});
  // Changes to an object or a mesh are announced by marking its entity, unlike the settings of the
  // scatter.
  lawn.MarkDirty();
  Step();
  EXPECT_THAT(Instances().data->transforms,
              Each(Field(&cgmath::Affine3d::t, Field(&cgmath::Vector3f::z, testing::FloatEq(5)))));

  // The mesh is shared as const, so a changed copy takes its place. Without its second triangle,
  // half of the 100 square metres is left.
  auto smaller = *mesh.Get<world::Mesh>().mesh;
  smaller.index.pop_back();
  mesh.Get<world::Mesh>().mesh = std::make_shared<const world::TriangleMesh>(smaller);
  mesh.MarkDirty();
  Step();
  EXPECT_EQ(Instances().surface_area, 50);

  lawn.Get<world::Object>().visible = false;
  lawn.MarkDirty();
  Step();
  EXPECT_EQ(Count(), 0u);

  lawn.Get<world::Object>().visible = true;
  lawn.MarkDirty();
  Step();
  EXPECT_GT(Count(), 0u);

  // The sources still name the deleted object, which then has to count as no surface.
  world.DeleteEntity(lawn);
  Step();
  EXPECT_EQ(Count(), 0u);
}

TEST_F(ScatterSystemTest, LeavesOutAMeshWithTrianglesThatDoNotExist) {
  auto damaged = *mesh.Get<world::Mesh>().mesh;
  // With four vertices the highest valid index is 3. The first triangle is still intact, but the
  // whole mesh is left out.
  damaged.index.back().x = 4;
  mesh.Get<world::Mesh>().mesh = std::make_shared<const world::TriangleMesh>(damaged);
  mesh.MarkDirty();
  Step();
  EXPECT_EQ(Count(), 0u);
}

TEST_F(ScatterSystemTest, CoversOnlyFacesOfTheChosenMaterials) {
  auto& sources = scatter.Get<world::ScatterSources>();
  const struct {
    std::vector<util::UUID> materials;
    // Each half of the lawn measures 50 square metres. The stone half gets its material from the
    // object, and the last material is on neither half.
    float area;
  } cases[] = {{{kGrass}, 50}, {{kStone}, 50}, {{kStone, kGrass}, 100}, {{util::UUID(9)}, 0}};
  for (const auto& [materials, area] : cases) {
    sources.surfaces[0].materials = materials;
    ++sources.version;
    Step();
    EXPECT_EQ(Instances().surface_area, area);
  }
}

TEST_F(ScatterSystemTest, MirroredObjectsKeepTheirFront) {
  auto& settings = scatter.Get<world::Scatter>();
  settings.mode = world::ScatterMode::kWrap;
  settings.align_to_normal = 1;
  // Mirroring along x reverses the winding of the triangles, so a normal taken from the moved
  // corners alone would point down. The copies must still have their z axis pointing up.
  lawn.Get<world::Object>().object_to_world = cgmath::Scaling({-1, 1, 1});
  lawn.MarkDirty();
  Step();
  ASSERT_GT(Count(), 0u);
  EXPECT_GT(Instances().data->transforms.front().m(2, 2), 0);
}

TEST_F(ScatterSystemTest, IsEmptyWhileDisabled) {
  scatter.Get<world::Scatter>().enabled = false;
  Step();
  EXPECT_EQ(Count(), 0u);
  EXPECT_EQ(Instances().surface_area, 0);
  // Four bytes are a single float, the group count of a preview without groups.
  EXPECT_EQ(world.ctx().get<world::ScatterPreview>().data->size(), 4u);

  scatter.Get<world::Scatter>().enabled = true;
  Step();
  EXPECT_GT(Count(), 0u);
}

// A sanitizer ends the program instead of letting an allocation fail.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
TEST_F(ScatterSystemTest, MoreCopiesThanMemoryGiveNone) {
  rlimit limit;
  getrlimit(RLIMIT_AS, &limit);
  // The soft limit may not exceed the hard one, or setrlimit would fail and leave the memory
  // unlimited.
  const rlimit four_gigabytes{std::min<rlim_t>(limit.rlim_max, 4'000'000'000), limit.rlim_max};
  setrlimit(RLIMIT_AS, &four_gigabytes);

  auto& settings = scatter.Get<world::Scatter>();
  settings.mode = world::ScatterMode::kWrap;
  // The density asks for far more than max_instances, which allows 4,294,967,295 copies. Even at
  // one byte each they would not fit into four billion bytes, so the allocation has to fail and
  // the update has to survive it.
  settings.density = 1e30f;
  settings.max_instances = 0xffffffff;
  Step();
  // Restored before the check, so that reporting and later tests have their memory back.
  setrlimit(RLIMIT_AS, &limit);
  EXPECT_EQ(Count(), 0u);
}
#endif

TEST_F(ScatterSystemTest, TheWeightOfAnObjectIsThatOfItsInput) {
  using enum world::ScatterInputRole;
  scatter.Get<world::Scatter>().inputs = {
      {.role = kSurface}, {.role = kObject, .weight = 0}, {.role = kObject, .weight = 1}};
  auto& sources = scatter.Get<world::ScatterSources>();
  // Input 1 has no weight and input 7 does not exist, so source 1 has to be chosen and source 0
  // must not be.
  sources.objects = {{.input_index = 1}, {.input_index = 2}, {.input_index = 7}};
  Step();
  EXPECT_THAT(Instances().data->source_index, testing::AllOf(testing::Contains(1), testing::Not(testing::Contains(0))));
}

TEST_F(ScatterSystemTest, ThePreviewForgetsADeletedScatter) {
  EXPECT_GT(world.ctx().get<world::ScatterPreview>().data->size(), 4u);
  // The entity is invalid afterwards, so the preview has to change although no scatter is left to
  // be generated.
  world::DeleteScatterEntity(world, scatter);
  Step();
  EXPECT_EQ(world.ctx().get<world::ScatterPreview>().data->size(), 4u);
  EXPECT_EQ(PreviewVersion(), 2u);
}

}  // namespace
}  // namespace scatter

/*
 * Follows meshes, objects, scatters and material assignments from the world's tables into the
 * render scene. The tangent space generator is tested alone first, since its welded output decides
 * what a mesh uploads. The updater tests then change the tables step by step and run all three
 * updates again, checking which ids are reported as changed and which nodes are left in the scene.
 * The last fixture checks how materials become shaders on meshes and objects.
 */
#include "updater/GeometryUpdater.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "TestMeshes.h"
#include "updater/TangentSpaceGenerator.h"
#include "updater/materials/MaterialMapUpdater.h"

namespace engine {
namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;
using util::UUID;

TEST(TangentSpaceGenerator, WeldsCornersThatAgreeInEverything) {
  TangentSpaceGenerator::Output output;
  const world::TriangleMesh square = MakeSquare();
  ASSERT_TRUE(TangentSpaceGenerator(square).Generate(output));
  EXPECT_EQ(output.positions.size(), 4u);
  EXPECT_EQ(output.normals.size(), 4u);
  // Two triangles have six corners. Positions and normals are shared between them after welding,
  // whereas texture coordinates stay per corner.
  EXPECT_EQ(output.indices.size(), 6u);
  EXPECT_EQ(output.uvs.size(), 6u);
  // u grows along x.
  for (const ccl::float3& tangent : output.tangents) EXPECT_NEAR(tangent.x, 1, 1e-5);
}

TEST(TangentSpaceGenerator, KeepsSeamsApart) {
  world::TriangleMesh square = MakeSquare();
  // The second triangle has vertices of its own, one of them with another texture coordinate.
  for (const int vertex : {0, 2}) {
    square.vertex.push_back(square.vertex[vertex]);
    square.normal.push_back(square.normal[vertex]);
    square.texture_coord.push_back(square.texture_coord[vertex]);
  }
  square.texture_coord[4].x += 0.25f;
  square.index[1] = {4, 5, 3};
  TangentSpaceGenerator::Output output;
  ASSERT_TRUE(TangentSpaceGenerator(square).Generate(output));
  // Vertex 5 may be welded with vertex 2 again, but vertex 4 differs from vertex 0 in u. That
  // leaves at least five; differing tangents may keep more apart.
  EXPECT_GE(output.positions.size(), 5u);
}

TEST(TangentSpaceGenerator, NeedsNormalsAndCoordinatesForAllVertices) {
  const auto fails = [](world::TriangleMesh mesh) {
    TangentSpaceGenerator::Output output;
    // A failure must also leave the output empty, not half filled.
    return !TangentSpaceGenerator(mesh).Generate(output) && output.positions.empty();
  };
  world::TriangleMesh mesh = MakeSquare();
  mesh.normal.pop_back();
  EXPECT_TRUE(fails(mesh));
  mesh = MakeSquare();
  mesh.texture_coord.clear();
  EXPECT_TRUE(fails(mesh));
}

class GeometryUpdaterTest : public testing::Test {
 protected:
  static constexpr UUID kMesh{1}, kOther{2}, kObject{10}, kScatter{20};

  GeometryUpdater::Ids Update() {
    // Objects and scatters refer to meshes by id, so the meshes are brought up to date first. The
    // ids from meshes and objects are merged into one set; scatters report none here.
    GeometryUpdater::Ids all = updater_.UpdateMeshes(*MakeTable(meshes_));
    all.merge(updater_.UpdateObjects(*MakeTable(objects_)));
    updater_.UpdateScatters(*MakeTable(scatters_));
    return all;
  }

  ccl::Scene scene_{ccl::SceneParams()};
  GeometryUpdater updater_{scene_};
  std::unordered_map<UUID, world::Mesh> meshes_{{kMesh, MakeMesh(MakeSquare())}, {kOther, MakeMesh(MakeSquare())}};
  std::unordered_map<UUID, world::Object> objects_{{kObject, MakeObject(kMesh)}};
  std::unordered_map<UUID, std::shared_ptr<const world::ScatterInstanceData>> scatters_;
};

TEST_F(GeometryUpdaterTest, TouchesOnlyWhatChanged) {
  EXPECT_THAT(Update(), UnorderedElementsAre(kMesh, kOther, kObject));
  EXPECT_THAT(Update(), UnorderedElementsAre());

  objects_[kObject].object_to_world.t.x = 5;
  EXPECT_THAT(Update(), UnorderedElementsAre(kObject));
  EXPECT_EQ(updater_.GetObjects().Find(kObject)->tfm, (ccl::Transform{{1, 0, 0, 5}, {0, 1, 0, 0}, {0, 0, 1, 0}}));

  // The new mesh has the same contents as the old one and still counts as a change, so meshes are
  // not compared by their data.
  meshes_[kOther] = MakeMesh(MakeSquare());
  EXPECT_THAT(Update(), UnorderedElementsAre(kOther));
}

TEST_F(GeometryUpdaterTest, DropsWhatIsHiddenOrGone) {
  Update();
  ASSERT_EQ(scene_.objects.size(), 1u);
  objects_[kObject].visible = false;
  Update();
  EXPECT_EQ(scene_.objects.size(), 0u);

  objects_[kObject].visible = true;
  EXPECT_THAT(Update(), UnorderedElementsAre(kObject));

  // The object stays in its table but has lost its mesh, so it must leave the scene as well. The
  // geometry that remains is kOther, which is kept although no object uses it.
  meshes_.erase(kMesh);
  Update();
  EXPECT_EQ(scene_.objects.size(), 0u);
  EXPECT_EQ(scene_.geometry.size(), 1u);
}

TEST_F(GeometryUpdaterTest, UploadsAttributesOnlyTogether) {
  world::TriangleMesh without_uv = MakeSquare();
  without_uv.texture_coord.clear();
  meshes_[kOther] = MakeMesh(without_uv);
  Update();

  const ccl::Mesh& full = *updater_.GetMeshes().Find(kMesh);
  EXPECT_EQ(full.uv.size(), 6u);
  EXPECT_EQ(full.normal.size(), 4u);
  const ccl::Mesh& plain = *updater_.GetMeshes().Find(kOther);
  EXPECT_EQ(plain.num_triangles(), 2u);
  // This mesh does have normals, but without texture coordinates no tangent space can be made, and
  // then the normals are left out too.
  EXPECT_EQ(plain.normal.size(), 0u);
}

TEST_F(GeometryUpdaterTest, LeavesOutMeshesWithVerticesThatDoNotExist) {
  // The square has the vertices 0 to 3, so 4 is just past the end and -1 just before the start.
  // The mesh can still be found afterwards but has no triangles at all, not even the intact one.
  for (const int vertex : {4, -1}) {
    world::TriangleMesh broken = MakeSquare();
    broken.index[1].z = vertex;
    meshes_[kMesh] = MakeMesh(broken);
    Update();
    EXPECT_EQ(updater_.GetMeshes().Find(kMesh)->num_triangles(), 0u);
  }
}

std::shared_ptr<const world::ScatterInstanceData> MakeInstances(UUID mesh, std::size_t count) {
  auto data = std::make_shared<world::ScatterInstanceData>();
  data->sources.resize(1);
  data->sources[0].mesh_id = mesh;
  data->transforms.resize(count, cgmath::kIdentityTransform);
  data->source_index.resize(count, 0);
  // Instances with an invalid source are skipped, which is why 101 instances make 100 objects and
  // 61 make 60.
  if (count > 0) data->source_index[0] = 9;  // no such source
  return data;
}

TEST_F(GeometryUpdaterTest, ReusesTheObjectsOfAScatter) {
  scatters_[kScatter] = MakeInstances(kMesh, 101);
  Update();
  EXPECT_EQ(updater_.GetScatterObjectCount(), 100u);
  const std::vector<ccl::Object*> before = scene_.objects;

  scatters_[kScatter] = MakeInstances(kMesh, 61);
  Update();
  EXPECT_EQ(updater_.GetScatterObjectCount(), 60u);
  // Every object left was there before, so the smaller scatter creates no new ones.
  EXPECT_THAT(before, testing::IsSupersetOf(scene_.objects));

  // The scatter's own data stays the same here. Its objects must go and come back merely because
  // the mesh does.
  meshes_.erase(kMesh);
  Update();
  EXPECT_EQ(updater_.GetScatterObjectCount(), 0u);
  meshes_[kMesh] = MakeMesh(MakeSquare());
  Update();
  EXPECT_EQ(updater_.GetScatterObjectCount(), 60u);

  scatters_.clear();
  Update();
  EXPECT_EQ(scene_.objects.size(), 1u);
}

class MaterialMapUpdaterTest : public testing::Test {
 protected:
  static constexpr UUID kA{1}, kB{2}, kC{3}, kUnknown{9};

  ccl::Scene scene_{ccl::SceneParams()};
  EntityMap<UUID, ccl::Shader> shaders_{scene_};
  ccl::Shader* const a_ = shaders_.GetOrCreate(kA);
  ccl::Shader* const b_ = shaders_.GetOrCreate(kB);
  ccl::Shader* const c_ = shaders_.GetOrCreate(kC);
  MaterialMapUpdater updater_{scene_};
};

TEST_F(MaterialMapUpdaterTest, GivesTrianglesTheirShaders) {
  world::TriangleMesh triangles;
  triangles.triangle_material = {kA, kB, kA, kUnknown, UUID(0), kC};
  ccl::Mesh* mesh = scene_.create_node<ccl::Mesh>();
  // Six triangles with three corners each, to match the six materials.
  mesh->set("triangles", ccl::array<int>(18, 0));

  updater_.UpdateMesh(MakeMesh(triangles), *mesh, shaders_);
  EXPECT_THAT(std::vector(mesh->used_shaders.begin(), mesh->used_shaders.end()), ElementsAre(a_, b_, c_));
  // The numbers are positions in used_shaders, which is filled in order of first use. Unknown
  // materials and the zero id become -1.
  EXPECT_THAT(std::vector(mesh->shader.begin(), mesh->shader.end()), ElementsAre(0, 1, 0, -1, -1, 2));

  // Other materials in the same pattern are a change too.
  mesh->clear_modified();
  // The indices come out as 0, 1, 0, -1, -1, 2 again and only the list behind them changes to b,
  // a, c. Comparing the indices alone would miss that.
  triangles.triangle_material = {kB, kA, kB, kUnknown, UUID(0), kC};
  updater_.UpdateMesh(MakeMesh(triangles), *mesh, shaders_);
  EXPECT_TRUE(mesh->socket_is_modified("shader"));
}

TEST_F(MaterialMapUpdaterTest, GivesObjectsTheirShader) {
  ccl::Object* target = scene_.create_node<ccl::Object>();
  world::Object object;
  // The same target is used throughout, so a missing material must also clear the shader set just
  // before.
  for (const auto& [material, shader] : std::initializer_list<std::pair<std::optional<UUID>, ccl::Shader*>>{
           {kB, b_}, {kUnknown, nullptr}, {kA, a_}, {std::nullopt, nullptr}}) {
    object.material_id = material;
    updater_.UpdateObject(object, *target, shaders_);
    EXPECT_EQ(target->shader, shader);
  }
}

}  // namespace
}  // namespace engine

/*
 * Checks the kernel that casts a ray through a pixel and reports what it hits. The first tests
 * build small snapshots by hand and compare single picks with positions, normals, bounds and
 * materials worked out on paper. The last test captures a full scene, renders its world
 * coordinates and demands that picks and picture agree for each kind of projection. In both cases
 * the kernel sees a scene only through an update with a snapshot and its level.
 */
#include "picking/PickingKernel.h"

#include <gmock/gmock.h>

#include <array>
#include <cmath>

#include "SceneSnapshot.h"
#include "TemporaryFolder.h"
#include "TestScene.h"
#include "imaging/ImageLoader.h"

namespace engine {
namespace {

using cgmath::Point3f;
using cgmath::Vector3f;
using world::ProjectionType;

void ExpectNear(const Vector3f& actual, const Vector3f& expected) { EXPECT_LT(Length(actual - expected), 1e-4f); }
void ExpectNear(const Point3f& actual, const Point3f& expected) { EXPECT_LT(Length(actual - expected), 1e-4f); }

constexpr util::UUID kSquare(1), kOak(10), kSteel(11);

// Tests change the camera, meshes and objects below, and the next pick hands them to the kernel as
// a new snapshot.
class PickingKernelTest : public testing::Test {
 protected:
  // Looks from z = 5 straight down on the unit square.
  PickingKernelTest() {
    camera.projection_type = ProjectionType::kOrthographic;
    // The ten by ten pixels cover the unit square, and rows count from the top. Pixel (2, 4) looks
    // at x = 0.2 and y = 1 - 0.4 = 0.6.
    camera.look_at = {{0.5f, 0.5f, 5}, {0.5f, 0.5f, 0}, {0, 1, 0}};
    camera.resolution = {10, 10};
    meshes = {{kSquare, MakeMesh(MakeSquare())}};
  }

  world::PickingResult Pick(int x, int y) {
    snapshot.camera = std::make_shared<world::Camera>(camera);
    snapshot.meshes = MakeTable(meshes);
    snapshot.objects = MakeTable(objects);
    // Each pick raises the level, so the kernel is never given changed content under a level it
    // already knows. The first pick of a test has level 1.
    kernel.Update(++level, snapshot);
    return *kernel.Pick({x, y});
  }

  world::Camera camera;
  std::unordered_map<util::UUID, world::Mesh> meshes;
  std::unordered_map<util::UUID, world::Object> objects;
  world::RenderData snapshot;
  std::uint32_t level = 0;
  PickingKernel kernel;
};

TEST_F(PickingKernelTest, TellsWhereAndWhatWasHit) {
  // The square is flat, so the scale of -3 in z moves no point of it and only turns its normal
  // over.
  objects[util::UUID(2)] = MakeObject(kSquare, cgmath::Translation({0, 0, 1}) * cgmath::Scaling({1, 1, -3}));
  objects[util::UUID(2)].material_id = kOak;
  const world::PickingResult pick = Pick(2, 4);
  EXPECT_TRUE(pick.hit);
  EXPECT_EQ(pick.pixel, (cgmath::Tuple2<int>{2, 4}));
  EXPECT_EQ(pick.scene_update_level, 1u);
  EXPECT_EQ(pick.material, kOak);
  ExpectNear(pick.position, {0.2f, 0.6f, 1});
  // The eye is at z = 5 and the square at z = 1.
  EXPECT_FLOAT_EQ(pick.depth, 4);  // from the eye
  // The mirrored square shows its back.
  ExpectNear(pick.geometric_normal, {0, 0, -1});
  ExpectNear(pick.shading_normal, {0, 0, -1});
  EXPECT_NEAR(pick.uv.x, 0.2f, 1e-5);
  EXPECT_NEAR(pick.uv.y, 0.6f, 1e-5);
}

TEST_F(PickingKernelTest, NormalsAreInTheWorld) {
  objects[util::UUID(2)] = MakeObject(
      kSquare, cgmath::Translation({0, 0.5f, 0}) * cgmath::Rotation({1, 0, 0}, cgmath::DegreesToRadians(60)));
  // Turning (0, 0, 1) by 60 degrees around x gives (0, -sin 60, cos 60). The tilted square spans y
  // from 0.5 to 1, so pixel (5, 4) at y = 0.6 hits it.
  const Vector3f expected{0, -std::sin(cgmath::DegreesToRadians(60)), 0.5f};
  const world::PickingResult pick = Pick(5, 4);
  ExpectNear(pick.geometric_normal, expected);
  ExpectNear(pick.shading_normal, expected);
}

TEST_F(PickingKernelTest, MissesReportTheBoundsOfTheScene) {
  // A kernel without a scene still returns a result, one that says miss, and not an empty pointer
  // or optional.
  EXPECT_FALSE(kernel.Pick({5, 5})->hit);  // before the first update
  const auto nothing = Pick(5, 5);
  EXPECT_FALSE(nothing.hit);
  // An empty scene has bounds of zero size at the origin, not inverted or infinite ones.
  EXPECT_EQ(nothing.scene_bounds, (cgmath::Bounds3f{{}, {}}));

  objects[util::UUID(2)] = MakeObject(kSquare);
  objects[util::UUID(3)] = MakeObject(kSquare, cgmath::Translation({4, 0, -1}));
  const auto miss = Pick(-1, 5);
  EXPECT_FALSE(miss.hit);
  // The union of both squares: x from 0 to 5, z from -1 to 0.
  EXPECT_EQ(miss.scene_bounds, (cgmath::Bounds3f{{0, 0, -1}, {5, 1, 0}}));
  // Where no object is hit, the bounds of the whole scene stand in for those of the object.
  EXPECT_EQ(miss.object_bounds, miss.scene_bounds);
  EXPECT_EQ(Pick(5, 5).object_bounds, (cgmath::Bounds3f{{0, 0, 0}, {1, 1, 0}}));
  // Column 45 of a picture ten wide is x = 4.5, on the second square. Pixels outside the picture
  // are cast like others and not clamped.
  EXPECT_EQ(Pick(45, 5).object_bounds, (cgmath::Bounds3f{{4, 0, -1}, {5, 1, -1}}));  // outside the picture
}

TEST_F(PickingKernelTest, ATrianglesOwnMaterialWins) {
  world::TriangleMesh mesh = MakeSquare();
  // One entry for each triangle. The id 0 means that the triangle has no material of its own and
  // takes that of its object.
  mesh.triangle_material = {kSteel, util::UUID(0)};
  meshes[kSquare] = MakeMesh(mesh);
  objects[util::UUID(2)] = MakeObject(kSquare);
  // Pixel (8, 8) is at (0.8, 0.2), below the diagonal and in the first triangle. Pixel (2, 2) is
  // at (0.2, 0.8), in the second.
  EXPECT_EQ(Pick(8, 8).material, kSteel);
  EXPECT_EQ(Pick(2, 2).material, util::UUID(0));
  objects[util::UUID(2)].material_id = kOak;
  EXPECT_EQ(Pick(8, 8).material, kSteel);
  EXPECT_EQ(Pick(2, 2).material, kOak);
}

TEST_F(PickingKernelTest, FollowsWhatIsThereToSee) {
  objects[util::UUID(2)] = MakeObject(kSquare);
  objects[util::UUID(3)] = MakeObject(kSquare, cgmath::Translation({0, 0, 3}));
  EXPECT_FLOAT_EQ(Pick(5, 5).position.z, 3);
  objects[util::UUID(3)].visible = false;
  EXPECT_FLOAT_EQ(Pick(5, 5).position.z, 0);
  objects[util::UUID(3)] = MakeObject(kSquare, cgmath::Translation({0, 0, 2}));
  EXPECT_FLOAT_EQ(Pick(5, 5).position.z, 2);

  // The plane lies at z = 5 - 3.5 = 1.5. It cuts away the square at z = 2, and the ray goes on to
  // the one at z = 0.
  camera.near_clip_depth = 3.5f;  // from the eye at 5
  EXPECT_FLOAT_EQ(Pick(5, 5).position.z, 0);
  camera.near_clip_depth = 0;

  // An object without its mesh is left out and must not disturb picks of the others.
  objects[util::UUID(3)].mesh_id = util::UUID(99);  // which doesn't exist
  EXPECT_FLOAT_EQ(Pick(5, 5).position.z, 0);
  world::TriangleMesh damaged = MakeSquare();
  // This corner of the first triangle refers to a vertex the mesh doesn't have. The pick must end
  // as a miss.
  damaged.index[0].y = 4;
  meshes[kSquare] = MakeMesh(damaged);
  EXPECT_FALSE(Pick(5, 5).hit);
}

TEST_F(PickingKernelTest, TheDebugImageShowsMaterials) {
  // The square ends at x = 0.55. Column 5 is cast at 0.5 and hits, column 6 at 0.6 and misses.
  objects[util::UUID(2)] = MakeObject(kSquare, cgmath::Scaling({0.55f, 1, 1}));
  objects[util::UUID(2)].material_id = kOak;
  // Only brings the scene into the kernel. The answer doesn't matter here.
  Pick(0, 0);
  const TemporaryFolder folder;
  const util::Path path = folder / "picks.png";
  // The pixel given here is marked in red, as the last check shows.
  kernel.WriteDebugImage(path, cgmath::Tuple2<int>{9, 2});

  const auto image = imaging::ImageLoader(imaging::AggregateImageCache::MakeCache()).LoadLdrFromDisk(path);
  ASSERT_EQ(image.size, (cgmath::Size<int>{10, 10}));
  const auto get_pixel = [&](int x, int y) {
    // Rows are a stride apart, which may be more than the width, and a pixel has four bytes.
    const std::uint8_t* pixel = image.pixels->data() + y * image.stride + 4 * x;
    return std::array<int, 4>{pixel[0], pixel[1], pixel[2], pixel[3]};
  };
  EXPECT_EQ(get_pixel(5, 5), (std::array<int, 4>{234, 255, 0, 255}));
  EXPECT_EQ(get_pixel(6, 5), (std::array<int, 4>{0, 0, 0, 255}));
  EXPECT_EQ(get_pixel(9, 2), (std::array<int, 4>{255, 0, 0, 255}));
}

// Renders where each pixel lies in the world, and picks the same.
class PickedPicture : public testing::TestWithParam<ProjectionType> {};

// The render writes world positions as colours, so each pixel tells where its ray landed. The
// kernel picks the same view, and its positions must enclose the rendered one. Projecting the
// rendered point back through the camera must lead to the pixel it came from.
TEST_P(PickedPicture, AgreesWithTheRender) {
  constexpr int kWidth = 40, kHeight = 24;
  TestScene scene(4, {kWidth, kHeight});
  auto& camera = scene.camera.Get<world::Camera>();
  camera.projection_type = GetParam();
  camera.look_at = {{1, -3, 2}, {0.5f, 0.5f, 0.5f}, {0.2f, 0.1f, 1}};
  camera.ortho_height = 3;
  camera.perspective_horizontal_fov_deg = 70;
  camera.near_clip_depth = 3;  // cuts into the floor
  scene.method.Get<world::RenderMethodData>().method = world::RenderMethod::kWorldCoordinates;

  const util::UUID square = scene.square.Get<util::UUID>();
  scene.floor.Get<world::Object>().object_to_world = cgmath::Translation({-4, -4, 0}) * cgmath::Scaling({9, 8, 1});
  world::CreateObjectEntity(scene.world, MakeObject(square, cgmath::Rotation({1, 0.3f, 0}, 1.2f)));
  world::CreateObjectEntity(scene.world,
                            MakeObject(square, cgmath::Translation({1, 0, 0.5f}) * cgmath::Scaling({-2, 1, 1})));

  SceneSnapshot snapshot;
  // The kernel gets its own capture of the same world that the engine is about to render, so
  // neither can take over an error of the other.
  snapshot.Capture(scene.world);
  PickingKernel kernel;
  kernel.Update(1, *snapshot.Get());
  scene.Start();
  ASSERT_TRUE(scene.Render());

  int compared = 0;
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      // The pixel lies between its corners, unless it is at an edge.
      cgmath::Bounds3f corners;
      // A pick looks through the corner of a pixel. The picks of this pixel and its right, lower
      // and diagonal neighbours therefore surround everything its samples can see.
      for (const auto& [dx, dy] : {std::pair{0, 0}, {1, 0}, {0, 1}, {1, 1}}) {
        Extend(corners, kernel.Pick({x + dx, y + dy})->position);
      }
      // Near an outline a pixel mixes two surfaces, and its colour is then no point of either.
      // Such pixels are skipped. Bounds serve to tell the surfaces apart, and a miss differs too
      // since it reports the bounds of the scene.
      bool same_surface = true;
      for (int near_y = y - 1; near_y <= y + 2; ++near_y) {
        for (int near_x = x - 1; near_x <= x + 2; ++near_x) {
          same_surface &= kernel.Pick({near_x, near_y})->object_bounds == kernel.Pick({x, y})->object_bounds;
        }
      }
      if (!same_surface) continue;
      ++compared;

      // Rows of the rendered image count from the bottom, those of picks from the top.
      const auto [r, g, b] = scene.Pixel(x, kHeight - 1 - y);
      constexpr float kHalfFloatError = 0.01f;
      EXPECT_GE(r, corners.min.x - kHalfFloatError) << x << " " << y;
      EXPECT_LE(r, corners.max.x + kHalfFloatError) << x << " " << y;
      EXPECT_GE(g, corners.min.y - kHalfFloatError) << x << " " << y;
      EXPECT_LE(g, corners.max.y + kHalfFloatError) << x << " " << y;
      EXPECT_GE(b, corners.min.z - kHalfFloatError) << x << " " << y;
      EXPECT_LE(b, corners.max.z + kHalfFloatError) << x << " " << y;

      // A miss has no point that could be projected back.
      if (!kernel.Pick({x, y})->hit) continue;
      const cgmath::Point2f pixel = GetPixel(MakePinholeCamera(camera), {r, g, b});
      // The middle of the pixel, with a little more than half a pixel to either side.
      EXPECT_NEAR(pixel.x, x + 0.5f, 0.6f);
      EXPECT_NEAR(pixel.y, y + 0.5f, 0.6f);
    }
  }
  // Keeps the test from passing because nearly everything was skipped: more than 480 of the 960
  // pixels must have been compared.
  EXPECT_GT(compared, kWidth * kHeight / 2);
}

INSTANTIATE_TEST_SUITE_P(Projections, PickedPicture,
                         testing::Values(ProjectionType::kPerspective, ProjectionType::kOrthographic,
                                         ProjectionType::kPanoramic),
                         [](const auto& test) { return std::string(world::GetName(test.param)); });

}  // namespace
}  // namespace engine

/*
 * Follows scattered copies from the scatter system through the engine into the picture. The share
 * of the floor they cover is measured and compared with the share expected for tiles placed at
 * random, first for two densities and then with the scatter switched off.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "TestScene.h"
#include "scatter/ScatterSystem.h"
#include "world/scatter/Scatter.h"
#include "world/scatter/ScatterSources.h"

namespace engine {
namespace {

// A thousand tiles of two by two centimetres, a metre above a floor of one square metre.
TEST(ScatteredCopies, ShowInTheRender) {
  TestScene scene(16);
  scene.method.Get<world::RenderMethodData>().method = world::RenderMethod::kWorldCoordinates;

  world::TriangleMesh tile = MakeSquare();
  // Shrinks the unit square to 0.02 and centres it on the origin, so a copy lies around its own
  // point.
  for (cgmath::Point3f& p : tile.vertex) p = {0.02f * p.x - 0.01f, 0.02f * p.y - 0.01f, 1};

  world::Scatter settings{.density = 1000, .scale_min = 1, .scale_max = 1};
  const world::Entity scatter = world::CreateScatterEntity(scene.world, "Tiles", settings);
  auto& sources = scatter.Get<world::ScatterSources>();
  sources.surfaces = {{.objects = {scene.floor.Get<util::UUID>()}}};
  sources.objects = {{.mesh_id = world::CreateMeshEntity(scene.world, MakeMesh(tile)).Get<util::UUID>()}};

  scatter::ScatterSystem scatter_system;
  scatter_system.OnInit(scene.world);
  // Blue is the height z, which is 1 on a tile and 0 on the floor. Its mean over the picture is
  // the covered share.
  const auto measure_covered_area = [&] {
    scatter_system.OnUpdate(scene.world);
    EXPECT_TRUE(scene.Render());
    float sum = 0;
    for (int y = 0; y < 32; ++y) {
      for (int x = 0; x < 32; ++x) sum += scene.Pixel(x, y).b;
    }
    return sum / (32 * 32);
  };

  // Tiles anywhere leave exp(-count * area) of the floor uncovered.
  scene.Start();
  // 1000 tiles of 0.0004 square metres give 0.4, so about 0.33 is covered. With 200 tiles it is
  // 0.08 and about 0.077.
  EXPECT_NEAR(measure_covered_area(), 1 - std::exp(-0.4f), 0.03f);

  scatter.Get<world::Scatter>().density = 200;
  EXPECT_NEAR(measure_covered_area(), 1 - std::exp(-0.08f), 0.03f);
  scatter.Get<world::Scatter>().enabled = false;
  EXPECT_EQ(measure_covered_area(), 0);
}

}  // namespace
}  // namespace engine

// How long an edit takes to show, and what the world pays for it.
#include <benchmark/benchmark.h>
#include <spdlog/spdlog.h>

#include <functional>

#include "SceneSnapshot.h"
#include "TestScene.h"

namespace engine {
namespace {

// The frame after a change to one of 100,000 objects.
void SnapshotOf100000Objects(benchmark::State& state) {
  world::World world;
  world::Entity object;
  for (int i = 0; i < 100'000; ++i) object = world::CreateObjectEntity(world, {});
  SceneSnapshot snapshot;
  snapshot.Capture(world);
  world::ClearDirtyFlagsSystem().OnUpdate(world);
  object.MarkDirty();
  for (auto _ : state) benchmark::DoNotOptimize(snapshot.Capture(world));
}
BENCHMARK(SnapshotOf100000Objects)->Unit(benchmark::kMillisecond);

// A million triangles over the unit square.
world::TriangleMesh MakeGrid() {
  constexpr int kSide = 708;
  world::TriangleMesh mesh;
  for (int y = 0; y <= kSide; ++y) {
    for (int x = 0; x <= kSide; ++x) {
      const cgmath::Point2f uv{static_cast<float>(x) / kSide, static_cast<float>(y) / kSide};
      mesh.vertex.push_back({uv.x, uv.y, 0.02f * std::sin(40 * uv.x) * std::sin(40 * uv.y)});
      mesh.normal.push_back({0, 0, 1});
      mesh.texture_coord.push_back(uv);
      if (x == kSide || y == kSide) continue;
      const int corner = y * (kSide + 1) + x;
      mesh.index.push_back({corner, corner + 1, corner + kSide + 2});
      mesh.index.push_back({corner, corner + kSide + 2, corner + kSide + 1});
    }
  }
  mesh.triangle_material.resize(mesh.index.size(), util::UUID(0));
  return mesh;
}

// From the change of an entity to its first frame at 1280 × 720, in a scene of a million triangles.
void EditToFirstFrame(benchmark::State& state, int object_count, const std::function<world::Entity(TestScene&)>& edit) {
  spdlog::set_level(spdlog::level::warn);
  TestScene scene(100'000, {1280, 720});
  scene.square.Get<world::Mesh>() = MakeMesh(MakeGrid());
  for (int i = 1; i < object_count; ++i) {
    const cgmath::Vector3f offset{static_cast<float>(i % 300), static_cast<float>(i / 300), 0};
    world::CreateObjectEntity(scene.world, MakeObject(scene.square.Get<util::UUID>(), cgmath::Translation(offset)));
  }
  scene.Start();
  const auto shows_the_scene = [&] {
    return scene.Output().image && scene.Output().stats.scene_update_level == scene.SubmittedLevel();
  };
  scene.StepUntil(shows_the_scene);

  for (auto _ : state) {
    edit(scene).MarkDirty();
    scene.Step();
    while (!shows_the_scene()) {
      std::this_thread::sleep_for(std::chrono::microseconds(100));
      scene.Step();
    }
  }
}

world::Entity MoveObject(TestScene& scene) {
  scene.floor.Get<world::Object>().object_to_world.t.x += 0.001f;
  return scene.floor;
}

#define BENCHMARK_EDIT(name, ...) \
  BENCHMARK_CAPTURE(EditToFirstFrame, name, __VA_ARGS__)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(20)

BENCHMARK_EDIT(Camera, 1, [](TestScene& scene) {
  scene.camera.Get<world::Camera>().look_at.position.x += 0.001f;
  return scene.camera;
});
BENCHMARK_EDIT(Material, 1, [](TestScene& scene) {
  scene.floor_color.Get<world::Texture>().data = world::ConstantTexture{{0, 1, 0}};
  return scene.floor_color;
});
BENCHMARK_EDIT(Object, 1, MoveObject);
BENCHMARK_EDIT(OneOfAMillionObjects, 1'000'000, MoveObject);
BENCHMARK_EDIT(Mesh, 1, [](TestScene& scene) {
  scene.square.Get<world::Mesh>() = MakeMesh(*scene.square.Get<world::Mesh>().mesh);
  return scene.square;
});

}  // namespace
}  // namespace engine

BENCHMARK_MAIN();

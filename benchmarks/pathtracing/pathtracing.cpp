// How long an edit takes to show, and what the world pays for it.
#include <benchmark/benchmark.h>
#include <spdlog/spdlog.h>

#include <fstream>
#include <functional>

#include "SceneSnapshot.h"
#include "TestScene.h"
#include "imaging/ImageCache.h"
#include "importers/ImporterFactory.h"
#include "world/Find.h"
#include "world/rendering/Picking.h"
#include "world/scatter/Scatter.h"
#include "world/scatter/ScatterInstances.h"

namespace engine {
namespace {

// The frame after a change to one of 100,000 objects.
void SnapshotOf100000Objects(benchmark::State& state) {
  world::World world;
  world::Entity object;
  // `object` ends up as the last one created, the one that is marked below.
  for (int i = 0; i < 100'000; ++i) object = world::CreateObjectEntity(world, {});
  SceneSnapshot snapshot;
  // The full capture happens before the clock starts. The flags are cleared after it and `object`
  // is marked last, so that its change is the only one left for the loop.
  snapshot.Capture(world);
  world::ClearDirtyFlagsSystem().OnUpdate(world);
  object.MarkDirty();
  for (auto _ : state) benchmark::DoNotOptimize(snapshot.Capture(world));
}
BENCHMARK(SnapshotOf100000Objects)->Unit(benchmark::kMillisecond);

// Two triangles for each of `side` by `side` cells over the unit square.
world::TriangleMesh MakeGrid(int side) {
  // The vertices lie in rows of side + 1, and there are 2 * side * side triangles: 1,002,528 for a
  // side of 708, 5,000 for 50 and 32 for 4.
  world::TriangleMesh mesh;
  for (int y = 0; y <= side; ++y) {
    for (int x = 0; x <= side; ++x) {
      const cgmath::Point2f uv{static_cast<float>(x) / side, static_cast<float>(y) / side};
      mesh.vertex.push_back({uv.x, uv.y, 0.02f * std::sin(40 * uv.x) * std::sin(40 * uv.y)});
      mesh.normal.push_back({0, 0, 1});
      mesh.texture_coord.push_back(uv);
      // The last column and the last row only close the cells before them and start none of their
      // own.
      if (x == side || y == side) continue;
      // With a side of 4, the cell at x = 1, y = 2 has corner 11 and the triangles 11, 12, 17 and
      // 11, 17, 16, both counter-clockwise. Vertices 16 and 17 belong to the next row, which is
      // pushed later.
      const int corner = y * (side + 1) + x;
      mesh.index.push_back({corner, corner + 1, corner + side + 2});
      mesh.index.push_back({corner, corner + side + 2, corner + side + 1});
    }
  }
  // One material for each triangle, so this has to wait until the indices are complete.
  mesh.triangle_material.resize(mesh.index.size(), util::UUID(0));
  return mesh;
}

// An image alone isn't enough: after an edit the output can still hold the picture from before.
// The level in its stats tells which state of the scene it shows, and that has to be the one
// submitted last.
bool ShowsTheScene(const TestScene& scene) {
  return scene.Output().image && scene.Output().stats.scene_update_level == scene.SubmittedLevel();
}

// From the change of an entity to its first frame at 1280 × 720, in a scene of a million triangles.
void EditToFirstFrame(benchmark::State& state, int object_count, const std::function<world::Entity(TestScene&)>& edit) {
  spdlog::set_level(spdlog::level::warn);
  TestScene scene(100'000, {1280, 720});
  scene.square.Get<world::Mesh>() = MakeMesh(MakeGrid(708));
  // Starts at 1, so an object_count of 1 adds nothing to the test scene. The others stand in rows
  // of 300, number 301 at (1, 1), and refer to the square's mesh by its id instead of bringing
  // their own.
  for (int i = 1; i < object_count; ++i) {
    const cgmath::Vector3f offset{static_cast<float>(i % 300), static_cast<float>(i / 300), 0};
    world::CreateObjectEntity(scene.world, MakeObject(scene.square.Get<util::UUID>(), cgmath::Translation(offset)));
  }
  scene.Start();
  // Waits for the first picture, so that the start of the scene isn't part of the first iteration.
  scene.StepUntil([&] { return ShowsTheScene(scene); });

  for (auto _ : state) {
    edit(scene).MarkDirty();
    // This step comes before the first check because the picture from before the edit passes
    // ShowsTheScene until the edit is submitted.
    scene.Step();
    while (!ShowsTheScene(scene)) {
      std::this_thread::sleep_for(std::chrono::microseconds(100));
      scene.Step();
    }
  }
}

world::Entity MoveObject(TestScene& scene) {
  // Adds to the position instead of setting it, so that every iteration is a real change.
  scene.floor.Get<world::Object>().object_to_world.t.x += 0.001f;
  return scene.floor;
}

// An edit can have commas within braces, as in {{0, 1, 0}}, which the preprocessor takes for
// separate arguments; __VA_ARGS__ joins them again. Real time is needed because the main thread
// sleeps while it waits, which costs no CPU time.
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
  // The same triangles go in again, so every iteration replaces a mesh of the same size.
  scene.square.Get<world::Mesh>() = MakeMesh(*scene.square.Get<world::Mesh>().mesh);
  return scene.square;
});

// One of `row` by `row` places over the unit square, half covered.
cgmath::Affine3d Tile(int index, int row, float height) {
  // A mesh over the unit square shrinks to half a place in each direction. Index 27 in rows of 25
  // is column 2, row 1 with a size of 0.04: it covers 0.08 to 0.10 in x and 0.04 to 0.06 in y.
  const float size = 1.0f / static_cast<float>(row);
  return cgmath::Translation({static_cast<float>(index % row) * size, static_cast<float>(index / row) * size, height}) *
         cgmath::Scaling({size / 2, size / 2, size});
}

void SowLawn(world::World& world) {
  const auto plant = world::CreateMeshEntity(world, MakeMesh(MakeGrid(4))).Get<util::UUID>();
  auto copies = std::make_shared<world::ScatterInstanceData>();
  copies->sources.push_back({.mesh_id = plant});
  for (int i = 0; i < 1'000'000; ++i) copies->transforms.push_back(Tile(i, 1000, 0.1f));
  // The new elements are zero, so each copy refers to the first and only source, the plant.
  copies->source_index.resize(copies->transforms.size());
  world::CreateScatterEntity(world, "Lawn", {}).Get<world::ScatterInstances>().data = std::move(copies);
}

// A line of the process's status, in megabytes.
double Memory(std::string_view name) {
  std::ifstream status("/proc/self/status");
  std::string word;
  while (status >> word && word != name) continue;
  // If the name isn't found, the stream has failed by now, the extraction leaves this 0 alone and
  // the result is 0. A value of 250000 kB gives 250.
  double kilobytes = 0;
  status >> kilobytes;
  return kilobytes / 1000;
}

// What a scatter of a million adds to the process, up to the picture after an edit. Run it by itself.
void MemoryOfAScatter(benchmark::State& state) {
  spdlog::set_level(spdlog::level::warn);
  // Taken before the scene exists, so the test scene itself counts as well.
  const double before = Memory("VmRSS:");
  for (auto _ : state) {
    TestScene scene(100'000, {320, 180});
    SowLawn(scene.world);
    scene.Start();
    scene.StepUntil([&] { return ShowsTheScene(scene); });
    MoveObject(scene).MarkDirty();
    scene.Step();
    scene.StepUntil([&] { return ShowsTheScene(scene); });
    state.counters["MB"] = Memory("VmRSS:") - before;
    // VmHWM is the highest resident size of the process so far. It doesn't go down again, so
    // whatever ran earlier in the same process would show here.
    state.counters["peak_MB"] = Memory("VmHWM:") - before;
  }
}
BENCHMARK(MemoryOfAScatter)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);

// A scatter of a million beside 600 meshes of 5,000 triangles, a sky and a lamp.
struct Garden : TestScene {
  Garden() : TestScene(100'000, {1280, 720}) {
    SowLawn(world);
    for (int i = 0; i < 600; ++i) {
      const auto mesh = world::CreateMeshEntity(world, MakeMesh(MakeGrid(50))).Get<util::UUID>();
      // Rows of 25 have 625 places, enough for the 600 things. They lie at 0.2, above the lawn at
      // 0.1.
      things.push_back(world::CreateObjectEntity(world, MakeObject(mesh, Tile(i, 25, 0.2f))));
    }
    environment.Get<world::EnvironmentData>() = world::MakeDefaultEnvironment();
    lamp = world::CreateLightEntity(world, "Lamp", {}, cgmath::Translation({0.5f, 0.5f, 1}));
    Start();
    StepUntil([&] { return ShowsTheScene(*this); });
  }

  // One that no edit has touched yet.
  world::Entity TakeThing() { return things[next++]; }

  std::vector<world::Entity> things;
  // Shared by the edits below, which count on running in the order of their registration.
  std::size_t next = 0;
  world::Entity lamp;
};

// The time is from the edit to its first picture; `longest_frame_ms` is what the main thread spent in one go.
void EditInAGarden(benchmark::State& state, const std::function<void(Garden&)>& edit) {
  using Clock = std::chrono::steady_clock;
  spdlog::set_level(spdlog::level::warn);
  // Built by the first benchmark that comes here, before its clock starts. The later ones share it
  // and find it as the earlier edits left it.
  static Garden& garden = *new Garden;  // ends with the process

  std::chrono::duration<double, std::milli> longest{};
  for (auto _ : state) {
    edit(garden);
    // Steps before it checks, since the picture from before the edit still passes. A pick changes
    // nothing in the picture, so its end is seen by the request leaving the world's context.
    do {
      const Clock::time_point start = Clock::now();
      garden.Step();
      // The type is spelled out because the clock's own duration differs from milliseconds in
      // double. The sleep below isn't part of it.
      longest = std::max<decltype(longest)>(longest, Clock::now() - start);
      std::this_thread::sleep_for(std::chrono::microseconds(200));
    } while (!ShowsTheScene(garden) || garden.world.ctx().contains<world::InfoPickRequest>());
  }
  state.counters["longest_frame_ms"] = longest.count();
}

void SetVisible(world::Entity thing, bool visible) {
  thing.Get<world::Object>().visible = visible;
  thing.MarkDirty();
}

// The edit is written as statements that use `garden`, the parameter of this lambda.
#define BENCHMARK_GARDEN(name, ...)                                           \
  BENCHMARK_CAPTURE(EditInAGarden, name, [](Garden& garden) { __VA_ARGS__; }) \
      ->Unit(benchmark::kMillisecond)                                         \
      ->UseRealTime()                                                         \
      ->Iterations(10)

// Ten iterations take things 0 to 9 and leave `next` at 10.
BENCHMARK_GARDEN(Hide, SetVisible(garden.TakeThing(), false));
// Goes back over the things that Hide took, from 9 down to 0, so it needs Hide to have run before.
BENCHMARK_GARDEN(Show, SetVisible(garden.things[--garden.next], true));
// The offset of 100 keeps the moved things apart from those that are hidden or deleted.
BENCHMARK_GARDEN(Move, const world::Entity thing = garden.things[100 + garden.next++];
                 thing.Get<world::Object>().object_to_world.t.z += 0.01f; thing.MarkDirty());
// A deleted entity can't be marked as dirty, so ObjectDeleted in the context announces the change.
BENCHMARK_GARDEN(Delete, garden.world.DeleteEntity(garden.TakeThing());
                 garden.world.ctx().emplace<world::ObjectDeleted>());
// Only the parity of `next` matters here: green switches between 0 and 1, so each iteration
// differs from the last.
BENCHMARK_GARDEN(Material, garden.floor_color.Get<world::Texture>().data =
                               world::ConstantTexture{{0, static_cast<float>(++garden.next % 2), 0}};
                 garden.floor_color.MarkDirty());
BENCHMARK_GARDEN(Light, garden.lamp.Get<world::Light>().temperature += 1; garden.lamp.MarkDirty());
// std::get throws if the environment holds another kind of sky, so the default one has to be a
// NishitaSky.
BENCHMARK_GARDEN(
    Sky, std::get<world::NishitaSky>(garden.environment.Get<world::EnvironmentData>().data).sun_elevation_degrees -= 1;
    garden.environment.MarkDirty());
// The middle of the picture of 1280 by 720.
BENCHMARK_GARDEN(Pick, garden.world.ctx().emplace<world::InfoPickRequest>(cgmath::Tuple2<int>{640, 360}));

// Sixty edits a second for three seconds, in the sample at 1280 × 720.
void DragInTheReadingRoom(benchmark::State& state, const std::function<world::Entity(world::World&)>& edit) {
  spdlog::set_level(spdlog::level::warn);
  TestScene scene;
  const util::Path sample = SAMPLES_FOLDER "/reading-room.glb";
  importer::CreateImporter(sample, imaging::AggregateImageCache::MakeCache())->LoadFromFile(sample, scene.world);
  scene.Start();
  scene.StepUntil([&] { return ShowsTheScene(scene); });

  // A set, because one picture can stay up for several frames and is to count once. Edits that
  // never got a picture are missing from it.
  std::set<std::uint32_t> levels_shown;
  auto next_frame = std::chrono::steady_clock::now();
  for (auto _ : state) {
    edit(scene.world).MarkDirty();
    scene.Step();
    if (scene.Output().image) levels_shown.insert(scene.Output().stats.scene_update_level);
    // The deadline moves on by a fixed step, not from the current time, so a slow frame shortens
    // the next wait. 180 iterations come to three seconds.
    std::this_thread::sleep_until(next_frame += std::chrono::microseconds(16'667));
  }
  // Divided by the elapsed time: 90 different levels in three seconds are 30 pictures a second.
  state.counters["pictures"] = {static_cast<double>(levels_shown.size()), benchmark::Counter::kIsRate};
}

world::Entity DragCamera(world::World& world) {
  // The sample has to contain a camera, as the result is dereferenced straight away.
  const world::Entity camera = *world::FindNewestEntity<world::Camera>(world);
  camera.Get<world::Camera>().look_at.position.x += 0.001f;
  return camera;
}

world::Entity DragSun(world::World& world) {
  const world::Entity sky = *world::FindNewestEntity<world::EnvironmentData>(world);
  std::get<world::NishitaSky>(sky.Get<world::EnvironmentData>().data).sun_elevation_degrees -= 0.1f;
  return sky;
}

BENCHMARK_CAPTURE(DragInTheReadingRoom, Camera, DragCamera)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->Iterations(180);
BENCHMARK_CAPTURE(DragInTheReadingRoom, Sun, DragSun)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(180);

}  // namespace
}  // namespace engine

BENCHMARK_MAIN();

// How long the first pick after a change takes. Later ones cost a ray each.
#include <benchmark/benchmark.h>
#include <spdlog/spdlog.h>

#include "TestMeshes.h"
#include "picking/PickingKernel.h"

namespace engine {
namespace {

// Times picks among square meshes whose objects stand in rows of 300. MakeScene fills the tables
// of the render data directly, without a world. FirstPick uses a new kernel in each iteration,
// while PickAfterAMove keeps one and hands it a new table of objects. Both time Update and Pick
// together, so it doesn't matter which of them does the work.
world::RenderData MakeScene(std::size_t object_count, std::size_t mesh_count) {
  auto meshes = std::make_shared<world::RenderData::Table<world::Mesh>>();
  for (std::size_t i = 0; i < mesh_count; ++i) meshes->Set(util::UUID(i + 1), MakeMesh(MakeSquare()));

  auto objects = std::make_shared<world::RenderData::Table<world::Object>>();
  for (std::size_t i = 0; i < object_count; ++i) {
    const cgmath::Vector3f place{static_cast<float>(i % 300), static_cast<float>(i / 300), 0};
    // Ids start at 1 in both tables. With 1,000 meshes, object 1,000 is back at mesh 1; with
    // 10,000 of each, every object has its own.
    objects->Set(util::UUID(i + 1), MakeObject(util::UUID(i % mesh_count + 1), cgmath::Translation(place)));
  }
  world::RenderData data;
  data.meshes = std::move(meshes);
  data.objects = std::move(objects);
  return data;
}

// One of many objects has moved.
void PickAfterAMove(benchmark::State& state) {
  spdlog::set_level(spdlog::level::warn);
  world::RenderData data = MakeScene(state.range(0), state.range(1));
  PickingKernel kernel;
  kernel.Update(0, data);
  // Gets the work of a first pick out of the way before the clock starts.
  kernel.Pick({0, 0});
  for (auto _ : state) {
    // The contents are equal and only the table is new, while the meshes keep theirs. Copying it
    // is part of the measured time.
    data.objects = std::make_shared<world::RenderData::Table<world::Object>>(*data.objects);
    kernel.Update(0, data);
    benchmark::DoNotOptimize(kernel.Pick({0, 0}));
  }
}
BENCHMARK(PickAfterAMove)
    ->ArgNames({"objects", "meshes"})
    ->Args({100'000, 1'000})
    ->Args({10'000, 10'000})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

// A scene was loaded.
void FirstPick(benchmark::State& state) {
  const world::RenderData data = MakeScene(state.range(0), state.range(1));
  for (auto _ : state) {
    PickingKernel kernel;
    kernel.Update(0, data);
    benchmark::DoNotOptimize(kernel.Pick({0, 0}));
  }
}
BENCHMARK(FirstPick)
    ->ArgNames({"objects", "meshes"})
    ->Args({100'000, 1'000})
    ->Args({10'000, 10'000})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

}  // namespace
}  // namespace engine

BENCHMARK_MAIN();

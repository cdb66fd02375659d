// Writing and reading a scene document of ten thousand entities.
#include <benchmark/benchmark.h>
#include <spdlog/spdlog.h>

#include "imaging/ImageCache.h"
#include "world/World.h"
#include "world/documents/SketchUpSerializer.h"
#include "world/materials/Material.h"

namespace {

// A material and its textures are thirteen entities.
void Fill(world::World& world) {
  // Checked before each material, so the last one may go past the limit: at thirteen entities
  // each, 769 materials are 9,997, and one more makes 10,010.
  while (world.view<util::UUID>().size() < 10'000) {
    world::Material material;
    material.Init(world::MaterialType::kPBR, world);
    world::CreateMaterialEntity(world, "Material", material);
  }
}

void Write(benchmark::State& state) {
  world::World world;
  Fill(world);
  for (auto _ : state) benchmark::DoNotOptimize(world::SketchUpSerializer::Serialize(world));
}

void Read(benchmark::State& state) {
  // Keeps the writing of log messages out of the measured time.
  spdlog::set_level(spdlog::level::off);
  world::World world;
  Fill(world);
  const std::string text = world::SketchUpSerializer::Serialize(world);
  for (auto _ : state) {
    // A new world each time, so that no read meets the entities of the one before. Creating and
    // destroying it is timed too.
    world::World read;
    benchmark::DoNotOptimize(world::SketchUpSerializer::Deserialize(text, {}, nullptr, read));
  }
}

BENCHMARK(Write)->Unit(benchmark::kMillisecond);
BENCHMARK(Read)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();

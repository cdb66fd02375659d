// What a million entities with three components cost, for each entity.
#include <benchmark/benchmark.h>

#include <entt/entt.hpp>

namespace {

// Times a registry of kCount entities as it is filled, iterated and emptied. Each benchmark fills
// its registry through Fill, so they work on the same contents, and ends with PerEntity, which
// turns the time of an iteration into a time per entity. Create and Destroy stop the clock for the
// half that they don't measure; the two view benchmarks fill once and then iterate over the same
// registry again and again.
struct Position {
  float x, y, z;
};
struct Velocity {
  float x, y, z;
};
struct Id {
  std::uint64_t value;
};

constexpr int kCount = 1'000'000;

void Fill(entt::registry& registry) {
  for (int i = 0; i < kCount; ++i) {
    const entt::entity entity = registry.create();
    registry.emplace<Position>(entity, 0.0f, 0.0f, 0.0f);
    registry.emplace<Velocity>(entity, 1.0f, 2.0f, 3.0f);
    registry.emplace<Id>(entity, std::uint64_t(i));
  }
}

void PerEntity(benchmark::State& state) {
  // The rate is kCount times the iterations over the time, and kInvert turns it into seconds per
  // entity: an iteration of 10 ms shows as 10 ns.
  state.counters["per_entity"] =
      benchmark::Counter(kCount, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void Create(benchmark::State& state) {
  for (auto _ : state) {
    entt::registry registry;
    Fill(registry);
    state.PauseTiming();
    // Empties the registry while the clock stands; otherwise its destructor would free a million
    // entities within the measured time.
    registry = {};
    state.ResumeTiming();
  }
  PerEntity(state);
}

void ViewOne(benchmark::State& state) {
  entt::registry registry;
  Fill(registry);
  for (auto _ : state) {
    for (auto [entity, position] : registry.view<Position>().each()) position.x += 1;
  }
  PerEntity(state);
}

void ViewThree(benchmark::State& state) {
  entt::registry registry;
  Fill(registry);
  for (auto _ : state) {
    for (auto [entity, position, velocity, id] : registry.view<Position, const Velocity, const Id>().each()) {
      position.x += velocity.x + float(id.value);
    }
  }
  PerEntity(state);
}

void Destroy(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    entt::registry registry;
    Fill(registry);
    state.ResumeTiming();
    registry.clear();
  }
  PerEntity(state);
}

BENCHMARK(Create)->Unit(benchmark::kMillisecond);
BENCHMARK(ViewOne)->Unit(benchmark::kMillisecond);
BENCHMARK(ViewThree)->Unit(benchmark::kMillisecond);
BENCHMARK(Destroy)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();

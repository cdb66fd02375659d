// How long a scatter of a million copies takes to generate.
#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

#include "InstanceGenerator.h"
#include "PreparedSurface.h"

namespace scatter {
namespace {

// Hills of a million triangles over a square kilometre.
std::vector<SurfaceTriangle> MakeTerrain() {
  // 708 by 708 cells of two triangles each are 1,002,528.
  constexpr int kSide = 708;
  const auto vertex = [](int x, int y) {
    // Runs from 0 to exactly 1000 at x = kSide. Neighbouring triangles compute a shared corner
    // from the same integers, so they meet without gaps.
    const float u = 1000.0f * static_cast<float>(x) / kSide, v = 1000.0f * static_cast<float>(y) / kSide;
    return cgmath::Point3f{u, v, 30 * std::sin(u / 50) * std::sin(v / 70)};
  };
  std::vector<SurfaceTriangle> triangles;
  for (int y = 0; y < kSide; ++y) {
    for (int x = 0; x < kSide; ++x) {
      triangles.push_back({vertex(x, y), vertex(x + 1, y), vertex(x + 1, y + 1)});
      // The second half of the cell, across the diagonal from (x, y) to (x + 1, y + 1), with the
      // same winding as the first.
      triangles.push_back({vertex(x, y), vertex(x + 1, y + 1), vertex(x, y + 1)});
    }
  }
  return triangles;
}

void PrepareMillionTriangles(benchmark::State& state) {
  // Made once outside the loop, so that only the preparation is timed.
  const std::vector<SurfaceTriangle> terrain = MakeTerrain();
  for (auto _ : state) benchmark::DoNotOptimize(PreparedSurface(terrain));
}
BENCHMARK(PrepareMillionTriangles)->Unit(benchmark::kMillisecond)->UseRealTime();

void GenerateMillionCopies(benchmark::State& state, world::ScatterMode mode, float density) {
  // Prepared before the clock starts; the loop measures the generation alone.
  const PreparedSurface surface(MakeTerrain());
  const std::vector<float> weights{1, 2, 3};
  const world::Scatter settings{.mode = mode, .density = density};
  std::size_t count = 0;
  for (auto _ : state) count = GenerateInstances({surface, weights, settings}).transforms.size();
  // Each iteration overwrites the count, so this is the last one's. It shows how many copies the
  // mode and density really gave.
  state.counters["copies"] = static_cast<double>(count);
}
BENCHMARK_CAPTURE(GenerateMillionCopies, projection, world::ScatterMode::kProjection, 1.0f)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK_CAPTURE(GenerateMillionCopies, wrap, world::ScatterMode::kWrap, 1.0f)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

}  // namespace
}  // namespace scatter

BENCHMARK_MAIN();

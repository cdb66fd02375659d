/*
 * Compares the grid built over 100 random triangles with a brute-force answer, for which a small
 * surface is built from each pair of triangles. The fixed seed makes runs repeatable.
 */
#include "ProjectionGrid.h"

#include <gtest/gtest.h>

#include <array>
#include <random>
#include <vector>

namespace scatter {
namespace {

TEST(ProjectionGrid, FindsWhatEveryTriangleByItselfWouldCover) {
  std::mt19937 random(1);
  const auto draw = [&](float size) { return std::uniform_real_distribution<float>(0, size)(random); };
  std::vector<SurfaceTriangle> triangles;
  for (int i = 0; i < 100; ++i) {
    const cgmath::Vector3f place{draw(20), draw(10), draw(5)};
    // Triangles 0 and 50 are much larger than the rest, so sizes are mixed within one grid.
    const float size = i % 50 == 0 ? 15 : 4;
    const auto corner = [&] { return cgmath::Point3f{draw(size), draw(size), draw(1)} + place; };
    triangles.push_back({corner(), corner(), corner()});
  }
  const PreparedSurface surface(triangles);

  int covered_count = 0;
  for (std::size_t t = 0; t < triangles.size(); ++t) {
    const auto& [a, b, c] = triangles[t];
    // The weights of the corners are 0.4, 0.3 and 0.3, so the point lies inside its triangle.
    const cgmath::Point3f point = a + (b - a) * 0.3f + (c - a) * 0.3f;
    bool covered = false;
    for (const SurfaceTriangle& other : triangles) {
      if (&other == &triangles[t]) continue;
      const PreparedSurface pair(std::array{triangles[t], other});
      covered |= pair.GetProjectionGrid().IsCovered(point, 0);
    }
    EXPECT_EQ(surface.GetProjectionGrid().IsCovered(point, t), covered) << t;
    covered_count += covered;
  }
  // Guards against a scene where nearly all points get the same answer, which would prove little.
  EXPECT_GT(covered_count, 10);
  EXPECT_LT(covered_count, 90);
}

}  // namespace
}  // namespace scatter

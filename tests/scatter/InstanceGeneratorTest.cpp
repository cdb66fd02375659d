/*
 * Generates copies on small surfaces and checks their number, places, directions, scales and
 * chosen objects. Generate prepares the triangles and passes them on with weights and settings;
 * what comes back are transforms, one source index per copy, the surface area and the density in
 * effect. Placement is repeatable for a given seed, so some tests compare exact values, while
 * others count copies and allow for chance. The order of a triangle's corners matters, as it
 * decides which side is the front.
 */
#include "InstanceGenerator.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <random>
#include <vector>

namespace scatter {
namespace {

using cgmath::Point3f;
using testing::Each;
using testing::FloatNear;
using testing::Pointwise;
using world::ScatterMode;

// Two triangles at one height, in metres.
std::vector<SurfaceTriangle> MakeSquare(float side, float z) {
  // Both triangles run counter-clockwise seen from above, so their fronts face up.
  return {{{{0, 0, z}, {side, 0, z}, {side, side, z}}}, {{{0, 0, z}, {side, side, z}, {0, side, z}}}};
}

std::vector<SurfaceTriangle> TurnOver(std::vector<SurfaceTriangle> triangles) {
  // Swapping two corners reverses the direction around the triangle and so turns its front to the
  // other side; the shape stays the same.
  for (SurfaceTriangle& triangle : triangles) std::swap(triangle[1], triangle[2]);
  return triangles;
}

// Small steps up and down.
std::vector<SurfaceTriangle> MakeRoughSquare(float side, int cells) {
  const auto vertex = [&](int x, int y) {
    const float step = side / static_cast<float>(cells);
    // The height depends only on the grid position, so neighbouring triangles meet without gaps.
    // It ranges from 0 to 0.4 of a step: x = 1, y = 0 gives 7 % 5 = 2, so 0.2 of a step.
    return Point3f{static_cast<float>(x) * step, static_cast<float>(y) * step, (x * 7 + y * 3) % 5 * 0.1f * step};
  };
  std::vector<SurfaceTriangle> triangles;
  for (int y = 0; y < cells; ++y) {
    for (int x = 0; x < cells; ++x) {
      triangles.push_back({vertex(x, y), vertex(x + 1, y), vertex(x + 1, y + 1)});
      triangles.push_back({vertex(x, y), vertex(x + 1, y + 1), vertex(x, y + 1)});
    }
  }
  return triangles;
}

GeneratedInstances Generate(const std::vector<SurfaceTriangle>& triangles, const world::Scatter& settings,
                            const std::vector<float>& weights = {1}) {
  return GenerateInstances({PreparedSurface(triangles), weights, settings});
}

// The third column is where the transform sends the z axis; normalizing removes the scale.
cgmath::Vector3f GetUp(const cgmath::Affine3d& transform) { return Normalize(Column(transform.m, 2)); }

void ExpectNear(const cgmath::Affine3d& actual, const cgmath::Affine3d& expected) {
  EXPECT_THAT(actual.m.values, Pointwise(FloatNear(1e-4f), expected.m.values));
  EXPECT_LT(Length(actual.t - expected.t), 1e-4f);
}

// Scenes are stored without their copies, so that these numbers are part of every stored scatter.
TEST(InstanceGenerator, PutsCopiesWhereTheyHaveAlwaysBeen) {
  // The triangle's area is 4.75, so a density of 0.8 asks for 3.8 copies, and this seed gives
  // four.
  const std::vector<SurfaceTriangle> triangle{{{{2, 0, 0}, {2, 3, 1}, {-1, 0.5f, 0}}}};
  world::Scatter settings{.mode = ScatterMode::kWrap,
                          .seed = 7,
                          .density = 0.8f,
                          .scale_min = 0.5f,
                          .scale_max = 1.5f,
                          .rotation_max_degrees = 180,
                          .align_to_normal = 0.5f,
                          .offset = 0.25f};
  const std::vector<float> weights{1, 3};

  GeneratedInstances result = Generate(triangle, settings, weights);
  EXPECT_THAT(result.source_index, testing::ElementsAre(0, 0, 0, 1));
  ExpectNear(result.transforms[1],
             {{1.11779f, 0.96087f, -0.03932f, -0.95359f, 1.09966f, -0.23595f, -0.12443f, 0.20429f, 1.45501f},
              {1.51737f, 0.28143f, 0.32739f}});
  ExpectNear(result.transforms[3],
             {{0.56282f, -1.29653f, -0.03771f, 1.27787f, 0.56129f, -0.22625f, 0.22243f, 0.05598f, 1.39520f},
              {0.80104f, 0.17706f, 0.25280f}});

  // The column that was third, the copy's up direction, is now the second one, and the position is
  // unchanged.
  settings.swap_y_and_z = true;
  result = Generate(triangle, settings, weights);
  ExpectNear(result.transforms[3],
             {{-0.76576f, -0.03771f, -1.18801f, -1.16984f, -0.22625f, 0.76123f, -0.21040f, 1.39520f, 0.09133f},
              {0.80104f, 0.17706f, 0.25280f}});
}

// In turn: no objects, a density of zero, a limit of zero, no triangles, and a triangle whose
// corners lie on one line. The area is reported even when nothing is placed on it.
TEST(InstanceGenerator, GivesNothingWithoutASurfaceObjectsOrDensity) {
  const struct {
    std::vector<SurfaceTriangle> triangles;
    std::vector<float> weights;
    world::Scatter settings;
    float area;
  } cases[] = {
      {MakeSquare(2, 0), {}, {}, 4},
      {MakeSquare(2, 0), {1}, {.density = 0}, 4},
      {MakeSquare(2, 0), {1}, {.max_instances = 0}, 4},
      {{}, {1}, {}, 0},
      {{{{{0, 0, 0}, {1, 1, 1}, {2, 2, 2}}}}, {1}, {}, 0},
  };
  for (const auto& [triangles, weights, settings, area] : cases) {
    const GeneratedInstances result = Generate(triangles, settings, weights);
    EXPECT_TRUE(result.transforms.empty());
    EXPECT_EQ(result.effective_density, 0);
    EXPECT_EQ(result.surface_area, area);
  }
}

TEST(InstanceGenerator, CopiesDependOnTheTrianglesNotOnHowTheyAreListed) {
  // Enough for several threads.
  std::vector<SurfaceTriangle> triangles = MakeRoughSquare(100, 120);
  // 100 by 100 metres at 10 copies per square metre make about 100,000 copies.
  const world::Scatter settings{.density = 10};
  auto expected = Generate(triangles, settings).transforms;
  ASSERT_GT(expected.size(), 90'000u);

  for (std::size_t t = 0; t < triangles.size(); ++t) {
    // Starting at another corner keeps the direction around the triangle, so its front stays the
    // same. Together with the shuffle below, this changes the listing but not the surface.
    std::rotate(triangles[t].begin(), triangles[t].begin() + t % 3, triangles[t].end());
  }
  std::shuffle(triangles.begin(), triangles.end(), std::mt19937(1));
  auto actual = Generate(triangles, settings).transforms;

  const auto by_value = [](const cgmath::Affine3d& a, const cgmath::Affine3d& b) {
    return std::tuple(a.t.x, a.t.y, a.m.values) < std::tuple(b.t.x, b.t.y, b.m.values);
  };
  // The order of the copies may follow the order of the triangles, so both results are sorted
  // before comparing.
  std::ranges::sort(expected, by_value);
  std::ranges::sort(actual, by_value);
  // The values must be equal to the last bit, so sums that depend on the order of triangles or
  // threads would fail here. EXPECT_TRUE avoids printing the long lists.
  EXPECT_TRUE(actual == expected);
}

TEST(InstanceGenerator, KeepsTheLimitByThinningEvenly) {
  const std::vector<SurfaceTriangle> triangles = MakeRoughSquare(100, 40);
  for (const std::uint32_t limit : {100u, 5'000u}) {
    const GeneratedInstances result =
        Generate(triangles, {.mode = ScatterMode::kWrap, .density = 1e6f, .max_instances = limit});
    // Chance decides which copies stay, so the number may fall a little short of the limit but
    // must not exceed it. The density reported is the one that would give the limit on average.
    EXPECT_LE(result.transforms.size(), limit);
    EXPECT_GT(result.transforms.size(), limit * 0.9);
    EXPECT_NEAR(result.effective_density * result.surface_area, limit, 1e-3 * limit);
    const auto in_left_half = std::ranges::count_if(result.transforms, [](const auto& t) { return t.t.x < 50; });
    // Stopping at the limit instead of thinning would crowd the copies into the first triangles.
    // For 5,000 the left half may hold 2,500, give or take 625.
    EXPECT_NEAR(in_left_half, limit / 2.0, limit / 8.0);
  }
}

TEST(InstanceGenerator, ProjectionCoversWhatIsSeenFromAbove) {
  // A floor, a roof over one quarter of it that faces down, and a wall.
  std::vector<SurfaceTriangle> triangles = MakeSquare(10, 0);
  for (const SurfaceTriangle& triangle : TurnOver(MakeSquare(5, 3))) triangles.push_back(triangle);
  // Upright, so it has no area when seen from above and must receive nothing.
  triangles.push_back({{{0, 10, 0}, {10, 10, 0}, {10, 10, 10}}});

  const GeneratedInstances result = Generate(triangles, {.density = 20, .align_to_normal = 1});
  // 10 by 10 metres at a density of 20. The roof takes the place of the floor below it and does
  // not add to the count.
  EXPECT_NEAR(result.transforms.size(), 2000, 100);
  for (const cgmath::Affine3d& transform : result.transforms) {
    const bool under_roof = transform.t.x < 4.999f && transform.t.y < 4.999f;
    EXPECT_EQ(transform.t.z, under_roof ? 3 : 0);
    // Even on the roof, whose front faces down, copies stand upright: projection always works from
    // above.
    EXPECT_EQ(GetUp(transform), (cgmath::Vector3f{0, 0, 1}));
  }
}

TEST(InstanceGenerator, WrapCoversEveryFaceOnItsFront) {
  std::vector<SurfaceTriangle> triangles = TurnOver(MakeSquare(10, 0));
  const world::Scatter settings{.mode = ScatterMode::kWrap, .align_to_normal = 1};
  const GeneratedInstances below = Generate(triangles, settings);
  // Turning over twice gives back the faces that point up.
  const GeneratedInstances above = Generate(TurnOver(triangles), settings);
  ASSERT_EQ(below.transforms.size(), above.transforms.size());
  for (std::size_t i = 0; i < below.transforms.size(); ++i) {
    // The side that is the front affects only the direction of a copy, never its place.
    EXPECT_EQ(below.transforms[i].t, above.transforms[i].t);
    EXPECT_EQ(GetUp(below.transforms[i]), (cgmath::Vector3f{0, 0, -1}));
    EXPECT_EQ(GetUp(above.transforms[i]), (cgmath::Vector3f{0, 0, 1}));
  }

  // Halfway between up and down there is no direction: the face decides.
  const GeneratedInstances halfway = Generate(triangles, {.mode = ScatterMode::kWrap, .align_to_normal = 0.5f});
  EXPECT_EQ(GetUp(halfway.transforms.front()), (cgmath::Vector3f{0, 0, -1}));
}

TEST(InstanceGenerator, PicksObjectsByTheirWeights) {
  const struct {
    std::vector<float> weights;
    std::vector<double> parts;
  } cases[] = {{{1, 0, 3}, {0.25, 0, 0.75}}, {{0, -1}, {0.5, 0.5}}, {{-5, 2}, {0, 1}}, {{7}, {1}}};
  for (const auto& [weights, parts] : cases) {
    // About 10,000 copies, enough for the parts to come within 0.02 of the expected ones.
    const GeneratedInstances result = Generate(MakeSquare(100, 0), {.density = 1}, weights);
    std::vector<double> actual(weights.size());
    // The checked access throws if an index points past the list of weights.
    for (const std::uint16_t source : result.source_index) actual.at(source) += 1.0 / result.source_index.size();
    EXPECT_THAT(actual, Pointwise(testing::DoubleNear(0.02), parts));
  }
}

TEST(InstanceGenerator, ScalesBetweenTheLimitsInEitherOrder) {
  const auto get_scales = [](float scale_min, float scale_max) {
    std::vector<float> scales;
    const auto result = Generate(MakeSquare(10, 0), {.scale_min = scale_min, .scale_max = scale_max});
    // Rotation keeps lengths, so the length of a column is the copy's scale.
    for (const auto& transform : result.transforms) scales.push_back(Length(Column(transform.m, 0)));
    return scales;
  };
  EXPECT_THAT(get_scales(2, 0.5f), Each(testing::AllOf(testing::Ge(0.499f), testing::Le(2.001f))));
  // The seed is the same in both calls, so the lists must agree exactly and not just in range.
  EXPECT_EQ(get_scales(2, 0.5f), get_scales(0.5f, 2));
  // Negative limits are raised to zero, so that no copy is mirrored.
  EXPECT_THAT(get_scales(-3, -1), Each(0.0f));
}

}  // namespace
}  // namespace scatter

/*
 * Builds polygons with holes, triangulates them and judges the triangles mostly by area and cover,
 * not by which ones they are. Polygon numbers the points as loops come in, hands a copy, turned if
 * asked, to triangulate_polygon, and measures the returned ids on its own unturned points. A
 * turned face can thus be checked against plain coordinates. The last test calls the library
 * directly with degenerate input.
 */
#include "openskp/faces/Triangulation.h"

#include <gmock/gmock.h>

#include <numbers>
#include <random>

namespace openskp {
namespace {

// A face in the plane z = 0 whose loops share the vertices that they have in common.
struct Polygon {
  std::vector<Point> points;
  std::vector<std::vector<Id>> loops;

  // A point equal to an earlier one, in this loop or another, gets that one's id, so loops meeting
  // at a corner share the vertex.
  void AddLoop(const std::vector<Point>& loop) {
    loops.emplace_back();
    for (const Point& point : loop) {
      const std::size_t id = std::ranges::find(points, point) - points.begin();
      if (id == points.size()) points.push_back(point);
      loops.back().push_back(id);
    }
  }

  // Turned and far from the origin, so that nothing is exact.
  std::vector<Triangle> Triangulate(double angle = 0) const {
    // Angle 0 leaves the coordinates exact; 0.5 also shifts the face by 500 along x. Ids still
    // match, as the map is filled in the order of points.
    const double c = std::cos(angle), s = std::sin(angle);
    Vertices vertices;
    for (const Point& p : points)
      vertices.emplace(vertices.size(), Point{c * p.x - s * p.y + 1000 * angle, s * p.x + c * p.y, 0});
    return triangulate_polygon(vertices, loops, {0, 0, 1});
  }

  // Areas are added without sign, so a triangle that overlaps others or reaches into a hole raises
  // the sum instead of cancelling out.
  double Area(const std::vector<Triangle>& triangles) const {
    double sum = 0;
    for (const auto& [a, b, c] : triangles) sum += std::abs(cross(points[b] - points[a], points[c] - points[a]).z) / 2;
    return sum;
  }

  // Counts counterclockwise triangles with p strictly inside; a clockwise one adds nothing.
  int CountCovering(const std::vector<Triangle>& triangles, const Point& p) const {
    const auto left = [&](Id a, Id b) { return cross(points[b] - points[a], p - points[a]).z > 0; };
    return std::ranges::count_if(
        triangles, [&](const Triangle& t) { return left(t[0], t[1]) && left(t[1], t[2]) && left(t[2], t[0]); });
  }
};

std::vector<Point> Rectangle(double x, double y, double width, double height) {
  return {{x, y, 0}, {x + width, y, 0}, {x + width, y + height, 0}, {x, y + height, 0}};
}

// On so coarse a grid windows are often aligned, and touch each other or the wall's edge at corners and along sides.
TEST(Triangulation, CoversRandomWallsOnceAndTheirWindowsNever) {
  constexpr int kSize = 10;
  std::mt19937 random(1);
  const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
  for (int round = 0; round < 3000; ++round) {
    Polygon wall;
    wall.AddLoop(Rectangle(0, 0, kSize, kSize));
    std::set<std::pair<int, int>> open;
    for (int tries = below(25); tries > 0; --tries) {
      // Every third round has margin 0, so windows may touch the wall's edge. With margin 1, a
      // window 3 wide starts at 1 to 6 and ends by 9.
      const int width = 1 + below(3), height = 1 + below(3), margin = round % 3 != 0;
      const int x = margin + below(kSize - width + 1 - 2 * margin), y = margin + below(kSize - height + 1 - 2 * margin);
      // A window sharing a cell with an earlier one adds fewer than width * height cells and is
      // skipped, so windows touch but never overlap.
      std::set<std::pair<int, int>> with = open;
      for (int i = 0; i < width * height; ++i) with.emplace(x + i % width, y + i / width);
      if (with.size() != open.size() + width * height) continue;
      open = with;
      auto window = Rectangle(x, y, width, height);
      if (below(2)) std::ranges::reverse(window);
      wall.AddLoop(window);
    }

    const auto triangles = wall.Triangulate(round % 2 ? 0.01 * round : 0);

    ASSERT_NEAR(wall.Area(triangles), kSize * kSize - open.size(), 1e-9) << "round " << round;
    for (int i = 0; i < kSize * kSize; ++i) {
      // The irrational offsets keep the probe off every line through two grid points, so it can't
      // fall on a triangle's edge. A solid cell must then count 1 and an open one 0.
      const Point probe{i % kSize + 1 / std::numbers::pi, i / kSize + 1 / std::numbers::sqrt3, 0};
      ASSERT_EQ(wall.CountCovering(triangles, probe), !open.contains({i % kSize, i / kSize})) << "round " << round;
    }
  }
}

TEST(Triangulation, KeepsTheAreaOfJaggedPlatesWithJaggedHoles) {
  std::mt19937 random(2);
  std::uniform_real_distribution<double> share(0.7, 1);
  for (int round = 0; round < 300; ++round) {
    Polygon plate;
    const auto add_star = [&](Point centre, double radius, int count) {
      std::vector<Point> star;
      double area = 0;
      for (int i = 0; i < count; ++i) {
        const double angle = 2 * std::numbers::pi * i / count + round;
        star.push_back(centre + Point{std::cos(angle), std::sin(angle), 0} * (radius * share(random)));
      }
      for (int i = 0; i < count; ++i) area += cross(star[i], star[(i + 1) % count]).z / 2;
      plate.AddLoop(star);
      return area;
    };
    double area = add_star({}, 10, 40);
    // Centres lie 2 apart and radii reach at most 1. The farthest hole ends about 5.24 from the
    // middle, while the plate's points are at least 7 out.
    for (int i = 0; i < 16; ++i) area -= add_star({i % 4 * 2 - 3.0, i / 4 * 2 - 3.0, 0}, 1, 3 + random() % 12);

    const auto triangles = plate.Triangulate();

    ASSERT_NEAR(plate.Area(triangles), area, 1e-9) << "round " << round;
    // With n vertices and h separate holes there are n + 2h - 2 triangles: if all holes had 3
    // points, 88 + 32 - 2 = 118.
    ASSERT_EQ(triangles.size(), plate.points.size() + 2 * 16 - 2);
  }
}

TEST(Triangulation, SplitsAConcaveQuadrilateralInside) {
  std::vector<Point> arrow = {{0, 0, 0}, {2, 1, 0}, {4, 0, 0}, {2, 4, 0}};
  // Each start puts the notch (2, 1) at another place in the loop. The diagonal from (0, 0) to (4,
  // 0) runs outside and would sum to 8 + 2 = 10.
  for (int start = 0; start < 4; ++start) {
    std::ranges::rotate(arrow, arrow.begin() + 1);
    Polygon face;
    face.AddLoop(arrow);
    EXPECT_EQ(face.Area(face.Triangulate()), 6) << start;
  }
}

// The border runs along the line there and back.
TEST(Triangulation, KeepsTheAreaAroundALineFromACornerToAnOpening) {
  const Point corner{}, point{1, 1, 0}, end{3.5, 3.5, 0};
  Polygon plate;
  // corner, point and end occur twice under one id each, so a single loop holds both the border
  // and the opening.
  plate.AddLoop({corner,
                 {10, 0, 0},
                 {10, 10, 0},
                 {0, 10, 0},
                 corner,
                 point,
                 end,
                 {3.5, 6.5, 0},
                 {6.5, 6.5, 0},
                 {6.5, 3.5, 0},
                 end,
                 point});
  for (int degrees = 0; degrees < 360; degrees += 7) {
    EXPECT_NEAR(plate.Area(plate.Triangulate(degrees * std::numbers::pi / 180)), 91, 1e-9) << degrees;
  }
}

TEST(Triangulation, PassesOverOpeningsWithinOthers) {
  Polygon floor;
  // The 4 x 5 opening contains both smaller ones and comes twice, yet its 20 may be taken off just
  // once.
  for (const auto& loop : {Rectangle(0, 0, 9, 9), Rectangle(3, 3, 1, 1), Rectangle(2, 2, 4, 5), Rectangle(2, 2, 1, 2),
                           Rectangle(2, 2, 4, 5)}) {
    floor.AddLoop(loop);
  }
  EXPECT_EQ(floor.Area(floor.Triangulate()), 81 - 20);
}

TEST(Triangulation, DropsWhatLiesInOverlappingHoles) {
  Polygon face;
  for (const auto& loop : {Rectangle(0, 0, 9, 9), Rectangle(2, 2, 2, 5), Rectangle(3.5, 4, 1, 1)}) face.AddLoop(loop);
  EXPECT_EQ(face.Triangulate().size(), 1u);
}

TEST(Triangulation, GivesNothingWithoutAreaOrWithoutAVertex) {
  EXPECT_THAT(triangulate_with_holes({{{0, 0, 1}, {1, 1, 2}, {2, 2, 3}}}), testing::IsEmpty());
  EXPECT_THAT(triangulate_with_holes({{{0, 0, 1}, {NAN, 1, 2}, {2, 0, 3}}}), testing::IsEmpty());
  // The loop names vertices 2 to 5, but only 1 exists.
  EXPECT_THAT(triangulate_polygon({{1, {}}}, {{1, 2, 3, 4, 5}}, {0, 0, 1}), testing::IsEmpty());
  EXPECT_FALSE(compute_polygon_normal({{0, 0, 0}, {1, 1, 1}, {2, 2, 2}}));
  // A negative width makes the rectangle run clockwise, which turns the normal to -z.
  EXPECT_EQ(compute_polygon_normal(Rectangle(0, 0, -1, 1)), (Point{0, 0, -1}));
}

}  // namespace
}  // namespace openskp

/*
 * Checks how the instances of scatters become preview groups and how groups are packed. AddScatter
 * writes finished instance data straight into a world, BuildScatterPreview turns it into box lines
 * or points depending on the limits, and PackScatterPreview flattens groups into a string of
 * floats.
 */
#include "Preview.h"

#include <gmock/gmock.h>

#include <cstring>
#include <memory>
#include <utility>

#include "cgmath/Affine3d.h"
#include "world/scatter/Scatter.h"
#include "world/scatter/ScatterInstances.h"

namespace scatter {
namespace {

using testing::ElementsAre;
using world::ScatterInputRole;

void AddScatter(world::World& world, std::size_t count, std::vector<std::uint16_t> source_index = {}) {
  auto data = std::make_shared<world::ScatterInstanceData>();
  // Source 0 has the bounds and belongs to input 2, which is the second object input. Without a
  // source_index all copies are of source 0.
  data->sources = {{.input_index = 2, .bounds = {{0, 0, 0}, {1, 2, 3}}}, {.input_index = 1}};
  data->transforms.assign(count, cgmath::Translation({10, 20, 30}));
  data->source_index = source_index.empty() ? std::vector<std::uint16_t>(count) : std::move(source_index);

  const world::Scatter settings{.inputs = {{.role = ScatterInputRole::kSurface},
                                           {.role = ScatterInputRole::kObject},
                                           {.role = ScatterInputRole::kObject}}};
  world::CreateScatterEntity(world, "", settings).Get<world::ScatterInstances>().data = std::move(data);
}

TEST(Preview, SmallScattersShowBoxes) {
  world::World world;
  AddScatter(world, 3, {0, 7, 0});  // the second copy is of nothing
  // Three instances still fit the box limit of three. Index 7 lies past the two sources, so 2
  // boxes x 12 edges x 2 ends = 48 line points remain.
  const std::vector<PreviewGroup> groups = BuildScatterPreview(world, {.max_box_instances = 3, .max_points = 1});

  ASSERT_EQ(groups.size(), 1u);
  EXPECT_EQ(groups[0].color, world::GetScatterObjectColor(1));  // the second object
  EXPECT_TRUE(groups[0].points.empty());
  ASSERT_EQ(groups[0].lines.size(), 48u);
  EXPECT_EQ(groups[0].lines[0], (cgmath::Point3f{10, 20, 30}));
  EXPECT_EQ(groups[0].lines[1], (cgmath::Point3f{11, 20, 30}));
  EXPECT_EQ(groups[0].lines[23], (cgmath::Point3f{11, 22, 33}));
}

TEST(Preview, LargeScattersShareTheirPoints) {
  // One instance above the box limit switches to points. In the second case 45,000 copies share
  // 20,000 points, and the results equal one copy in three of both scatters: 15,000 / 3 and 30,000
  // / 3.
  const struct {
    std::vector<std::size_t> counts;
    PreviewLimits limits;
    std::vector<std::size_t> points;  // the newest scatter comes first
  } cases[] = {
      {{1'001}, {1'000, 20'000}, {1'001}},
      {{30'000, 15'000}, {1'000, 20'000}, {5'000, 10'000}},
      {{30'000}, {1'000, 0}, {}},
  };
  for (const auto& [counts, limits, expected] : cases) {
    world::World world;
    for (const std::size_t count : counts) AddScatter(world, count);
    std::vector<std::size_t> points;
    for (const PreviewGroup& group : BuildScatterPreview(world, limits)) points.push_back(group.points.size());
    EXPECT_EQ(points, expected);
  }
}

TEST(Preview, IsPackedAsFloatsInInches) {
  const std::string packed =
      PackScatterPreview({{.color = {0.25f, 0.5f, 1}, .points = {{1, 2, -1}}, .lines = {{0, 0, 0}, {0, 0, 1}}}});
  std::vector<float> values(packed.size() / 4);
  std::memcpy(values.data(), packed.data(), packed.size());
  constexpr float kMetre = 39.37008f;
  // The group count, the colour, the number of points and the number of line points precede the
  // coordinates. Only the coordinates are scaled.
  EXPECT_THAT(values, ElementsAre(1, 0.25f, 0.5f, 1, 1, 2, kMetre, 2 * kMetre, -kMetre, 0, 0, 0, 0, 0, kMetre));
}

}  // namespace
}  // namespace scatter

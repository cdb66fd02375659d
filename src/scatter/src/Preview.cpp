/*
 * Turns the copies of all scatters into coloured points and box outlines, and packs these into a
 * string of floats. A first pass over the scatters counts the copies to be shown as points, which
 * gives one step for thinning them out; a second pass builds the groups. Positions stay in metres
 * until they are packed.
 */
#include "Preview.h"

#include <algorithm>
#include <array>
#include <bit>

#include "cgmath/Affine3d.h"
#include "cgmath/BoxCorners.h"
#include "world/scatter/Scatter.h"
#include "world/scatter/ScatterInstances.h"

namespace scatter {

using cgmath::Point3f;

namespace {

constexpr float kInchesPerMetre = 39.37008f;

// Objects are coloured by their place among the objects of the scatter.
std::size_t GetObjectNumber(const world::Scatter& scatter, std::size_t input_index) {
  const auto is_object = [](const world::ScatterInput& input) {
    return input.role == world::ScatterInputRole::kObject;
  };
  // An index out of range, or one of an input that isn't an object, gets the number of the first
  // object.
  if (input_index >= scatter.inputs.size() || !is_object(scatter.inputs[input_index])) return 0;
  // Counts the objects before this one: in object, other, object, the input at index 2 gets number
  // 1.
  return std::count_if(scatter.inputs.begin(), scatter.inputs.begin() + input_index, is_object);
}

void AppendBox(const cgmath::Bounds3f& box, const cgmath::Affine3d& transform, std::vector<Point3f>& lines) {
  std::array<Point3f, 8> corners = cgmath::GetCorners(box);
  // Moving the corners one by one lets the box turn with its copy.
  for (Point3f& corner : corners) corner = TransformPoint(transform, corner);
  // The two numbers of each pair differ in a single bit, as fits corners numbered with one bit for
  // each axis.
  constexpr int kEdges[12][2] = {{0, 1}, {2, 3}, {4, 5}, {6, 7}, {0, 2}, {1, 3},
                                 {4, 6}, {5, 7}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};
  for (const auto& [from, to] : kEdges) lines.insert(lines.end(), {corners[from], corners[to]});
}

// `step` thins out the copies; 0 leaves them all out.
void AppendScatter(const world::Scatter& scatter, const world::ScatterInstanceData& data, bool as_boxes,
                   std::size_t step, std::vector<PreviewGroup>& groups) {
  if (step == 0) return;

  std::vector<PreviewGroup> added;
  // One group for each source, even if it stays empty, so that source_index can be used on `added`
  // directly.
  for (const auto& source : data.sources) {
    added.push_back({.color = world::GetScatterObjectColor(GetObjectNumber(scatter, source.input_index))});
  }
  for (std::size_t i = 0; i < data.transforms.size(); i += step) {
    const std::size_t source = data.source_index[i];
    if (source >= added.size()) continue;
    const cgmath::Affine3d& transform = data.transforms[i];
    if (as_boxes) {
      AppendBox(data.sources[source].bounds, transform, added[source].lines);
    } else {
      added[source].points.push_back({transform.t.x, transform.t.y, transform.t.z});
    }
  }
  // Groups without points or lines are dropped here, as after thinning a source may have no copy
  // left.
  std::ranges::copy_if(added, std::back_inserter(groups),
                       [](const PreviewGroup& group) { return !group.points.empty() || !group.lines.empty(); });
}

}  // namespace

std::vector<PreviewGroup> BuildScatterPreview(const world::World& world, const PreviewLimits& limits) {
  const auto scatters = world.view<world::Scatter, world::ScatterInstances>();

  // The division below rounds up: 2500 points with a limit of 1000 give step 3, which keeps the
  // copies 0, 3, 6 and so on, 834 in all. A limit of 0 gives step 0, which hides the points but
  // not the boxes.
  std::size_t points = 0;
  scatters.each([&](auto, const world::Scatter&, const world::ScatterInstances& instances) {
    const std::size_t count = instances.data ? instances.data->transforms.size() : 0;
    if (count > limits.max_box_instances) points += count;
  });
  // All scatters that show points are thinned out alike.
  const std::size_t step =
      limits.max_points == 0 ? 0 : std::max<std::size_t>((points + limits.max_points - 1) / limits.max_points, 1);

  std::vector<PreviewGroup> groups;
  scatters.each([&](auto, const world::Scatter& scatter, const world::ScatterInstances& instances) {
    if (!instances.data) return;
    const bool as_boxes = instances.data->transforms.size() <= limits.max_box_instances;
    // Boxes are never thinned out, as max_box_instances already limits them for each scatter.
    AppendScatter(scatter, *instances.data, as_boxes, as_boxes ? 1 : step, groups);
  });
  return groups;
}

std::string PackScatterPreview(const std::vector<PreviewGroup>& groups) {
  // The floats are copied as they lie in memory, so the format holds only on a little-endian
  // machine.
  static_assert(std::endian::native == std::endian::little);
  std::string packed;
  const auto append = [&](float value) { packed.append(reinterpret_cast<const char*>(&value), sizeof(value)); };
  const auto append_points = [&](const std::vector<Point3f>& points) {
    for (const Point3f& p : points) {
      append(p.x * kInchesPerMetre);
      append(p.y * kInchesPerMetre);
      append(p.z * kInchesPerMetre);
    }
  };

  // Counts are floats like everything else, exact up to 2^24. One group with a single point takes
  // 1 + 5 + 3 floats, 36 bytes; no groups at all give a single 0.
  append(static_cast<float>(groups.size()));
  for (const PreviewGroup& group : groups) {
    append(group.color.r);
    append(group.color.g);
    append(group.color.b);
    append(static_cast<float>(group.points.size()));
    append(static_cast<float>(group.lines.size()));
    // Points go before lines, in the order of their counts above, since nothing else separates the
    // two.
    append_points(group.points);
    append_points(group.lines);
  }
  return packed;
}

}  // namespace scatter

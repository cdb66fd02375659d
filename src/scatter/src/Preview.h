#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "cgmath/Color.h"
#include "cgmath/Vector.h"
#include "world/World.h"

// Shows in the host's modelling view what the scatters do, without a render.
namespace scatter {

struct PreviewLimits {
  std::size_t max_box_instances = 0;  // a scatter with more copies than these shows points instead of boxes
  std::size_t max_points = 0;         // shared by all scatters that show points
};

// The copies of one object of a scatter. Two line vertices make a line. Positions are in metres.
struct PreviewGroup {
  cgmath::RgbColor<float> color;
  std::vector<cgmath::Point3f> points;
  std::vector<cgmath::Point3f> lines;
};

std::vector<PreviewGroup> BuildScatterPreview(const world::World& world, const PreviewLimits& limits);

// As the host takes it, see scatter/ScatterSystem.h.
std::string PackScatterPreview(const std::vector<PreviewGroup>& groups);

}  // namespace scatter

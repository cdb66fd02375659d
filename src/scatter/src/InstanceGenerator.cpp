/*
 * Strews copies over a prepared surface in two stages: it first settles how many copies each
 * triangle gets, then draws and places each copy on its own, in parallel. A copy's random numbers
 * come from the seed, its triangle's id and its number on that triangle, so the split into threads
 * doesn't change them. In projection mode a grid of the surface marks the copies that lie under
 * another triangle, and these are taken out once the threads are done.
 */
#include "InstanceGenerator.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <limits>
#include <numbers>

#include "HashedRandom.h"
#include "InstanceCounts.h"
#include "ParallelFor.h"
#include "ProjectionGrid.h"

namespace scatter {

using cgmath::Matrix3x3;
using cgmath::Point3f;
using cgmath::Vector3f;

namespace {

// Takes limits in either order, and what is out of range for the end of the range.
world::Scatter Normalize(world::Scatter settings) {
  // The braces make minmax return values instead of references, so writing scale_min below can't
  // change `high`.
  const auto [low, high] = std::minmax({settings.scale_min, settings.scale_max});
  settings.scale_min = std::max(low, 0.0f);
  settings.scale_max = std::max(high, 0.0f);
  settings.align_to_normal = std::clamp(settings.align_to_normal, 0.0f, 1.0f);
  return settings;
}

// The random numbers of one copy. A setting that uses one leaves the others as they are.
struct Draws {
  Draws(std::uint32_t seed, const PreparedTriangle& triangle, std::uint32_t copy) {
    const std::uint64_t number = std::uint64_t{copy} + 1;
    // The count of copies has no part in this: when a triangle gets fewer, the remaining ones keep
    // their numbers.
    const std::uint64_t state = Mix64(Mix64(GetTriangleKey(seed, triangle.id)) + number * 0xd1342543de82ef95);
    // Each use has its own fixed j. Renumbering them would change existing scatters.
    const auto draw = [state](std::uint64_t j) { return Unit(Mix64(state + j * kGamma)); };
    point = {draw(1), draw(2)};
    source = draw(3);
    rotation = draw(4);
    scale = draw(5);
  }

  std::array<float, 2> point;
  float source, rotation, scale;
};

// Uniformly distributed over the triangle.
Point3f PickPoint(const PreparedTriangle& triangle, const std::array<float, 2>& draws) {
  // The square root makes up for the triangle widening away from `a`; without it copies would
  // crowd there. Draws of 0.25 and 0.5 give root 0.5 and b1 = b2 = 0.25, which leaves a weight of
  // 0.5 for `a`.
  const float root = std::sqrt(draws[0]);
  const float b1 = draws[1] * root;
  const float b2 = 1 - (1 - root) - b1;
  return triangle.a + (triangle.b - triangle.a) * b1 + (triangle.c - triangle.a) * b2;
}

// For each source, the part of the copies that belongs to it or to one before it.
std::vector<float> AddUpWeights(std::span<const float> weights) {
  // Negative weights count as 0, and if nothing is left all sources get equal parts. Weights 1 and
  // 3 give the parts 0.25 and 1. There must be at least one weight.
  float sum = 0;
  for (const float weight : weights) sum += std::max(weight, 0.0f);

  std::vector<float> parts;
  float part = 0;
  for (const float weight : weights) {
    part += sum > 0 ? std::max(weight, 0.0f) / sum : 1 / static_cast<float>(weights.size());
    parts.push_back(part);
  }
  // Rounding may leave the last part below 1, and a draw above it would then pick a source past
  // the end.
  parts.back() = 1;
  return parts;
}

// Takes the first part greater than the draw: with parts 0.25 and 1, a draw of 0.1 gives 0 and
// 0.25 gives 1. A source of weight 0 has the same part as the one before it and is passed over.
std::uint16_t PickSource(const std::vector<float>& parts, float draw) {
  return static_cast<std::uint16_t>(std::ranges::upper_bound(parts, draw) - parts.begin());
}

Vector3f GetUpVector(const PreparedTriangle& triangle, const world::Scatter& settings) {
  // Copies that fall from above land on the upper side.
  const bool turn_over = settings.mode == world::ScatterMode::kProjection && triangle.normal.z < 0;
  const Vector3f normal = turn_over ? -triangle.normal : triangle.normal;

  const float along = settings.align_to_normal;
  const Vector3f blend = Vector3f{0, 0, 1} * (1 - along) + normal * along;
  // A normal straight down, blended half and half with the z axis, cancels out to 0 and has no
  // direction, so the normal is used as it is.
  return LengthSquared(blend) > 1e-8f ? Normalize(blend) : normal;
}

// A unit vector across `up`, as close to `preferred` as can be.
Vector3f GetTangent(const Vector3f& up, const Vector3f& preferred, const Vector3f& fallback) {
  const auto project = [&](const Vector3f& v) { return v - up * Dot(up, v); };
  const Vector3f tangent = project(preferred);
  // When `preferred` runs along `up`, almost nothing of it is left across `up`, and normalizing
  // that would give noise.
  return Normalize(LengthSquared(tangent) < 1e-6f ? project(fallback) : tangent);
}

// Stands a copy on `up`, turned about it.
Matrix3x3 GetRotation(const Vector3f& up, float radians, bool swap_y_and_z) {
  const float sine = std::sin(radians), cosine = std::cos(radians);
  // Here the copy's own y axis goes along `up` instead of its z axis. With `up` along z and no
  // turn, its x, y and z axes go to x, z and -y, which keeps it from being mirrored.
  if (swap_y_and_z) {
    const Vector3f front = GetTangent(up, {0, 0, 1}, {0, -1, 0});
    const Vector3f right = Cross(up, front);
    return cgmath::FromColumns(cosine * right - sine * front, up, cosine * front + sine * right);
  }
  const Vector3f right = GetTangent(up, {1, 0, 0}, {0, 1, 0});
  const Vector3f ahead = Cross(up, right);
  return cgmath::FromColumns(cosine * right + sine * ahead, cosine * ahead - sine * right, up);
}

cgmath::Affine3d PlaceCopy(const Point3f& point, const PreparedTriangle& triangle, const Draws& draws,
                           const world::Scatter& settings) {
  const Vector3f up = GetUpVector(triangle, settings);
  // The setting is the whole range, centred on no turn: 360 gives -180 to 180 degrees.
  const float radians = (draws.rotation - 0.5f) * settings.rotation_max_degrees / 180 * std::numbers::pi_v<float>;
  const float scale = (1 - draws.scale) * settings.scale_min + draws.scale * settings.scale_max;

  cgmath::Affine3d transform{GetRotation(up, radians, settings.swap_y_and_z), ToVector(point + up * settings.offset)};
  // The translation isn't scaled, so the offset stays the same distance for small and large
  // copies.
  for (float& value : transform.m.values) value *= scale;
  return transform;
}

// Keeps the copies that aren't marked, in their order.
void RemoveCovered(GeneratedInstances& result, const std::vector<char>& covered) {
  // Works in place: `kept` never gets ahead of i, so no entry is overwritten before it has been
  // read.
  std::size_t kept = 0;
  for (std::size_t i = 0; i < covered.size(); ++i) {
    if (covered[i]) continue;
    result.transforms[kept] = result.transforms[i];
    result.source_index[kept] = result.source_index[i];
    ++kept;
  }
  result.transforms.resize(kept);
  result.source_index.resize(kept);
}

}  // namespace

GeneratedInstances GenerateInstances(const GeneratorInput& input) {
  const auto& [surface, weights, original_settings] = input;
  const world::Scatter settings = Normalize(original_settings);
  const double area = surface.GetTotalArea();
  GeneratedInstances result;
  result.surface_area = static_cast<float>(area);
  // Written as !(x > 0) so that NaN ends here too. The surface area is already set for the caller,
  // while the density stays 0.
  if (weights.empty() || !(area > 0) || !(settings.density > 0) || settings.max_instances == 0) return result;

  // An area of 10 at density 100 would give 1000 copies; with a limit of 500 the density drops to
  // 50. Rounding by chance may still exceed the limit, which CountInstances then corrects.
  const bool too_many = area * settings.density > settings.max_instances;
  const double density = too_many ? settings.max_instances / area : settings.density;
  result.effective_density = static_cast<float>(density);

  // The copies of a triangle follow each other: first_copy[t] is the number of those on the triangles before t.
  const std::span<const PreparedTriangle> triangles = surface.GetTriangles();
  // Counts 2, 0 and 3 give 0, 2, 2, 5. The last entry is the total.
  std::vector<std::size_t> first_copy{0};
  first_copy.reserve(triangles.size() + 1);
  for (const std::uint32_t count : CountInstances(triangles, settings, density)) {
    first_copy.push_back(first_copy.back() + count);
  }
  const std::size_t total = first_copy.back();

  // source_index has 16 bits, so later sources are left out.
  const std::size_t most_sources = std::numeric_limits<std::uint16_t>::max();
  const std::vector<float> parts = AddUpWeights(weights.first(std::min(weights.size(), most_sources)));
  const ProjectionGrid* grid =
      settings.mode == world::ScatterMode::kProjection ? &surface.GetProjectionGrid() : nullptr;
  // Threads write neighbouring entries at the same time, which the packed bits of a vector<bool>
  // wouldn't allow.
  std::vector<char> covered(grid ? total : 0);
  result.transforms.resize(total);
  result.source_index.resize(total);

  ParallelFor(total, [&](std::size_t begin, std::size_t end) {
    // Finds the last triangle that starts at or before `begin`, which skips those without copies:
    // with 0, 2, 2, 5 and begin 2, t is 2.
    std::size_t t = std::ranges::upper_bound(first_copy, begin) - first_copy.begin() - 1;
    for (std::size_t i = begin; i < end; ++i) {
      while (i >= first_copy[t + 1]) ++t;
      const Draws draws(settings.seed, triangles[t], static_cast<std::uint32_t>(i - first_copy[t]));
      const Point3f point = PickPoint(triangles[t], draws.point);
      if (grid && grid->IsCovered(point, t)) {
        covered[i] = true;
        continue;
      }
      result.source_index[i] = PickSource(parts, draws.source);
      result.transforms[i] = PlaceCopy(point, triangles[t], draws, settings);
    }
  });

  // Must wait until ParallelFor has returned, because it moves entries that the threads write by
  // index.
  if (grid) RemoveCovered(result, covered);
  return result;
}

}  // namespace scatter

#include "faces/Outline.h"

#include <algorithm>
#include <map>
#include <numbers>

namespace openskp {
namespace {

// From one point of the outline to another.
using Segment = std::pair<std::size_t, std::size_t>;

// Enters the points of all loops, and returns the loops as indices of them.
std::vector<std::vector<std::size_t>> merge_points(std::span<const ProjectedLoop> loops, Outline& outline) {
  std::vector<std::vector<std::size_t>> indices(loops.size());
  std::vector<std::pair<ProjectedPoint, std::size_t*>> all;
  for (std::size_t i = 0; i < loops.size(); ++i) {
    indices[i].resize(loops[i].size());
    for (std::size_t k = 0; k < loops[i].size(); ++k) all.emplace_back(loops[i][k], &indices[i][k]);
  }
  std::ranges::sort(all, {}, [](const auto& each) { return std::tuple(each.first.x, each.first.y, each.first.id); });

  for (const auto& [point, index] : all) {
    auto [same, end] = outline.points_between(point.x, point.x);
    while (same < end && std::abs(outline.points[same].y - point.y) > outline.tolerance) ++same;
    if (same == end) outline.points.push_back(point);
    *index = same;
  }
  return indices;
}

// The points that an edge passes, in its order and with both ends.
std::vector<std::size_t> points_along(const Outline& outline, std::size_t from, std::size_t to) {
  const ProjectedPoint &a = outline.points[from], &b = outline.points[to];
  std::vector<std::size_t> passed = {from};
  for (auto [i, end] = outline.points_between(a.x, b.x); i < end; ++i) {
    if (i != from && i != to && is_on_segment(a, b, outline.points[i], outline.tolerance)) passed.push_back(i);
  }
  std::ranges::sort(passed, {},
                    [&](std::size_t i) { return std::hypot(outline.points[i].x - a.x, outline.points[i].y - a.y); });
  passed.push_back(to);
  return passed;
}

// Edges are cut where a point lies on them. Two that run against each other have no area between them, and cancel.
std::vector<Segment> find_border(const std::vector<std::vector<std::size_t>>& loops, const Outline& outline) {
  std::map<Segment, int> surplus;  // of the direction from the lower index to the higher
  for (const auto& loop : loops) {
    for (std::size_t i = 0; i < loop.size(); ++i) {
      const std::size_t from = loop[i], to = loop[(i + 1) % loop.size()];
      if (from == to) continue;
      const auto passed = points_along(outline, from, to);
      for (std::size_t k = 1; k < passed.size(); ++k) {
        surplus[std::minmax(passed[k - 1], passed[k])] += passed[k - 1] < passed[k] ? 1 : -1;
      }
    }
  }

  std::vector<Segment> border;
  for (const auto& [ends, count] : surplus) {
    border.insert(border.end(), std::abs(count), count > 0 ? ends : Segment(ends.second, ends.first));
  }
  return border;
}

// Drops the points that lie on cancelled edges alone: they bound nothing, and would stand in the way of the triangles
// around them.
void drop_loose_points(std::vector<Segment>& border, std::vector<ProjectedPoint>& points) {
  constexpr std::size_t kLoose = -1;
  std::vector<std::size_t> places(points.size(), kLoose);
  for (const auto& [from, to] : border) places[from] = 0;

  std::vector<ProjectedPoint> kept;
  for (std::size_t i = 0; i < points.size(); ++i) {
    if (places[i] == kLoose) continue;
    places[i] = kept.size();
    kept.push_back(points[i]);
  }
  for (auto& [from, to] : border) std::tie(from, to) = std::pair(places[from], places[to]);
  points = std::move(kept);
}

// How far one turns clockwise at `at`, from facing `from` to facing `to`.
double clockwise_angle(const ProjectedPoint& from, const ProjectedPoint& at, const ProjectedPoint& to) {
  const double angle = std::atan2(from.y - at.y, from.x - at.x) - std::atan2(to.y - at.y, to.x - at.x);
  return angle > 0 ? angle : angle + 2 * std::numbers::pi;
}

}  // namespace

double signed_area(const ProjectedLoop& loop) {
  double sum = 0;
  for (std::size_t i = 2; i < loop.size(); ++i) {
    const ProjectedPoint &a = loop[0], &b = loop[i - 1], &c = loop[i];
    sum += (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
  }
  return sum / 2;
}

int side_of(const ProjectedPoint& a, const ProjectedPoint& b, const ProjectedPoint& point, double tolerance) {
  const double area = (b.x - a.x) * (point.y - a.y) - (b.y - a.y) * (point.x - a.x);
  const double margin = tolerance * (std::abs(b.x - a.x) + std::abs(b.y - a.y));
  return (area > margin) - (area < -margin);
}

bool is_on_segment(const ProjectedPoint& a, const ProjectedPoint& b, const ProjectedPoint& point, double tolerance) {
  const auto between = [&](double value, double one, double other) {
    return value >= std::min(one, other) - tolerance && value <= std::max(one, other) + tolerance;
  };
  return between(point.y, a.y, b.y) && between(point.x, a.x, b.x) && side_of(a, b, point, tolerance) == 0;
}

Outline::Outline(std::span<const ProjectedLoop> loops, double tolerance) : tolerance(tolerance) {
  // A corner for the start of each segment.
  std::vector<Segment> border = find_border(merge_points(loops, *this), *this);
  drop_loose_points(border, points);
  std::vector<std::vector<std::size_t>> leaving(points.size());
  for (const auto& [from, to] : border) {
    leaving[from].push_back(corners.size());
    corners.push_back({.point = from});
  }

  // As many segments leave a point as arrive there. Each goes on with the one that turns furthest to the left.
  for (std::size_t corner = 0; corner < corners.size(); ++corner) {
    const ProjectedPoint &from = position(corner), &at = points[border[corner].second];
    auto& choices = leaving[border[corner].second];
    const auto next = std::ranges::min_element(
        choices, {}, [&](std::size_t choice) { return clockwise_angle(from, at, points[border[choice].second]); });
    corners[corner].next = *next;
    corners[*next].previous = corner;
    choices.erase(next);
  }
}

std::pair<std::size_t, std::size_t> Outline::points_between(double x1, double x2) const {
  const auto first = std::ranges::lower_bound(points, std::min(x1, x2) - tolerance, {}, &ProjectedPoint::x);
  const auto end = std::ranges::upper_bound(points, std::max(x1, x2) + tolerance, {}, &ProjectedPoint::x);
  return {first - points.begin(), end - points.begin()};
}

std::vector<std::vector<std::size_t>> Outline::rings() const {
  std::vector<std::vector<std::size_t>> result;
  std::vector<bool> seen(corners.size());
  for (std::size_t first = 0; first < corners.size(); ++first) {
    if (seen[first]) continue;
    result.emplace_back();
    for (std::size_t corner = first; !seen[corner]; corner = corners[corner].next) {
      seen[corner] = true;
      result.back().push_back(corner);
    }
  }
  return result;
}

}  // namespace openskp

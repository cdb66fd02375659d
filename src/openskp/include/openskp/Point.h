#pragma once

#include <array>
#include <cmath>
#include <optional>

namespace openskp {

constexpr double kMetresPerInch = 0.0254;

// A position in inches or a direction, in the file's axes: z is up.
struct Point {
  double x = 0, y = 0, z = 0;

  bool operator==(const Point&) const = default;
};

inline Point operator+(const Point& a, const Point& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
inline Point operator-(const Point& a, const Point& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
inline Point operator*(const Point& a, double factor) { return {a.x * factor, a.y * factor, a.z * factor}; }

inline double dot(const Point& a, const Point& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline Point cross(const Point& a, const Point& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// Of length 1; nothing for a vector that is too short to have a direction.
inline std::optional<Point> normalize(const Point& a, double min_length) {
  const double length = std::sqrt(dot(a, a));
  if (!(length >= min_length) || std::isinf(length)) return std::nullopt;
  return Point{a.x / length, a.y / length, a.z / length};
}

// Empty until it has grown around a point.
struct Box {
  Point min{INFINITY, INFINITY, INFINITY};
  Point max{-INFINITY, -INFINITY, -INFINITY};

  bool empty() const { return min.x > max.x; }
  bool contains(const Point& p) const {
    return p.x >= min.x && p.y >= min.y && p.z >= min.z && p.x <= max.x && p.y <= max.y && p.z <= max.z;
  }
  void grow(const Point& p) {
    min = {std::fmin(min.x, p.x), std::fmin(min.y, p.y), std::fmin(min.z, p.z)};
    max = {std::fmax(max.x, p.x), std::fmax(max.y, p.y), std::fmax(max.z, p.z)};
  }
  std::array<Point, 8> corners() const {
    std::array<Point, 8> result;
    for (int i = 0; i < 8; ++i) result[i] = {(i & 1 ? max : min).x, (i & 2 ? max : min).y, (i & 4 ? max : min).z};
    return result;
  }
};

}  // namespace openskp

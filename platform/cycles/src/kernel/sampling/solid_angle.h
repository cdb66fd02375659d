#pragma once

#include <optional>

#include "kernel/sampling/warp.h"

// Triangles and rectangles as seen from a point, and directions spread evenly over them.
namespace ccl {

// From a place where the corners are at `a`, `b` and `c` (van Oosterom and Strackee).
inline float SolidAngle(float3 a, float3 b, float3 c) {
  const float la = len(a), lb = len(b), lc = len(c);
  const float volume = std::abs(dot(a, cross(b, c)));
  const float denominator = la * lb * lc + dot(a, b) * lc + dot(b, c) * la + dot(c, a) * lb;
  const float angle = 2 * std::atan2(volume, denominator);
  return std::isfinite(angle) ? angle : 0;
}

// The direction of a point of the triangle with these corners (Arvo, "Stratified Sampling of Spherical Triangles",
// 1995).
inline float3 SampleSphericalTriangle(float3 corner_a, float3 corner_b, float3 corner_c, float solid_angle, float2 u) {
  const float3 a = normalize(corner_a), b = normalize(corner_b), c = normalize(corner_c);
  // Angle of the spherical triangle at a.
  const float3 ab = safe_normalize(cross(a, b)), ac = safe_normalize(cross(a, c));
  const float cos_alpha = std::clamp(dot(ab, ac), -1.0f, 1.0f), alpha = std::acos(cos_alpha);
  const float sin_alpha = std::sin(alpha), cos_c = dot(a, b);

  // Cut the triangle at a new corner on the edge a-c, so that the share u.x of its area is left.
  const float phi = u.x * solid_angle - alpha, s = std::sin(phi), t = std::cos(phi);
  const float p = t - cos_alpha, v = s + sin_alpha * cos_c;
  const float q = std::clamp(((v * t - p * s) * cos_alpha - v) / ((v * s + p * t) * sin_alpha), -1.0f, 1.0f);
  const float3 new_c = a * q + safe_normalize(c - a * dot(c, a)) * safe_sqrt(1 - q * q);

  // Then go along the arc between that corner and b.
  const float z = 1 - u.y * (1 - dot(new_c, b));
  return safe_normalize(b * z + safe_normalize(new_c - b * dot(new_c, b)) * safe_sqrt(1 - z * z), a);
}

// A rectangle that begins at `corner`, relative to the viewer as the corner is, and points on it that are spread evenly
// over the directions in which it is seen (Ureña et al., "An Area-Preserving Parametrization for Spherical Rectangles",
// 2013).
class SphericalRectangle {
 public:
  SphericalRectangle(float3 corner, float3 edge_x, float3 edge_y) {
    const float length_x = len(edge_x), length_y = len(edge_y);
    x_ = edge_x * (1 / length_x), y_ = edge_y * (1 / length_y), z_ = cross(x_, y_);
    z0_ = dot(corner, z_);
    if (z0_ > 0) z_ = -z_, z0_ = -z0_;
    x0_ = dot(corner, x_), y0_ = dot(corner, y_), x1_ = x0_ + length_x, y1_ = y0_ + length_y;

    // Normals of the planes through the viewer and each edge; only their z matters besides the angles between them.
    const auto normal_z = [this](float offset) { return offset / std::sqrt(z0_ * z0_ + offset * offset); };
    n0_ = -normal_z(y0_), n2_ = normal_z(y1_);
    const float n1 = normal_z(x1_), n3 = -normal_z(x0_);
    const auto angle = [](float a, float b) { return std::acos(std::clamp(-a * b, -1.0f, 1.0f)); };
    k_ = 2 * kPi - angle(n2_, n3) - angle(n3, n0_);
    solid_angle_ = angle(n0_, n1) + angle(n1, n2_) - k_;
    // The difference of large angles says little about a narrow strip.
    if (solid_angle_ < 0.01f) {
      const float3 b = corner + edge_x, c = corner + edge_y;
      solid_angle_ = SolidAngle(corner, b, c) + SolidAngle(b, c, b + edge_y);
    }
  }

  float solid_angle() const { return solid_angle_; }

  // Returns the place along each edge, 0 to 1.
  float2 Sample(float2 u) const {
    const float phi = u.x * solid_angle_ + k_;
    const float f = (std::cos(phi) * n0_ - n2_) / std::sin(phi);
    const float cosine = std::clamp(std::copysign(1 / std::sqrt(f * f + n0_ * n0_), f), -1.0f, 1.0f);
    const float x = std::clamp(-(cosine * z0_) / std::max(safe_sqrt(1 - cosine * cosine), 1e-7f), x0_, x1_);
    const float distance2 = x * x + z0_ * z0_;
    const float h0 = y0_ / std::sqrt(distance2 + y0_ * y0_), h1 = y1_ / std::sqrt(distance2 + y1_ * y1_);
    const float h = h0 + u.y * (h1 - h0);
    const float y = h * h < 1 - 1e-6f ? std::clamp(h * std::sqrt(distance2 / (1 - h * h)), y0_, y1_) : y1_;
    return {(x - x0_) / (x1_ - x0_), (y - y0_) / (y1_ - y0_)};
  }

 private:
  float3 x_, y_, z_;  // along the edges, and away from the rectangle
  float x0_, x1_, y0_, y1_, z0_;
  float n0_, n2_, k_, solid_angle_;
};

// A flat light as seen from a place, and the directions of its points: spread evenly, or, where it looks so small that
// this is as good and much cheaper, as points are that are spread over its area.
class VisiblePatch {
 public:
  enum Shape { kTriangle, kRectangle, kParallelogram, kEllipse };

  // The corner is relative to the viewer. An ellipse touches the middles of a rectangle's sides.
  VisiblePatch(float3 corner, float3 edge_x, float3 edge_y, Shape shape)
      : corner_(corner), x_(edge_x), y_(edge_y), shape_(shape) {
    const float size2 = std::max(len_squared(x_), len_squared(y_));
    by_area_ = shape > kRectangle || len_squared(corner + (x_ + y_) * 0.5f) > 4 * size2;
    if (by_area_) return;
    if (shape == kRectangle) rectangle_.emplace(corner, x_, y_);
    solid_angle_ = rectangle_ ? rectangle_->solid_angle() : SolidAngle(corner, corner + x_, corner + y_);
  }

  // Returns the place along each edge, 0 to 1.
  float2 Sample(float2 u) const {
    if (rectangle_) return rectangle_->Sample(u);
    if (shape_ == kEllipse) return SquareToDisk(u) * 0.5f + float2{0.5f, 0.5f};
    if (shape_ != kTriangle) return u;
    if (by_area_) return {std::sqrt(u.x) * (1 - u.y), std::sqrt(u.x) * u.y};
    return Meet(SampleSphericalTriangle(corner_, corner_ + x_, corner_ + y_, solid_angle_, u));
  }

  // From the viewer.
  float3 Offset(float2 place) const { return corner_ + x_ * place.x + y_ * place.y; }

  // Per solid angle, of a direction in which the patch is seen. 0 when it is seen edge-on.
  float Pdf(float3 direction) const {
    if (!by_area_) return solid_angle_ > 0 ? 1 / solid_angle_ : 0;
    const float3 normal = cross(x_, y_);
    const float share = shape_ == kTriangle ? 0.5f : shape_ == kEllipse ? kPi / 4 : 1;
    const float visible_area = share * std::abs(dot(normal, direction));
    return visible_area > 0 ? sqr(dot(normal, corner_) / dot(normal, direction)) / visible_area : 0;
  }

 private:
  // Where a direction meets a triangle. Directions on the border are pulled inside.
  float2 Meet(float3 direction) const {
    const float3 p = cross(direction, y_), q = cross(x_, corner_);
    const float scale = 1 / dot(x_, p);
    const float x = saturate(-dot(corner_, p) * scale);
    return {x, std::clamp(dot(direction, q) * scale, 0.0f, 1 - x)};
  }

  float3 corner_, x_, y_;
  Shape shape_;
  bool by_area_;
  float solid_angle_ = 0;
  std::optional<SphericalRectangle> rectangle_;
};

}  // namespace ccl

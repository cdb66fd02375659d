/*
 * Turns a point of a face into texture coordinates: the constructor picks two axes in the plane of
 * the face and inverts the projection once, and each call then takes the point onto those axes,
 * through the inverse and down to whole tiles.
 */
#include "openskp/faces/TextureMapping.h"

namespace openskp {

std::array<double, 2> tile_size(const std::optional<Texture>& texture) {
  const auto usable = [](double size) { return size > 1e-9 && std::isfinite(size) ? size : 1; };
  return {texture ? usable(texture->width) : 1, texture ? usable(texture->height) : 1};
}

TextureMapping::TextureMapping(const Point& normal, const std::optional<Projection>& projection,
                               std::array<double, 2> tile_size)
    : tile_size_(tile_size) {
  // The first axis is level; a level face has those of the model.
  const auto level = normalize({-normal.y, normal.x, 0}, 0.001);
  // For the normal (0, 0, -1) this gives (-1, 0, 0), whose cross product with (0, 1, 0) is that
  // normal again.
  u_axis_ = level.value_or(Point{normal.z >= 0 ? 1.0 : -1.0, 0, 0});
  v_axis_ = level ? cross(normal, *level) : Point{0, 1, 0};

  if (!projection) return;
  const Projection& m = *projection;
  const Point a{m[0], m[1], m[2]}, b{m[3], m[4], m[5]}, c{m[6], m[7], m[8]};
  const double determinant = dot(a, cross(b, c));
  if (std::abs(determinant) > 1e-12) {
    // With a, b and c as rows these are the columns of the inverse, so a row vector times it is
    // three dot products.
    inverse_columns_ = {cross(b, c) * (1 / determinant), cross(c, a) * (1 / determinant),
                        cross(a, b) * (1 / determinant)};
  }
}

std::array<double, 2> TextureMapping::operator()(const Point& point) const {
  const Point in_plane{dot(point, u_axis_), dot(point, v_axis_), 1};
  double w = dot(in_plane, inverse_columns_[2]);
  if (std::abs(w) < 1e-12) w = 1;
  const double u = dot(in_plane, inverse_columns_[0]) / w / tile_size_[0];
  const double v = dot(in_plane, inverse_columns_[1]) / w / tile_size_[1];
  return std::isfinite(u + v) ? std::array{u, v} : std::array{0.0, 0.0};
}

}  // namespace openskp

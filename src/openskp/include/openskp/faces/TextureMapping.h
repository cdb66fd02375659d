#pragma once

#include <array>
#include <optional>

#include "openskp/RawParsed.h"

namespace openskp {

// The width and height of one tile in inches; 1 where there is no texture or it has no size.
std::array<double, 2> tile_size(const std::optional<Texture>& texture);

// Lays a texture on one side of a face.
class TextureMapping {
 public:
  TextureMapping(const Point& normal, const std::optional<Projection>& projection, std::array<double, 2> tile_size);

  // In tiles; v runs upwards in the picture.
  std::array<double, 2> operator()(const Point& point) const;

 private:
  Point u_axis_, v_axis_;
  std::array<Point, 3> inverse_columns_ = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
  std::array<double, 2> tile_size_;
};

}  // namespace openskp

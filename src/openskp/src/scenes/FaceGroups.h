#pragma once

#include <functional>
#include <tuple>

#include "openskp/RawParsed.h"

namespace openskp {

// What a side of a face looks like.
struct MaterialKey {
  Rgba color = {};
  bool double_sided = false;
  std::optional<std::size_t> texture;

  auto operator<=>(const MaterialKey&) const = default;
};

// The triangles of one look. They share a corner where vertex and texture coordinates agree.
struct FaceGroup {
  struct Corner {
    Point position;
    std::array<float, 2> uv;
    Point normal_sum;
  };

  std::vector<Corner> corners;
  std::vector<std::array<std::uint32_t, 3>> triangles;
  std::map<std::tuple<Id, double, double>, std::uint32_t> corner_index;
};

using FaceGroups = std::map<MaterialKey, FaceGroup>;

struct FaceColoring {
  std::function<std::optional<std::size_t>(const std::shared_ptr<RawMaterial>&)> texture_index;
  Rgba default_color = {};  // of a side without a material
};

// A face whose sides differ in colour is in two groups, facing each way.
FaceGroups build_face_groups(const RawParsed& raw, const GeometryBuilder& geometry, const FaceColoring& coloring);

}  // namespace openskp

#pragma once

#include <string_view>
#include <unordered_map>

#include "openskp/Definition.h"
#include "zipped/Tlv.h"

namespace openskp {

// What the ends of dimensions hold on to, by the bytes of its id in model.dat.
struct Anchors {
  std::unordered_map<std::string_view, Point> vertex_positions;
  std::unordered_map<std::string_view, Transform> instance_transforms;  // with those of the instances around
};

void scan_anchors(const TlvNode& node, Anchors& anchors, const Transform& parent = {});

// Searches all bytes of model.dat for what has the shape of a linear dimension.
std::vector<Dimension> parse_dimensions(Bytes model, const Anchors& anchors);

}  // namespace openskp

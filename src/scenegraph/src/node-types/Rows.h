#pragma once

#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "cgmath/Color.h"
#include "scenegraph/NodeInfo.h"

// What the tables of node types are written in. An input's row reads: id, name, default, what it may be, description.
namespace scenegraph {

inline constexpr bool kSingle = false, kArray = true;

// An input, with what only few of them say.
struct InputRow : InputInfo {
  InputRow& Dynamic();
  InputRow& Hidden();
  InputRow& In(Unit new_unit);
  InputRow& Group(std::string_view new_group);
  InputRow& MeantFor(std::set<NodeTypeId> node_types);
};

// Holds for each component.
template <class T>
struct Range {
  T min, max;
};

using Text = std::string_view;

// Takes any node of a type, and any value as it comes.
InputRow Socket(InputId id, Text name, InputTypeId type, std::optional<NodeTypeId> default_node, Text description);

InputRow Float(InputId id, Text name, float value, Range<float> range, Text description);
InputRow Float2(InputId id, Text name, cgmath::Tuple2<float> value, Range<float> range, Text description);
InputRow Float3(InputId id, Text name, cgmath::Tuple3<float> value, Range<float> range, Text description);
InputRow Int(InputId id, Text name, int value, Range<int> range, Text description);
InputRow Int2(InputId id, Text name, cgmath::Tuple2<int> value, Range<int> range, Text description);
InputRow Int3(InputId id, Text name, cgmath::Tuple3<int> value, Range<int> range, Text description);
InputRow Switch(InputId id, Text name, bool value, Text description);
InputRow Choice(InputId id, Text name, Text value, const std::vector<std::string>& choices, Text description);
InputRow Texture(InputId id, Text name, cgmath::RgbColor<float> color, Text description);
InputRow FloatTexture(InputId id, Text name, float value, Text description);

}  // namespace scenegraph

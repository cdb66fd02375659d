/*
 * Turns the short row notation of the node tables into filled-in InputInfo values. Socket sets the
 * fields common to all rows, and the other builders call it, directly or through Floats and Ints,
 * before adding a constraint or a configurator for the default node. The chained methods then
 * change single fields of the finished row.
 */
#include "node-types/Rows.h"

#include <memory>
#include <utility>

namespace scenegraph {

namespace {

template <class Numeric, class T, class Element>
std::shared_ptr<const Constraint> Limit(const T& value, Range<Element> range) {
  // A range has one minimum and one maximum, but the constraint wants bounds of the same type as
  // the value. The bound is therefore repeated for each component: {1, 4000} on an Int2 becomes
  // (1, 1) and (4000, 4000).
  const auto repeated = [](Element bound) { return Leading<T>({bound, bound, bound}); };
  return std::make_shared<Numeric>(value, repeated(range.min), repeated(range.max));
}

template <class T>
InputRow Floats(InputId id, Text name, const T& value, Range<float> range, Text description) {
  InputRow row = Socket(id, name, InputTypeId::kFloat, NodeTypeId::kFloat, description);
  row.constraint = Limit<FloatConstraint>(value, range);
  return row;
}

template <class T>
InputRow Ints(InputId id, Text name, const T& value, Range<int> range, Text description) {
  InputRow row = Socket(id, name, InputTypeId::kInt, NodeTypeId::kInt, description);
  row.constraint = Limit<IntConstraint>(value, range);
  return row;
}

}  // namespace

// Like the other chained methods, this returns the row itself, not a copy. When called on a
// temporary row, the result must be copied within the same statement.
InputRow& InputRow::Dynamic() {
  is_dynamic = true;
  return *this;
}

InputRow& InputRow::Hidden() {
  is_user_visible = false;
  return *this;
}

InputRow& InputRow::In(Unit new_unit) {
  unit = new_unit;
  return *this;
}

InputRow& InputRow::Group(std::string_view new_group) {
  group = new_group;
  return *this;
}

// Replaces the whole set, so a second call does not add to the first.
InputRow& InputRow::MeantFor(std::set<NodeTypeId> node_types) {
  allowed_node_types = std::move(node_types);
  return *this;
}

// Leaves the constraint and the configurator unset; builders that need one assign it afterwards.
InputRow Socket(InputId id, Text name, InputTypeId type, std::optional<NodeTypeId> default_node, Text description) {
  return {{.id = id, .name = name, .type = type, .description = description, .default_node_type = default_node}};
}

InputRow Float(InputId id, Text name, float value, Range<float> range, Text description) {
  return Floats(id, name, value, range, description);
}

InputRow Float2(InputId id, Text name, cgmath::Tuple2<float> value, Range<float> range, Text description) {
  return Floats(id, name, value, range, description);
}

InputRow Float3(InputId id, Text name, cgmath::Tuple3<float> value, Range<float> range, Text description) {
  return Floats(id, name, value, range, description);
}

InputRow Int(InputId id, Text name, int value, Range<int> range, Text description) {
  return Ints(id, name, value, range, description);
}

InputRow Int2(InputId id, Text name, cgmath::Tuple2<int> value, Range<int> range, Text description) {
  return Ints(id, name, value, range, description);
}

InputRow Int3(InputId id, Text name, cgmath::Tuple3<int> value, Range<int> range, Text description) {
  return Ints(id, name, value, range, description);
}

InputRow Switch(InputId id, Text name, bool value, Text description) {
  InputRow row = Socket(id, name, InputTypeId::kBool, NodeTypeId::kBool, description);
  row.constraint = std::make_shared<BoolConstraint>(value);
  return row;
}

InputRow Choice(InputId id, Text name, Text value, const std::vector<std::string>& choices, Text description) {
  InputRow row = Socket(id, name, InputTypeId::kString, NodeTypeId::kString, description);
  row.constraint = std::make_shared<StringConstraint>(choices, std::string(value));
  return row;
}

// The default color is not a constraint on this input. It travels in the configurator, which
// belongs to the constant texture node named as the default.
InputRow Texture(InputId id, Text name, cgmath::RgbColor<float> color, Text description) {
  InputRow row = Socket(id, name, InputTypeId::kTexture, NodeTypeId::kConstantTexture, description);
  row.default_node_configurator = ConstantTextureNodeConfigurator::Create(color.r, color.g, color.b);
  return row;
}

InputRow FloatTexture(InputId id, Text name, float value, Text description) {
  InputRow row = Socket(id, name, InputTypeId::kFloatTexture, NodeTypeId::kFloatConstantTexture, description);
  row.default_node_configurator = FloatConstantTextureNodeConfigurator::Create(value);
  return row;
}

}  // namespace scenegraph

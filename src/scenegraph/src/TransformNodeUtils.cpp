/*
 * Computes the matrix of a transform node and converts the names of transformation and rotation
 * orders to enumerators and back. A value node just hands over its stored matrix, while for others
 * Compose joins shear, rotation, scale and translation from the input values. The 2D case runs
 * through the same 3D code with a turn about z and then keeps only the x and y part.
 */
#include "scenegraph/TransformNodeUtils.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <array>
#include <string_view>

#include "cgmath/Angle.h"
#include "logging/Check.h"
#include "scenegraph/Node.h"

namespace scenegraph {

namespace {

using cgmath::Affine3d;

// Both enumerations count through the permutations of three steps in this order: of rotation, scale and translation,
// and of the turns about x, y and z.
constexpr std::array<std::array<int, 3>, 6> kPermutations = {
    {{0, 1, 2}, {0, 2, 1}, {1, 0, 2}, {1, 2, 0}, {2, 0, 1}, {2, 1, 0}}};
// Position i names row i of kPermutations and the enumerator with value i + 1, so the three have
// to change together.
constexpr std::array<std::string_view, 6> kTransformationOrders = {"Rotate/Scale/Translate", "Rotate/Translate/Scale",
                                                                   "Scale/Rotate/Translate", "Scale/Translate/Rotate",
                                                                   "Translate/Rotate/Scale", "Translate/Scale/Rotate"};
constexpr std::array<std::string_view, 6> kRotationOrders = {"X/Y/Z", "X/Z/Y", "Y/X/Z", "Y/Z/X", "Z/X/Y", "Z/Y/X"};

template <class Order>
Affine3d ApplyInOrder(const std::array<Affine3d, 3>& steps, Order order) {
  // The step to apply first stands rightmost in the product. Scale/Rotate/Translate has the value
  // 3 and so picks row {1, 0, 2}, which gives translation * rotation * scale.
  const auto [first, second, third] = kPermutations[static_cast<int>(order) - 1];
  return steps[third] * steps[second] * steps[first];
}

Affine3d GetTurn(const Node& node, InputId angle, const cgmath::Vector3f& axis) {
  return cgmath::Rotation(axis, cgmath::DegreesToRadians(node.GetFloatInputValue(angle)));
}

// The constraints of a 2D node leave every z at 0, so that its plane is composed like space.
Affine3d Compose(const Node& node, const Affine3d& rotation) {
  const auto [hx, hy, hz] = node.GetFloat3InputValue(InputId::kShear);
  const auto [sx, sy, sz] = node.GetFloat3InputValue(InputId::kScale);
  const auto [tx, ty, tz] = node.GetFloat3InputValue(InputId::kTranslate);
  const auto order = StringToTransformationOrder(node.GetStringInputValue(InputId::kTransformationOrder));

  const Affine3d shear = {{{1, hx, hx, hy, 1, hy, hz, hz, 1}}, {}};
  // The steps must be listed as rotation, scale, translation, as the permutations index them so.
  // Shear stands outside the chosen order and is applied last; with all its values 0 it is the
  // identity.
  return shear * ApplyInOrder({rotation, cgmath::Scaling({sx, sy, sz}), cgmath::Translation({tx, ty, tz})}, order);
}

void RequireOutput(const Node& node, InputTypeId output) {
  CHECK(node.GetOutputTypeId() == output, "Node type {} does not output {}, it outputs {} instead",
        ToString(node.GetTypeId()), ToString(output), ToString(node.GetOutputTypeId()));
}

}  // namespace

TransformationOrder StringToTransformationOrder(const std::string& text) {
  const auto found = std::ranges::find(kTransformationOrders, text);
  // The name at index 2 becomes the enumerator 3.
  if (found != kTransformationOrders.end()) return TransformationOrder(found - kTransformationOrders.begin() + 1);

  spdlog::warn("Unknown transformation order: {}", text);
  return TransformationOrder::kScaleRotateTranslate;
}

RotationOrder StringToRotationOrder(const std::string& text) {
  const auto found = std::ranges::find(kRotationOrders, text);
  // An unknown name falls back to X/Y/Z without the warning that the transformation order gets.
  return found == kRotationOrders.end() ? RotationOrder::kXYZ : RotationOrder(found - kRotationOrders.begin() + 1);
}

std::string TransformationOrderToString(TransformationOrder order) {
  // A value of 0 wraps round to the largest size_t, so the one comparison below rejects it as well
  // as values above 6.
  const std::size_t index = static_cast<std::size_t>(order) - 1;
  if (index < kTransformationOrders.size()) return std::string(kTransformationOrders[index]);

  spdlog::warn("Unknown transformation order: {}", static_cast<int>(order));
  return {};
}

Affine3d CalcAffine3dValue(const Node& node) {
  // Checked before any input is read, since a node with another output need not have the inputs
  // asked for below.
  RequireOutput(node, InputTypeId::kTransform3d);
  if (node.IsValueNode()) return node.GetAffine3d();

  const std::array turns = {GetTurn(node, InputId::kXRotation, {1, 0, 0}),
                            GetTurn(node, InputId::kYRotation, {0, 1, 0}),
                            GetTurn(node, InputId::kZRotation, {0, 0, 1})};
  // The turns are first joined into one rotation by their own order, which then counts as a single
  // step in the transformation order.
  return Compose(node, ApplyInOrder(turns, StringToRotationOrder(node.GetStringInputValue(InputId::kRotationOrder))));
}

cgmath::Affine2d CalcAffine2dValue(const Node& node) {
  RequireOutput(node, InputTypeId::kTransform2d);
  if (node.IsValueNode()) return node.GetAffine2d();

  // A z scale of 0 flattens only the third axis, and neither that row and column nor t.z is read
  // below.
  const auto [m, t] = Compose(node, GetTurn(node, InputId::kRotation, {0, 0, 1}));
  return {m(0, 0), m(0, 1), m(1, 0), m(1, 1), t.x, t.y};
}

}  // namespace scenegraph

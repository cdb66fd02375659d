/*
 * Checks the table of node types against the nodes made from it, and the transformations
 * calculated from transformation nodes. One test makes a node of every type and compares its
 * default inputs with their declared types and constraints, using the two helpers below. Others
 * cover how open inputs are filled and what can be looked up by id. The last two calculate
 * transformations from connected value nodes and compare them with results worked out by hand.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <limits>
#include <typeinfo>

#include "scenegraph/NodeCreateUtils.h"
#include "scenegraph/TransformNodeUtils.h"

namespace scenegraph {
namespace {

using cgmath::Tuple3;
using enum InputId;

// Reads the value in two ways: from the connected node as it was set, and through the input slot,
// which applies the constraint. If the default were out of range, the second reading would differ
// from it. Afterwards the extremes of T have to come out as the limits of the constraint.
template <class T>
void ExpectToHoldAtBothEnds(Node& node, const InputInfo& input) {
  const Constraint& constraint = *input.constraint;
  const Input& slot = node.GetStaticInput(input.id);
  EXPECT_EQ(slot.node->Get<Tuple3<T>>(), constraint.GetDefault<Tuple3<T>>());
  EXPECT_EQ(slot.Get<Tuple3<T>>(), constraint.GetDefault<Tuple3<T>>()) << "the default is out of range";
  EXPECT_LT(constraint.GetMin<T>(), constraint.GetMax<T>());

  // For float, min() would be the smallest positive number, so lowest() is needed.
  constexpr T kLowest = std::numeric_limits<T>::lowest(), kLargest = std::numeric_limits<T>::max();
  slot.node->Set(Tuple3<T>{kLowest, kLowest, kLowest});
  EXPECT_EQ(slot.Get<Tuple3<T>>(), constraint.GetMin<Tuple3<T>>());
  slot.node->Set(Tuple3<T>{kLargest, kLargest, kLargest});
  EXPECT_EQ(slot.Get<Tuple3<T>>(), constraint.GetMax<Tuple3<T>>());
}

void ExpectOnlyItsChoices(Node& node, const InputInfo& input) {
  const std::vector<std::string> choices = input.constraint->GetAllowedStringValues();
  // An empty list means that the constraint does not restrict the string.
  if (choices.empty()) return;

  const std::string initial = node.GetInputNode(input.id)->GetString();
  EXPECT_THAT(choices, testing::Contains(initial));
  for (const std::string& choice : choices) {
    node.GetInputNode(input.id)->SetString(choice);
    EXPECT_EQ(node.GetStringInputValue(input.id), choice);
    // The added space makes a string that is not among the choices. Reading it through the input
    // has to give the initial value again, while the node itself keeps what was set.
    node.GetInputNode(input.id)->SetString(choice + " ");
    EXPECT_EQ(node.GetStringInputValue(input.id), initial);
  }
}

TEST(NodeTypes, AreAllMadeWithTheirDefaultsAndKeepTheirConstraints) {
  SceneGraph graph;
  std::size_t inputs = 0, params = 0, constraints = 0, configurators = 0;
  // A new node type needs this number and the totals at the end of the test raised.
  ASSERT_EQ(GetNodeFactory()->GetNodeTypeIds().size(), 74);
  for (const NodeTypeId type : GetNodeFactory()->GetNodeTypeIds()) {
    EXPECT_EQ(ToNodeTypeId(ToString(type)), type);
    Node& node = *graph.MakeNode(type, "");
    node.CreateDefaultInputNodes();
    params += node.GetInfo().params.size();

    for (const InputInfo& input : node.GetInfo().inputs) {
      SCOPED_TRACE(fmt::format("{} {}", ToString(type), ToString(input.id)));
      EXPECT_EQ(ToInputId(ToString(input.id)), input.id);
      const Constraint& constraint = *input.constraint;
      inputs += 1;
      // Applied to a reference, typeid gives the actual class, so this counts constraints of a
      // derived type.
      constraints += typeid(constraint) != typeid(Constraint);
      configurators += input.default_node_configurator != nullptr;
      // No single default node exists for these inputs, so there is nothing more to check. They
      // are counted above all the same.
      if (input.is_dynamic || !input.default_node_type) continue;

      ASSERT_TRUE(node.HasInputNode(input.id));
      EXPECT_EQ(node.GetInputNode(input.id)->GetTypeId(), input.default_node_type);
      if (input.type == InputTypeId::kFloat) ExpectToHoldAtBothEnds<float>(node, input);
      if (input.type == InputTypeId::kInt) ExpectToHoldAtBothEnds<int>(node, input);
      if (input.type == InputTypeId::kString) ExpectOnlyItsChoices(node, input);
    }
  }
  // The totals for inputs, parameters, special constraints and configurators reveal an entry that
  // was lost or added by accident.
  EXPECT_EQ(std::tuple(inputs, params, constraints, configurators), std::tuple(292, 29, 162, 44));
}

TEST(NodeTypes, GiveOpenInputsTheirOwnValues) {
  SceneGraph graph;
  Node& render = *graph.MakeNode(NodeTypeId::kRender, "");
  Node& mesh = *graph.MakeNode(NodeTypeId::kTriangleMesh, "");
  Node& metal = *graph.MakeNode(NodeTypeId::kMetalMaterial, "");
  // Slot 0 holds a material made by the test and slot 1 stays open, so the two can be compared
  // after the defaults are made.
  mesh.AddDynamicInputs(kMaterial, 2);
  mesh.Connect(kMaterial, 0, metal);
  render.CreateDefaultInputNodes();
  mesh.CreateDefaultInputNodes();

  EXPECT_EQ(render.GetInputNode(kRenderMethod)->GetInt3InputValue(kResolution), (Tuple3<int>{1000, 400, 0}));
  EXPECT_TRUE(render.GetInputNode(kEnvironment)->GetBoolInputValue(kOn));
  EXPECT_FALSE(render.HasInputNode(kLight));
  // The default material made for slot 1 comes with its own default inputs, down to the value of
  // its colour.
  EXPECT_EQ(mesh.GetInputNode(kMaterial, 1)->GetInputNode(kColor)->GetFloat3InputValue(kColor),
            (Tuple3<float>{0.8f, 0, 0}));
  EXPECT_FALSE(metal.HasInputNode(kRoughness)) << "it was connected before";
  // Nodes that were already connected do not get their open inputs filled along with the mesh, so
  // this needs a call of its own.
  metal.CreateDefaultInputNodes();
  EXPECT_EQ(metal.GetInputNode(kRoughness)->GetFloatInputValue(kValue), 0.15f);
}

TEST(NodeTypes, AreLookedUpByWhatTheyShare) {
  const SceneGraph graph;
  EXPECT_EQ(graph.GetInputInfo(kColor), graph.GetNodeInfo(NodeTypeId::kCoatedMaterial).inputs[0]);
  // Bool, int and float nodes all have a kValue, so a lookup by the id alone can answer for just
  // one of them.
  EXPECT_EQ(graph.GetParamInfo(ParamId::kValue).GetType().name, "Bool");
  EXPECT_EQ(graph.GetNodeTypeIdsForInputType(InputTypeId::kRenderMethod).size(), 13);
  EXPECT_EQ(graph.GetNodeInfo(NodeTypeId::kAmbientOcclusion).GetGuiIndex(kResolution), 2);
  EXPECT_EQ(graph.GetNodeInfo(NodeTypeId::kNoFakeGi).GetOutputType().name, "Fake GI Mode Output");
  EXPECT_EQ(ToNodeTypeId("kworldcoordinates"), NodeTypeId::kFloat);
  EXPECT_STREQ(ToString(kZRotation), "kZRotation");
}

TEST(Transformation, TakesItsStepsInTheOrderNamedAndShearsLast) {
  const struct {
    std::string order, rotation_order;
    float x_rotation, shear;
    // The point (1, 0, 0) shows the order. With scale, rotate, translate it goes to (2, 0, 0), (0,
    // 2, 0) and (1, 2, 0). With scale, translate, rotate it goes to (2, 0, 0), (3, 0, 0) and (0,
    // 3, 0). In the last case the origin is first moved to x = 1, and the shear then adds 0.5 * 1
    // to y, which shows that it comes after the translation.
    cgmath::Point3f from, to;
  } cases[] = {
      {"Scale/Rotate/Translate", "", 0, 0, {1, 0, 0}, {1, 2, 0}},
      {"Scale/Translate/Rotate", "", 0, 0, {1, 0, 0}, {0, 3, 0}},
      {"Rotate/Scale/Translate", "", 0, 0, {1, 0, 0}, {1, 1, 0}},
      {"Rotate/Translate/Scale", "", 0, 0, {1, 0, 0}, {2, 1, 0}},
      {"Translate/Rotate/Scale", "", 0, 0, {1, 0, 0}, {0, 2, 0}},
      {"Translate/Scale/Rotate", "", 0, 0, {1, 0, 0}, {0, 4, 0}},
      {"", "X/Y/Z", 90, 0, {0, 1, 0}, {1, 0, 1}},
      {"", "Z/Y/X", 90, 0, {0, 1, 0}, {0, 0, 0}},
      {"", "", 0, 0.5f, {0, 0, 0}, {1, 0.5f, 0}},
  };
  for (const auto& [order, rotation_order, x_rotation, shear, from, to] : cases) {
    SceneGraph graph;
    Node& node = *graph.MakeNode(NodeTypeId::kComposite3dTransformation, "");
    const auto set = [&](InputId id, const auto& value) {
      NodeCreateUtils::CreateAndConnectValueNode(node, id, value);
    };
    set(kTransformationOrder, order);
    set(kRotationOrder, rotation_order);
    set(kScale, Tuple3<float>{2, 1, 1});
    set(kXRotation, x_rotation);
    set(kZRotation, 90.0f);
    set(kTranslate, Tuple3<float>{1, 0, 0});
    set(kShear, Tuple3<float>{0, shear, 0});

    // The tolerance is needed because a rotation by 90 degrees is not exact in floats.
    EXPECT_LT(Length(TransformPoint(CalcAffine3dValue(node), from) - to), 1e-5f) << order << rotation_order;
  }
}

TEST(Transformation, OfAPlaneIsComposedAlike) {
  SceneGraph graph;
  Node& node = *graph.MakeNode(NodeTypeId::kComposite2dTransformation, "");
  // The third components, both 7, must have no effect in the plane.
  NodeCreateUtils::CreateAndConnectValueNode(node, kScale, Tuple3<float>{2, 1, 7});
  NodeCreateUtils::CreateAndConnectValueNode(node, kRotation, 90.0f);
  NodeCreateUtils::CreateAndConnectValueNode(node, kTranslate, Tuple3<float>{0, 2, 7});
  NodeCreateUtils::CreateAndConnectValueNode(node, kShear, 0.5f);

  // Scaling and rotating take (x, y) to (-y, 2x), and translating to (-y, 2x + 2). The shear adds
  // half of the new y to x, which gives (x - y + 1, 2x + 2), the six numbers expected below.
  const auto [m00, m01, m10, m11, tx, ty] = CalcAffine2dValue(node);
  EXPECT_THAT((std::array{m00, m01, m10, m11, tx, ty}),
              testing::Pointwise(testing::FloatNear(1e-5f), std::array<float, 6>{1, -1, 2, 0, 1, 2}));
}

}  // namespace
}  // namespace scenegraph

/*
 * Builds the descriptions of the nodes that stand for a constant: a bool, a color, a float, an int
 * and a string, plus a test node with a wide mix of params and inputs. Each entry pairs a node
 * type with its output type. The five constants take no inputs and carry their content in one
 * param, kValue, while the test node has twelve params and eleven inputs. The code holds no state
 * and evaluates nothing, so whoever calls it gets a fresh list that can be changed freely.
 */
#include "node-types/NodeTypes.h"
#include "node-types/Rows.h"

namespace scenegraph {

// The `using enum` below is what lets the inputs of the test node be written as bare names such as
// kTestBool1. Names like kBool, kFloat and kInt stay qualified because NodeTypeId, InputTypeId and
// ParamTypeId each have their own, and a mix-up between them should fail to compile. The output
// type need not mirror the type of the param: Color puts out InputTypeId::kColor, yet its kValue
// is declared as ParamTypeId::kFloat.
std::vector<NodeInfo> MakeValueNodeInfos() {
  using enum InputId;
  // Designated initializers must keep the order in which NodeInfo declares its fields, and a field
  // left out, such as .inputs on the five constants, takes its default. In the test node most
  // sockets name the node type that goes with them, so a kBool input comes with NodeTypeId::kBool;
  // the dynamic one passes std::nullopt instead. The two constrained inputs use Int3 and Float3,
  // and their first values lie inside the pair that follows: 10 within -100 to 100, 0.5 within -10
  // to 10.
  return {
      {
          .type = NodeTypeId::kBool,
          .name = "Bool",
          .description = "Boolean (true/false) value.",
          .output = InputTypeId::kBool,
          .params = {{ParamId::kValue, "Value", ParamTypeId::kBool, kSingle, "Boolean value."}},
      },
      {
          .type = NodeTypeId::kColor,
          .name = "Color",
          .description = "Color value.",
          .output = InputTypeId::kColor,
          .params = {{ParamId::kValue, "Value", ParamTypeId::kFloat, kSingle,
                      "RGB floating point values in range [0, 1]."}},
      },
      {
          .type = NodeTypeId::kFloat,
          .name = "Float",
          .description = "Floating point value.",
          .output = InputTypeId::kFloat,
          .params = {{ParamId::kValue, "Value", ParamTypeId::kFloat, kSingle, "Floating point value."}},
      },
      {
          .type = NodeTypeId::kInt,
          .name = "Int",
          .description = "Integer value.",
          .output = InputTypeId::kInt,
          .params = {{ParamId::kValue, "Value", ParamTypeId::kInt, kSingle, "Integer value."}},
      },
      {
          .type = NodeTypeId::kString,
          .name = "String",
          .description = "String value.",
          .output = InputTypeId::kString,
          .params = {{ParamId::kValue, "Value", ParamTypeId::kString, kSingle, "String value."}},
      },
      {
          .type = NodeTypeId::kTest,
          .name = "Test",
          .description = "Frankenstein test node.",
          .output = InputTypeId::kBool,
          .params =
              {
                  {ParamId::kTestFloat, "Test Float", ParamTypeId::kFloat, kSingle, "Test float value."},
                  {ParamId::kTestFloatArray, "Test Float Array", ParamTypeId::kFloat, kArray,
                   "Test float array value."},
                  {ParamId::kTestString, "Test String", ParamTypeId::kString, kSingle, "Test string value."},
                  {ParamId::kTestStringArray, "Test String Array", ParamTypeId::kString, kArray,
                   "Test string array value."},
                  {ParamId::kTestInt, "Test Int", ParamTypeId::kInt, kSingle, "Test int value."},
                  {ParamId::kTestIntArray, "Test Int Array", ParamTypeId::kInt, kArray, "Test int array value."},
                  {ParamId::kTestBoolArray, "Test Bool Array", ParamTypeId::kBool, kArray, "Test bool array value."},
                  {ParamId::kTestByteArray, "Test Byte Array", ParamTypeId::kByte, kArray, "Test byte array value."},
                  {ParamId::kTestAffine3dArray, "Test Affine3d Array", ParamTypeId::kAffine3d, kArray,
                   "Test affine3d array value."},
                  {ParamId::kTestAffine3d, "Test Affine3d", ParamTypeId::kAffine3d, kSingle, "Test affine 3d value."},
                  {ParamId::kTestAffine2d, "Test Affine2d", ParamTypeId::kAffine2d, kSingle, "Test affine 2d value."},
                  {ParamId::kTestPath, "Test Path", ParamTypeId::kPath, kSingle, "Test path value."},
              },
          .inputs =
              {
                  Socket(kTestBool1, "Test Bool 1", InputTypeId::kBool, NodeTypeId::kBool, "Test bool input 1."),
                  Socket(kTestBool2, "Test Bool 2", InputTypeId::kBool, NodeTypeId::kBool, "Test bool input 2."),
                  Int3(kTestIntConstraint, "Test Int Constraint", {10, 10, 10}, {-100, 100},
                       "Test integer with constraint."),
                  Socket(kTestIntNoConstraint, "Test Int No Constraint", InputTypeId::kInt, NodeTypeId::kInt,
                         "Test integer with no constraint."),
                  Float3(kTestFloatConstraint, "Test Float Constraint", {0.5f, 0.5f, 0.5f}, {-10, 10},
                         "Test float with constraint."),
                  Socket(kTestFloatNoConstraint, "Test Float No Constraint", InputTypeId::kFloat, NodeTypeId::kFloat,
                         "Test float with no constraint."),
                  Socket(kTestString1, "Test String 1", InputTypeId::kString, NodeTypeId::kString,
                         "Test string input 1."),
                  Socket(kTestString2, "Test String 2", InputTypeId::kString, NodeTypeId::kString,
                         "Test string input 2."),
                  Socket(kTestBoolDynamic, "Test Bool Dynamic", InputTypeId::kBool, std::nullopt,
                         "Test bool dynamic input.")
                      .Dynamic(),
                  Socket(kTestTransform3d, "Test Transform 3d", InputTypeId::kTransform3d,
                         NodeTypeId::kRaw3dTransformation, "Static 3d transform input."),
                  Socket(kTestTransform2d, "Test Transform 2d", InputTypeId::kTransform2d,
                         NodeTypeId::kRaw2dTransformation, "Static 2d transform input."),
              },
      },
  };
}

}  // namespace scenegraph

/*
 * Builds a MathNode from up to three operands, as many as the name tables hold. Numbers are set by
 * socket name and outputs linked by input name, so both tables must keep the same order.
 */
#include "updater/materials/MathNodes.h"

#include <string_view>

namespace engine {

ccl::ShaderOutput* AddMath(ccl::ShaderGraph& graph, ccl::MathType type, std::initializer_list<Operand> operands) {
  constexpr std::string_view kValues[] = {"value1", "value2", "value3"};
  constexpr std::string_view kInputs[] = {"Value1", "Value2", "Value3"};

  auto* math = graph.create_node<ccl::MathNode>();
  math->set("math_type", type);
  std::size_t i = 0;
  for (const Operand& operand : operands) {
    if (operand.output) {
      graph.connect(operand.output, math->input(kInputs[i]));
    } else {
      math->set(kValues[i], operand.value);
    }
    ++i;
  }
  return math->output("Value");
}

}  // namespace engine

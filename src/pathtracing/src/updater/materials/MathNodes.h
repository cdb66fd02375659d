#pragma once

#include <initializer_list>

#include "scene/shader_nodes.h"

namespace engine {

// One input of a formula: a number, or what another node gives.
struct Operand {
  Operand(float value) : value(value) {}
  Operand(ccl::ShaderOutput* output) : output(output) {}

  float value = 0;
  ccl::ShaderOutput* output = nullptr;
};

// Adds the node of a formula and returns its result.
ccl::ShaderOutput* AddMath(ccl::ShaderGraph& graph, ccl::MathType type, std::initializer_list<Operand> operands);

}  // namespace engine

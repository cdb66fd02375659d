#pragma once

#include <cstdint>

#include "svm/program.h"

namespace ccl {

// Runs a part of a program over its registers. The compiler uses it to compute what is known beforehand.
void RunSteps(const std::uint16_t* code, const std::uint16_t* end, float* registers, const ShaderProgram& program,
              const ShadingPoint& point, ClosureList& closures);

}  // namespace ccl

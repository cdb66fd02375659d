/*
 * Turns the half floats embedded in the program into floats on the first call of GetWeights, and
 * gives out layers that point into that one array rather than own their numbers.
 */
#include "Weights.h"

#include <cstddef>
#include <cstdint>
#include <vector>

#include "Half.h"

// Half floats, put in place by the assembler.
asm(".pushsection .rodata\n"
    ".balign 2\n"
    "oidn_weights:\n"
    ".incbin \"" WEIGHTS_FILE
    "\"\n"
    "oidn_weights_end:\n"
    ".popsection\n");
extern "C" __attribute__((visibility("hidden"))) const std::uint16_t oidn_weights[], oidn_weights_end[];

namespace oidn {

Weights ArrangeWeights(const float* values) {
  Weights result;
  ForEachLayer(result, [&values](Layer& layer) {
    layer.weights = values;
    // The first layer, 3 x 3 from 32 to 32 channels, takes 9216 weights and then 32 biases.
    values += static_cast<std::ptrdiff_t>(layer.size) * layer.size * layer.in_channels * layer.out_channels;
    layer.bias = values;
    values += layer.out_channels;
  });
  return result;
}

const Weights& GetWeights() {
  static const std::vector<float> values = [] {
    std::vector<float> result;
    for (const std::uint16_t* half = oidn_weights; half != oidn_weights_end; ++half)
      result.push_back(HalfToFloat(*half));
    return result;
  }();
  // These pointers stay valid because the vector is static and doesn't change once it is filled.
  static const Weights weights = ArrangeWeights(values.data());
  return weights;
}

}  // namespace oidn

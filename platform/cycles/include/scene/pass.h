#pragma once

#include "graph/node.h"

namespace ccl {

enum {
  PASS_COMBINED = 1,
  PASS_AO = 4,
  PASS_POSITION = 33,
  PASS_NORMAL = 34,
  PASS_UV = 36,
  PASS_AOV_COLOR = 42,
  PASS_DENOISING_ALBEDO = 51,
};

// A picture besides the combined one. A colour AOV holds what the shaders' AOV outputs of the same name write.
class Pass : public Node {
 public:
  static const NodeType& node_type();
  Pass() : Node(node_type()) {}

  int pass_type = PASS_COMBINED;
};

}  // namespace ccl

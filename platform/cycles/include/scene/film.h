#pragma once

#include "graph/node.h"
#include "scene/pass.h"

namespace ccl {

enum { FILTER_BOX, FILTER_GAUSSIAN };

class Film : public Node {
 public:
  static const NodeType& node_type();
  Film() : Node(node_type()) {}

  int filter_type = FILTER_BOX;
  float filter_width = 1;  // pixels; a box of 1 doesn't filter
  int display_pass = PASS_COMBINED;
};

}  // namespace ccl

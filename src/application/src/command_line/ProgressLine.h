#pragma once

#include <cstdint>
#include <string>

#include "world/Forward.h"

namespace application {

// Tells on a terminal how far a render without a window has come. Standard output stays free for results.
class ProgressLine {
 public:
  ProgressLine();
  ~ProgressLine();

  void Update(const world::World& world);

 private:
  bool has_terminal_;
  std::uint64_t samples_ = 0;
  std::string text_;
};

}  // namespace application

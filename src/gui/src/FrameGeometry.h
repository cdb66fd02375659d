#pragma once

#include <cstddef>
#include <vector>

struct ImDrawData;

namespace gui {

// Remembers what a frame of the interface draws, to tell whether the next one looks different.
class FrameGeometry {
 public:
  // Takes the new frame. False when it draws the same with the same textures.
  bool Update(const ImDrawData& frame);

 private:
  std::vector<std::byte> bytes_;
  std::vector<std::byte> previous_;
};

}  // namespace gui

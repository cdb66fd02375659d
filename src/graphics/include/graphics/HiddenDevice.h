#pragma once

#include <memory>

namespace graphics {

// A GPU device without a window, for tests, benchmarks and machines without a screen. It lives on the thread that made
// it. Without OpenGL 4.5 it logs why and is not valid.
class HiddenDevice {
 public:
  HiddenDevice();
  ~HiddenDevice();

  bool IsValid() const;

 private:
  struct Context;

  std::unique_ptr<Context> context_;
};

}  // namespace graphics

#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace world {

// Context value: where the scatters put their copies, for the host to draw in its modelling view. `data` holds 32-bit
// floats, see scatter/ScatterSystem.h.
struct ScatterPreview {
  std::uint64_t version = 0;                // raised with every change
  std::shared_ptr<const std::string> data;  // null until the first one
};

}  // namespace world

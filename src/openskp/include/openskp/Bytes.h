#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace openskp {

using ByteBuffer = std::vector<std::uint8_t>;
using Bytes = std::span<const std::uint8_t>;

}  // namespace openskp

#pragma once

#include "util/UUID.h"

namespace gui {

// Component of a texture that is the normal map of a material.
struct NormalMapOwner {
  util::UUID owner;
};

}  // namespace gui

#pragma once

#include <vector>

#include "util/UUID.h"

namespace world {

// What an entity needs to be shown in another world. An id may stand in the lists more than once.
struct EntityDependencies {
  util::UUID id{0};
  std::vector<util::UUID> texture_ids;
  std::vector<util::UUID> image_ids;
};

}  // namespace world

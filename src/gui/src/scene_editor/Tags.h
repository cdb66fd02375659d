#pragma once

#include "world/Entity.h"

namespace gui {

// For what a page remembers about an entity, such as which of its panels are open.
template <class Tag>
void SetTag(world::Entity entity, bool present) {
  if (present) {
    entity.GetOrEmplace<Tag>();
  } else {
    entity.Remove<Tag>();
  }
}

}  // namespace gui

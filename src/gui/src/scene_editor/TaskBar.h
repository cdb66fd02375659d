#pragma once

#include "world/Forward.h"

namespace gui {

// A moving bar with the name of a job that still works for the entity. Returns whether there is one.
bool DrawInProgressTasks(world::ConstEntity entity);

}  // namespace gui

#pragma once

#include "world/Forward.h"

namespace gui {

// Turns the files that the user chose in the menus' dialogs into requests. Called in each frame.
void TakeFileDialogResults(world::World& world);

}  // namespace gui

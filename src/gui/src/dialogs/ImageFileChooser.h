#pragma once

#include <optional>

#include "util/UUID.h"
#include "world/Forward.h"

namespace gui {

// Lets the user choose the file of a texture, an image or the environment that asks for one (RequestImageOpenDialog).
class ImageFileChooser {
 public:
  // Called in each frame.
  void Update(world::World& world);

 private:
  std::optional<util::UUID> target_;  // of the open dialog
};

}  // namespace gui

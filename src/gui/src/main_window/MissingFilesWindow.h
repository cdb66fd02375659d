#pragma once

#include <optional>

#include "util/Path.h"
#include "world/Forward.h"

namespace gui {

// The "Missing Files" window: which image files the scene misses, what shows them, and a way to replace them.
class MissingFilesWindow {
 public:
  void Open() { open_ = true; }
  // Closes it, and forgets its place and size.
  void Reset();

  // Called in each frame.
  void Draw(world::World& world);

 private:
  void TakeReplacement(world::World& world);
  void DrawList(const world::World& world);

  bool open_ = false;
  std::optional<util::Path> replaced_;  // the missing file that the open file dialog is for
};

}  // namespace gui

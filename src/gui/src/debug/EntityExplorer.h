#pragma once

#include <imgui.h>

#include <optional>

#include "util/UUID.h"
#include "world/Forward.h"

namespace gui {

// For developers: lists all entities, and opens an editor for one of them.
class EntityExplorer {
 public:
  // Clears `open` when the user closes the window.
  void Draw(world::World& world, bool& open);

 private:
  void DrawList(const world::World& world);
  void DrawEditor(world::World& world);

  ImGuiTextFilter filter_;
  std::optional<util::UUID> edited_;  // while the editor is open
};

}  // namespace gui

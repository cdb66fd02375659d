#pragma once

#include "world/World.h"
#include "world/rendering/Picking.h"

// What menus, shortcuts and the toolbar switch on and off alike.
namespace gui {

// Returns whether the flag is in the context now.
template <class Flag>
bool ToggleFlag(world::World& world) {
  if (world.ctx().erase<Flag>()) return false;
  world.ctx().emplace<Flag>();
  return true;
}

template <class Flag>
void SetFlag(world::World& world, bool on) {
  if (world.ctx().contains<Flag>() != on) ToggleFlag<Flag>(world);
}

// A window that is there while the flag is. `draw` clears its argument when the user closes it.
template <class Flag, class Draw>
void DrawWhileSet(world::World& world, const Draw& draw) {
  if (!world.ctx().contains<Flag>()) return;
  bool open = true;
  draw(open);
  SetFlag<Flag>(world, open);
}

inline void TogglePickMode(world::World& world, world::PickMode mode) {
  auto& current = world.ctx().get<world::PickMode>();
  current = current == mode ? world::PickMode::None : mode;
}

}  // namespace gui

#pragma once

#include "world/systems/ISystem.h"

namespace world {

// Marks an entity that changed since its consumers last looked. Set with `entity.MarkDirty()`.
struct Dirty {};

// Removes all marks once a frame; a mark that is set later in the frame is seen in the next one.
class ClearDirtyFlagsSystem : public ISystem {
 public:
  void OnInit(world::World&) override {}
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World&) override {}
};

}  // namespace world

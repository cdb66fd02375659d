#pragma once

#include "world/systems/ISystem.h"

namespace application {

// Holds the place of a system that isn't part of the program yet, so that the order of the others stands.
class EmptySystem final : public ISystem {
 public:
  void OnInit(world::World&) override {}
  void OnUpdate(world::World&) override {}
  void OnDestroy(world::World&) override {}
};

}  // namespace application

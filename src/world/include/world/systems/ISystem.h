#pragma once

#include "world/Forward.h"

// One behaviour of the running renderer. Systems know each other only through the world.
class ISystem {
 public:
  virtual ~ISystem() = default;

  virtual void OnInit(world::World& world) = 0;

  // The three phases of a frame.
  virtual void PreUpdate(world::World&) {}
  virtual void OnUpdate(world::World& world) = 0;
  virtual void PostUpdate(world::World&) {}

  virtual void OnDestroy(world::World& world) = 0;
};

#pragma once

#include "world/systems/ISystem.h"

namespace materialpreview {

// Answers world::MaterialSaveRequest: renders a thumbnail in the background, writes a new pack into the user's library
// and has that reloaded. When the window closes, a save takes the thumbnail as it is and still writes the pack.
class MaterialSaveSystem final : public ISystem {
 public:
  explicit MaterialSaveSystem(int samples = 1024) : samples_(samples) {}

  void OnInit(world::World&) override {}
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World&) override {}

 private:
  int samples_;
};

}  // namespace materialpreview

#pragma once

#include <memory>

#include "world/systems/ISystem.h"

namespace postprocessing {

// Adds the glow and the star of a lens to the RawResult and publishes the sum as BloomGlareResult.
class BloomAndGlareSystem final : public ISystem {
 public:
  BloomAndGlareSystem();
  ~BloomAndGlareSystem() override;

  void OnInit(world::World& world) override;
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World& world) override;

 private:
  struct State;

  std::unique_ptr<State> state_;  // empty without a GPU device
};

}  // namespace postprocessing

#pragma once

#include <memory>

#include "world/systems/ISystem.h"

namespace postprocessing {

// Meters the RawResult as a camera does and publishes the AutoExposureResult, which then replaces the manual exposure.
class AutoExposureSystem final : public ISystem {
 public:
  AutoExposureSystem();
  ~AutoExposureSystem() override;

  void OnInit(world::World& world) override;
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World& world) override;

 private:
  struct State;

  std::unique_ptr<State> state_;  // empty without a GPU device
};

}  // namespace postprocessing

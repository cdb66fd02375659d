#pragma once

#include <memory>

#include "world/systems/ISystem.h"

namespace postprocessing {

// Last stage of the post-processing chain: turns linear light into an 8-bit picture for displays. Reads the
// BloomGlareResult, or the RawResult when there is none, and publishes the ToneMappedResult.
class ToneMapSystem final : public ISystem {
 public:
  ToneMapSystem();
  ~ToneMapSystem() override;

  void OnInit(world::World& world) override;
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World& world) override;

 private:
  struct State;

  std::unique_ptr<State> state_;  // empty without a GPU device
};

}  // namespace postprocessing

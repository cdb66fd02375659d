#pragma once

#include <memory>

#include "world/systems/ISystem.h"

namespace postprocessing {

// Brings the newest rendered frame to the GPU: from the DenoiseOutput into the RawResult.
class PathTraceResultUploadSystem final : public ISystem {
 public:
  PathTraceResultUploadSystem();
  ~PathTraceResultUploadSystem() override;

  void OnInit(world::World& world) override;
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World& world) override;

 private:
  struct State;

  std::unique_ptr<State> state_;  // empty without a GPU device
};

}  // namespace postprocessing

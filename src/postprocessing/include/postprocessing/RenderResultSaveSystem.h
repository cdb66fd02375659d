#pragma once

#include <memory>
#include <vector>

#include "util/Path.h"
#include "world/rendering/SaveRequests.h"
#include "world/systems/ISystem.h"

namespace graphics::sokol {
struct ImageReadback;
}

namespace postprocessing {

// Writes the picture to disk when a SaveExrResultRequest or a SavePngResultRequest asks for it. A successful save also
// serves an ExitAfterRenderRequest.
class RenderResultSaveSystem final : public ISystem {
 public:
  void OnInit(world::World&) override {}
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World& world) override;

 private:
  // Its pixels are on the way from the GPU.
  struct PendingPng {
    util::Path path;
    std::shared_ptr<world::SaveState> state;
    std::shared_ptr<const graphics::sokol::ImageReadback> readback;
  };

  void TakeRequests(world::World& world);
  void SavePngs(world::World& world);

  std::vector<PendingPng> pending_;  // in the order of the requests
};

}  // namespace postprocessing

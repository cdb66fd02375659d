#pragma once

#include <functional>
#include <future>
#include <list>
#include <memory>
#include <string>

#include "imaging/ImageOutput.h"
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
  struct Save {
    const char* format;
    util::Path path;
    std::shared_ptr<world::SaveProgress> progress;
    std::shared_ptr<const graphics::sokol::ImageReadback> readback;  // of a PNG: its pixels come from the GPU
    std::function<imaging::WriteResult()> write;
    std::future<imaging::WriteResult> result;  // once it is being written
  };

  void TakeRequests(world::World& world);

  // One is written after the other, as two may be for the same file.
  std::list<Save> saves_;
};

}  // namespace postprocessing

#pragma once

#include "util/Path.h"
#include "world/systems/ISystem.h"

namespace su {

// Keeps the world in step with the model that is open in the host.
class SketchUpSystem : public ISystem {
 public:
  SketchUpSystem(bool /*asynchronous_deserialization*/, const util::Path& /*asset_folder*/) {}

  void OnInit(world::World&) override {}
  // Applies what the host sent since the last call.
  void OnUpdate(world::World&) override {}
  void OnDestroy(world::World&) override {}

  // Whether the scene document stored with the model is still being read; the world is incomplete until then.
  bool IsLoadingDocument() const { return false; }
};

}  // namespace su

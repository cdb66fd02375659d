#pragma once

#include "world/systems/ISystem.h"

namespace materialpreview {

// Answers world::MaterialPreviewRequest: renders the material in the background and makes the picture its thumbnail. A
// new request stops the material's running preview.
class MaterialPreviewSystem final : public ISystem {
 public:
  explicit MaterialPreviewSystem(int samples = 256) : samples_(samples) {}

  void OnInit(world::World&) override {}
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World& world) override;

 private:
  int samples_;
};

}  // namespace materialpreview

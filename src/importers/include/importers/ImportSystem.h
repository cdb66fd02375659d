#pragma once

#include "world/systems/ISystem.h"

namespace importer {

// Adds the scene of a file to the world when somebody asks for it (world::SceneImportRequest). The file is read in the
// background, into a world of its own.
class ImportSystem : public ISystem {
 public:
  void OnInit(world::World&) override {}
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World&) override {}
};

}  // namespace importer

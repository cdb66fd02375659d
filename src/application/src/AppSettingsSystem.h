#pragma once

#include "world/systems/ISystem.h"

namespace config {
struct AppSettings;
}

namespace application {

// Loads the user's settings into the world's context at the start of a run, and writes them back on request.
class AppSettingsSystem final : public ISystem {
 public:
  void OnInit(world::World& world) override;
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World&) override {}

  const config::AppSettings& GetAppSettings() const;  // after OnInit

 private:
  const world::World* world_ = nullptr;
};

}  // namespace application

#pragma once

#include "config/AppSettings.h"
#include "world/systems/ISystem.h"

namespace application {

// Loads the user's settings into the world's context at the start of a run, and writes them back on request.
class AppSettingsSystem final : public ISystem {
 public:
  void OnInit(world::World& world) override;
  void OnUpdate(world::World& world) override;
  // The interface ends before and may have left a request.
  void OnDestroy(world::World& world) override;

  const config::AppSettings& GetAppSettings() const;  // after OnInit

 private:
  void SaveOnRequest(world::World& world);

  const world::World* world_ = nullptr;
  config::AppSettings stored_;  // as last read or written
};

}  // namespace application

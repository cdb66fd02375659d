#pragma once

#include "AppSystems.h"
#include "world/World.h"

namespace application {

// One run of the renderer: its scene and everything that works on it.
struct AppWorld {
  AppWorld(const config::HostAppDescriptor& host, const util::Path& installation_dir, const CommandLineOptions& options)
      : systems(world, host, installation_dir, options) {}

  world::World world;
  AppSystems systems;
  int exit_code = 0;  // as asked for by a system
};

}  // namespace application

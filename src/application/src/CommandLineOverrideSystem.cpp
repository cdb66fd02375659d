/*
 * Applies the overrides to the scene once, in the first update that finds both a camera and render
 * method data.
 */
#include "CommandLineOverrideSystem.h"

#include <spdlog/spdlog.h>

#include "ApplyCliOverrides.h"
#include "world/World.h"

namespace application {

void CommandLineOverrideSystem::OnUpdate(world::World& world) {
  if (applied_ || world.view<world::Camera>().empty() || world.view<world::RenderMethodData>().empty()) return;

  // Set first, so that overrides that throw aren't tried again in each frame.
  applied_ = true;
  ApplyJsonOverride(world);
  ApplyCliOverrides(options_, world);
}

void CommandLineOverrideSystem::ApplyJsonOverride(world::World&) const {}

}  // namespace application

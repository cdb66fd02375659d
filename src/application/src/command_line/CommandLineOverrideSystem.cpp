/*
 * Checks in each update whether there is a camera and a render method, and then does its work a
 * single time. A document that can't be read or applied is logged and doesn't stop the run,
 * whereas a failed dump asks the application to exit with a failure code.
 */
#include "command_line/CommandLineOverrideSystem.h"

#include <spdlog/spdlog.h>

#include <exception>
#include <nlohmann/json.hpp>

#include "command_line/ApplyCliOverrides.h"
#include "command_line/JsonOverride.h"
#include "command_line/SceneDump.h"
#include "util/Files.h"
#include "util/ParseJson.h"
#include "world/World.h"
#include "world/app/AppRequests.h"

namespace application {

void CommandLineOverrideSystem::OnUpdate(world::World& world) {
  if (applied_ || world.view<world::Camera>().empty() || world.view<world::RenderMethodData>().empty()) return;

  // Set before the work, so that a failure isn't repeated in every later update.
  applied_ = true;
  ApplyJsonOverride(world);
  ApplyCliOverrides(options_, world);
  if (!options_.dump_scene) return;

  if (!PrintScene(world)) {
    spdlog::error("The scene dump could not be written to the standard output.");
    world.ctx().emplace<world::ExitAppRequest>(EXIT_FAILURE);
    return;
  }
  world.ctx().emplace<world::ExitAppRequest>();
  spdlog::info("Scene dump complete, requesting exit.");
}

void CommandLineOverrideSystem::ApplyJsonOverride(world::World& world) const {
  if (!options_.json_override) return;

  const auto text = util::ReadFile(*options_.json_override);
  if (!text) return spdlog::error("Failed to open override file: {}", *options_.json_override);

  // The single settings still count when the document doesn't.
  try {
    // May throw halfway through. What was applied before that stays in the world.
    ApplyJsonOverrideDocument(world, util::ParseJson(*text));
    spdlog::info("Applied JSON override file: {}", *options_.json_override);
  } catch (const std::exception& error) {
    spdlog::error("Failed to parse override JSON: {}", error.what());
  }
}

}  // namespace application

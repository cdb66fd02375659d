/*
 * Gives importers the default entities for a scene and a common way to report a failure.
 */
#include "importers/Importer.h"

#include <spdlog/spdlog.h>

#include "world/World.h"
#include "world/rendering/PostProcessing.h"
#include "world/rendering/RenderMethod.h"
#include "world/scene/Environment.h"

namespace importer {

void CreateSceneDefaults(world::World& world) {
  world::CreateEnvironmentEntity(world, world::MakeDefaultEnvironment());
  world::CreateRenderMethodEntity(world, {});
  world::CreateToneMappingEntity(world, {});
}

bool ReportFailure(const util::Path& path, const std::string& cause, world::World& world) {
  spdlog::error("Failed to load scene '{}': {}", path, cause);
  // Replaces an earlier cause, so the last one reported is what the user gets to read.
  world.ctx().insert_or_assign(ImportFailure{cause});
  return false;
}

}  // namespace importer

#include "importers/Importer.h"

#include <spdlog/spdlog.h>

#include "world/World.h"

namespace importer {

bool ReportFailure(const util::Path& path, const std::string& cause, world::World& world) {
  spdlog::error("Failed to load scene '{}': {}", path, cause);
  world.ctx().insert_or_assign(ImportFailure{cause});
  return false;
}

}  // namespace importer

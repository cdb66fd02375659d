#pragma once

#include <string>

#include "util/Path.h"
#include "world/Forward.h"

namespace importer {

// Reads scene files of one family of formats.
class Importer {
 public:
  virtual ~Importer() = default;

  // Adds the file's entities to the world. A camera and a render method must be among them: the settings of the command
  // line wait for both. False, after ReportFailure, when the file holds no scene; may throw.
  // Runs on a worker thread, with a world that nobody else uses.
  virtual bool LoadFromFile(const util::Path& path, world::World& world) const = 0;
};

// The environment, the render method and the tone mapping of a scene whose file has none.
void CreateSceneDefaults(world::World& world);

// Context value of the world that an importer could not fill.
struct ImportFailure {
  std::string cause;
};

// Tells the log and whoever asked for the import why there is no scene. Returns false.
bool ReportFailure(const util::Path& path, const std::string& cause, world::World& world);

}  // namespace importer

#pragma once

#include "util/Path.h"
#include "world/Forward.h"

namespace importer {

// Reads scene files of one family of formats.
class Importer {
 public:
  virtual ~Importer() = default;

  // Adds the file's entities to the world. False, with the cause in the log, when the file holds no scene; may throw.
  // Runs on a worker thread, with a world that nobody else uses.
  virtual bool LoadFromFile(const util::Path& path, world::World& world) const = 0;
};

}  // namespace importer

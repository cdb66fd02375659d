#pragma once

#include <memory>
#include <string>

#include "util/Path.h"
#include "world/Forward.h"

namespace imaging {
class AggregateImageCache;
}

namespace world {

// The scene document: everything of a scene but its geometry, as the text that is stored inside the host's model.
struct SketchUpSerializer {
  // Images inside the model's folder are written relative to it.
  static std::string Serialize(const World& world);

  // Adds the entities of a document to the world; LoadImages then reads their pixels. `path` is the model's file or its
  // folder. False, with a line in the log and the world as it was, when the text is no scene.
  static bool Deserialize(const std::string& json, const util::Path& path,
                          const std::shared_ptr<imaging::AggregateImageCache>& image_cache, World& world);
};

}  // namespace world

#pragma once

#include <memory>
#include <string>

#include "util/Path.h"
#include "world/Forward.h"
#include "world/images/ImagePaths.h"

namespace imaging {
class AggregateImageCache;
}

namespace world {

// Reads the documents of the first versions, which held trees of nodes instead of entities: a single material, whose
// images lie in the folder `path`, or a scene, whose images lie beside the file `path`. With kFolder, `path` is the
// absolute folder of either kind. False, and nothing changes, for any other text and, with a line in the log, for a
// faulty one.
bool LegacyDeserialize(const std::string& text, const util::Path& path, ImageScope scope,
                       const std::shared_ptr<imaging::AggregateImageCache>& image_cache, World& world);

}  // namespace world

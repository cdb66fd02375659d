#pragma once

#include <memory>
#include <string>

#include "util/Path.h"
#include "world/Forward.h"

namespace imaging {
class AggregateImageCache;
}

namespace world {

// Reads the documents of the first versions, which held trees of nodes instead of entities. False, and nothing changes,
// for any other text; as yet that is every text.
bool LegacyDeserialize(const std::string& text, const util::Path& path,
                       const std::shared_ptr<imaging::AggregateImageCache>& image_cache, World& world);

}  // namespace world

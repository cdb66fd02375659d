#pragma once

#include "world/Forward.h"

namespace imaging {
class AggregateImageCache;
}

namespace gui {

// For developers: what the image caches, the materials and the interface hold. Clears `open` when the user closes it.
void DrawImageExplorer(const world::World& world, const imaging::AggregateImageCache& images, bool& open);

}  // namespace gui

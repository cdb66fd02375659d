#pragma once

#include "world/Forward.h"
#include "world/rendering/PostProcessingResults.h"

namespace application {

// The picture, if nothing more will be done to it: it has all samples, is denoised and rightly exposed. Null otherwise.
const world::ToneMappedResult* FindFinishedPicture(const world::World& world);

}  // namespace application

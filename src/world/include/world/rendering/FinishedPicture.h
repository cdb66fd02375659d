#pragma once

#include "world/Forward.h"
#include "world/rendering/PostProcessingResults.h"

namespace world {

// The picture, if nothing more will be done to it: it has all samples, is denoised and rightly exposed. Null otherwise.
const ToneMappedResult* FindFinishedPicture(const World& world);

bool IsImporting(const World& world);

// Whether the frame shows the whole scene, as it is now.
bool IsUpToDate(const World& world, const PathTraceOutputStats& frame);

}  // namespace world

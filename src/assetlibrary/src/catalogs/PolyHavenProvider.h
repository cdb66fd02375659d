#pragma once

#include <stop_token>
#include <vector>

#include "assetlibrary/Asset.h"
#include "config/PolyHaven.h"

namespace asslib {

// The HDRIs and textures of the Poly Haven catalogue, whose files will lie below `folder`. Asks the web service, and
// throws when that fails or an entry has a value of the wrong type.
std::vector<AssetPtr> ListPolyHavenAssets(const config::PolyHavenSettings& settings, const util::Path& folder,
                                          std::stop_token stop);

}  // namespace asslib

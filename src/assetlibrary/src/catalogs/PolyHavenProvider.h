#pragma once

#include <nlohmann/json_fwd.hpp>
#include <vector>

#include "assetlibrary/Asset.h"
#include "config/PolyHaven.h"

namespace asslib {

// The HDRIs and textures of the Poly Haven catalogue, in the formats of the settings. Throws when an entry has a value
// of the wrong type.
std::vector<AssetPtr> MakePolyHavenAssets(const nlohmann::json& catalog, const config::PolyHavenSettings& settings);

}  // namespace asslib

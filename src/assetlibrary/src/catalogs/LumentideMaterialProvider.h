#pragma once

#include <optional>
#include <stop_token>
#include <vector>

#include "assetlibrary/Asset.h"

namespace asslib {

// The product's own materials: packs that are downloaded into `folder` when they are first used. Asks the web service;
// when that fails there is nothing, and the log says why.
std::optional<std::vector<AssetPtr>> ListLumentideMaterials(const util::Path& folder, std::stop_token stop);

}  // namespace asslib

#pragma once

#include <stop_token>
#include <vector>

#include "assetlibrary/materialpack/MaterialPackAsset.h"

// The user's own library: the archives in the user asset folder, each unpacked into the asset cache. Any thread may
// call these.
namespace asslib {

// The folder in the cache below which packs are unpacked.
util::Path CreateUnpackRoot();

// A pack that can't be read is logged and passed over.
std::vector<AssetPtr> ListUserPacks(std::stop_token stop);

// Copies a pack into the library. Null, with a line in the log and the library as it was, when one of its name is there
// already or it is no pack.
MaterialPackAsset::Ptr ImportUserPack(const util::Path& source);

}  // namespace asslib

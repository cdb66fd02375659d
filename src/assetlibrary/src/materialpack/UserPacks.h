#pragma once

#include <functional>
#include <set>
#include <stop_token>
#include <string>
#include <vector>

#include "assetlibrary/materialpack/MaterialPackAsset.h"

// The user's own library: the archives in the user asset folder, each unpacked into the asset cache. Any thread may
// call these.
namespace asslib {

// The folder in the cache below which packs are unpacked.
util::Path CreateUnpackRoot();

// A pack that can't be read is logged and passed over.
std::vector<AssetPtr> ListUserPacks(std::stop_token stop);

struct ImportedPacks {
  std::vector<MaterialPackAsset::Ptr> packs;
  std::vector<std::string> errors;  // for the user
};

// Copies packs into the library, and those out of archives that were exported with several. The library stays without
// what is no pack, what it has already, and what has the file name of another one. `report` hears what part is done.
ImportedPacks ImportUserPacks(const std::vector<util::Path>& sources, std::stop_token stop,
                              const std::function<void(float done)>& report);

// Deletes all archives of these packs: the user's folder may hold copies, of which only one is listed.
void DeleteUserPacks(const std::set<std::string>& ids);

}  // namespace asslib

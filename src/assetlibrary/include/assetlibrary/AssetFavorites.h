#pragma once

#include <cstddef>
#include <map>
#include <set>
#include <string>

#include "assetlibrary/Asset.h"

namespace asslib {

// The assets that the user has starred. They are known by name and id, whichever reload made them.
class AssetFavorites {
 public:
  void AddFavorite(const AssetPtr& asset) { favorites_[asset->GetType()].insert(asset); }
  void RemoveFavorite(const AssetPtr& asset) { favorites_[asset->GetType()].erase(asset); }

  bool IsFavorite(const AssetPtr& asset) const { return GetFavorites(asset->GetType()).contains(asset); }
  std::size_t GetCount(AssetType type) const { return GetFavorites(type).size(); }
  const AssetSet& GetFavorites(AssetType type) const;
  // Of all kinds.
  std::set<std::string> GetFavoriteIds() const;

 private:
  std::map<AssetType, AssetSet> favorites_;
};

}  // namespace asslib

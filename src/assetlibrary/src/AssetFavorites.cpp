/*
 * Answers which assets are favorites, either the assets of one type or the ids of all types
 * together.
 */
#include "assetlibrary/AssetFavorites.h"

#include "FindOrEmpty.h"

namespace asslib {

const AssetSet& AssetFavorites::GetFavorites(AssetType type) const { return FindOrEmpty(favorites_, type); }

std::set<std::string> AssetFavorites::GetFavoriteIds() const {
  std::set<std::string> ids;
  for (const auto& [type, assets] : favorites_) {
    for (const AssetPtr& asset : assets) ids.insert(asset->GetId());
  }
  return ids;
}

}  // namespace asslib

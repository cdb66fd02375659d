#pragma once

#include <cstddef>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <utility>

#include "assetlibrary/Asset.h"

namespace asslib {

// The assets by kind, source, category and tag. What isn't there is answered with an empty set, and every set stays
// valid until the index changes.
class AssetIndex {
 public:
  using Names = std::set<std::string>;
  using Source = std::optional<std::string>;  // nothing for all sources

  // Of two with one id the first stays.
  void AddAsset(const AssetPtr& asset);
  // Removes the one that has this id.
  void RemoveAsset(const AssetPtr& asset);

  std::size_t GetAssetCount() const { return assets_by_id_.size(); }
  std::size_t GetAssetCount(AssetType type) const { return GetAssets(type).size(); }

  const AssetSet& GetAssets(AssetType type, const Source& source = {}) const;
  const Names& GetSources(AssetType type) const;
  const Names& GetCategories(AssetType type, const Source& source = {}) const;
  const Names& GetTags(AssetType type, const Source& source = {}) const;
  const AssetSet& GetAssetsForCategory(AssetType type, const std::string& category, const Source& source = {}) const;
  const AssetSet& GetAssetsForTag(AssetType type, const std::string& tag, const Source& source = {}) const;

  bool HasAsset(const std::string& id) const { return assets_by_id_.contains(id); }
  // Null when there is none.
  AssetPtr GetAsset(const std::string& id) const;

 private:
  // Categories or tags. A name is there as long as an asset has it.
  struct Labels {
    Names names;
    std::map<std::string, AssetSet> assets;

    void Add(const AssetPtr& asset, const Names& labels);
    void Remove(const AssetPtr& asset, const Names& labels);
  };

  struct Group {
    AssetSet assets;
    Labels categories;
    Labels tags;

    void Add(const AssetPtr& asset);
    void Remove(const AssetPtr& asset);
  };

  const Group& FindGroup(AssetType type, const Source& source) const;

  std::unordered_map<std::string, AssetPtr> assets_by_id_;
  std::map<std::pair<AssetType, Source>, Group> groups_;
  std::map<AssetType, Names> sources_;
};

}  // namespace asslib

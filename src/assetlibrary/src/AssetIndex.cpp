/*
 * Keeps assets findable by id, type, source, category and tag. An asset is entered in two groups,
 * one for its type over all sources and one for its type and its source, so a query picks one
 * group and needs no filtering by source. The sets and names are handed out as references into the
 * maps, or to a lasting empty value when nothing is found. A later removal can end what such a
 * reference points to.
 */
#include "assetlibrary/AssetIndex.h"

#include <spdlog/spdlog.h>

#include "FindOrEmpty.h"

namespace asslib {

void AssetIndex::Labels::Add(const AssetPtr& asset, const Names& labels) {
  for (const std::string& label : labels) {
    names.insert(label);
    assets[label].insert(asset);
  }
}

void AssetIndex::Labels::Remove(const AssetPtr& asset, const Names& labels) {
  for (const std::string& label : labels) {
    AssetSet& labelled = assets[label];
    labelled.erase(asset);
    // A label goes with its last asset, so `names` lists only what some asset still carries.
    if (!labelled.empty()) continue;
    // This ends the set that `labelled` refers to, which must not be used afterwards.
    assets.erase(label);
    names.erase(label);
  }
}

void AssetIndex::Group::Add(const AssetPtr& asset) {
  categories.Add(asset, asset->GetCategories());
  tags.Add(asset, asset->GetTags());
  assets.insert(asset);
}

void AssetIndex::Group::Remove(const AssetPtr& asset) {
  categories.Remove(asset, asset->GetCategories());
  tags.Remove(asset, asset->GetTags());
  assets.erase(asset);
}

void AssetIndex::AddAsset(const AssetPtr& asset) {
  // The first asset with an id stays. A second one is logged and enters no group.
  if (!assets_by_id_.emplace(asset->GetId(), asset).second) {
    spdlog::error("Adding duplicate asset: {}", asset->GetName());
    return;
  }
  const AssetType type = asset->GetType();
  const std::string source = asset->GetSource();
  // The group without a source holds the assets of all sources.
  groups_[{type, std::nullopt}].Add(asset);
  groups_[{type, source}].Add(asset);
  sources_[type].insert(source);
}

void AssetIndex::RemoveAsset(const AssetPtr& asset) {
  // The caller's may be that of an earlier reload, with another name or other tags.
  const AssetPtr stored = GetAsset(asset->GetId());
  if (!stored) return;

  const AssetType type = stored->GetType();
  const std::string source = stored->GetSource();
  groups_[{type, std::nullopt}].Remove(stored);
  Group& of_source = groups_[{type, source}];
  of_source.Remove(stored);
  // When the last asset of a source goes, the source leaves the list as well. The group over all
  // sources stays, even when it is empty.
  if (of_source.assets.empty()) {
    groups_.erase({type, source});
    sources_[type].erase(source);
  }
  // `stored` shares ownership, so the asset and its id outlive the entry that is erased here.
  assets_by_id_.erase(stored->GetId());
}

const AssetSet& AssetIndex::GetAssets(AssetType type, const Source& source) const {
  return FindGroup(type, source).assets;
}

const AssetIndex::Names& AssetIndex::GetSources(AssetType type) const { return FindOrEmpty(sources_, type); }

const AssetIndex::Names& AssetIndex::GetCategories(AssetType type, const Source& source) const {
  return FindGroup(type, source).categories.names;
}

const AssetIndex::Names& AssetIndex::GetTags(AssetType type, const Source& source) const {
  return FindGroup(type, source).tags.names;
}

const AssetSet& AssetIndex::GetAssetsForCategory(AssetType type, const std::string& category,
                                                 const Source& source) const {
  return FindOrEmpty(FindGroup(type, source).categories.assets, category);
}

const AssetSet& AssetIndex::GetAssetsForTag(AssetType type, const std::string& tag, const Source& source) const {
  return FindOrEmpty(FindGroup(type, source).tags.assets, tag);
}

// An unknown id gives a null pointer.
AssetPtr AssetIndex::GetAsset(const std::string& id) const { return FindOrEmpty(assets_by_id_, id); }

const AssetIndex::Group& AssetIndex::FindGroup(AssetType type, const Source& source) const {
  return FindOrEmpty(groups_, {type, source});
}

}  // namespace asslib

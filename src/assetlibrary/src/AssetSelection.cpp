/*
 * Applies clicks and deletions to the selected materials, and fits the filters to what the index
 * holds. The selection is an unordered set of pointers, so a range takes its order from the list
 * that is shown. Deletion goes by id instead, since the same material can be another object after
 * a reload.
 */
#include "assetlibrary/AssetSelection.h"

#include <algorithm>

#include "assetlibrary/materialpack/MaterialPackAsset.h"

namespace asslib {

namespace {

void ValidateFilter(const AssetIndex::Names& known, bool& all, std::optional<std::string>& chosen) {
  // A filter that isn't set to all needs a choice that is known. Without one it falls back to all.
  if (all || (chosen && known.contains(*chosen))) return;
  all = true;
  chosen.reset();
}

void SelectRange(MaterialSelection& selection, const std::vector<AssetPtr>& shown, std::size_t clicked) {
  const auto first =
      std::ranges::find_if(shown, [&](const AssetPtr& asset) { return selection.assets.contains(asset); });
  // If none of the shown assets is selected, the range is just the clicked one.
  const std::size_t anchor = first == shown.end() ? clicked : static_cast<std::size_t>(first - shown.begin());
  // The anchor has to be found before this, since it comes from the old selection.
  selection.assets.clear();
  // With 1 and 4 selected, a click on 3 has the anchor 1 and selects 1 to 3; a click on 0 selects
  // 0 and 1. Assets between them that aren't the user's own are passed over.
  for (std::size_t i = std::min(anchor, clicked); i <= std::max(anchor, clicked); ++i) {
    if (IsSelectableMaterial(*shown[i])) selection.assets.insert(shown[i]);
  }
}

}  // namespace

void ValidateAssetSelection(const AssetIndex& index, AssetType type, AssetSelection& selection) {
  const AssetIndex::Names& sources = index.GetSources(type);
  // The source comes first, because the categories and tags below are checked against those of the
  // source that remains.
  if (selection.source && (sources.size() < 2 || !sources.contains(*selection.source))) selection.source.reset();
  ValidateFilter(index.GetCategories(type, selection.source), selection.all_categories, selection.category);
  ValidateFilter(index.GetTags(type, selection.source), selection.all_tags, selection.tag);
}

bool IsSelectableMaterial(const Asset& asset) { return asset.GetType() == AssetType::kMaterial && asset.IsUserAsset(); }

void UpdateMaterialSelection(MaterialSelection& selection, const std::vector<AssetPtr>& shown, std::size_t clicked,
                             MaterialSelectMode mode) {
  // A click elsewhere leaves the selection as it is, even with kReplace.
  if (clicked >= shown.size() || !IsSelectableMaterial(*shown[clicked])) return;

  switch (mode) {
    case MaterialSelectMode::kReplace:
      selection.assets = {shown[clicked]};
      break;
    case MaterialSelectMode::kRange:
      SelectRange(selection, shown, clicked);
      break;
    case MaterialSelectMode::kToggle:
      if (selection.assets.erase(shown[clicked]) == 0) selection.assets.insert(shown[clicked]);
      break;
  }
}

std::set<std::string> DeleteMaterials(AssetLibrary& library, MaterialSelection& selection, const AssetSet& materials) {
  std::set<std::string> ids;
  for (const AssetPtr& asset : materials) {
    if (!IsSelectableMaterial(*asset)) continue;
    library.index.RemoveAsset(asset);
    library.favorites.RemoveFavorite(asset);
    if (const auto* pack = dynamic_cast<const MaterialPackAsset*>(asset.get())) pack->DeleteFromDisk();
    ids.insert(asset->GetId());
  }
  // A reload may have made new objects of them since.
  std::erase_if(selection.assets, [&](const AssetPtr& asset) { return ids.contains(asset->GetId()); });
  return ids;
}

}  // namespace asslib

#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <unordered_set>
#include <vector>

#include "assetlibrary/AssetLibrary.h"

namespace asslib {

// The asset manager's filters for one kind of asset.
struct AssetSelection {
  std::optional<std::string> source;  // nothing for all
  bool all_tags = true;
  std::optional<std::string> tag;
  bool all_categories = true;
  std::optional<std::string> category;
};

// Context value that the asset manager edits in place.
struct AssetSelections {
  std::array<AssetSelection, 2> by_type;

  AssetSelection& operator[](AssetType type) { return by_type.at(static_cast<std::size_t>(type)); }
  const AssetSelection& operator[](AssetType type) const { return by_type.at(static_cast<std::size_t>(type)); }
};

// Takes back the filters that name something which the index no longer has. A single source is no choice.
void ValidateAssetSelection(const AssetIndex& index, AssetType type, AssetSelection& selection);

// Context value that the asset manager edits in place: those of the user's own materials that are selected. They are
// the very objects of the index.
struct MaterialSelection {
  std::unordered_set<AssetPtr> assets;
};

enum class MaterialSelectMode : std::uint32_t { kReplace, kRange, kToggle };

bool IsSelectableMaterial(const Asset& asset);

// A click on one of the assets that are shown. A range begins at the first of them that is selected.
void UpdateMaterialSelection(MaterialSelection& selection, const std::vector<AssetPtr>& shown, std::size_t clicked,
                             MaterialSelectMode mode);

// Takes the user's own of them out of the library and the selection and deletes their packs. Returns their ids.
std::set<std::string> DeleteMaterials(AssetLibrary& library, MaterialSelection& selection, const AssetSet& materials);

}  // namespace asslib

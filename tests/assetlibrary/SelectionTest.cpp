/*
 * Tests the index of assets, the filter chosen for a list and the selection of materials by
 * clicks, on fake assets and without a world or files. The index supplies the sources, categories
 * and tags, against which a filter is checked. The click test applies its steps to one selection,
 * so each step builds on the one before.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "FakeAssets.h"
#include "assetlibrary/AssetSelection.h"

using asslib::AssetPtr;
using asslib::MaterialSelectMode;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr auto kMaterial = asslib::AssetType::kMaterial;

// The label is its category and its tag.
AssetPtr MakeAsset(std::string id, std::string name, std::string source, std::string label = "any") {
  // The label goes in twice, as category and as tag, so one word tests both.
  return std::make_shared<FakeAsset>(asslib::AssetInfo{kMaterial, id, name, {}, {label}, {label}}, source);
}

}  // namespace

TEST(AssetIndex, GroupsAssetsAndForgetsThemWithAllTheirLabels) {
  const AssetPtr ash = MakeAsset("1", "ash", "Web", "wood"), zinc = MakeAsset("2", "Zinc", "My Library", "metal");
  asslib::AssetIndex index;
  // The third asset repeats the id "1" and is ignored: neither it nor its source "Other" appears
  // below.
  for (const AssetPtr& asset : {ash, zinc, MakeAsset("1", "twin", "Other")}) index.AddAsset(asset);

  // Names are compared by character code, so the capital in "Zinc" puts it before "ash".
  EXPECT_THAT(index.GetAssets(kMaterial), ElementsAre(zinc, ash));
  EXPECT_THAT(index.GetSources(kMaterial), ElementsAre("My Library", "Web"));
  EXPECT_THAT(index.GetAssetsForCategory(kMaterial, "wood"), ElementsAre(ash));
  // Ash has the tag but comes from "Web", so the source filter leaves nothing.
  EXPECT_THAT(index.GetAssetsForTag(kMaterial, "wood", "My Library"), IsEmpty());
  EXPECT_THAT(index.GetAssets(asslib::AssetType::kHdri), IsEmpty());

  // Only the id matches. The index must use the labels of the asset it holds, not those passed in,
  // or "metal" would stay behind.
  index.RemoveAsset(MakeAsset("2", "Renamed", "My Library"));

  EXPECT_THAT(index.GetAssets(kMaterial), ElementsAre(ash));
  EXPECT_THAT(index.GetSources(kMaterial), ElementsAre("Web"));
  EXPECT_THAT(index.GetCategories(kMaterial), ElementsAre("wood"));
  EXPECT_THAT(index.GetTags(kMaterial), ElementsAre("wood"));
  EXPECT_FALSE(index.HasAsset("2"));
}

TEST(AssetSelection, FallsBackToAllForWhatIsGone) {
  asslib::AssetIndex index;
  index.AddAsset(MakeAsset("1", "ash", "Web", "wood"));
  index.AddAsset(MakeAsset("2", "zinc", "My Library", "metal"));
  // "metal" is the tag and "wood" the category. Web has wood but no metal, so only the tag falls
  // back to all.
  asslib::AssetSelection selection = {"Web", false, "metal", false, "wood"};

  asslib::ValidateAssetSelection(index, kMaterial, selection);
  EXPECT_EQ(selection.source, "Web");
  EXPECT_EQ(selection.category, "wood");
  EXPECT_TRUE(selection.all_tags && !selection.tag && !selection.all_categories);

  // Web still has an asset but is now the only source, so the choice of a source is dropped too.
  index.RemoveAsset(index.GetAsset("2"));
  asslib::ValidateAssetSelection(index, kMaterial, selection);
  EXPECT_EQ(selection.source, std::nullopt);
}

TEST(MaterialSelection, FollowsClicks) {
  std::vector<AssetPtr> shown;
  // Only c comes from another source. In the steps below it is never selected.
  for (const char* id : {"a", "b", "c", "d", "e"})
    shown.push_back(MakeAsset(id, id, *id == 'c' ? "Web" : "My Library"));
  // Range 3 goes from b at 1 to d at 3, passes over c and drops e, which gives "bd". Index 5 lies
  // past the five assets and changes nothing. Range 0 goes from d back to a and gives "abd".
  const struct {
    MaterialSelectMode mode;
    std::size_t clicked;
    std::string selected;
  } clicks[] = {
      {MaterialSelectMode::kRange, 1, "b"},   {MaterialSelectMode::kToggle, 4, "be"},
      {MaterialSelectMode::kRange, 3, "bd"},  {MaterialSelectMode::kReplace, 2, "bd"},
      {MaterialSelectMode::kToggle, 5, "bd"}, {MaterialSelectMode::kToggle, 1, "d"},
      {MaterialSelectMode::kRange, 0, "abd"}, {MaterialSelectMode::kReplace, 4, "e"},
  };

  asslib::MaterialSelection selection;
  for (const auto& [mode, clicked, expected] : clicks) {
    asslib::UpdateMaterialSelection(selection, shown, clicked, mode);
    std::string selected;
    // Collects the ids in the order shown, so the order inside the selection does not matter.
    for (const AssetPtr& asset : shown) selected += selection.assets.contains(asset) ? asset->GetId() : "";
    EXPECT_EQ(selected, expected);
  }
}

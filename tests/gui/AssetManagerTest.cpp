/*
 * Drives the asset manager panel as a user would, with clicks and tooltips found by their labels,
 * and checks what it shows and asks for. The fixture fills the library with three materials of the
 * user's own and one from another source. The panel doesn't delete, star or reload anything
 * itself: it leaves request objects in the world's context, or as entities for thumbnails, and the
 * tests look for these.
 */
#include "FakeAssets.h"
#include "FrameGeometry.h"
#include "InterfaceTest.h"
#include "assetlibrary/AssetRequests.h"

namespace {

using asslib::AssetType;

class AssetManager : public InterfaceTest {
 protected:
  AssetManager() : InterfaceTest({1400, 800}) {
    world.ctx().get<config::AppSettings>().layout_bottom_panel_ratio = 0.6f;
    DrawFrame();
    // Two categories are both called Wood and differ only after the ##, which ImGui takes as an id
    // and not as text. The %s in the name of the oak shows whether a name is ever used as a format
    // string.
    ash = AddAsset(world, {AssetType::kMaterial, "ash", "Ash", {"Ada", "Bo"}, {"Wood ##1"}, {"light"}});
    oak = AddAsset(world, {AssetType::kMaterial, "oak", "Oak 100%s", {"Ada"}, {"Wood ##1"}, {"dark"}});
    teak = AddAsset(world, {AssetType::kMaterial, "teak", "Teak", {}, {"Wood ##2"}, {"dark"}});
    AddAsset(world, {AssetType::kMaterial, "tin", "Tin", {}, {"Metal"}, {"light"}}, "Poly Haven");
    user.Click("Material");
  }

  // Thumbnails go by their ids.
  std::string GetShown() {
    std::string shown;
    // Asks in a fixed order, so the result tells which assets are shown but not how they are
    // sorted.
    for (const char* id : {"ash", "oak", "teak", "tin"}) shown += user.Finds(id) ? std::string(id) + " " : "";
    return shown;
  }

  asslib::AssetPtr ash, oak, teak;
};

TEST_F(AssetManager, FiltersBySourceCategoryAndTag) {
  EXPECT_EQ(GetShown(), "ash oak teak tin ");
  user.Click("Wood ##1");
  EXPECT_EQ(GetShown(), "ash oak ");
  user.Choose({"Tags", "light"});
  // The tag takes the place of the category instead of narrowing it: tin is light but no wood.
  EXPECT_EQ(GetShown(), "ash tin ");
  user.Choose({"All Sources", "Poly Haven"});
  EXPECT_EQ(GetShown(), "tin ");
  user.Click("Categories");
  EXPECT_EQ(GetShown(), "tin ") << "that source has no such category";
}

TEST_F(AssetManager, SelectsOnlyTheUsersMaterials) {
  // Put there before the first click and held by reference, so it follows the clicks.
  const auto& selected = world.ctx().emplace<asslib::MaterialSelection>().assets;
  user.Click("ash");
  // Shift takes the whole range from ash to teak, and the click with Ctrl then takes oak out
  // again.
  user.Click("teak", "Shift");
  user.Click("oak", "Ctrl");
  // Tin is from another source. The click neither selects it nor clears what was selected.
  user.Click("tin");
  EXPECT_EQ(selected, (std::unordered_set{ash, teak}));
}

TEST_F(AssetManager, AsksBeforeItDeletesWhatIsShown) {
  // Null as long as nothing was asked for.
  const auto deleted = [&] { return world.ctx().find<asslib::DeleteSelectedMaterialsRequest>(); };
  user.Click("ash");
  user.Click("teak", "Ctrl");
  user.RightClick("ash");
  user.Click("Delete 2 Materials");
  EXPECT_TRUE(user.Sees("Ash") && user.Sees("Teak"));
  user.Click("Cancel");
  EXPECT_FALSE(deleted());

  // A filter hides teak.
  user.Click("Wood ##1");
  // Teak is still selected but out of sight, so the menu speaks of one material and the request
  // holds only ash.
  user.RightClick("ash");
  user.Click("Delete Material");
  user.Click("Delete");
  ASSERT_TRUE(deleted());
  EXPECT_EQ(deleted()->assets, asslib::AssetSet{ash});
}

TEST_F(AssetManager, TellsWhereAnAssetIsFrom) {
  EXPECT_EQ(user.ReadTooltip("oak"), "Oak 100%s Source: My Library Creator: Ada");
  EXPECT_EQ(user.ReadTooltip("ash"), "Ash Source: My Library Creators: - Ada - Bo");
}

TEST_F(AssetManager, TakesAnAssetWithoutAThumbnailLikeAnyOther) {
  world.ctx().get<thumbnails::ImTextureCache>().Erase("oak");
  DrawFrame();
  // Without a thumbnail the cell shows the name, and it is found by that instead of the id.
  EXPECT_EQ(user.ReadTooltip("Oak 100%s"), "Oak 100%s Source: My Library Creator: Ada");
  user.Click("Oak 100%s");
  EXPECT_TRUE(world.ctx().emplace<asslib::MaterialSelection>().assets.contains(oak));
}

TEST_F(AssetManager, StarsMakeFavourites) {
  const auto click_star = [&] {
    // The star sits in the upper left corner of the cell.
    const cgmath::Rectangle<float> cell = user.Locate("oak");
    user.ClickAt({cell.x + 15, cell.y + 15});
  };
  click_star();
  EXPECT_EQ(world.ctx().get<asslib::AddFavoriteRequest>().asset, oak);

  // Nothing here carries out the request, so the test adds the favourite itself. The same click
  // then asks to remove it.
  world.ctx().get<asslib::AssetLibrary>().favorites.AddFavorite(oak);
  user.Click("Favorites");
  EXPECT_EQ(GetShown(), "oak ");
  click_star();
  EXPECT_EQ(world.ctx().get<asslib::RemoveFavoriteRequest>().asset, oak);
}

TEST_F(AssetManager, FetchesOnlyTheThumbnailsInSight) {
  auto& index = world.ctx().get<asslib::AssetLibrary>().index;
  for (int i = 0; i < 2000; ++i) {
    // None of these has a thumbnail yet, and all share one name with nothing after the ##, so the
    // panel can't tell them apart by name.
    index.AddAsset(std::make_shared<FakeAsset>(asslib::AssetInfo{AssetType::kMaterial, std::to_string(i), "Zinc ##"}));
  }
  DrawFrame();
  EXPECT_GT(world.view<asslib::DownloadAssetThumbnailRequest>().size(), 0u);
  EXPECT_LT(world.view<asslib::DownloadAssetThumbnailRequest>().size(), 20u);
  EXPECT_TRUE(user.Sees("Zinc ##"));
}

TEST_F(AssetManager, GivesNoReasonToRedrawWhileNothingChanges) {
  gui::FrameGeometry geometry;
  user.Wait(30);
  // The first call only stores the geometry to compare with. The wait before it lets hover and
  // fades settle.
  geometry.Update(*ImGui::GetDrawData());
  user.Wait(30);
  EXPECT_FALSE(geometry.Update(*ImGui::GetDrawData()));
}

TEST_F(AssetManager, OffersToTryAgain) {
  auto& library = world.ctx().get<asslib::AssetLibraryRuntimeState>();
  library.state = asslib::AssetLibraryLoadState::kLoading;
  EXPECT_TRUE(user.Sees("Loading Assets..."));
  library.state = asslib::AssetLibraryLoadState::kFailed;
  // A failed load doesn't hide the assets that are there; the message alone takes their place once
  // the library is empty.
  EXPECT_EQ(GetShown(), "ash oak teak tin ") << "what there is";
  user.Click("Retry");
  EXPECT_TRUE(world.ctx().contains<asslib::ReloadAssetLibraryRequest>());

  // Empties the library, since the messages for failed and empty stand where the assets would be.
  world.ctx().get<asslib::AssetLibrary>() = {};
  EXPECT_TRUE(user.Sees("Failed to load assets"));
  library.state = asslib::AssetLibraryLoadState::kEmpty;
  EXPECT_TRUE(user.Sees("Save a material of the scene, or import a material pack."));
}

}  // namespace

/*
 * Drives the whole application through its window as a user would, by keys, clicks, drags and
 * menus, and checks the outcome in the world or on disk. Input goes through the fixture's user,
 * which draws frames while it waits for a condition. Tests that touch the picture first wait for
 * it, since its place in the window is read from the context. File dialogs are answered in
 * advance, so an answer has to be given before the step that opens the dialog.
 */
#include "WindowTest.h"

#include "FakeAssets.h"
#include "TestFolder.h"
#include "config/AppGlobals.h"
#include "main_window/PanelRequests.h"
#include "nfd_control.h"
#include "style/ImGui.h"
#include "world/Find.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/rendering/EngineState.h"
#include "world/rendering/PostProcessingResults.h"
#include "world/scene/Camera.h"

namespace application {
namespace {

TEST_F(WindowTest, PicksWhereTheUserClicks) {
  WaitForPicture();
  // The reference stays on the live component and shows what later frames change, while distance
  // below keeps the old value.
  const auto& camera = GetWorld().get<world::Camera>(GetWorld().view<world::Camera>().front());
  const float distance = camera.perspective_focal_distance;
  ClickIntoPicture();
  EXPECT_EQ(camera.perspective_focal_distance, distance) << "no picker is armed";

  user.Press("Ctrl+F");
  ClickIntoPicture();
  user.WaitFor([&] { return camera.perspective_focal_distance != distance; });

  user.Press("Ctrl+I");
  ClickIntoPicture();
  EXPECT_TRUE(ImGui::IsPopupOpen("", ImGuiPopupFlags_AnyPopup)) << "nothing tells what is there";
}

TEST_F(WindowTest, ShowsTheImageThatTheUserChooses) {
  const world::Entity texture = CreateConstantTextureEntity(GetWorld(), {});
  const util::Path path = util::Path(kTestFolder) / "../../resources/icons/about.png";
  nfd::AnswerNextDialog(nfd::DialogKind::kOpen, {path.ToString()});
  texture.Emplace<gui::RequestImageOpenDialog>();

  // A reference again: the wait ends when the constant texture's variant has switched to an image
  // texture.
  const auto& data = texture.Get<world::Texture>().data;
  user.WaitFor([&] { return std::holds_alternative<world::ImageTexture>(data); });
  const auto image = GetWorld().GetByUUID(std::get<world::ImageTexture>(data).image_id);
  ASSERT_TRUE(image);
  EXPECT_EQ(image->Get<world::ImageData>().GetCacheKey(), path);
}

TEST_F(WindowTest, AppliesADroppedAssetWhereItFalls) {
  WaitForPicture();
  // Without a library state in the context nothing is loading, and the wait ends at once.
  user.WaitFor([&] {
    const auto* library = GetWorld().ctx().find<const asslib::AssetLibraryRuntimeState>();
    return !library || !library->IsLoading();
  });
  AddAsset(GetWorld(), {asslib::AssetType::kHdri, "dusk", "Dusk"});
  AddAsset(GetWorld(), {asslib::AssetType::kMaterial, "oak", "Oak"});
  AddAsset(GetWorld(), {asslib::AssetType::kMaterial, "tin", "Tin"});
  // Finds the asset's cell and the picture anew for each drop, as both may have moved. The pixel
  // counts from the picture's top left corner.
  const auto drop = [&](const char* asset, cgmath::Point2f pixel) {
    const cgmath::Rectangle<float> cell = user.Locate(asset);
    const cgmath::Point2f picture = GetContext<world::ViewportCamera>().render_result_offset;
    user.DragAt({cell.x + 60, cell.y + 40}, {picture.x + pixel.x, picture.y + pixel.y});
  };
  const auto is_applied = [&](const std::string& name) {
    for (const auto [id, entity] : GetWorld().view<world::EntityName>().each()) {
      if (entity.name == name) return true;
    }
    return false;
  };

  drop("dusk", {40, 30});
  user.WaitFor([&] { return is_applied("Dusk"); });

  user.Click("Material");
  drop("oak", {40, 55});
  user.WaitFor([&] { return is_applied("Oak"); });
  // Throws if the drop has selected no material, which ends the test here.
  const util::UUID floor = GetContext<world::SelectedMaterial>().id.value();

  // Far from the scene the pick finds nothing.
  const world::Entity camera = *world::FindNewestEntity<world::Camera>(GetWorld());
  camera.Get<world::Camera>().look_at = {{0, 0, 1000}, {0, 1, 1000}, {0, 0, 1}};
  camera.MarkDirty();
  const auto level = GetContext<world::ToneMappedResult>().stats.scene_update_level;
  // A result newer than the old one is not enough: with level 5 before, a shown 6 while 7 is
  // submitted still waits. Only when both are equal does the pick meet the moved camera.
  user.WaitFor([&] {
    const auto shown = GetContext<world::ToneMappedResult>().stats.scene_update_level;
    return shown > level && shown == GetContext<world::SubmittedSceneUpdateLevel>().level;
  });
  drop("tin", {40, 30});
  EXPECT_EQ(GetContext<world::SelectedMaterial>().id, floor);
  EXPECT_FALSE(is_applied("Tin"));
}

TEST_F(WindowTest, SavesSettingsAndPicturesByMenuAndToolbar) {
  WaitForPicture();
  user.Choose({"File", "Settings...", "Save changes"});

  nfd::AnswerNextDialog(nfd::DialogKind::kSave, {(folder / "menu.png").string()});
  user.Choose({"File", "Save..."});
  user.WaitFor([&] { return std::filesystem::exists(folder / "menu.png"); });

  nfd::AnswerNextDialog(nfd::DialogKind::kSave, {(folder / "toolbar.png").string()});
  user.ClickByTooltip("Save the render");
  user.WaitFor([&] { return std::filesystem::exists(folder / "toolbar.png"); });
  EXPECT_TRUE(config::AppGlobals::GetAppSettingsFilePath().ExistsAsFile());
}

TEST_F(WindowTest, SavesThePictureUnderTheChosenName) {
  // Only a known image extension counts: ".2" is part of the name and gets ".png" added, while
  // ".EXR" stays as typed.
  WaitForPicture();
  for (const auto& [name, expected] :
       {std::pair{"plain", "plain.png"}, {"room v1.2", "room v1.2.png"}, {"render.EXR", "render.EXR"}}) {
    nfd::AnswerNextDialog(nfd::DialogKind::kSave, {(folder / name).string()});
    user.Press("Ctrl+S");
    user.WaitFor([&, file = expected] { return std::filesystem::exists(folder / file); });
  }
}

}  // namespace
}  // namespace application

/*
 * Goes through the asset manager and the material editor with simulated clicks, drags and dialogs,
 * while the program's own systems do the work. One path leads from a service's assets by drag and
 * drop into the rendered scene, and from there through saving, exporting, deleting and importing a
 * material. Loading, rendering and previews take several frames, so nearly each step first waits
 * for the state it needs. The last test asks for previews directly and checks the thumbnails they
 * leave.
 */
#include <gmock/gmock.h>

#include "AssetService.h"
#include "SystemIds.h"
#include "WindowTest.h"
#include "assetlibrary/AssetLibrary.h"
#include "config/AppGlobals.h"
#include "materialpreview/IesLightPreviewSystem.h"
#include "materialpreview/MaterialPreviewSystem.h"
#include "materialpreview/MaterialSaveSystem.h"
#include "nfd_control.h"
#include "resources/IesProfileCatalog.h"
#include "thumbnails/ImTextureCache.h"
#include "thumbnails/Thumbnail.h"
#include "util/Files.h"
#include "world/Find.h"
#include "world/materials/Material.h"
#include "world/materials/MaterialRequests.h"
#include "world/rendering/EngineState.h"
#include "world/rendering/PathTraceOutput.h"
#include "world/rendering/Picking.h"
#include "world/scene/Environment.h"
#include "world/scene/IesLightPreview.h"

namespace application {
namespace {

using asslib::AssetType;

// From the asset manager and the editor to the disk and back, as a user goes it.
class AssetRoadTest : public WindowTest {
 protected:
  AssetRoadTest() {
    // Previews of full quality take minutes of processor time.
    Replace(system_id::kMaterialSave, materialpreview::MaterialSaveSystem(1));
    Replace(system_id::kMaterialPreview, materialpreview::MaterialPreviewSystem(1));
    Replace(system_id::kIesLightPreview, materialpreview::IesLightPreviewSystem(std::chrono::milliseconds(0), 1));
  }

  template <class System>
  void Replace(world::SystemId id, System system) {
    // Assigns into the registered object, so the runner keeps its pointer and its order. An id
    // that belongs to another type throws std::bad_cast.
    dynamic_cast<System&>(*run.systems.GetRunner().GetSystem(id)) = std::move(system);
  }

  const asslib::AssetLibrary& GetLibrary() { return GetContext<const asslib::AssetLibrary>(); }
  const asslib::AssetSet& GetOwnMaterials() { return GetLibrary().index.GetAssets(AssetType::kMaterial, "My Library"); }

  // There is none between a drop and its pick.
  world::Material& GetSelectedMaterial() {
    user.WaitFor([&] { return GetContext<world::SelectedMaterial>().id.has_value(); });
    // Refers to the component in the world, not to a copy, so a test can change the material
    // through it.
    return GetWorld().GetByUUID(GetContext<world::SelectedMaterial>().id.value())->Get<world::Material>();
  }

  // A thumbnail goes by the asset's id, once it has arrived.
  cgmath::Point2f GetCorner(const std::string& id) {
    user.WaitFor([&] { return GetContext<thumbnails::ImTextureCache>().GetImage(id) != nullptr; });
    const cgmath::Rectangle<float> cell = user.Locate(id);
    return {cell.x, cell.y};
  }

  void Star(const std::string& id) {
    const auto [x, y] = GetCorner(id);
    // The star answers near the corner of the cell. DropOnTheFloor takes hold further in, at (60,
    // 40), where a press doesn't toggle it.
    user.ClickAt({x + 15, y + 15});
  }

  void WaitForFinishedPicture() {
    WaitForPicture();
    user.WaitFor([&] {
      const auto& engine = GetContext<world::EngineState>();
      // Finished alone isn't enough, as it may still refer to the scene before the last change;
      // the levels must agree as well.
      return engine.state == world::RenderState::kFinished &&
             engine.update_level == GetContext<world::SubmittedSceneUpdateLevel>().level;
    });
  }

  void DropOnTheFloor(const std::string& id) {
    WaitForFinishedPicture();
    const auto [x, y] = GetCorner(id);
    const cgmath::Point2f picture = GetContext<world::ViewportCamera>().render_result_offset;
    // The target is given in window coordinates: the picture's offset plus the pixel (40, 95), the
    // one that the MaterialPickRequest below picks too.
    user.DragAt({x + 60, y + 40}, {picture.x + 40, picture.y + 95});
  }

  // Saves the selected material, and does with its pack all that can be done.
  void KeepAndPassOnTheMaterial() {
    // A copy, because the selected material is overwritten further down and then compared with
    // this.
    const world::Material saved = GetSelectedMaterial();
    user.Click("Save Material…");
    user.Enter("##MaterialName", "My floor");
    user.Enter("##AuthorName", "Ada");
    user.Enter("##input", "Floors");
    user.Click("Save Material");
    user.WaitFor([&] { return !GetOwnMaterials().empty(); });
    const std::string id = (*GetOwnMaterials().begin())->GetId();

    user.Click("Material");
    Star(id);
    EXPECT_TRUE(GetLibrary().favorites.GetFavoriteIds().contains(id));

    // The answer must be ready before the click that opens the dialog. It names no extension; the
    // export adds ".zip".
    nfd::AnswerNextDialog(nfd::DialogKind::kSave, {folder / "export"});
    user.RightClick(id);
    user.Click("Export Material...");
    user.WaitFor([&] { return std::filesystem::exists(folder / "export.zip"); });

    user.Choose({"Assets", "Delete Selected Materials"});
    user.Click("Delete");
    EXPECT_THAT(GetOwnMaterials(), testing::IsEmpty());
    // Deleting must remove the files too, not just the entry in the index, so that what returns
    // later can only come from the pack.
    EXPECT_THAT(util::FindFiles(config::AppGlobals::GetUserAssetDir(), "", true), testing::IsEmpty());

    nfd::AnswerNextDialog(nfd::DialogKind::kOpenMultiple, {folder / "export.zip"});
    user.Choose({"Assets", "Import Materials…"});
    user.WaitFor([&] { return !GetOwnMaterials().empty(); });

    user.Click("Material");
    // Turns the floor into something else first. Without this the comparison with `saved` would
    // hold even if the drop did nothing.
    GetSelectedMaterial().Init(world::MaterialType::kGlass, GetWorld());
    // Uses the id from before the export: the imported material has to come back under the same
    // one.
    DropOnTheFloor(id);
    user.WaitFor([&] { return GetSelectedMaterial() == saved; });
  }
};

TEST_F(AssetRoadTest, LeadsFromTheServiceToThePictureAndTheUsersLibrary) {
  AssetService service;
  service.AddHdri({.id = "dusk", .name = "Dusk", .categories = {"evening"}});
  service.AddHdri({.id = "noon", .name = "Noon", .categories = {"day"}});
  service.AddTexture({.id = "oak", .name = "Oak", .categories = {"wood"}});
  WaitForFinishedPicture();
  // Kept to tell apart what only browses, and must leave the level as it is, from the drop, which
  // must raise it.
  const auto level = GetContext<world::PathTraceOutput>().stats.scene_update_level;

  Star("dusk");
  user.Click("Favorites");
  EXPECT_FALSE(user.Finds("noon"));
  EXPECT_EQ(GetContext<world::PathTraceOutput>().stats.scene_update_level, level) << "browsing restarts no render";

  DropOnTheFloor("dusk");
  user.WaitFor([&] { return GetContext<world::PathTraceOutput>().stats.scene_update_level > level; });
  EXPECT_EQ(world::FindNewest<world::EnvironmentData>(GetWorld())->type, world::EnvironmentType::kTexture);

  user.Click("Material");
  DropOnTheFloor("oak");
  // The material names its normal map by id before the texture need be there, so the entity with
  // that id shows that it has arrived. Only then is the material complete enough to save.
  user.WaitFor([&] { return GetWorld().HasEntityUUID(GetSelectedMaterial().normal_map.normal_id); });
  KeepAndPassOnTheMaterial();
}

TEST_F(AssetRoadTest, NeedsNoServiceForTheUsersOwnMaterials) {
  WaitForFinishedPicture();
  user.WaitFor([&] { return user.Sees("No assets available."); });

  // With no asset to drop, the floor's material is selected by a pick at the same pixel. Its
  // editor then offers to save it.
  GetWorld().ctx().emplace<world::MaterialPickRequest>(cgmath::Tuple2<int>{40, 95});
  user.WaitFor([&] { return user.Finds("Save Material…"); });
  KeepAndPassOnTheMaterial();
}

TEST_F(AssetRoadTest, MakesPreviewsTheThumbnailsOfTheirEntities) {
  WaitForPicture();
  const world::Entity material = *world::FindNewestEntity<world::Material>(GetWorld());
  const world::SpotLight spot = {.distribution = world::SpotLightDistribution::kIES,
                                 .ies_profile = resources::GetDefaultBuiltinIesProfile().profile};
  const world::Entity light = world::CreateLightEntity(
      GetWorld(), "Spot", {.type = world::LightType::kSpot, .data = spot, .name = "Spot"}, cgmath::kIdentityTransform);

  material.Emplace<world::MaterialPreviewRequest>();
  world::RequestIesLightPreview(light);
  // Both previews are made over several frames, and each result is put on the entity that asked
  // for it.
  user.WaitFor([&] { return material.Has<thumbnails::Thumbnail>() && light.Has<thumbnails::Thumbnail>(); });

  EXPECT_EQ(material.Get<thumbnails::Thumbnail>().texture->GetSize().width, 328);
  EXPECT_EQ(light.Get<thumbnails::Thumbnail>().texture->GetSize().width, 196);
}

}  // namespace
}  // namespace application

/*
 * Drives the material preview, light preview and save systems with a real world and task system,
 * then checks what they leave in the world and on disk. A test puts a request on an entity and
 * runs frames; the systems turn it into tasks, whose results come back as handles, states, assets
 * or notifications. The fixture fills the world's context before it initialises the runner, since
 * the systems share it. The last three tests need no world and check the cache key, the scheduler
 * and the picture cache alone.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <thread>

#include "HomeFolder.h"
#include "LogLines.h"
#include "assetlibrary/AssetLibrarySystem.h"
#include "config/AppGlobals.h"
#include "imaging/ImageLoader.h"
#include "materialpreview/IesLightPreview.h"
#include "materialpreview/IesLightPreviewSystem.h"
#include "materialpreview/MaterialPreviewSystem.h"
#include "materialpreview/MaterialSaveSystem.h"
#include "resources/IesProfileCatalog.h"
#include "util/Files.h"
#include "world/World.h"
#include "world/app/Notifications.h"
#include "world/images/ImageCache.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/materials/MaterialRequests.h"
#include "world/materials/Texture.h"
#include "world/scene/IesLightPreview.h"
#include "world/systems/SystemsRunner.h"
#include "world/systems/TaskHandles.h"
#include "world/systems/TaskSystem.h"

using namespace std::chrono_literals;
using materialpreview::IesPreviewJob;
using testing::ElementsAre;
using testing::HasSubstr;
using Status = world::IesLightPreviewStatus;

namespace {

world::Light MakeIesLight() {
  const world::SpotLight spot = {.distribution = world::SpotLightDistribution::kIES,
                                 .ies_profile = resources::GetDefaultBuiltinIesProfile().profile};
  return {.type = world::LightType::kSpot, .data = spot, .name = "Spot"};
}

world::SpotLight& GetSpot(world::Light& light) { return std::get<world::SpotLight>(light.data); }

class PreviewSystemsTest : public testing::Test {
 protected:
  PreviewSystemsTest() {
    constexpr int kEndless = 1'000'000;
    world::SetImageCache(world_, imaging::AggregateImageCache::MakeCache());
    world_.ctx().emplace<config::AppSettings>().number_of_render_threads = 2;
    // Each entry names the number of the one before it, which chains them into one fixed order.
    // The material preview gets a count too large to finish within a test, while the other two get
    // 1, so that tests can wait for their results.
    runner_.AddReference(0, {}, tasks_);
    runner_.AddSystem(1, std::make_unique<asslib::AssetLibrarySystem>(), {0});
    runner_.AddSystem(2, std::make_unique<materialpreview::MaterialPreviewSystem>(kEndless), {1});
    runner_.AddSystem(3, std::make_unique<materialpreview::IesLightPreviewSystem>(0ms, 1), {2});
    runner_.AddSystem(4, std::make_unique<materialpreview::MaterialSaveSystem>(1), {3});
    runner_.OnInit(world_);

    world::Material material;
    material.Init(world::MaterialType::kMetal, world_);
    material_ = world::CreateMaterialEntity(world_, "Brass", material);
  }
  ~PreviewSystemsTest() override { runner_.OnDestroy(world_); }

  void RunFrame() {
    runner_.PreUpdate(world_);
    runner_.OnUpdate(world_);
  }
  // The condition is first checked after one frame, so the systems have seen a request made just
  // before. There's no time limit, so the condition has to come true at some point.
  void RunUntil(const std::function<bool()>& is_done) {
    for (RunFrame(); !is_done(); RunFrame()) std::this_thread::sleep_for(1ms);
  }
  // Counts on that first frame: before it a fresh request has no task yet. An endless preview has
  // to be cancelled first, or this doesn't return.
  void Settle() {
    RunUntil([&] { return !tasks_.HasRunningTasks(); });
  }

  // Members are destroyed in reverse order, so the log and the home folder outlast the world, and
  // tasks_ outlasts the runner that refers to it.
  LogLines log_;
  HomeFolder home_;
  world::World world_;
  world::TaskSystem tasks_{4};
  world::SystemsRunner runner_;
  world::Entity material_;
};

}  // namespace

TEST_F(PreviewSystemsTest, ANewPreviewStopsTheOldOneAndKeepsItsOwnHandle) {
  // Returns a copy of the handle, so first can still be asked about its task after second has
  // taken its place on the material.
  const auto start = [&] {
    material_.Emplace<world::MaterialPreviewRequest>();
    RunFrame();
    return *world::FindTaskHandle(material_, world::kMaterialPreviewTask);
  };
  const world::TaskHandle first = start(), second = start();
  // With one active task left, the old preview has wound down completely. Only then do the checks
  // below show that its end didn't take the newer handle away.
  RunUntil([&] { return first.IsComplete() && tasks_.GetActiveTaskCount() == 1; });

  EXPECT_EQ(first.GetError(), "Material preview cancelled");
  ASSERT_TRUE(world::FindTaskHandle(material_, world::kMaterialPreviewTask));
  EXPECT_FALSE(second.IsComplete());

  second.RequestCancellation();
  Settle();
  EXPECT_FALSE(world::FindTaskHandle(material_, world::kMaterialPreviewTask));
}

TEST_F(PreviewSystemsTest, ASavedMaterialAppearsInTheLibrary) {
  // The index keeps this name as it is, but in the file name the slash and the space become
  // underscores: "../Old brass" gives ".._Old_brass_", followed by the id. So the file stays
  // directly in the asset folder.
  material_.Emplace<world::MaterialSaveRequest>(world::MaterialSaveRequest{"../Old brass", "Ada", "Metal", {"worn"}});
  Settle();

  const auto& assets = world_.ctx().get<const asslib::AssetLibrary>().index.GetAssets(asslib::AssetType::kMaterial);
  ASSERT_EQ(assets.size(), 1u);
  const asslib::Asset& asset = **assets.begin();
  EXPECT_EQ(asset.GetName(), "../Old brass");
  EXPECT_THAT(asset.GetAuthors(), ElementsAre("Ada"));
  EXPECT_THAT(asset.GetCategories(), ElementsAre("Metal"));
  EXPECT_THAT(asset.GetTags(), ElementsAre("worn"));
  EXPECT_TRUE((config::AppGlobals::GetUserAssetDir() / (".._Old_brass_" + asset.GetId() + ".zip")).ExistsAsFile());
}

TEST_F(PreviewSystemsTest, AMaterialIsSavedWithItsOwnPictureWhenAnotherHasTheSameName) {
  const auto make_pixel = [](std::vector<std::uint8_t> color) {
    return std::make_shared<const imaging::Image<unsigned char>>(std::make_shared<std::vector<std::uint8_t>>(color),
                                                                 cgmath::Size<int>{1, 1}, 3,
                                                                 imaging::PixelFormat::Channels::kRGB);
  };
  // The entity's own picture is red, while the cache holds a blue one under the same name. A save
  // that went by the name would pack the blue one.
  world::ImageData red = world::MakeImageDataSource("picture.png", world::ImageSource::kSketchUp);
  red.image = make_pixel({255, 0, 0});
  world::GetImageCache(world_)->Put("picture.png", make_pixel({0, 0, 255}));
  world::ImageTexture texture;
  texture.image_id = world::CreateImageEntity(world_, red).Get<util::UUID>();
  auto& material = material_.Get<world::Material>();
  material.Init(world::MaterialType::kPBR, world_);
  material.color_id = world::CreateTextureEntity(world_, texture).Get<util::UUID>();

  material_.Emplace<world::MaterialSaveRequest>();
  Settle();

  const auto& assets = world_.ctx().get<const asslib::AssetLibrary>().index.GetAssets(asslib::AssetType::kMaterial);
  ASSERT_EQ(assets.size(), 1u);
  for (const char* file : {"images/picture.png", "material_preview_thumb.png"}) {
    const imaging::ImageLoader loader(imaging::AggregateImageCache::MakeNullCache());
    const auto image = loader.LoadLdrFromDisk((*assets.begin())->GetPath() / file);
    ASSERT_TRUE(image.pixels) << file;
    // One pure red pixel adds 255 - 0 = 255, a blue one -255. Only the sign is checked, as the
    // thumbnail needn't have the exact colour of the picture.
    int red_over_blue = 0;
    for (std::size_t i = 0; i < image.pixels->size(); i += image.format.GetNumChannels()) {
      red_over_blue += (*image.pixels)[i] - (*image.pixels)[i + 2];
    }
    EXPECT_GT(red_over_blue, 0) << file;
  }
}

TEST_F(PreviewSystemsTest, ASaveIsFinishedWithThePictureThatIsThereWhenTheProgramEnds) {
  material_.Emplace<world::MaterialSaveRequest>();
  constexpr int kEndless = 1'000'000'000;
  // This second save system is outside the runner and gets a count too large to finish. It's a
  // temporary, gone after this statement, so the task has to manage without it. The archive must
  // then be complete when OnDestroy of the task system returns.
  materialpreview::MaterialSaveSystem(kEndless).OnUpdate(world_);

  tasks_.OnDestroy(world_);

  EXPECT_EQ(util::FindFiles(config::AppGlobals::GetUserAssetDir(), ".zip", false).size(), 1u);
}

TEST_F(PreviewSystemsTest, TheUserHearsOfASaveThatFailed) {
  EXPECT_TRUE(util::CreateDirectories(config::AppGlobals::GetAppDataFolder()));
  // A plain file now stands where the asset folder belongs, so no archive can be written into it.
  util::WriteTextToFile(config::AppGlobals::GetUserAssetDir(), "no folder");

  material_.Emplace<world::MaterialSaveRequest>();
  Settle();

  EXPECT_EQ(world_.ctx().get<world::DisplayNotificationRequests>().notifications.at(0).message,
            "Failed to save material: Failed to pack material");
}

TEST_F(PreviewSystemsTest, ALightShowsOnlyThePreviewOfItsPresentSettings) {
  const world::Entity light = world::CreateLightEntity(world_, "Spot", MakeIesLight(), cgmath::kIdentityTransform);
  const auto state = [&] { return light.Get<world::IesLightPreviewState>(); };
  const auto ask_for = [&](float strength) {
    GetSpot(light.Get<world::Light>()).ies_strength = strength;
    world::RequestIesLightPreview(light);
    RunFrame();
  };

  ask_for(1);
  EXPECT_EQ(state().status, Status::kRendering);
  // Asks again without waiting for the first picture. Whichever is rendered first, the state has
  // to end with version 2 and the key of the light as it is now.
  ask_for(2);
  RunUntil([&] { return state().status == Status::kReady; });
  EXPECT_EQ(state().version, 2u);
  EXPECT_EQ(state().cache_key, materialpreview::MakeIesLightPreviewCacheKey(light.Get<world::Light>()));

  // The first picture was kept, though nobody saw it.
  ask_for(1);
  // Strength 1 gives a key that was rendered before, so no task starts. The version still rises to
  // 3, as it follows the requests and not the renderings.
  EXPECT_FALSE(world::FindTaskHandle(light, world::kIesLightPreviewTask));
  RunFrame();
  EXPECT_EQ(state().status, Status::kReady);
  EXPECT_EQ(state().version, 3u);
}

TEST(IesPreviewKey, ChangesWithThePictureAlone) {
  // Each case changes one thing on a new light. The second case shows that such a light isn't in
  // kColor mode, which is why changing its color alone leaves the key as it was.
  const struct {
    void (*change)(world::Light&);
    bool changes_key;
  } cases[] = {
      {[](world::Light& light) { light.temperature = 3000; }, true},
      {[](world::Light& light) { light.mode = world::LightMode::kColor; }, true},
      {[](world::Light& light) { GetSpot(light).radius = 1; }, true},
      {[](world::Light& light) { GetSpot(light).ies_profile->content += " "; }, true},
      {[](world::Light& light) { light.color = {}; }, false},
      {[](world::Light& light) { light.enabled = false; }, false},
      {[](world::Light& light) { GetSpot(light).intensity = 1; }, false},
  };
  const std::string key = materialpreview::MakeIesLightPreviewCacheKey(MakeIesLight());
  for (const auto& test : cases) {
    world::Light light = MakeIesLight();
    test.change(light);
    EXPECT_EQ(materialpreview::MakeIesLightPreviewCacheKey(light) != key, test.changes_key) << &test - cases;
  }
}

TEST(IesPreviewScheduler, HandsOutOneJobAtATimeOnceItsLightIsStill) {
  materialpreview::IesPreviewScheduler scheduler(350ms);
  const materialpreview::IesPreviewScheduler::Clock::time_point start;
  const util::UUID dragged(1), still(2);
  scheduler.Request({dragged, 1}, start);
  scheduler.Request({still, 1}, start + 50ms);
  // A new version restarts the wait, so dragged is due at 100 + 350 = 450ms. Repeating a version
  // doesn't, so still remains due at 50 + 350 = 400ms and not at 550ms.
  scheduler.Request({dragged, 2}, start + 100ms);
  scheduler.Request({still, 1}, start + 200ms);

  EXPECT_EQ(scheduler.TakeReady(start + 399ms), std::nullopt);
  EXPECT_EQ(scheduler.TakeReady(start + 400ms), (IesPreviewJob{still, 1}));
  // By now dragged is long due, but nothing is handed out until Complete ends the job of still.
  // Its version 1 never appears, since version 2 replaced it.
  EXPECT_EQ(scheduler.TakeReady(start + 1s), std::nullopt);
  scheduler.Complete();
  EXPECT_EQ(scheduler.TakeReady(start + 1s), (IesPreviewJob{dragged, 2}));
}

TEST(IesPreviewImageCache, DropsTheLeastRecentlyUsed) {
  const auto image = std::make_shared<imaging::Image<unsigned char>>(nullptr, cgmath::Size<int>(), 0,
                                                                     imaging::PixelFormat::Channels::kRGBA);
  materialpreview::IesPreviewImageCache cache(2);
  // There's room for two, and b takes one place although it's put twice, or a would be gone
  // already. Finding a leaves b as the least recently used, so c pushes b out.
  for (const char* key : {"a", "b", "b"}) cache.Put(key, image);
  cache.Find("a");
  cache.Put("c", image);

  EXPECT_TRUE(cache.Find("a") && cache.Find("c"));
  EXPECT_FALSE(cache.Find("b"));
}

/*
 * Tests the asset library against a local service that stands in for the web: loading the
 * catalogue, downloading files and thumbnails, and applying assets to an environment or a
 * material. Each test starts with four listed assets and a finished load. It then changes the
 * service's answers, reloads or applies, and looks at the library state, the scene, the cache
 * folder and the requests that arrived. Where timing matters, Hold keeps an answer back until
 * Release, so that a test decides which job is still under way.
 */
#include "LibraryTest.h"
#include "world/app/Notifications.h"
#include "world/scene/Environment.h"
#include "world/systems/TaskHandles.h"

using asslib::ConfigureOutcome;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

constexpr const char* kCatalog = "/v1/assets";
constexpr const char* kSkyList = "/v1/assets/polyhaven/sky/files";
constexpr const char* kSkyThumbnail = "/v1/assets/polyhaven/sky/thumb";
constexpr const char* kSkyFile = "/files/sky/hdri";

class CatalogTest : public LibraryTest {
 protected:
  // The base constructor has already run OnInit, but no frame has run yet. The service therefore
  // has its stock before Settle runs the first one.
  CatalogTest() {
    service_.AddHdri({.id = "sky", .name = "Blue Sky", .categories = {"outdoor"}, .color = {0.25f, 0.5f, 2}});
    service_.AddHdri({.id = "dusk", .name = "Dusk"});
    service_.AddTexture({.id = "oak", .name = "Oak"});
    service_.AddMaterial({.id = "gold", .name = "Gold"}, WritePack(elsewhere_.GetPath(), "pack"));
    Settle();
  }

  // Gives each request an entity of its own, so several for one asset can wait side by side until
  // the next frame.
  void AskForThumbnail(const std::string& id) {
    world_.CreateEntity("").Emplace<asslib::DownloadAssetThumbnailRequest>(GetAsset(id));
  }

  // Throws unless the environment holds a texture whose image still exists, so a wrong kind of
  // environment fails the test.
  const world::ImageData& GetEnvironmentImage() {
    const auto& texture = std::get<world::TextureEnvironment>(environment_.Get<world::EnvironmentData>().data);
    return world_.GetByUUID(texture.image_id).value().Get<world::ImageData>();
  }

  AssetService service_;
  world::Entity environment_ = world::CreateEnvironmentEntity(world_, world::MakeDefaultEnvironment());
  world::Entity material_ = CreateMaterial(world_, world::MaterialType::kGlass);
};

}  // namespace

TEST_F(CatalogTest, ListsAllSources) {
  WritePack(user_dir_, "mine");
  Reload();

  // HDRIs come first, then materials, each sorted by name and not by id: "Blue Sky" before "Dusk",
  // then "Gold", "Oak" and "Pack mine".
  EXPECT_THAT(GetIds(), ElementsAre("sky", "dusk", "gold", "oak", "mine"));
  EXPECT_THAT(GetLibrary().index.GetSources(asslib::AssetType::kMaterial),
              ElementsAre("Lumentide", "My Library", "Poly Haven"));
  EXPECT_THAT(GetAsset("sky")->GetCategories(), ElementsAre("outdoor"));

  // One request comes from the load in the constructor and one from Reload. Both must carry the
  // same session id.
  auto requests = service_.GetRequests(kCatalog);
  EXPECT_EQ(requests[0].headers["x-api-key"], AssetService::kKey);
  EXPECT_EQ(requests[0].headers["user-agent"], "Lumentide/" + config::AppGlobals::GetVersionNumber().ToString());
  EXPECT_THAT(requests[0].headers["x-session-id"], testing::MatchesRegex("[0-9]+"));
  EXPECT_EQ(requests[0].headers["x-session-id"], requests[1].headers["x-session-id"]);
}

TEST_F(CatalogTest, KeepsItsContentWhenTheCatalogueIsNoGood) {
  WritePack(user_dir_, "mine");
  // Each row is a body, its status and a part of the expected error. 1e999 is too large for a
  // double, so parsing fails although the syntax is right. The deeply nested id must end in a type
  // error and not in an exhausted stack. 40 << 20 spaces make a body of 40 MiB, which fails as a
  // request although it is valid JSON.
  const struct {
    std::string body;
    int status;
    const char* error;
  } cases[] = {
      {"[]", 500, "Failed to query URL '/v1/assets': HTTP request failed"},
      {"", 200, "No data received from URL: /v1/assets"},
      {"[] x", 200, "Failed to parse JSON response from URL '/v1/assets': "},
      {"[1e999]", 200, "Failed to parse JSON response from URL '/v1/assets': "},
      {R"([{"type": 3}])", 200, "type must be string"},
      {R"([{"type": "hdri", "id": "a", "download_count": "many"}])", 200, "type must be number"},
      {R"([{"type": "texture", "id": "a", "dimensions_mm": ["2m", 1]}])", 200, "type must be number"},
      {R"([{"type": "hdri", "id": )" + std::string(200'000, '[') + std::string(200'000, ']') + "}]", 200,
       "must be string"},
      {std::string(40 << 20, ' ') + "[]", 200, "Failed to query URL '/v1/assets': HTTP request failed"},
  };
  for (const auto& [body, status, error] : cases) {
    service_.Answer(kCatalog, body, status);
    Reload();

    EXPECT_EQ(GetState().state, State::kFailed);
    EXPECT_THAT(GetState().error.value_or(""), HasSubstr(error));
    // The rows share one library, so this also shows that repeated failures do not wear the old
    // list down.
    EXPECT_THAT(GetIds(), ElementsAre("sky", "dusk", "gold", "oak", "mine"));
  }

  // The product's materials are not worth the rest.
  service_.Answer(kCatalog, R"([{"type": "hdri", "id": "sky"}])");
  // The name is a number, so this list cannot be read. Gold stays from the earlier load, while
  // dusk and oak go because the readable catalogue no longer has them.
  service_.Answer("/v1/assets?type=material", R"([{"type": "material", "provider": "lumentide", "name": 1}])");
  Reload();
  EXPECT_EQ(GetState().error, std::nullopt);
  EXPECT_THAT(GetIds(), ElementsAre("sky", "gold", "mine"));
}

TEST_F(CatalogTest, WaitsForASlowLine) {
  service_.SlowDown(kCatalog);
  Reload();
  EXPECT_EQ(GetState().error, std::nullopt);
}

TEST_F(CatalogTest, FollowsTheDownloadSettingsAtOnce) {
  WritePack(user_dir_, "mine");
  Reload();
  // Changed in place without a reload request: the frames that Settle runs have to notice it.
  world_.ctx().get<config::AppSettings>().poly_haven.hdri_resolution = "4k";
  Settle();
  EXPECT_EQ(GetAsset("sky")->GetPath(), cache_dir_ / "PolyHaven/hdris/sky/exr/4k");
  // The two are the load in the constructor and the Reload above; the new resolution adds none.
  EXPECT_EQ(service_.GetRequests(kCatalog).size(), 2u) << "the catalogue is known";
  EXPECT_THAT(GetIds(), ElementsAre("sky", "dusk", "gold", "oak", "mine"));
}

TEST_F(CatalogTest, DecodesImagesBeforeTheWindowNeedsThem) {
  asslib::SubmitAssetConfigureTask(world_, environment_, GetAsset("sky"));
  // The handle must exist right after the submit, before any frame.
  const world::TaskHandle task = *world::FindTaskHandle(environment_, world::kConfigureTask);
  while (!task.IsComplete()) std::this_thread::yield();
  // The loop above runs no frames, so the image can only have reached the cache through the task
  // itself.
  EXPECT_EQ(cache_->float_cache->Size(), 1u);
}

TEST_F(CatalogTest, PassesOverEntriesThatNameNoFolder) {
  // The 7 is no object and "model" is no listed type; both must be skipped without failing the
  // whole catalogue.
  nlohmann::json textures = {7, {{"type", "model"}, {"id", "chair"}}}, materials;
  // Each name serves as a texture's id, as a material's id and as the files hash of a material
  // with a good id, since all three are refused as folder names. The explicit length 3 keeps the
  // zero byte inside the last one, which would otherwise end at "a".
  for (const std::string& name : Names{"", ".", "..", "../up", "/etc", "a\\b", std::string("a\0b", 3)}) {
    textures.push_back({{"type", "texture"}, {"id", name}});
    materials.push_back({{"type", "material"}, {"provider", "lumentide"}, {"id", name}, {"files_hash", "0"}});
    materials.push_back({{"type", "material"}, {"provider", "lumentide"}, {"id", "a"}, {"files_hash", name}});
  }
  // Good id, odd details: the entry stays, the tag 1 is dropped, the authors count as none, and
  // sizes of 1e30 do not fit into an int.
  textures.push_back(
      {{"type", "texture"}, {"id", "odd"}, {"authors", "me"}, {"tags", {"a", 1}}, {"dimensions_mm", {1e30, -1e30}}});
  service_.Answer(kCatalog, textures.dump());
  service_.Answer("/v1/assets?type=material", materials.dump());

  Reload();

  // Has to stop the test on failure, because the next lines dereference the asset.
  ASSERT_THAT(GetIds(), ElementsAre("odd"));
  EXPECT_THAT(GetAsset("odd")->GetTags(), ElementsAre("a"));
  EXPECT_THAT(GetAsset("odd")->GetAuthors(), IsEmpty());
}

TEST_F(CatalogTest, NeverTellsTheAddressOrTheKey) {
  // Gathers messages from different failures: a refused file here, then a service that is gone for
  // a download, a pack, a thumbnail and the catalogue.
  service_.Answer(kSkyFile, "", 403);
  std::string told = Apply("sky", environment_).error;
  service_.Vanish();
  told += Apply("dusk", environment_).error + Apply("gold", material_).error;
  AskForThumbnail("sky");
  Reload();
  // Taken last, so the log also holds the thumbnail's failure, which has no callback to report it.
  told += GetState().error.value() + log_.Take();

  // Shows that the path is still told. Without it the two checks below would also pass on empty
  // messages.
  EXPECT_THAT(told, HasSubstr("Failed to download file from remote URL '/v1/assets/lumentide/gold/pack'"));
  EXPECT_THAT(told, Not(HasSubstr("127.0.0.1")));
  EXPECT_THAT(told, Not(HasSubstr(AssetService::kKey)));
}

TEST_F(CatalogTest, MakesAnHdriTheEnvironment) {
  environment_.Get<world::EnvironmentData>().transparent = true;
  // Creating the entities may have marked them, so the marks are cleared to let the later check
  // see only what Apply does.
  world_.clear<world::Dirty>();

  EXPECT_EQ(Apply("sky", environment_).outcome, ConfigureOutcome::kConfigured);
  // The second time nothing may be fetched again, as the request counts below show.
  EXPECT_EQ(Apply("sky", environment_).outcome, ConfigureOutcome::kConfigured);

  EXPECT_EQ(environment_.Get<world::EnvironmentData>().type, world::EnvironmentType::kTexture);
  EXPECT_TRUE(environment_.Get<world::EnvironmentData>().transparent);
  EXPECT_TRUE(environment_.Has<world::Dirty>());
  // The service's colour is {0.25, 0.5, 2}, so the third value is 2. Being above 1, it also shows
  // that the HDR range is not clamped.
  EXPECT_EQ(std::get<1>(GetEnvironmentImage().image)->GetData()[2], 2.0f);
  EXPECT_THAT(ListFiles(cache_dir_), ElementsAre("PolyHaven/hdris/sky/exr/2k/sky.exr"));
  EXPECT_EQ(service_.GetRequests(kSkyList).size(), 1u);
  ASSERT_EQ(service_.GetRequests(kSkyFile).size(), 1u);
  // The file does not come from the catalogue's own path, and the key must not travel along with
  // its request.
  EXPECT_FALSE(service_.GetRequests(kSkyFile)[0].headers.contains("x-api-key"));
}

TEST_F(CatalogTest, LeavesTheSceneAloneWhenADownloadIsNoGood) {
  const world::EnvironmentData before = environment_.Get<world::EnvironmentData>();
  // The first rows spoil the file list, the last two the file itself. "something else" arrives
  // whole and fails only at the checksum.
  const struct {
    const char* path;
    const char* body;
    const char* error;
  } cases[] = {
      {kSkyList, "[]", "For asset 'sky', could not find textures with resolution '2k'"},
      {kSkyList, R"({"maps": {"hdri": {"2k": {}}}})", "For asset 'sky', could not find textures with file type 'exr'"},
      {kSkyList, R"({"tonemapped": {"url": "", "md5": ""}})", "type must be number, but is null"},
      {kSkyList, R"({"maps": {"hdri": {"2k": {"exr": {"url": "file:///etc/passwd", "md5": "", "size": 1}}}}})",
       "Failed to download file"},
      {kSkyFile, "", "No data received from remote URL '/files/sky/hdri'"},
      {kSkyFile, "something else", "sky.exr' is incorrect, expected="},
  };
  for (const auto& [path, body, error] : cases) {
    // Puts good answers back before the row spoils one of them: the last two rows need a good list
    // again to get as far as the file.
    service_.AddHdri({.id = "sky"});
    service_.Answer(path, body);
    Reload();

    EXPECT_THAT(Apply("sky", environment_).error, HasSubstr(error));
    EXPECT_THAT(ListFiles(cache_dir_), IsEmpty());
    EXPECT_EQ(environment_.Get<world::EnvironmentData>(), before);
    // A failed task must not leave its handle behind on the entity.
    EXPECT_FALSE(world::FindTaskHandle(environment_, world::kConfigureTask));
  }

  // Submitted without a callback, unlike in Apply, so the failure has to reach the user as a
  // notification. The service still gives the last row's bad file, hence the checksum message.
  asslib::SubmitAssetConfigureTask(world_, environment_, GetAsset("sky"));
  Settle();
  EXPECT_THAT(world_.ctx().get<world::DisplayNotificationRequests>().notifications.at(0).message,
              testing::StartsWith("Failed to configure asset 'Blue Sky': Checksum of file"));
}

TEST_F(CatalogTest, ReplacesADamagedFileAndSweepsUpAfterACrash) {
  const util::Path folder = GetAsset("sky")->GetPath();
  EXPECT_TRUE(util::CreateDirectories(folder));
  // The first is a finished file with wrong content, the others are leftovers of downloads.
  for (const char* name : {"sky.exr", ".lumentide_1.download", ".lumentide_2.download"}) {
    util::WriteTextToFile(folder / name, "half");
  }
  // Only this leftover is aged, by 25 hours. The other is new and must stay, as it could belong to
  // a download still running.
  std::filesystem::last_write_time(folder / ".lumentide_1.download",
                                   std::filesystem::file_time_type::clock::now() - std::chrono::hours(25));

  EXPECT_EQ(Apply("sky", environment_).outcome, ConfigureOutcome::kConfigured);

  EXPECT_THAT(ListFiles(folder), ElementsAre(".lumentide_2.download", "sky.exr"));
}

TEST_F(CatalogTest, AppliesTheAssetThatWasAskedForLast) {
  std::vector<ConfigureOutcome> outcomes;
  const auto apply = [&](const std::string& id, world::Entity entity) {
    asslib::SubmitAssetConfigureTask(world_, entity, GetAsset(id),
                                     [&](const auto& result) { outcomes.push_back(result.outcome); });
  };
  // Gets an asset and is deleted before the download ends, which gives the third outcome.
  const world::Entity deleted = world::CreateEnvironmentEntity(world_, {});
  // Held before the submits, so that neither sky download can finish before dusk is asked for.
  service_.Hold(kSkyFile);
  apply("sky", environment_);
  apply("sky", deleted);
  apply("dusk", environment_);
  world_.DeleteEntity(deleted);

  while (outcomes.empty()) RunFrame();
  // Both sky tasks must have reached the download before it is released; otherwise the second
  // could find the finished file and the race would go untested.
  service_.WaitForRequest(kSkyFile, 2);
  service_.Release(kSkyFile);
  Settle();

  // The tasks end in no fixed order, so only the set of outcomes counts.
  EXPECT_THAT(outcomes, testing::UnorderedElementsAre(ConfigureOutcome::kConfigured, ConfigureOutcome::kOvertaken,
                                                      ConfigureOutcome::kEntityDeleted));
  EXPECT_EQ(GetEnvironmentImage().GetCacheKey().GetFileName(), "dusk.exr");
  // Two tasks fetched the same file, yet one whole file and no temporary one remains. An overtaken
  // download still fills the cache.
  EXPECT_THAT(ListFiles(GetAsset("sky")->GetPath()), ElementsAre("sky.exr"));
}

TEST_F(CatalogTest, StopsDownloadsThatNeverEndWhenItCloses) {
  service_.Hold(kSkyFile);
  service_.Hold(kSkyThumbnail);
  asslib::SubmitAssetConfigureTask(world_, environment_, GetAsset("sky"));
  AskForThumbnail("sky");
  // Starts the thumbnail job. Settle would never return here, as both answers are held.
  RunFrame();
  service_.WaitForRequest(kSkyFile);
  service_.WaitForRequest(kSkyThumbnail);

  // The answers are never released, so this returns only if closing cancels the transfers and does
  // not wait for them.
  tasks_->OnDestroy(world_);

  EXPECT_THAT(log_.Take(), testing::ContainsRegex("'cancelled'.*'cancelled'"));
  EXPECT_THAT(ListFiles(cache_dir_), IsEmpty());
}

TEST_F(CatalogTest, MakesAPbrMaterialOfATextureSet) {
  // Refers to the live component and so follows each Apply below.
  const auto& material = material_.Get<world::Material>();

  ASSERT_EQ(Apply("oak", material_).outcome, ConfigureOutcome::kConfigured);

  EXPECT_THAT(ListFiles(cache_dir_ / "PolyHaven/textures/oak/png/1k"),
              ElementsAre("oak_diffuse.png", "oak_normal_gl.png", "oak_roughness.png"));
  EXPECT_EQ(GetImageOf(material.color_id).GetCacheKey().GetFileName(), "oak_diffuse.png");
  EXPECT_EQ(GetImageOf(material.color_id).dimensions_mm, (cgmath::Tuple2<int>{2000, 1000}));
  EXPECT_EQ(GetImageOf(material.normal_map.normal_id).GetCacheKey().GetFileName(), "oak_normal_gl.png");
  // Looks the texture up at each call and returns a copy, because every Apply may give the
  // material another roughness texture.
  const auto roughness = [&] {
    return GetTexture<world::FloatImageTexture>(std::get<world::PBRMaterial>(material.data).roughness_id);
  };
  // The second set replaces the first, which lies in the same way.
  for (int i = 0; i < 2; ++i) {
    // The first round checks the set applied above, the second the one applied at the end of the
    // first round. Box mapping at 1 by 1 metre is expected, although the colour image is 2000 by
    // 1000 mm.
    EXPECT_EQ(roughness().mapping, world::ImageMapping(world::BoxMapping()));
    EXPECT_EQ(roughness().texture_size_meters, (cgmath::Tuple2<float>{1, 1}));
    Apply("oak", material_);
  }

  // A colour image of a known size hands it on, and its texture coordinates stay in use.
  auto& color = GetTexture<world::ImageTexture>(material.color_id);
  // Both values are set on the texture now in use, and the next Apply must read them before
  // replacing it. The reference is not used afterwards.
  color.texture_size_meters = {2, 3};
  color.mapping = world::UvMapping();
  Apply("oak", material_);
  EXPECT_EQ(roughness().texture_size_meters, (cgmath::Tuple2<float>{2, 3}));
  EXPECT_EQ(roughness().mapping, world::ImageMapping(world::UvMapping()));
}

TEST_F(CatalogTest, ChangesAMaterialOnlyWhenAllMapsCanBeRead) {
  const world::Material before = material_.Get<world::Material>();
  // Counts the entities, so that images or textures left behind by a failed attempt would show.
  const std::size_t entity_count = world_.view<util::UUID>().size();
  service_.Answer("/v1/assets/polyhaven/oak/files", R"({"maps": {"bump": {}, "specular": {}}})");
  EXPECT_EQ(Apply("oak", material_).outcome, ConfigureOutcome::kDownloadFailed);
  // Both maps are unused, but "bump" is passed over silently and only "specular" is logged. With
  // no map left, the download counts as failed.
  EXPECT_THAT(log_.Take(), testing::AllOf(HasSubstr("Unknown texture type: specular"), Not(HasSubstr("bump"))));

  service_.AddTexture({.id = "oak"});
  // Fetches the files on this thread, so that one of them can then be overwritten.
  GetAsset("oak")->ResolveFiles({});
  util::WriteTextToFile(GetAsset("oak")->GetPath() / "oak_normal_gl.png", "no image");

  // Called directly, because Apply would first compare checksums and download the damaged file
  // again. The other maps can be read, yet neither the material nor the number of entities may
  // change.
  EXPECT_FALSE(GetAsset("oak")->Configure(world_, material_, cache_));
  EXPECT_EQ(material_.Get<world::Material>(), before);
  EXPECT_EQ(world_.view<util::UUID>().size(), entity_count);
}

TEST_F(CatalogTest, AppliesAMaterialOfTheProduct) {
  EXPECT_EQ(Apply("gold", material_).outcome, ConfigureOutcome::kConfigured);

  // The material began as glass and the pack holds a metal, so the type shows that the pack was
  // applied.
  EXPECT_EQ(material_.Get<world::Material>().type, world::MaterialType::kMetal);
  EXPECT_THAT(ListFiles(GetAsset("gold")->GetPath()),
              ElementsAre("pack.zip", "pack/definition.json", "pack/material_preview_thumb.png"));
  // Unlike the HDRI's file, the pack is requested with the key.
  EXPECT_EQ(service_.GetRequests("/v1/assets/lumentide/gold/pack").at(0).headers["x-api-key"], AssetService::kKey);
}

TEST_F(CatalogTest, FetchesAThumbnailOnce) {
  const util::Path file = GetAsset("sky")->GetThumbnail()->GetLocalPath();
  EXPECT_TRUE(util::CreateDirectories(file.GetParent()));
  // A file already in place does not count as fetched in this run, so one request is still
  // expected.
  util::WriteTextToFile(file, "damaged");

  // Two requests for sky wait in the same frame and a third follows after the download. Together
  // they may cause only one fetch.
  for (const char* id : {"sky", "sky", "oak"}) AskForThumbnail(id);
  Settle();
  AskForThumbnail("sky");
  Settle();

  EXPECT_TRUE(world_.view<asslib::DownloadAssetThumbnailRequest>().empty());
  ASSERT_EQ(service_.GetRequests(kSkyThumbnail).size(), 1u);
  EXPECT_THAT(service_.GetRequests(kSkyThumbnail)[0].target, testing::EndsWith("/thumb?width=450&height=328"));
  EXPECT_THAT(ListFiles(cache_dir_ / "PolyHaven"),
              ElementsAre("hdris/sky/sky_thumb.png", "textures/oak/oak_thumb.png"));
}

TEST_F(CatalogTest, ASilentThumbnailServiceHoldsUpNothingElse) {
  const Names ids = {"1", "2", "3", "4", "5", "6"};
  const auto get_path = [](const std::string& id) { return "/v1/assets/polyhaven/" + id + "/thumb"; };
  const auto is_asked_for = [&](const std::string& id) { return !service_.GetRequests(get_path(id)).empty(); };
  for (const std::string& id : ids) {
    service_.AddHdri({.id = id});
    service_.Hold(get_path(id));
  }
  WritePack(user_dir_, "mine");
  Reload();

  // One frame per request settles the order: 1 and 2 start, while 3 and 4 have to wait.
  for (const char* id : {"1", "2", "3", "4"}) {
    AskForThumbnail(id);
    RunFrame();
  }
  std::optional<ConfigureOutcome> outcome;
  // Mine is the user's own pack and needs no download. It must finish although two thumbnail
  // requests hang.
  asslib::SubmitAssetConfigureTask(world_, material_, GetAsset("mine"),
                                   [&](const auto& result) { outcome = result.outcome; });
  while (!outcome) RunFrame();
  EXPECT_EQ(outcome, ConfigureOutcome::kConfigured);
  for (const char* id : {"1", "2"}) service_.WaitForRequest(get_path(id));
  // Two thumbnails are under way, and the others must not take up more jobs.
  EXPECT_FALSE(is_asked_for("3") || is_asked_for("4"));

  // The user has scrolled on: what is in sight now takes the places of the others.
  while (!is_asked_for("5") || !is_asked_for("6")) {
    // Asked for again in each frame, as a visible list would do. 1 and 2 never get an answer, so 5
    // and 6 can only start if those no longer asked for give up their places.
    for (const char* id : {"5", "6"}) AskForThumbnail(id);
    RunFrame();
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  // Although 3 and 4 were asked for earlier, they are dropped and never reach the service.
  EXPECT_FALSE(is_asked_for("3") || is_asked_for("4"));
  for (const std::string& id : ids) service_.Release(get_path(id));
}

TEST_F(CatalogTest, LetsAFailedThumbnailRestUntilAReload) {
  service_.Answer(kSkyThumbnail, "no image");
  // Each round asks again after the failure. A single request shows that the failure is
  // remembered.
  for (int frame = 0; frame < 3; ++frame) {
    AskForThumbnail("sky");
    Settle();
  }
  EXPECT_EQ(service_.GetRequests(kSkyThumbnail).size(), 1u);
  EXPECT_THAT(ListFiles(cache_dir_), IsEmpty());

  Reload();
  // The service still gives the bad answer; only the reload makes it worth a second try.
  AskForThumbnail("sky");
  Settle();
  EXPECT_EQ(service_.GetRequests(kSkyThumbnail).size(), 2u);
}

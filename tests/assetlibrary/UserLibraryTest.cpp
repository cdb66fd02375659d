/*
 * These tests drive the library of material packs as the application would: they lay zip archives
 * into the user's folder or elsewhere, put a request into the world's context, and let the system
 * and its background tasks work. Settle, Ask and Reload come from the base fixture; BeginReload
 * stops halfway, so that a test can act between a reload's work and its result. What happened is
 * then read from several sides: the assets in the index, the files on disk, the log and the
 * notifications. Archives go through WriteArchive and ReadArchive as maps from entry name to
 * content, which makes whole archives comparable.
 */
#include <zip.h>

#include <cstring>
#include <latch>
#include <tuple>

#include "LibraryTest.h"
#include "assetlibrary/materialpack/MaterialPackAsset.h"
#include "util/ArchiveCreator.h"
#include "world/app/Notifications.h"

using asslib::AssetType;
using asslib::ConfigureOutcome;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// No service is configured.
class UserLibraryTest : public LibraryTest {
 protected:
  using Entries = std::map<std::string, std::string>;

  // The sources are called "1", "2" and so on, because an entry's name may be one that no file
  // could have here, such as "../../outside". The folder is declared before the archive and so
  // outlives it, whether the files are read when added or only when packed.
  util::Path WriteArchive(const util::Path& path, const Entries& entries) {
    const TemporaryFolder sources;
    EXPECT_TRUE(util::CreateDirectories(path.GetParent()));
    util::ArchiveCreator archive(path);
    int number = 0;
    for (const auto& [name, content] : entries) archive.AddFile(sources.Write(std::to_string(++number), content), name);
    EXPECT_TRUE(archive.Pack());
    return path;
  }

  // Unpacks into a folder of its own and reads the files back, so two archives compare equal when
  // names and contents agree, whatever their order or compression.
  Entries ReadArchive(const util::Path& path) {
    const TemporaryFolder folder;
    EXPECT_EQ(zip_extract(path.ToString().c_str(), folder.GetPath().c_str(), nullptr, nullptr), 0);
    Entries entries;
    for (const std::string& name : ListFiles(folder.GetPath())) entries[name] = util::ReadFile(folder / name).value();
    return entries;
  }

  // Reads the file and not the library's memory, so it proves that the favorites were saved. A
  // missing file makes value() throw, which fails the test.
  Names ReadFavorites() { return nlohmann::json::parse(util::ReadFile(settings_file_).value())["FavoriteIDs"]; }

  // Removes what it returns, so that the next call sees only newer messages. Something must have
  // been notified since the last call, or there is no object to get.
  Names TakeMessages() {
    Names messages;
    for (const auto& notification : world_.ctx().get<world::DisplayNotificationRequests>().notifications) {
      messages.push_back(notification.message);
    }
    world_.ctx().erase<world::DisplayNotificationRequests>();
    return messages;
  }

  void WriteSettings(const util::Path& file, const std::string& text) {
    EXPECT_TRUE(util::CreateDirectories(file.GetParent()));
    util::WriteTextToFile(file, text);
  }

  // Runs the reload's job to its end, but doesn't let the system hear of it yet.
  void BeginReload() {
    world_.ctx().emplace<asslib::ReloadAssetLibraryRequest>();
    system_.OnUpdate(world_);
    std::vector<world::TaskHandle> handles;
    // The four tasks leave the latch only when all of them have reached it, so all four workers
    // must be done with whatever they did before, including the reload's job. This counts on a
    // pool of exactly four: with fewer the latch would never open, with more the job could still
    // be running on another worker.
    std::latch all_workers(4);
    for (int i = 0; i < 4; ++i) {
      world::TaskSpec spec;
      // The task refers to the latch on this function's stack, so the function must not return
      // before every handle is complete.
      spec.work = [&] { all_workers.arrive_and_wait(); };
      handles.push_back(tasks_->SubmitTask(spec));
    }
    while (!std::ranges::all_of(handles, &world::TaskHandle::IsComplete)) std::this_thread::yield();
  }

  const util::Path settings_file_ = config::AppGlobals::GetAppDataFolder() / "Lumentide_asset_settings.json";
};

// Refers to the file without loading any pixels, with the same path in both fields.
world::ImageData ImageOnDisk(const util::Path& path) { return {{}, world::DiskImageRef{path, path}, {}}; }

}  // namespace

TEST(MaterialPackName, IsAPlainFileName) {
  const auto name = [](std::string material) {
    return asslib::MaterialPackDescriptor{"7", material, "", "", {}}.GenerateFilename();
  };
  // Each space becomes its own underscore; runs are not merged. The pack's id follows the name.
  EXPECT_EQ(name("Red  brick"), "Red__brick_7.zip");
  // The length is given because the text contains a zero byte, at which a plain literal would end.
  // Slash, backslash, line break and zero byte each turn into an underscore, while the two bytes
  // of ä stay.
  EXPECT_EQ(name(std::string("../a\\b\n\0ä", 10)), ".._a_b__ä_7.zip");
  // The ä takes up bytes 200 and 201 of the name and is dropped as a whole, so shortening never
  // leaves half a UTF-8 character behind.
  EXPECT_EQ(name(std::string(199, 'x') + "ä" + std::string(300, 'y')), std::string(199, 'x') + "_7.zip");
}

// After three requests the generation is still 1 and the end brings it to 2, not 3, so requests
// that overlap share a reload instead of getting one each.
TEST_F(UserLibraryTest, MergesReloadsThatOverlap) {
  EXPECT_EQ(GetState().state, State::kNotLoaded);
  for (int i = 0; i < 3; ++i) BeginReload();
  EXPECT_EQ(GetState().state, State::kLoading);
  EXPECT_EQ(GetState().generation, 1u);

  Settle();

  EXPECT_EQ(GetState().generation, 2u);
  EXPECT_EQ(GetState().state, State::kEmpty);
  // Without a service there is no address to ask, and that must not be logged as a failure.
  EXPECT_THAT(log_.Take(), Not(HasSubstr("URL")));
}

// The material is built in another world and packed there, then its source files are removed.
// Whatever the material in this world ends up with can therefore only have come out of the pack.
TEST_F(UserLibraryTest, PacksAMaterialWithAllItsImages) {
  // Two files of one name, and pixels that only the cache has, under a key that can't be a name in an archive.
  const std::string red = AssetService::EncodeImage("png", {1, 0, 0}),
                    blue = AssetService::EncodeImage("png", {0, 0, 1});
  const std::string key = "maps/..";
  // A single RGB pixel. Its last byte, 30, is looked for again after the pack has been applied.
  cache_->byte_cache->Put(key, std::make_shared<imaging::Image<unsigned char>>(
                                   std::make_shared<std::vector<std::uint8_t>>(std::vector<std::uint8_t>{10, 20, 30}),
                                   cgmath::Size<int>{1, 1}, 3, imaging::PixelFormat::Channels::kRGB));
  world::World other;
  const world::Entity source = CreateMaterial(other);
  auto& packed = source.Get<world::Material>();
  // The colors differ, so it would show if one map.png replaced the other in the archive.
  packed.color_id = CreateImageTexture(other, ImageOnDisk(elsewhere_.Write("a/map.png", red)));
  packed.normal_map.normal_id = CreateImageTexture(other, ImageOnDisk(elsewhere_.Write("b/map.png", blue)));
  // The chained assignment stores the id in the material and keeps a copy by which the image is
  // found later.
  const util::UUID tint = std::get<world::PBRMaterial>(packed.data).sheen_tint_id =
      CreateImageTexture(other, world::MakeImageDataSource(key, world::ImageSource::kSketchUp));
  ASSERT_TRUE(WritePack(user_dir_ / "wood.zip", "wood", world::SerializeMaterialToJson(other, source)));
  std::filesystem::remove_all(elsewhere_);
  Settle();
  // Starts as another type of material, so applying the pack has to replace the type's own data
  // too.
  const world::Entity material = CreateMaterial(world_, world::MaterialType::kGlass);
  // Creating the material may have marked things as dirty; only marks set by Apply shall count
  // below.
  world_.clear<world::Dirty>();

  ASSERT_EQ(Apply("wood", material).outcome, ConfigureOutcome::kConfigured);

  EXPECT_THAT(ListFiles(user_dir_), ElementsAre("wood.zip"));
  // The comparison covers the texture ids, so the textures keep the ids they were packed with.
  EXPECT_EQ(material.Get<world::Material>(), packed);
  EXPECT_TRUE(material.Has<world::Dirty>() && world_.GetByUUID(packed.color_id)->Has<world::Dirty>());
  // Compared inside EXPECT_TRUE, so that a failure doesn't print the bytes of an image.
  EXPECT_TRUE(util::ReadFile(GetImageOf(packed.color_id).GetCacheKey()) == red);
  EXPECT_TRUE(util::ReadFile(GetImageOf(packed.normal_map.normal_id).GetCacheKey()) == blue);
  EXPECT_EQ(std::get<2>(GetImageOf(tint).image)->GetData()[2], 30);

  // Applying the same pack again must find the textures it made before instead of adding more.
  const std::size_t texture_count = world_.view<world::Texture>().size();
  Apply("wood", material);
  EXPECT_EQ(world_.view<world::Texture>().size(), texture_count);
}

TEST_F(UserLibraryTest, MaterialsFromOnePackLookLikeItAndChangeAlone) {
  const world::Entity saved = CreateMaterial(world_), other = CreateMaterial(world_);
  // A mix texture refers to further textures, so the test reaches one level below the texture that
  // the material names.
  world_.GetByUUID(saved.Get<world::Material>().color_id)->Get<world::Texture>().Init(world::TextureType::kMix, world_);
  // Follows the ids anew at each call, since applying a pack may give a material other textures. A
  // reference kept across Apply could point to the wrong one.
  const auto red_of = [&](world::Entity material) -> float& {
    const auto& mix = GetTexture<world::BaseMixTexture<false>>(material.Get<world::Material>().color_id);
    return GetTexture<world::ConstantTexture>(mix.texture_b_id).rgb.r;
  };
  red_of(saved) = 0.25f;
  ASSERT_TRUE(WritePack(user_dir_ / "a.zip", "a", world::SerializeMaterialToJson(world_, saved)));
  Settle();

  // The editor changes textures in place, whether they still look like the pack's or not.
  for (const float red : {0.25f, 0.5f}) {
    // With 0.25 the saved material's texture equals the pack's, which makes sharing it tempting,
    // yet the 0.75 written below must not reach it. With 0.5 it differs, so the other material has
    // to get its 0.25 from the pack and not from the texture in the world.
    red_of(saved) = red;
    Apply("a", other);
    EXPECT_EQ(red_of(other), 0.25f);
    red_of(other) = 0.75f;
    EXPECT_EQ(red_of(saved), red);
  }

  // Now the pack is applied to the material it was made from: its 0.5 goes back to 0.25, while the
  // other keeps its own 0.75.
  Apply("a", saved);
  EXPECT_EQ(red_of(saved), 0.25f);
  EXPECT_EQ(red_of(other), 0.75f);
}

TEST_F(UserLibraryTest, AddsAPackWhereItLies) {
  Settle();

  // Calls the system directly, without a request. The pack is listed from where it lies and not
  // copied into the user's folder.
  system_.AddMaterialPack(WritePack(elsewhere_.GetPath(), "a"));
  // A file that can't be loaded is only logged; the pack added before it and the ready state
  // remain.
  system_.AddMaterialPack(elsewhere_.Write("text.zip", "no archive"));

  EXPECT_THAT(GetIds(), ElementsAre("a"));
  EXPECT_EQ(GetState().state, State::kReady);
  EXPECT_FALSE((user_dir_ / "a.zip").Exists());
  EXPECT_THAT(log_.Take(), HasSubstr("Failed to load the material pack: "));
}

TEST_F(UserLibraryTest, NeitherPacksNorReadsFilesThatAreNoneOfItsBusiness) {
  const world::Entity material = CreateMaterial(world_);
  auto& data = material.Get<world::Material>();
  // The name says PNG but the content is text, so the file must not end up in the archive.
  data.color_id = CreateImageTexture(world_, ImageOnDisk(elsewhere_.Write("secret.png", "password")));
  ASSERT_TRUE(WritePack(user_dir_ / "a.zip", "a", world::SerializeMaterialToJson(world_, material)));
  EXPECT_THAT(ReadArchive(user_dir_ / "a.zip"),
              ElementsAre(testing::Key("definition.json"), testing::Key("material_preview_thumb.png")));

  // The pack still names the file, which now is an image.
  elsewhere_.Write("secret.png", AssetService::EncodeImage("png", {}));
  // Without its image entity the texture has to get its image anew when the pack is applied, so
  // nothing loaded earlier can hide which path is used.
  world_.DeleteEntityByUUID(GetTexture<world::ImageTexture>(data.color_id).image_id);
  Settle();
  Apply("a", material);
  // The path is resolved inside the unpacked folder, where no such file exists, although a
  // readable image now lies at the original place.
  EXPECT_EQ(GetImageOf(data.color_id).GetCacheKey(), GetAsset("a")->GetPath() / "images/secret.png");
  EXPECT_EQ(GetImageOf(data.color_id).image.index(), 0u);
}

TEST_F(UserLibraryTest, HostileArchivesDoNoHarmAndLeaveNothingBehind) {
  const util::Path folder = elsewhere_.GetPath(), good = WritePack(folder, "good");
  const Entries sound = ReadArchive(good);
  // Copies the sound pack and replaces one entry, or removes it when there is no content, so that
  // each archive made here has a single defect.
  const auto changed = [&](const std::string& archive, const std::string& entry, std::optional<std::string> content) {
    Entries entries = sound;
    if (content) entries[entry] = *content;
    if (!content) entries.erase(entry);
    return WriteArchive(folder / archive, entries);
  };
  // Without their extension "..zip" and "...zip" are "." and "..", which as folder names would
  // mean the cache itself or its parent; their content is sound. The archive cut to 300 bytes
  // lacks the directory that a zip keeps at its end. 200,000 nested brackets could exhaust the
  // stack of a parser that recurses. The good pack comes last, so it is imported only if no
  // failure before it ends the work.
  std::vector<util::Path> paths = {
      elsewhere_.Write("text.zip", "no archive"),
      elsewhere_.Write("cut.zip", util::ReadFile(good)->substr(0, 300)),
      folder / "missing.zip",
      WriteArchive(folder / "..zip", sound),
      WriteArchive(folder / "...zip", sound),
      changed("climbs.zip", "../../outside", "x"),
      changed("bare.zip", "material_preview_thumb.png", std::nullopt),
      changed("undefined.zip", "definition.json", std::nullopt),
      changed("prose.zip", "definition.json", "no JSON"),
      changed("short.zip", "definition.json", R"({"MaterialPackId": "x"})"),
      changed("numbers.zip", "definition.json", R"({"MaterialPackId": 1})"),
      changed("deep.zip", "definition.json", std::string(200'000, '[') + std::string(200'000, ']')),
      good,
  };
  // The complete list of files below the application's folder. Unpacked into
  // UnzippedMaterialPacks/climbs, the entry "../../outside" would land in AssetCache and show up
  // here.
  const Names only_good = {"AssetCache/UnzippedMaterialPacks/good/definition.json",
                           "AssetCache/UnzippedMaterialPacks/good/material_preview_thumb.png", "UserAssets/good.zip"};
  Settle();

  Ask(asslib::ImportMaterialsRequest{paths});
  EXPECT_THAT(GetIds(), ElementsAre("good"));
  EXPECT_EQ(GetState().state, State::kReady);
  EXPECT_EQ(ListFiles(config::AppGlobals::GetAppDataFolder()), only_good);
  // One message for each path but the good one: 12 for 13 paths.
  EXPECT_EQ(world_.ctx().get<world::DisplayNotificationRequests>().notifications.size(), paths.size() - 1);

  // The same when somebody has put them into the library by hand.
  for (const util::Path& path : paths) EXPECT_EQ(util::Copy(path, user_dir_ / path.GetFileName()), path.Exists());
  Reload();
  EXPECT_THAT(GetIds(), ElementsAre("good"));
  EXPECT_EQ(ListFiles(cache_dir_).size(), 2u);
  // The iterator also sees empty folders, which a list of files could miss.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(cache_dir_ / "UnzippedMaterialPacks"), {}), 1);
}

TEST_F(UserLibraryTest, ImportsBackupsOfAnySizePackByPack) {
  const util::Path folder = elsewhere_.GetPath();
  // Overwrites the uncompressed size of an entry in both places where a zip states it: at byte 22
  // of the local header, whose name starts at byte 30, and at byte 24 of the central directory's
  // record, whose name starts at byte 46. Signatures may turn up within other data, so the name is
  // compared before anything is changed. 3,000,000,000 fits into 32 bits only without a sign, and
  // no file has to be that large.
  const auto declare_3_gb = [](const util::Path& archive, std::string_view entry) {
    constexpr std::uint32_t kSize = 3'000'000'000;
    std::string bytes = util::ReadFile(archive).value();
    for (const auto& [signature, size_at, name_at] : {std::tuple{"PK\3\4", 22, 30}, {"PK\1\2", 24, 46}}) {
      for (auto at = bytes.find(signature); at != bytes.npos; at = bytes.find(signature, at + 1)) {
        if (bytes.compare(at + name_at, entry.size(), entry) == 0) std::memcpy(&bytes[at + size_at], &kSize, 4);
      }
    }
    util::WriteTextToFile(archive, bytes);
  };
  Entries packs;
  for (const char* id : {"a", "d", "e"}) packs[std::string(id) + ".zip"] = *util::ReadFile(WritePack(folder, id));
  for (const char* entry : {"definition.json", "material_preview_thumb.png"}) declare_3_gb(folder / "d.zip", entry);
  // Read again, because the loop above stored the pack before its sizes were changed.
  packs["d.zip"] = *util::ReadFile(folder / "d.zip");
  packs["b.zip"] = packs["c.zip"] = "no archive";
  const util::Path backup = WriteArchive(folder / "backup.zip", packs);
  // Done after packing, since it is the backup's own headers that change. The two entries declare
  // 6 GB together, more than 32 bits can count.
  for (const char* entry : {"b.zip", "c.zip"}) declare_3_gb(backup, entry);
  Settle();

  Ask(asslib::ImportMaterialsRequest{{backup}});
  EXPECT_THAT(GetIds(), ElementsAre("a", "e"));
  // Every pack in the backup is judged alone. The sizes that the backup declares for b.zip and
  // c.zip don't stop it, whereas d.zip is refused for the sizes declared inside it.
  EXPECT_THAT(TakeMessages(), ElementsAre("Failed to import 'b.zip': it is no material pack.",
                                          "Failed to import 'c.zip': it is no material pack.",
                                          "Failed to import 'd.zip': it is too large."));

  // As on a full disk, no folder can be made.
  std::filesystem::remove_all(cache_dir_);
  // A plain file takes the folder's place, so nothing can be created below it, whatever rights the
  // test runs with.
  util::WriteTextToFile(cache_dir_, "");
  Ask(asslib::ImportMaterialsRequest{{WritePack(folder, "f")}});
  EXPECT_THAT(TakeMessages(), ElementsAre("Failed to import 'f.zip': the disk is full or write-protected."));
}

TEST_F(UserLibraryTest, ClosingEndsImportsButWaitsForExports) {
  const Entries packs = {{"a.zip", *util::ReadFile(WritePack(user_dir_, "a"))}};
  Settle();
  const auto wait_for_the_end = [](std::stop_token stop) {
    while (!stop.stop_requested()) std::this_thread::yield();
  };
  // These occupy the workers until they are told to stop, so neither transfer can get ahead before
  // the task system is destroyed.
  for (int i = 0; i < 4; ++i) tasks_->SubmitTask({.name = "", .cancellable_work = wait_for_the_end});

  world_.ctx().emplace<asslib::ExportMaterialsRequest>(asslib::AssetSet{GetAsset("a")}, elsewhere_ / "export.zip");
  world_.ctx().emplace<asslib::ImportMaterialsRequest>(std::vector{WritePack(elsewhere_.GetPath(), "b")});
  system_.OnUpdate(world_);
  // Both transfers are still listed after the update, so the update itself hasn't carried them
  // out.
  EXPECT_EQ(world_.ctx().get<const asslib::PackTransfers>().size(), 2u) << "the main thread has other things to do";
  // Asks the waiting tasks to stop. When it returns, the export must be complete, while the import
  // must have left no b.zip behind, not even a partial one.
  tasks_->OnDestroy(world_);

  EXPECT_THAT(ListFiles(user_dir_), ElementsAre("a.zip"));
  EXPECT_THAT(ListFiles(elsewhere_.GetPath()), ElementsAre("b.zip", "export.zip"));
  EXPECT_TRUE(ReadArchive(elsewhere_ / "export.zip") == packs);
}

TEST_F(UserLibraryTest, DeletesNothingWhileAnExportRuns) {
  WritePack(user_dir_, "a");
  Settle();
  const asslib::AssetSet materials = {GetAsset("a")};

  world_.ctx().emplace<asslib::ExportMaterialsRequest>(materials, elsewhere_ / "export.zip");
  system_.OnUpdate(world_);
  world_.ctx().emplace<asslib::DeleteSelectedMaterialsRequest>(materials);
  system_.OnUpdate(world_);
  // The request is refused and not kept for later: once the export has ended, deleting has to be
  // asked for again.
  EXPECT_THAT(TakeMessages(), ElementsAre("Nothing was deleted: an import or export is still running."));
  EXPECT_THAT(GetIds(), ElementsAre("a"));
  EXPECT_THAT(ListFiles(user_dir_), ElementsAre("a.zip"));

  Settle();
  Ask(asslib::DeleteSelectedMaterialsRequest{materials});
  EXPECT_THAT(GetIds(), IsEmpty());
}

TEST_F(UserLibraryTest, NeverImportsOverAPack) {
  const std::string mine = util::ReadFile(WritePack(user_dir_, "a")).value();
  Settle();
  const util::Path other = elsewhere_.GetPath() / "a.zip";
  // Pack "c" under the file name of "a": the id is new, so only the name collides.
  std::filesystem::rename(WritePack(elsewhere_.GetPath(), "c"), other);

  // The colliding file comes first, and its failure must not keep "b" from being imported.
  Ask(asslib::ImportMaterialsRequest{{other, WritePack(elsewhere_.GetPath(), "b")}});

  EXPECT_TRUE(util::ReadFile(user_dir_ / "a.zip") == mine);
  EXPECT_THAT(GetIds(), ElementsAre("a", "b"));
  EXPECT_THAT(log_.Take(), HasSubstr("Failed to copy from "));
}

TEST_F(UserLibraryTest, DeletedMaterialsStayAway) {
  // The same pack under another file name, so here the id collides and not the name.
  const util::Path pack = WritePack(user_dir_, "a"), copy = elsewhere_.GetPath() / "a (1).zip";
  EXPECT_TRUE(util::Copy(pack, copy));
  Settle();

  Ask(asslib::ImportMaterialsRequest{{copy}});
  EXPECT_THAT(ListFiles(user_dir_), ElementsAre("a.zip"));
  EXPECT_EQ(world_.ctx().get<world::DisplayNotificationRequests>().notifications.at(0).message,
            "Failed to import 'a (1).zip': the library has 'Pack a' already.");

  // Somebody may have put it there by hand, too.
  EXPECT_TRUE(util::Copy(pack, user_dir_ / "a (1).zip"));
  Reload();
  // Both files hold the pack "a" and both have to go; one left over would bring the material back
  // with the next reload.
  Ask(asslib::DeleteSelectedMaterialsRequest{{GetAsset("a")}});
  Reload();
  EXPECT_THAT(GetIds(), IsEmpty());
  EXPECT_THAT(ListFiles(user_dir_), IsEmpty());
}

TEST_F(UserLibraryTest, ScenesKeepTheImagesOfADeletedPack) {
  WritePack(user_dir_, "a");
  Settle();
  const util::Path folder = GetAsset("a")->GetPath();
  // Stands for an image that a scene still shows. It isn't part of the pack, so it survives only
  // if the unpacked folder is neither removed nor unpacked over.
  util::WriteTextToFile(folder / "image.png", "in use");
  Ask(asslib::DeleteSelectedMaterialsRequest{{GetAsset("a")}});
  const util::Path other = elsewhere_.GetPath() / "a.zip";
  // A different pack arrives under the deleted one's file name, so the name a.zip must not lead it
  // into the folder still in use.
  std::filesystem::rename(WritePack(elsewhere_.GetPath(), "b"), other);

  Ask(asslib::ImportMaterialsRequest{{other}});

  EXPECT_EQ(util::ReadFile(folder / "image.png"), "in use");
  const util::Path new_folder = GetAsset("b")->GetPath();
  Reload();
  EXPECT_THAT(GetIds(), ElementsAre("b"));
  // After a reload the pack must find the folder it was given before, or paths into it would no
  // longer match.
  EXPECT_EQ(GetAsset("b")->GetPath(), new_folder);
}

TEST_F(UserLibraryTest, ReplacesAnUnpackedFolderAsAWholeOrNotAtAll) {
  const util::Path archive = WritePack(user_dir_, "a"), root = elsewhere_.GetPath();
  // A leftover of an earlier unpacking that the archive doesn't contain. It would survive if the
  // new files were merely written over the old ones.
  elsewhere_.Write("a/images/stale.png", "");
  ASSERT_TRUE(asslib::MaterialPackAsset::CreateFromZip(archive, root));
  EXPECT_THAT(ListFiles(root), ElementsAre("a/definition.json", "a/material_preview_thumb.png"));

  WriteArchive(archive, {{"definition.json", "{}"}, {"material_preview_thumb.png", ""}});
  EXPECT_FALSE(asslib::MaterialPackAsset::CreateFromZip(archive, root));
  // The archive is unusable by now, so this can only succeed with the folder from the first
  // unpacking, which the failed attempt must have left alone.
  EXPECT_TRUE(asslib::MaterialPackAsset::Open(archive, root));
}

TEST_F(UserLibraryTest, KeepsTheThumbnailOfAPackThatCannotBeRead) {
  WritePack(user_dir_, "a");
  Settle();
  const util::Path file = GetAsset("a")->GetThumbnail()->GetLocalPath();
  // The second content is a proper PNG, encoded with 2049 and 1 as its last arguments, and must be
  // refused like the damaged one.
  for (const std::string& content : {std::string("damaged"), AssetService::EncodeImage("png", {}, 2049, 1)}) {
    util::WriteTextToFile(file, content);

    world_.CreateEntity("").Emplace<asslib::DownloadAssetThumbnailRequest>(GetAsset("a"));
    Settle();

    EXPECT_THAT(log_.Take(), HasSubstr("Failed to download thumbnail for asset 'a': Failed to load image '"));
    // The file came out of the pack, and there is no service to fetch it from again, so a failure
    // to read it must not remove it.
    EXPECT_TRUE(file.Exists());
    Reload();
  }
}

TEST_F(UserLibraryTest, ExportsPacksWhole) {
  const Entries packs = {{"a.zip", *util::ReadFile(WritePack(user_dir_, "a"))},
                         {"b.zip", *util::ReadFile(WritePack(user_dir_, "b"))}};
  Settle();
  const asslib::AssetSet all = GetLibrary().index.GetAssets(AssetType::kMaterial);

  // The second target is itself one of the packs to export, so its bytes must be read before the
  // file is replaced.
  for (const util::Path& target : {util::Path(elsewhere_ / "export.zip"), user_dir_ / "b.zip"}) {
    Ask(asslib::ExportMaterialsRequest{all, target});
    EXPECT_TRUE(ReadArchive(target) == packs) << target.ToString();
  }
  // The pack's bytes appear unchanged within the export, so they were stored and not compressed a
  // second time.
  EXPECT_TRUE(util::ReadFile(elsewhere_ / "export.zip")->find(packs.at("a.zip")) != std::string::npos)
      << "it can't be made smaller";
  EXPECT_THAT(world_.ctx().get<const asslib::PackTransfers>(), IsEmpty());

  // What was exported can be imported.
  Ask(asslib::DeleteSelectedMaterialsRequest{all});
  EXPECT_THAT(GetIds(), IsEmpty());
  Ask(asslib::ImportMaterialsRequest{{elsewhere_ / "export.zip"}});
  EXPECT_THAT(GetIds(), ElementsAre("a", "b"));
  EXPECT_THAT(ListFiles(user_dir_), ElementsAre("a.zip", "b.zip"));

  // With one pack's file gone the export fails as a whole: the earlier export.zip stays as it was,
  // and one message tells of it.
  EXPECT_TRUE(util::DeleteFile(user_dir_ / "b.zip"));
  Ask(asslib::ExportMaterialsRequest{all, elsewhere_ / "export.zip"});
  EXPECT_TRUE(ReadArchive(elsewhere_ / "export.zip") == packs);
  EXPECT_EQ(world_.ctx().get<world::DisplayNotificationRequests>().notifications.size(), 1u);
}

TEST_F(UserLibraryTest, DeletesWhatLooksSelectedAfterAReload) {
  for (const char* id : {"a", "b", "c"}) WritePack(user_dir_, id);
  Settle();
  GetSelected() = {GetAsset("a"), GetAsset("b")};
  Ask(asslib::FavoriteSelectedMaterialsRequest());
  Ask(asslib::AddFavoriteRequest{GetAsset("c")});
  EXPECT_THAT(ReadFavorites(), ElementsAre("a", "b", "c"));
  Reload();
  // GetAsset returns what the reloaded index holds, so the selection must have moved on to those
  // assets.
  EXPECT_THAT(GetSelected(), testing::UnorderedElementsAre(GetAsset("a"), GetAsset("b")));

  // This reload has seen them.
  BeginReload();
  // The reload's job has already read the folder with "a" and "b" in it. When its result is taken
  // up, the two must not come back.
  world_.ctx().emplace<asslib::DeleteSelectedMaterialsRequest>(
      asslib::AssetSet(GetSelected().begin(), GetSelected().end()));
  system_.OnUpdate(world_);
  Settle();

  EXPECT_THAT(GetIds(), ElementsAre("c"));
  EXPECT_THAT(ListFiles(user_dir_), ElementsAre("c.zip"));
  EXPECT_THAT(ReadFavorites(), ElementsAre("c"));
  EXPECT_THAT(GetSelected(), IsEmpty());
}

TEST_F(UserLibraryTest, LosesNoFavorite) {
  for (const char* id : {"a", "b"}) WritePack(user_dir_, id);
  // The old format is a list with commas, here with empty places, an id given twice and one that
  // the library doesn't have.
  WriteSettings(config::AppGlobals::GetLegacyAppSettingsFilePath(),
                R"(<PROPERTIES><VALUE name="FavoriteAssetIds" val="a,,offline,a,"/></PROPERTIES>)");
  Settle();
  // Only favorites that the library has are shown; "offline" is kept for the file.
  EXPECT_THAT(GetLibrary().favorites.GetFavoriteIds(), ElementsAre("a"));

  BeginReload();
  // Changes made after the job has read the settings must win over what it read.
  world_.ctx().emplace<asslib::AddFavoriteRequest>(GetAsset("b"));
  world_.ctx().emplace<asslib::RemoveFavoriteRequest>(GetAsset("a"));
  system_.OnUpdate(world_);
  Settle();

  EXPECT_THAT(GetLibrary().favorites.GetFavoriteIds(), ElementsAre("b"));
  // The id of the absent asset is still there, and the ids are sorted.
  EXPECT_EQ(util::ReadFile(settings_file_), "{\n  \"FavoriteIDs\": [\n    \"b\",\n    \"offline\"\n  ]\n}");
}

TEST_F(UserLibraryTest, TellsOfAFavoriteThatIsNotSaved) {
  WritePack(user_dir_, "a");
  Settle();
  // A folder in the file's place makes saving fail. It is made after loading, so that only the
  // saving is affected.
  EXPECT_TRUE(util::CreateDirectories(settings_file_));

  Ask(asslib::AddFavoriteRequest{GetAsset("a")});

  EXPECT_THAT(TakeMessages(), ElementsAre("Failed to save your favorites. The disk may be full."));
}

TEST_F(UserLibraryTest, SetsDamagedSettingsAside) {
  WritePack(user_dir_, "a");
  // Neither an empty file nor an object without favorites may keep the library from loading.
  for (const char* text : {"", "{}"}) {
    WriteSettings(settings_file_, text);
    Reload();
    EXPECT_EQ(GetState().state, State::kReady) << text;
  }
  // A wrong outer type, an id that is no string, and text that breaks off before its last brace.
  for (const char* text : {"[]", R"({"FavoriteIDs": [1]})", R"({"FavoriteIDs": ["x")"}) {
    WriteSettings(settings_file_, text);
    Reload();
    EXPECT_EQ(GetState().state, State::kReady) << text;
    // The damaged text is kept unchanged beside the settings. Each round expects its own text, so
    // a newer copy replaces the older one.
    EXPECT_EQ(util::ReadFile(settings_file_.GetParent() / "Lumentide_asset_settings.damaged.json"), text);
    EXPECT_THAT(world_.ctx().get<world::DisplayNotificationRequests>().notifications.back().message,
                HasSubstr("Lumentide_asset_settings.damaged.json"));
    // Saving must work again afterwards, into a fresh file that holds just this favorite.
    Ask(asslib::AddFavoriteRequest{GetAsset("a")});
    EXPECT_THAT(ReadFavorites(), ElementsAre("a"));
  }
}

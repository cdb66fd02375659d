/*
 * Fixture for tests of the asset library, with a world, an image cache and a task system but no
 * window. Nothing moves by itself: requests are put into the world, and RunFrame lets the task
 * system and then the library work on them. Settle repeats this until the jobs are done, and Ask,
 * Reload and Apply build on it, so their results can be read at once. Further helpers write
 * material packs and look up textures and files.
 */
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <optional>
#include <thread>

#include "AssetService.h"
#include "HomeFolder.h"
#include "LogLines.h"
#include "assetlibrary/AssetLibrarySystem.h"
#include "assetlibrary/AssetRequests.h"
#include "assetlibrary/ConfigureTask.h"
#include "assetlibrary/materialpack/WritePacks.h"
#include "config/AppGlobals.h"
#include "config/AppSettings.h"
#include "imaging/ImageCache.h"
#include "util/Files.h"
#include "world/World.h"
#include "world/documents/MaterialSerializer.h"
#include "world/images/ImageCache.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/systems/TaskSystem.h"

// The library's system in a world of its own, for a user with an empty home folder.
class LibraryTest : public testing::Test {
 protected:
  using State = asslib::AssetLibraryLoadState;
  using Names = std::vector<std::string>;

  // The cache and the settings go into the context before the systems start, so that they can be
  // found from OnInit on.
  LibraryTest() {
    world::SetImageCache(world_, cache_);
    world_.ctx().emplace<config::AppSettings>();
    tasks_->OnInit(world_);
    system_.OnInit(world_);
  }

  // Tasks go first, so the library sees in the same frame what finished jobs have handed over.
  void RunFrame() {
    tasks_->OnUpdate(world_);
    system_.OnUpdate(world_);
  }

  // Runs frames until no job is left.
  void Settle() {
    // Runs at least one frame, since a request starts its job only there, and ends with a frame
    // after which no job is left. It never returns while a job waits for a held answer.
    for (RunFrame(); tasks_->HasRunningTasks(); RunFrame()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }

  template <class Request>
  void Ask(Request request) {
    // Replaces a request of the same type that is still waiting, so only the last one counts.
    world_.ctx().insert_or_assign(std::move(request));
    Settle();
  }
  void Reload() { Ask(asslib::ReloadAssetLibraryRequest()); }

  const asslib::AssetLibrary& GetLibrary() { return world_.ctx().get<const asslib::AssetLibrary>(); }
  const asslib::AssetLibraryRuntimeState& GetState() {
    return world_.ctx().get<const asslib::AssetLibraryRuntimeState>();
  }
  auto& GetSelected() { return world_.ctx().get<asslib::MaterialSelection>().assets; }
  asslib::AssetPtr GetAsset(const std::string& id) { return GetLibrary().index.GetAsset(id); }

  // Of all assets: the HDRIs first, each kind by name.
  Names GetIds() {
    Names ids;
    for (const auto type : {asslib::AssetType::kHdri, asslib::AssetType::kMaterial}) {
      for (const auto& asset : GetLibrary().index.GetAssets(type)) ids.push_back(asset->GetId());
    }
    return ids;
  }

  // The callback writes into a local variable, so Settle has to finish before the return. If the
  // callback never ran, value() throws and the test fails.
  asslib::ConfigureResult Apply(const std::string& id, world::Entity entity) {
    std::optional<asslib::ConfigureResult> result;
    asslib::SubmitAssetConfigureTask(world_, entity, GetAsset(id), [&](const auto& outcome) { result = outcome; });
    Settle();
    return result.value();
  }

  static world::Entity CreateMaterial(world::World& world, world::MaterialType type = world::MaterialType::kPBR) {
    world::Material material;
    material.Init(type, world);
    return world::CreateMaterialEntity(world, "Material", material);
  }

  // Returns the texture's id.
  static util::UUID CreateImageTexture(world::World& world, const world::ImageData& image) {
    // The image becomes an entity first, because the texture refers to it by id.
    world::ImageTexture texture;
    texture.image_id = world::CreateImageEntity(world, image).Get<util::UUID>();
    return world::CreateTextureEntity(world, texture).Get<util::UUID>();
  }

  // Throws if the id is unknown or the texture is of another kind. The reference points into the
  // world, so it ends with the texture or a change of its kind.
  template <class Kind>
  Kind& GetTexture(util::UUID id) {
    return std::get<Kind>(world_.GetByUUID(id).value().Get<world::Texture>().data);
  }

  const world::ImageData& GetImageOf(util::UUID texture) {
    return world_.GetByUUID(GetTexture<world::ImageTexture>(texture).image_id).value().Get<world::ImageData>();
  }

  bool WritePack(const util::Path& archive, const std::string& id, const std::string& document) {
    // Three bytes of 128 make one grey RGB pixel, the smallest thumbnail that matches the size of
    // 1 by 1.
    const auto pixel = std::make_shared<std::vector<std::uint8_t>>(3, 128);
    const auto thumbnail = std::make_shared<imaging::Image<unsigned char>>(pixel, cgmath::Size<int>{1, 1}, 3,
                                                                           imaging::PixelFormat::Channels::kRGB);
    return asslib::CreateMaterialPack(archive, {id, "Pack " + id, "Ada", "Metal", {"shiny"}}, document, thumbnail,
                                      cache_);
  }

  // Of a metal; returns its path.
  util::Path WritePack(const util::Path& folder, const std::string& id) {
    // A world of its own keeps the material out of the test's world, where entities are counted.
    world::World world;
    const world::Entity material = CreateMaterial(world, world::MaterialType::kMetal);
    EXPECT_TRUE(WritePack(folder / (id + ".zip"), id, world::SerializeMaterialToJson(world, material)));
    return folder / (id + ".zip");
  }

  // Everything below the folder but other folders, sorted.
  static Names ListFiles(const util::Path& folder) {
    Names names;
    // Paths are relative and keep their subfolders, as in "pack/definition.json".
    for (const util::Path& file : util::FindFiles(folder, "", true))
      names.push_back(file.GetRelativeTo(folder).ToString());
    std::ranges::sort(names);
    return names;
  }

  // The order matters: home_ must stand before user_dir_ and cache_dir_ ask for their paths.
  // tasks_ comes last and is destroyed first, while the world and the cache its jobs may use still
  // exist.
  LogLines log_;
  HomeFolder home_;
  TemporaryFolder elsewhere_;
  const util::Path user_dir_ = config::AppGlobals::GetUserAssetDir();
  const util::Path cache_dir_ = config::AppGlobals::GetAssetCacheDir();
  std::shared_ptr<imaging::AggregateImageCache> cache_ = imaging::AggregateImageCache::MakeCache();
  world::World world_;
  asslib::AssetLibrarySystem system_;
  std::optional<world::TaskSystem> tasks_{4};
};

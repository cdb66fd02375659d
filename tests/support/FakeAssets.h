#pragma once

#include <memory>
#include <string>
#include <vector>

#include "assetlibrary/AssetSelection.h"
#include "thumbnails/ImTextureCache.h"
#include "world/World.h"

// An asset without files. Those of "My Library" are the user's.
class FakeAsset final : public asslib::Asset {
 public:
  explicit FakeAsset(asslib::AssetInfo info, std::string source = "My Library")
      : Asset(std::move(info), {}), source_(std::move(source)) {}

  std::string GetSource() const override { return source_; }
  bool IsUserAsset() const override { return source_ == "My Library"; }
  asslib::FilePtr GetThumbnail() const override { return nullptr; }
  asslib::FileList GetFilesToResolve(std::stop_token) const override { return {}; }
  // The entity gets the asset's name.
  bool Configure(world::World&, world::Entity entity,
                 const std::shared_ptr<imaging::AggregateImageCache>&) const override {
    entity.Get<world::EntityName>().name = GetName();
    return true;
  }

 private:
  std::string source_;
};

// Puts it into a library that is ready, with a thumbnail. The interface must have drawn a frame.
inline asslib::AssetPtr AddAsset(world::World& world, asslib::AssetInfo info, std::string source = "My Library") {
  const auto asset = std::make_shared<const FakeAsset>(std::move(info), std::move(source));
  // That of a whole run can only be read.
  if (!world.ctx().find<asslib::AssetLibrary>()) world.ctx().erase<asslib::AssetLibrary>();
  world.ctx().emplace<asslib::AssetLibrary>().index.AddAsset(asset);
  world.ctx().insert_or_assign(asslib::AssetLibraryRuntimeState{.state = asslib::AssetLibraryLoadState::kReady});
  const auto pixel = std::make_shared<std::vector<std::uint8_t>>(std::vector<std::uint8_t>{90, 120, 150, 255});
  world.ctx().get<thumbnails::ImTextureCache>().AddFromImage(asset->GetId(),
                                                             {pixel, {1, 1}, 4, imaging::PixelFormat::Channels::kRGBA});
  return asset;
}

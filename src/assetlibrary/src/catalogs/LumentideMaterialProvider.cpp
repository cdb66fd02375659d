/*
 * Turns the web service's catalogue into material assets, each with a thumbnail and a zip pack to
 * download. Only the pack is among the files to resolve, so applying a material doesn't fetch its
 * thumbnail. Once the pack is on the disk, LoadImages and Configure open it as a MaterialPackAsset
 * and leave the work to that.
 */
#include "catalogs/LumentideMaterialProvider.h"

#include <spdlog/spdlog.h>

#include <exception>
#include <nlohmann/json.hpp>

#include "PlainName.h"
#include "assetlibrary/materialpack/MaterialPackAsset.h"
#include "catalogs/WebService.h"
#include "world/Entity.h"

namespace asslib {

namespace {

constexpr std::string_view kProvider = "lumentide";

// The checksum of its pack names its folder, so that a changed pack is never taken for the old one.
class LumentideMaterialAsset final : public Asset {
 public:
  // An id `oak` with the hash `ab12` has its pack at `oak/ab12/pack.zip` below the folder. The
  // base is initialized first, and MakeDownload relies on that for the id and the path.
  LumentideMaterialAsset(const AssetInfo& info, const std::string& files_hash, const util::Path& folder)
      : Asset(info, folder / info.id / files_hash),
        thumbnail_(MakeDownload("thumb", "thumb.png", std::nullopt)),
        pack_(MakeDownload("pack", "pack.zip", files_hash)) {}

  std::string GetSource() const override { return "Lumentide"; }
  FilePtr GetThumbnail() const override { return thumbnail_; }
  FileList GetFilesToResolve(std::stop_token) const override { return {pack_}; }

  void LoadImages(const std::shared_ptr<imaging::AggregateImageCache>& image_cache) const override {
    // A pack that can't be opened is passed over here. Configure opens it again, logs the failure
    // and returns false.
    if (const auto pack = Open()) pack->LoadImages(image_cache);
  }

  bool Configure(world::World& world, world::Entity entity,
                 const std::shared_ptr<imaging::AggregateImageCache>& image_cache) const override {
    const auto pack = Open();
    if (!pack) spdlog::error("Failed to open the material pack of '{}': {}", GetName(), pack_->GetLocalPath());
    return pack && pack->Configure(world, entity, image_cache);
  }

 private:
  // The archive is `pack.zip`, so its content goes into the folder `pack` right beside it.
  MaterialPackAsset::Ptr Open() const { return MaterialPackAsset::Open(pack_->GetLocalPath(), GetPath()); }

  FilePtr MakeDownload(std::string_view part, const char* file, const std::optional<std::string>& md5) const {
    return std::make_shared<DownloadableFile>(MakeAssetUrl(kProvider, GetId(), part), GetPath() / file, md5,
                                              GetAuthHeaders());
  }

  FilePtr thumbnail_;
  FilePtr pack_;
};

std::vector<AssetPtr> ReadCatalog(const nlohmann::json& catalog, const util::Path& folder) {
  if (!catalog.is_array()) return {};

  std::vector<AssetPtr> assets;
  for (const nlohmann::json& entry : catalog) {
    // A missing key counts as empty text and the entry is skipped. A value that isn't text throws,
    // which fails the whole listing.
    if (!entry.is_object() || entry.value("type", "") != "material" || entry.value("provider", "") != kProvider)
      continue;
    const AssetInfo info = ReadCatalogEntry(entry, AssetType::kMaterial);
    const std::string files_hash = entry.value("files_hash", "");
    // Both become folder names, so a separator or `..` in them would lead out of `folder`. An
    // entry without a hash is dropped here too, as an empty name isn't plain.
    if (!IsPlainName(info.id) || !IsPlainName(files_hash)) continue;
    assets.push_back(std::make_shared<LumentideMaterialAsset>(info, files_hash, folder));
  }
  return assets;
}

}  // namespace

// Null means that the listing failed, while an empty vector means that the catalogue has no usable
// material. The caller can thus keep its earlier list after a failure.
std::optional<std::vector<AssetPtr>> ListLumentideMaterials(const util::Path& folder, std::stop_token stop) {
  try {
    return ReadCatalog(FetchData(MakeCatalogUrl() + "?type=material", stop), folder);
  } catch (const std::exception& error) {
    spdlog::warn("Failed to list the Lumentide materials: {}", error.what());
    return std::nullopt;
  }
}

}  // namespace asslib

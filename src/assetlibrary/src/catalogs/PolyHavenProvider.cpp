/*
 * Turns the parsed catalogue into HDRI and texture assets. Each entry is read by ReadEntry,
 * filtered by type and id, and given the format that the settings name for its kind. Nothing is
 * downloaded here; the assets fetch their file lists later. An entry of another type is skipped,
 * whereas a value of the wrong JSON type throws and ends the whole call.
 */
#include "catalogs/PolyHavenProvider.h"

#include <nlohmann/json.hpp>

#include "PlainName.h"
#include "catalogs/PolyHavenHdri.h"
#include "catalogs/PolyHavenTexture.h"
#include "catalogs/WebService.h"
#include "config/AppGlobals.h"
#include "util/JsonNumber.h"

namespace asslib {

namespace {

// The settings come from a file and name folders, so only known texts pass.

PolyHavenFormat GetHdriFormat(const config::PolyHavenSettings& settings) {
  using namespace config;
  // The way through the enum and back replaces an unknown text by the default, here 1k and EXR,
  // before it becomes part of a path.
  return {PolyHavenHdriResolutionToString(
              StringToPolyHavenHdriResolution(settings.hdri_resolution, PolyHavenHdriResolution::k1k)),
          PolyHavenHdriFileTypeToString(
              StringToPolyHavenHdriFileType(settings.hdri_file_format, PolyHavenHdriFileType::kExr))};
}

PolyHavenFormat GetTextureFormat(const config::PolyHavenSettings& settings) {
  using namespace config;
  return {PolyHavenTextureResolutionToString(
              StringToPolyHavenTextureResolution(settings.texture_resolution, PolyHavenTextureResolution::k1k)),
          PolyHavenTextureFileTypeToString(
              StringToPolyHavenTextureFileType(settings.texture_file_format, PolyHavenTextureFileType::kPng))};
}

struct PolyHavenAssetInfo {
  AssetInfo asset;
  std::string provider;
  int download_count = 0;
  cgmath::Tuple2<int> dimensions_mm{0, 0};
};

// Nothing for what is neither an HDRI nor a texture.
std::optional<PolyHavenAssetInfo> ReadEntry(const nlohmann::json& entry) {
  // value() throws on anything but an object, so that is tested first. An entry without a type
  // yields the empty text and is dropped below.
  const std::string type = entry.is_object() ? entry.value("type", "") : "";
  if (type != "hdri" && type != "texture") return std::nullopt;

  PolyHavenAssetInfo info = {ReadCatalogEntry(entry, type == "hdri" ? AssetType::kHdri : AssetType::kMaterial),
                             entry.value("provider", "")};
  if (entry.contains("download_count")) info.download_count = util::ReadJsonNumber<int>(entry["download_count"]);
  // A missing, null or too short size leaves 0 by 0, which PolyHavenTexture takes as unknown.
  if (const nlohmann::json& size = GetMember(entry, "dimensions_mm"); size.is_array() && size.size() >= 2) {
    info.dimensions_mm = {util::ReadJsonNumber<int>(size[0]), util::ReadJsonNumber<int>(size[1])};
  }
  return info;
}

}  // namespace

std::vector<AssetPtr> MakePolyHavenAssets(const nlohmann::json& catalog, const config::PolyHavenSettings& settings) {
  if (!catalog.is_array()) return {};

  const util::Path folder = config::AppGlobals::GetAssetCacheDir() / "PolyHaven";
  std::vector<AssetPtr> assets;
  for (const nlohmann::json& entry : catalog) {
    const std::optional<PolyHavenAssetInfo> info = ReadEntry(entry);
    // The id becomes the name of a folder and the start of file names, so one that is no plain
    // name must not get further.
    if (!info || !IsPlainName(info->asset.id)) continue;
    if (info->asset.type == AssetType::kHdri) {
      // HDRIs and textures have separate folders, so equal ids of the two kinds don't share files.
      assets.push_back(
          std::make_shared<PolyHavenHdri>(info->asset, info->provider, folder / "hdris", GetHdriFormat(settings)));
    } else {
      assets.push_back(std::make_shared<PolyHavenTexture>(info->asset, info->provider, folder / "textures",
                                                          GetTextureFormat(settings), info->dimensions_mm));
    }
  }
  return assets;
}

}  // namespace asslib

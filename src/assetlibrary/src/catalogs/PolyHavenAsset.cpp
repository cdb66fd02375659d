/*
 * Turns one catalogue entry into files on disk. The service's file list is fetched once, a derived
 * class picks from it through ChooseFiles, and ChooseFormat makes each pick a download whose local
 * path follows from id, suffix and format. FindFile later builds the same path again and looks it
 * up in the kept list, so GetFilesToResolve must have succeeded before. That list is shared
 * between threads and guarded by files_mutex_.
 */
#include "catalogs/PolyHavenAsset.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdint>
#include <utility>

#include "catalogs/WebService.h"
#include "imaging/ImageLoader.h"
#include "logging/Check.h"
#include "util/JsonNumber.h"

namespace asslib {

namespace {

constexpr int kThumbnailHeight = 328;
constexpr int kHdriThumbnailWidth = 450;

struct PolyHavenFileInfo {
  std::uint64_t size = 0;  // bytes
  std::string md5;
  std::string url;
};

// GetMember gives null for a missing member, and reading null as a text throws. CheckFileRecords
// relies on this to reject a record without checksum or address.
PolyHavenFileInfo ReadFileRecord(const nlohmann::json& record) {
  const nlohmann::json& size = GetMember(record, "size");
  return {.size = size.is_boolean() ? size.get<bool>() : util::ReadJsonNumber<std::uint64_t>(size),
          .md5 = GetMember(record, "md5").get<std::string>(),
          .url = GetMember(record, "url").get<std::string>()};
}

FilePtr MakeThumbnail(const AssetInfo& info, const std::string& provider, const util::Path& folder) {
  // Materials get a square picture of 328 by 328, everything else one of 450 by 328.
  const int width = info.type == AssetType::kMaterial ? kThumbnailHeight : kHdriThumbnailWidth;
  return std::make_shared<DownloadableFile>(
      fmt::format("{}?width={}&height={}", MakeAssetUrl(provider, info.id, "thumb"), width, kThumbnailHeight),
      folder / info.id / (info.id + "_thumb.png"), std::nullopt, GetAuthHeaders());
}

}  // namespace

// With id "x", file type "exr" and resolution "2k" the files lie in folder/x/exr/2k. The base
// class reads `format` before it is moved from, and thumbnail_ needs provider_, which is declared
// and so initialised earlier.
PolyHavenAsset::PolyHavenAsset(const AssetInfo& info, std::string provider, const util::Path& folder,
                               PolyHavenFormat format)
    : Asset(info, folder / info.id / format.file_type / format.resolution),
      provider_(std::move(provider)),
      format_(std::move(format)),
      thumbnail_(MakeThumbnail(info, provider_, folder)) {}

FileList PolyHavenAsset::GetFilesToResolve(std::stop_token stop) const {
  // Held during the request too, so a second caller waits and then finds the list instead of
  // asking again.
  const std::lock_guard lock(files_mutex_);
  // When fetching or choosing throws, files_ stays empty and the next call tries again.
  if (files_.empty()) files_ = ChooseFiles(FetchData(MakeAssetUrl(provider_, GetId(), "files"), stop));
  return files_;
}

void PolyHavenAsset::LoadImages(const std::shared_ptr<imaging::AggregateImageCache>& image_cache) const {
  for (const FilePtr& file : GetFilesToResolve({})) {
    imaging::ImageLoader(image_cache).LoadFromCacheOrDisk(file->GetLocalPath());
  }
}

FilePtr PolyHavenAsset::ChooseFormat(const nlohmann::json& map, std::string_view suffix) const {
  // Must come before the lookup below, because operator[] on a const JSON object may not be used
  // with a missing key.
  if (!map.contains(format_.resolution)) {
    throw AssetResolutionException(
        fmt::format("For asset '{}', could not find textures with resolution '{}'", GetId(), format_.resolution));
  }
  const nlohmann::json& by_type = map[format_.resolution];
  if (!by_type.contains(format_.file_type)) {
    throw AssetResolutionException(
        fmt::format("For asset '{}', could not find textures with file type '{}'", GetId(), format_.file_type));
  }
  // The file's host is somebody else's, and is told nothing of the service's key.
  const PolyHavenFileInfo file = ReadFileRecord(by_type[format_.file_type]);
  return std::make_shared<DownloadableFile>(file.url, GetFilePath(suffix), file.md5,
                                            std::map<std::string, std::string>());
}

std::optional<util::Path> PolyHavenAsset::FindFile(std::string_view suffix) const {
  const std::lock_guard lock(files_mutex_);
  CHECK(!files_.empty(), "The files of '{}' were never resolved.", GetId());
  const util::Path path = GetFilePath(suffix);
  // Compares paths with the chosen downloads and doesn't look at the disk, so a path is returned
  // even if its file has not arrived yet.
  const bool is_chosen = std::ranges::any_of(files_, [&](const FilePtr& file) { return file->GetLocalPath() == path; });
  return is_chosen ? std::optional(path) : std::nullopt;
}

// Depth 2, for example, means resolution, then file type, then record. A null or empty level has
// no members and passes. A plain number or text iterates as itself, reaches depth 0 and throws
// there.
void PolyHavenAsset::CheckFileRecords(const nlohmann::json& json, int depth) {
  if (depth == 0) {
    ReadFileRecord(json);
    return;
  }
  for (const nlohmann::json& member : json) CheckFileRecords(member, depth - 1);
}

util::Path PolyHavenAsset::GetFilePath(std::string_view suffix) const {
  return GetPath() / fmt::format("{}{}.{}", GetId(), suffix, format_.file_type);
}

}  // namespace asslib

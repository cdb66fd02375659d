/*
 * Brings an asset's files to the disk or explains why that failed. A download is written under a
 * scratch name, checked for content and checksum, and only then renamed to its real path. A step
 * that fails throws, and the ScratchPath then deletes what was written. A local file is merely
 * looked for.
 */
#include "assetlibrary/ResolvableFile.h"

#include <fmt/format.h>

#include <filesystem>
#include <system_error>
#include <utility>

#include "ScratchPath.h"
#include "util/Files.h"
#include "util/HttpRequester.h"
#include "util/MD5Hash.h"

namespace asslib {

namespace {

bool HasContent(const util::Path& file) {
  std::error_code error;
  // On an error file_size returns the largest value of its type, which is above 0, so the error
  // code has to be asked as well.
  return std::filesystem::file_size(file, error) > 0 && !error;
}

}  // namespace

DownloadableFile::DownloadableFile(std::string url, util::Path path, std::optional<std::string> md5,
                                   std::map<std::string, std::string> headers)
    : url_(std::move(url)), path_(std::move(path)), md5_(std::move(md5)), headers_(std::move(headers)) {}

bool DownloadableFile::IsAvailableAsLocalFile() const {
  // Without a checksum, it is enough that the file exists.
  return path_.ExistsAsFile() && (!md5_ || util::MD5Hash::CalculateFileHash(path_) == *md5_);
}

void DownloadableFile::Resolve(std::stop_token stop) const {
  const util::Path folder = path_.GetParent();
  if (!util::CreateDirectories(folder)) {
    throw AssetResolutionException(fmt::format("Failed to create directory '{}'", folder));
  }

  // Lies in the target's own folder, so that the rename below stays within one file system and
  // needs no copying.
  const ScratchPath download(folder, ".download");
  // The messages show this instead of the full URL, which would name the server.
  const std::string shown_url = util::GetUrlPath(url_);
  if (!util::HttpRequester().DownloadToFile(url_, headers_, download.Get(), {}, stop)) {
    throw AssetResolutionException(fmt::format("Failed to download file from remote URL '{}'", shown_url));
  }
  if (!HasContent(download.Get())) {
    throw AssetResolutionException(fmt::format("No data received from remote URL '{}'", shown_url));
  }
  if (md5_) {
    const std::string md5 = util::MD5Hash::CalculateFileHash(download.Get());
    if (md5 != *md5_) {
      throw AssetResolutionException(
          fmt::format("Checksum of file '{}' is incorrect, expected='{}' and calculated='{}'", path_, *md5_, md5));
    }
  }

  std::error_code error;
  // Replaces an older file at that path. The scratch name is free afterwards, so its destructor
  // finds nothing to delete.
  std::filesystem::rename(download.Get(), path_, error);
  if (error) {
    throw AssetResolutionException(
        fmt::format("Failed to move downloaded file '{}' to '{}': {}", download.Get(), path_, error.message()));
  }
  if (!path_.ExistsAsFile()) throw AssetResolutionException(fmt::format("Failed to write file '{}' to disk", path_));
}

void LocalFile::Resolve(std::stop_token) const {
  if (!IsAvailableAsLocalFile())
    throw AssetResolutionException(fmt::format("Could not find file '{}' on disk.", path_));
}

}  // namespace asslib

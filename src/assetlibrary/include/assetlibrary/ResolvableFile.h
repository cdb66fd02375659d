#pragma once

#include <map>
#include <memory>
#include <optional>
#include <stdexcept>
#include <stop_token>
#include <string>
#include <vector>

#include "util/Path.h"

namespace asslib {

// Something could not be listed, found or downloaded. The text is for the user, and never names a server.
class AssetResolutionException : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// A file that an asset needs on the disk. Safe on any thread, also on several at once.
class ResolvableFile {
 public:
  virtual ~ResolvableFile() = default;

  // Where it is, or will be.
  virtual util::Path GetLocalPath() const = 0;
  virtual bool IsAvailableAsLocalFile() const = 0;
  // Brings it there, or throws an AssetResolutionException.
  virtual void Resolve(std::stop_token stop) const = 0;
};

using FilePtr = std::shared_ptr<const ResolvableFile>;
using FileList = std::vector<FilePtr>;

// A file of the asset cache. Its path never holds one that is incomplete or has the wrong checksum.
class DownloadableFile final : public ResolvableFile {
 public:
  DownloadableFile(std::string url, util::Path path, std::optional<std::string> md5,
                   std::map<std::string, std::string> headers);

  util::Path GetLocalPath() const override { return path_; }
  // Reads the whole file when there is a checksum.
  bool IsAvailableAsLocalFile() const override;
  // Downloads it, whether it is there or not.
  void Resolve(std::stop_token stop) const override;

 private:
  std::string url_;
  util::Path path_;
  std::optional<std::string> md5_;
  std::map<std::string, std::string> headers_;
};

// A file that can't be fetched from anywhere.
class LocalFile final : public ResolvableFile {
 public:
  explicit LocalFile(const util::Path& path) : path_(path) {}

  util::Path GetLocalPath() const override { return path_; }
  bool IsAvailableAsLocalFile() const override { return path_.ExistsAsFile(); }
  void Resolve(std::stop_token stop) const override;

 private:
  util::Path path_;
};

}  // namespace asslib

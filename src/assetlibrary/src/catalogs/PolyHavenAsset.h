#pragma once

#include <mutex>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <string>
#include <string_view>

#include "assetlibrary/Asset.h"

namespace asslib {

// Which of an asset's files the user wants, in the words of the catalogue: "2k" and "exr", for example.
struct PolyHavenFormat {
  std::string resolution;
  std::string file_type;
};

// An entry of the Poly Haven catalogue. Its thumbnail lies in a folder named after its id, and below that its files in
// a folder for each format.
class PolyHavenAsset : public Asset {
 public:
  // `folder` is that of all assets of the kind.
  PolyHavenAsset(const AssetInfo& info, std::string provider, const util::Path& folder, PolyHavenFormat format);

  std::string GetSource() const override { return "Poly Haven"; }
  FilePtr GetThumbnail() const override { return thumbnail_; }
  // Asks the service until it has once succeeded.
  FileList GetFilesToResolve(std::stop_token stop) const override;
  void LoadImages(const std::shared_ptr<imaging::AggregateImageCache>& image_cache) const override;

 protected:
  // The files that are needed of those in the service's list; at least one, or an exception.
  virtual FileList ChooseFiles(const nlohmann::json& list) const = 0;

  // The download of the wanted format out of a map's files by resolution and type. No other format is tried.
  FilePtr ChooseFormat(const nlohmann::json& map, std::string_view suffix) const;
  // Where the chosen file with this suffix is, if there is one.
  std::optional<util::Path> FindFile(std::string_view suffix) const;

  // Throws the library's type error when there is anything but the records of files so many levels down.
  static void CheckFileRecords(const nlohmann::json& json, int depth);

 private:
  util::Path GetFilePath(std::string_view suffix) const;

  std::string provider_;
  PolyHavenFormat format_;
  FilePtr thumbnail_;

  mutable std::mutex files_mutex_;  // the user and an agent may fetch one asset at once
  mutable FileList files_;
};

}  // namespace asslib

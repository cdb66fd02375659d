#pragma once

#include <cstdint>
#include <memory>
#include <set>
#include <stop_token>
#include <string>

#include "assetlibrary/ResolvableFile.h"
#include "util/Path.h"
#include "world/Forward.h"

namespace imaging {
class AggregateImageCache;
}

namespace asslib {

enum class AssetType : std::uint32_t { kHdri = 0, kMaterial = 1 };

// What the library tells of an asset.
struct AssetInfo {
  AssetType type = AssetType::kHdri;
  std::string id;  // unique in the library
  std::string name;
  std::set<std::string> authors;
  std::set<std::string> categories;
  std::set<std::string> tags;
};

// Something ready-made for the scene: an environment or a material. Shared between threads; it is applied in three
// steps, which SubmitAssetConfigureTask takes: ResolveFiles and LoadImages on a worker, then Configure on the main
// thread.
class Asset {
 public:
  virtual ~Asset() = default;

  AssetType GetType() const { return info_.type; }
  const std::string& GetId() const { return info_.id; }
  const std::string& GetName() const { return info_.name; }
  const std::set<std::string>& GetAuthors() const { return info_.authors; }
  const std::set<std::string>& GetCategories() const { return info_.categories; }
  const std::set<std::string>& GetTags() const { return info_.tags; }
  // The folder that holds its files, or will.
  const util::Path& GetPath() const { return path_; }

  // Where it comes from, as the user reads it.
  virtual std::string GetSource() const = 0;
  // The user's own can be selected, exported and deleted.
  virtual bool IsUserAsset() const { return false; }
  // Never null.
  virtual FilePtr GetThumbnail() const = 0;
  // What Configure needs on the disk. May ask the web service, and throws when that fails.
  virtual FileList GetFilesToResolve(std::stop_token stop) const = 0;
  // Reads its images into the cache. Configure does without, but large ones would stop the window there for seconds.
  virtual void LoadImages(const std::shared_ptr<imaging::AggregateImageCache>&) const {}
  // Makes an environment or a material look like it. False, with a line in the log, when it can't be loaded.
  virtual bool Configure(world::World& world, world::Entity entity,
                         const std::shared_ptr<imaging::AggregateImageCache>& image_cache) const = 0;

  // Fetches those of its files that are missing, or throws.
  void ResolveFiles(std::stop_token stop) const;

 protected:
  Asset(AssetInfo info, util::Path path);

 private:
  AssetInfo info_;
  util::Path path_;
};

using AssetPtr = std::shared_ptr<const Asset>;

// By name, then by id, byte by byte. An asset of a later reload is equivalent to its former self.
struct CompareAssetPtr {
  bool operator()(const AssetPtr& a, const AssetPtr& b) const;
};

using AssetSet = std::set<AssetPtr, CompareAssetPtr>;

}  // namespace asslib

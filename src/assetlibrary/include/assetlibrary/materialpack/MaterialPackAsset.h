#pragma once

#include <memory>
#include <string>

#include "assetlibrary/Asset.h"
#include "assetlibrary/materialpack/MaterialPackDescriptor.h"

namespace asslib {

// A material with its images, kept as a zip archive and read from the folder that this was unpacked into.
class MaterialPackAsset final : public Asset {
 public:
  using Ptr = std::shared_ptr<const MaterialPackAsset>;

  // These give null, with a line in the log, for what is no sound pack.
  //
  // Unpacks the archive into the folder of its stem below `unpack_root`. That folder is replaced as a whole, and only
  // by a sound pack.
  static Ptr CreateFromZip(const util::Path& archive, const util::Path& unpack_root);
  // The same after `unpacked` has been filled from the archive. That is moved.
  static Ptr CreateFromUnpacked(const util::Path& archive, const util::Path& unpacked, const util::Path& unpack_root);
  static Ptr CreateFromDirectory(const util::Path& archive, const util::Path& folder);
  // From its folder as that is, if it was unpacked before.
  static Ptr Open(const util::Path& archive, const util::Path& unpack_root);

  std::string GetSource() const override { return "My Library"; }
  bool IsUserAsset() const override { return true; }
  FilePtr GetThumbnail() const override { return thumbnail_; }
  FileList GetFilesToResolve(std::stop_token) const override { return {}; }
  void LoadImages(const std::shared_ptr<imaging::AggregateImageCache>& image_cache) const override;
  // Textures and images keep their UUIDs: those that the world has already are used as they are. But where the
  // textures there were edited or belong to another material, this one gets its own.
  bool Configure(world::World& world, world::Entity entity,
                 const std::shared_ptr<imaging::AggregateImageCache>& image_cache) const override;

  const util::Path& GetPackPath() const { return archive_; }
  // Deletes the archive. The folder stays, since scenes may use its images.
  void DeleteFromDisk() const;

 private:
  MaterialPackAsset(util::Path archive, const util::Path& folder, const MaterialPackDescriptor& descriptor,
                    std::string material);

  util::Path archive_;
  std::string material_;  // the document of world::MaterialSerializer
  FilePtr thumbnail_;
};

}  // namespace asslib

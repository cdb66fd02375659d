/*
 * Writes single material packs, and exports that hold several of them. For a pack, the material is
 * read into a world of its own, its images are gathered and renamed to their place in the archive,
 * and the material is then serialized again with those names. Everything is built in a scratch
 * folder and moved to its final name when complete. An export puts the finished archives of packs
 * into one archive as they are.
 */
#include "assetlibrary/materialpack/WritePacks.h"

#include <spdlog/spdlog.h>

#include <filesystem>
#include <optional>
#include <set>

#include "PlainName.h"
#include "ScratchPath.h"
#include "assetlibrary/materialpack/MaterialPackAsset.h"
#include "imaging/ImageCache.h"
#include "imaging/ImageLoader.h"
#include "imaging/ImageWriter.h"
#include "logging/Check.h"
#include "materialpack/PackFormat.h"
#include "util/ArchiveCreator.h"
#include "util/Files.h"
#include "util/Text.h"
#include "world/World.h"
#include "world/documents/MaterialSerializer.h"
#include "world/images/LoadImages.h"

namespace asslib {

namespace {

// Hands out file names that differ, also where the case of letters doesn't count: a.png, a_2.png and so on.
class UniqueNames {
 public:
  util::Path Take(const util::Path& wanted) {
    std::string name = wanted.ToString();
    // The set holds names in lower case, and inserting one that is there already fails. After
    // A.png, a.png becomes a_2.png, and the next a.png becomes a_3.png.
    for (int number = 2; !taken_.insert(util::ToLowerCase(name)).second; ++number) {
      name = fmt::format("{}_{}{}", wanted.GetStem(), number, wanted.GetExtension());
    }
    return name;
  }

 private:
  std::set<std::string> taken_;
};

// Keys of the cache can be any text, and the name has to survive unpacking.
util::Path GetImageName(const util::Path& reference) {
  const std::string name = reference.GetFileName().ToString();
  // Several images that fall back to this name are told apart by UniqueNames, as image and
  // image_2.
  return IsPlainName(name) && name.size() <= kLongestPlainName ? name : "image";
}

// Somebody else's scene can name any file of the user's as a texture, and packs are passed on.
bool IsImageFile(const util::Path& path) {
  // Without a cache behind it, the loader has to read the file itself. Pixels cached under that
  // path would say nothing about what is on the disk.
  const imaging::ImageLoader loader(imaging::AggregateImageCache::MakeNullCache());
  return !std::holds_alternative<std::monostate>(loader.LoadFromCacheOrDisk(path));
}

// The image's own file, or one that is written into `scratch` from its pixels.
std::optional<util::Path> ProvideImageFile(const world::ImageData& image, const util::Path& scratch) {
  // An image file goes into the pack as it is. Pixels are written out just for an image that has
  // no such file.
  if (const util::Path own = GetReferencePath(image); IsImageFile(own)) return own;

  if (std::holds_alternative<std::monostate>(image.image)) {
    spdlog::error("Could not find image for cache key '{}', skipping it.", image.GetCacheKey());
    return std::nullopt;
  }
  const auto* floats = std::get_if<std::shared_ptr<const imaging::Image<float>>>(&image.image);
  const auto* bytes = std::get_if<std::shared_ptr<const imaging::Image<unsigned char>>>(&image.image);
  // Float pixels go into an .exr file, bytes into a .png. The UUID keeps the files of different
  // images apart in the shared folder.
  const util::Path file = scratch / fmt::format("{}{}", util::UUID(), floats ? ".exr" : ".png");
  if (floats && imaging::ImageWriter().WriteFloatImageToDisk(file, *floats)) return file;
  if (bytes && imaging::ImageWriter().WriteByteImageToDisk(file, *bytes)) return file;

  spdlog::error("Failed to write temporary image to disk for cache key '{}', skipping it.", image.GetCacheKey());
  return std::nullopt;
}

// Afterwards the images are named by their place in the archive.
void AddImages(world::World& material, const util::Path& scratch, util::ArchiveCreator& archive) {
  UniqueNames names;
  for (const auto& [id, image] : material.view<world::ImageData>().each()) {
    const std::optional<util::Path> file = ProvideImageFile(image, scratch);
    // The image keeps its old source, and the pack is made without its file.
    if (!file) continue;
    // The name comes from the source, so it has to be taken before the source is replaced below.
    const util::Path entry = util::Path(kPackImageFolder) / names.Take(GetImageName(GetReferencePath(image)));
    archive.AddFile(*file, entry);
    image.source = world::DiskImageRef{entry, entry};
  }
}

}  // namespace

bool CreateMaterialPack(const util::Path& archive, const MaterialPackDescriptor& descriptor,
                        const std::string& material,
                        const std::shared_ptr<const imaging::Image<unsigned char>>& thumbnail,
                        const std::shared_ptr<imaging::AggregateImageCache>& image_cache) {
  using Channels = imaging::PixelFormat::Channels;
  // Has to come before the pixel format is read through the pointer.
  CHECK(thumbnail != nullptr, "The material preview thumbnail should not be null.");
  const Channels channels = thumbnail->GetPixelFormat().GetChannels();
  CHECK(channels == Channels::kRGB || channels == Channels::kRGBA,
        "Expecting a preview thumbnail in RGB/RGBA but got format {} instead",
        imaging::PixelFormat::ChannelsToString(channels));

  // AddImages changes the sources of the images, which here touches nothing but this temporary
  // world.
  world::World world;
  if (!world::MaterialSerializer::Deserialize(material, {}, image_cache, world)) {
    spdlog::error("Failed to deserialize material data while packing it up.");
    return false;
  }
  // An image without a usable file is written from its pixels, so they have to be loaded before
  // AddImages.
  world::LoadImages(world, image_cache);

  // The archive is put together where a reload of the library doesn't look.
  const ScratchPath scratch(archive.GetParent(), ".pack");
  const util::Path& folder = scratch.Get();
  try {
    // This overload throws on failure, as does the rename below. A filesystem_error is a
    // runtime_error, so both end in the catch.
    std::filesystem::create_directories(folder);
    util::ArchiveCreator creator(folder / "pack.zip");
    AddImages(world, folder, creator);
    if (!imaging::ImageWriter().WriteByteImageToDisk(folder / kPackThumbnailFile, thumbnail)) return false;
    // Serialized after AddImages, or the definition would name the images by their paths on this
    // computer.
    util::WriteTextToFile(folder / kPackDefinitionFile,
                          WritePackDefinition({descriptor, world::MaterialSerializer::Serialize(world)}));
    for (const char* file : {kPackThumbnailFile, kPackDefinitionFile}) creator.AddFile(folder / file, file);
    if (!creator.Pack()) return false;
    // The archive gets its name when it is complete. The scratch folder lies beside it, so the
    // rename stays within one file system.
    std::filesystem::rename(folder / "pack.zip", archive);
    return true;
  } catch (const std::runtime_error& error) {
    spdlog::error("Failed to write the material pack {}: {}", archive, error.what());
    return false;
  }
}

bool ExportMaterialPacks(const AssetSet& assets, const util::Path& archive,
                         const std::function<void(float done)>& report) {
  spdlog::info("Exporting {} assets to archive {}", assets.size(), archive);
  // Packs are zip archives already, so they are stored without compressing them again.
  util::ArchiveCreator creator(archive, util::ArchiveCreator::Method::kStore);
  UniqueNames names;
  for (const AssetPtr& asset : assets) {
    const auto* pack = dynamic_cast<const MaterialPackAsset*>(asset.get());
    // Assets of other kinds are left out without failing the export.
    if (!pack) continue;
    // One missing file fails the whole export before anything is packed, rather than leaving a gap
    // in it.
    if (!pack->GetPackPath().ExistsAsFile()) {
      spdlog::error("Failed to write entry for {}", pack->GetPackPath());
      return false;
    }
    // The entries lie at the top level, where the import looks for packs. Two packs with the same
    // file name get different ones here.
    creator.AddFile(pack->GetPackPath(), names.Take(pack->GetPackPath().GetFileName()));
  }
  if (creator.Pack(report)) return true;
  spdlog::error("Failed to open zip: {}", archive);
  return false;
}

}  // namespace asslib

/*
 * Keeps ImGui textures under names, filled from decoded images, resources, files or icons, all of
 * which end in AddFromLoadedImage. A texture that is replaced or erased moves to retired_ and
 * lives there until BeginFrame, since draw commands of the current frame may still refer to it.
 * frame_ counts the frames, and GetImage stamps each picture it finds with it. DropReplaceable
 * uses those stamps to give up the replaceable pictures that went unused longest.
 */
#include "thumbnails/ImTextureCache.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <utility>

#include "imaging/ImageCache.h"
#include "imaging/ResizeImage.h"
#include "resources/Resource.h"

namespace thumbnails {
namespace {

using ByteImage = imaging::Image<unsigned char>;
using imaging::PixelFormat;

// The extension tests come first; whatever is neither EXR nor HDR goes to the loader for ordinary
// pictures.
imaging::ImageLoader::LoadedImage Load(const util::Path& path) {
  const imaging::ImageLoader loader(imaging::AggregateImageCache::MakeNullCache());
  if (imaging::ImageLoader::IsExr(path)) return loader.LoadExrFromDisk(path);
  if (imaging::ImageLoader::IsHdr(path)) return loader.LoadHdrFromDisk(path);
  return loader.LoadLdrFromDisk(path);
}

// The same shape in white, to be tinted when it is drawn.
ByteImage MakeWhite(const ByteImage& image) {
  // A copy, because the image's pixels are shared and must stay as they are.
  auto pixels = std::make_shared<std::vector<std::uint8_t>>(*image.GetPixels());
  // Fills red, green and blue and leaves alpha: (10, 20, 30, 128) becomes (255, 255, 255, 128).
  // Writing `i + 3 < size` rather than subtracting keeps the test right for an empty buffer.
  for (size_t i = 0; i + 3 < pixels->size(); i += 4) std::fill_n(pixels->begin() + static_cast<long>(i), 3, 255);
  return {std::move(pixels), image.GetSize(), image.GetStride(), PixelFormat::Channels::kRGBA};
}

}  // namespace

ImTextureCache::TexturePtr ImTextureCache::AddFromLoadedImage(const std::string& name,
                                                              const imaging::ImageLoader::LoadedImage& image) {
  TexturePtr texture = LoadImGuiTexture(image);
  // The entry is touched only after a successful upload, so a failure leaves an earlier picture of
  // that name in place. For a new name the exchanged texture is null, which KeepUntilDrawn
  // ignores.
  if (texture) KeepUntilDrawn(std::exchange(pictures_[name], {texture}).texture);
  return texture;
}

ImTextureCache::TexturePtr ImTextureCache::AddReplaceable(const std::string& name,
                                                          const imaging::ImageLoader::LoadedImage& image) {
  TexturePtr texture = AddFromLoadedImage(name, image);
  if (texture) {
    // The entry already holds this texture, so nothing has to be retired here. The stamp must be
    // set before DropReplaceable runs: it keeps the new picture from being dropped at once.
    pictures_[name] = {texture, true, frame_};
    DropReplaceable();
  }
  return texture;
}

ImTextureCache::TexturePtr ImTextureCache::AddFromImage(const std::string& name, const ByteImage& image) {
  return AddFromLoadedImage(name, {.format = image.GetPixelFormat(),
                                   .size_in_bytes = image.GetStride() * static_cast<size_t>(image.GetSize().height),
                                   .size = image.GetSize(),
                                   .stride = image.GetStride(),
                                   .pixels = image.GetPixels()});
}

ImTextureCache::TexturePtr ImTextureCache::AddFromResource(const std::string& resource_path) {
  const auto image = resources::LoadByteImageFromResource(resource_path);
  if (!image.error.empty()) {
    spdlog::error("Failed to cache resource: {}.", resource_path);
    return nullptr;
  }
  return AddFromLoadedImage(resource_path, image);
}

ImTextureCache::TexturePtr ImTextureCache::AddFromDisk(const std::string& name, const util::Path& path) {
  return AddFromLoadedImage(name, Load(path));
}

ImTextureCache::TexturePtr ImTextureCache::GetImage(const std::string& name) const {
  const auto found = pictures_.find(name);
  if (found == pictures_.end()) return nullptr;
  // Possible in a const method only because the stamp is mutable. ForEach sets none, so visiting a
  // picture doesn't count as using it.
  found->second.last_frame = frame_;
  return found->second.texture;
}

// Failures aren't remembered: a resource that can't be loaded is tried, and logged, again on each
// call.
ImTextureCache::TexturePtr ImTextureCache::GetResource(const std::string& resource_path) {
  const TexturePtr known = GetImage(resource_path);
  return known ? known : AddFromResource(resource_path);
}

ImTextureCache::TexturePtr ImTextureCache::GetIcon(const std::string& resource_path, int size) {
  if (size < 1) return nullptr;
  // The size is part of the name, as in "a.png@32", so each size is a separate entry, apart from
  // the one GetResource keeps under the bare path.
  const std::string name = fmt::format("{}@{}", resource_path, size);
  if (TexturePtr icon = GetImage(name)) return icon;

  const auto decoded = resources::LoadByteImageFromResource(resource_path);
  // MakeWhite steps through the pixels four bytes at a time, so other formats are turned away
  // here.
  if (!decoded.error.empty() ||
      decoded.format != PixelFormat(PixelFormat::Channels::kRGBA, PixelFormat::ChannelDepth::kByte)) {
    spdlog::error("Failed to load RGBA icon: {}", resource_path);
    return nullptr;
  }
  const auto image =
      std::make_shared<const ByteImage>(decoded.pixels, decoded.size, decoded.stride, PixelFormat::Channels::kRGBA);
  const auto resized = imaging::ResizeImage(image, {size, size}, {});
  return resized ? AddFromImage(name, MakeWhite(*resized)) : nullptr;
}

void ImTextureCache::ForEach(const std::function<void(const std::string&, const TexturePtr&)>& visit) const {
  for (const auto& [name, picture] : pictures_) visit(name, picture.texture);
}

void ImTextureCache::Erase(const std::string& name) {
  const auto found = pictures_.find(name);
  if (found == pictures_.end()) return;
  // Must come before the erase, which would otherwise release the last reference while ImGui may
  // still have to draw it.
  KeepUntilDrawn(std::move(found->second.texture));
  pictures_.erase(found);
}

void ImTextureCache::KeepUntilDrawn(TexturePtr texture) {
  if (texture) retired_.push_back(std::move(texture));
}

// Belongs at the start of a frame, once the previous one has been rendered: textures retired until
// then may be destroyed here.
void ImTextureCache::BeginFrame() {
  retired_.clear();
  ++frame_;
}

void ImTextureCache::DropReplaceable() {
  constexpr std::size_t kMostPixels = 16'000'000;  // 64 MB
  std::size_t pixels = 0;
  // Copies of the names, since Erase changes the map and destroys the key.
  std::vector<std::pair<std::uint64_t, std::string>> by_age;
  for (const auto& [name, picture] : pictures_) {
    if (!picture.is_replaceable) continue;
    const auto [width, height] = picture.texture->GetSize();
    // Pictures still in use count towards the total too, though they can't be dropped. In frame
    // 10, stamps 9 and 10 are kept and 8 is a candidate.
    pixels += static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
    // What the last frame showed stays, however much it is.
    if (picture.last_frame + 1 < frame_) by_age.emplace_back(picture.last_frame, name);
  }
  // Oldest stamp first, equal ones by name.
  std::ranges::sort(by_age);
  for (const auto& [frame, name] : by_age) {
    // Three pictures of 4000 by 2000 make 24 million pixels; dropping one leaves 16 million, which
    // is within the limit, so the loop ends.
    if (pixels <= kMostPixels) break;
    const auto [width, height] = pictures_.at(name).texture->GetSize();
    pixels -= static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
    Erase(name);
  }
}

}  // namespace thumbnails

/*
 * Keeps a record for each distinct image and fills it with pixels in a second step. add_image
 * returns a handle to an equal record that is still in use, or makes a new one; load_images then
 * runs the loaders that are waiting, and GetTexture gives the result. The map holds weak pointers,
 * so it doesn't keep an image alive. The texture is null before loading and after a failure.
 */
#include "scene/image.h"

#include <tbb/parallel_for_each.h>

#include <exception>
#include <vector>

#include "image/texture.h"
#include "util/log.h"

namespace ccl {

const ustring u_colorspace_raw("__builtin_raw");
const ustring u_colorspace_srgb("__builtin_srgb");

struct ImageRecord {
  std::unique_ptr<ImageLoader> loader;
  ImageParams params;
  // Also true after a failed load, so that a broken image isn't tried again each time.
  bool is_loaded = false;
  std::shared_ptr<const Texture> texture;
};

const std::shared_ptr<ImageRecord>& GetImageRecord(const ImageHandle& handle) { return handle.image_; }

std::shared_ptr<const Texture> GetTexture(const ImageHandle& handle) {
  const std::shared_ptr<ImageRecord>& image = GetImageRecord(handle);
  return image ? image->texture : nullptr;
}

namespace {

std::shared_ptr<const Texture> Load(ImageLoader& loader, const ImageParams& params) {
  ImageMetaData metadata;
  if (!loader.load_metadata({}, metadata)) return nullptr;

  // The type tells bytes from floats; the loader delivers as many channels as it says, packed.
  constexpr std::size_t kMostPixels = std::size_t{1} << 34;
  // The sides are checked before their product: 2^24 times 2^24 is 2^48, which can't overflow 64
  // bits.
  const bool has_size = metadata.width > 0 && metadata.height > 0 && metadata.width <= 1u << 24 &&
                        metadata.height <= 1u << 24 && metadata.width * metadata.height <= kMostPixels;
  if (!has_size || metadata.channels < 1 || metadata.channels > 4) return nullptr;

  auto texture = std::make_shared<Texture>();
  texture->width = static_cast<int>(metadata.width);
  texture->height = static_cast<int>(metadata.height);
  texture->channels = metadata.channels;
  texture->is_float = metadata.type == IMAGE_DATA_TYPE_FLOAT || metadata.type == IMAGE_DATA_TYPE_FLOAT4;
  texture->is_srgb = params.colorspace == u_colorspace_srgb;
  texture->extension = params.extension;

  // Takes the larger of the loader's own size and what the pixels need, so that lookups stay
  // inside the block. 100 by 50 pixels with 3 channels need 15000 bytes, or 60000 as floats.
  const std::size_t size = std::max(metadata.byte_size, metadata.width * metadata.height * metadata.channels *
                                                            (texture->is_float ? sizeof(float) : 1));
  texture->pixels = std::make_unique<std::byte[]>(size);
  if (!loader.load_pixels(metadata, texture->pixels.get(), size, false)) return nullptr;
  return texture;
}

}  // namespace

ImageHandle ImageManager::add_image(std::unique_ptr<ImageLoader> loader, const ImageParams& params, bool) {
  const std::lock_guard lock(mutex_);
  // The map compares the address of the text, not its letters, which relies on equal paths sharing
  // one text.
  const std::string* path = &loader->osl_filepath().string();
  ImageHandle handle;
  for (auto [image, end] = images_.equal_range(path); image != end; ++image) {
    handle.image_ = image->second.lock();
    // A record whose last handle is gone locks to null and is passed over. On a match the new
    // loader is dropped with its pointer.
    if (handle.image_ && handle.image_->params == params && handle.image_->loader->equals(*loader)) return handle;
  }
  handle.image_ = std::make_shared<ImageRecord>();
  handle.image_->loader = std::move(loader);
  handle.image_->params = params;
  images_.emplace(path, handle.image_);
  return handle;
}

void ImageManager::load_images() {
  std::vector<std::shared_ptr<ImageRecord>> waiting;
  {
    // The lock covers just the collecting, so that add_image needn't wait for slow loaders. The
    // shared pointers in `waiting` keep the records alive meanwhile.
    const std::lock_guard lock(mutex_);
    std::erase_if(images_, [](const auto& image) { return image.second.expired(); });
    for (const auto& [path, image] : images_) {
      std::shared_ptr<ImageRecord> record = image.lock();
      if (record && !record->is_loaded) waiting.push_back(std::move(record));
    }
  }
  tbb::parallel_for_each(waiting, [](const std::shared_ptr<ImageRecord>& image) {
    // An exception that left the task would cancel the loading of the other images.
    try {
      image->texture = Load(*image->loader, image->params);
    } catch (const std::exception& error) {
      log_message(LogLevel::kError, "Image \"" + image->loader->name() + "\" couldn't be loaded: " + error.what());
    }
    image->loader->cleanup();
    image->is_loaded = true;
  });
}

}  // namespace ccl

#include "scene/image.h"

namespace ccl {

const ustring u_colorspace_raw("__builtin_raw");
const ustring u_colorspace_srgb("__builtin_srgb");

struct ImageRecord {
  std::unique_ptr<ImageLoader> loader;
  ImageParams params;
};

ImageHandle ImageManager::add_image(std::unique_ptr<ImageLoader> loader, const ImageParams& params, bool) {
  const std::lock_guard lock(mutex_);
  std::erase_if(images_, [](const auto& image) { return image.expired(); });

  ImageHandle handle;
  for (const auto& image : images_) {
    handle.image_ = image.lock();
    if (handle.image_ && handle.image_->params == params && handle.image_->loader->equals(*loader)) return handle;
  }
  handle.image_ = std::make_shared<ImageRecord>(ImageRecord{std::move(loader), params});
  images_.push_back(handle.image_);
  return handle;
}

void ImageManager::load_images() {}

}  // namespace ccl

#pragma once

#include "scene/image.h"
#include "world/images/ImageData.h"

namespace engine {

enum class FirstRow { kTop, kBottom };

// Serves the render library with the pixels of an image that is in memory already.
class CachedImageLoader final : public ccl::ImageLoader {
 public:
  explicit CachedImageLoader(const world::ImageData& image_data, FirstRow first_row = FirstRow::kTop)
      : image_data_(image_data), first_row_(first_row) {}

  bool load_metadata(const ccl::ImageDeviceFeatures& features, ccl::ImageMetaData& metadata) override;
  bool load_pixels(const ccl::ImageMetaData& metadata, void* pixels, std::size_t pixels_size,
                   bool associate_alpha) override;
  std::string name() const override;
  ccl::ustring osl_filepath() const override;
  // The same pixels, not only the same file: a file may have been loaded again.
  bool equals(const ccl::ImageLoader& other) const override;

 private:
  const world::ImageData image_data_;
  const FirstRow first_row_;
};

}  // namespace engine

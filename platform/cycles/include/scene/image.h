#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>

#include "scene/colorspace.h"

namespace ccl {

enum InterpolationType { INTERPOLATION_LINEAR };
enum ExtensionType { EXTENSION_REPEAT, EXTENSION_EXTEND, EXTENSION_CLIP };
enum ImageAlphaType { IMAGE_ALPHA_AUTO = 4 };

struct ImageParams {
  bool animated = false;
  InterpolationType interpolation = INTERPOLATION_LINEAR;
  ExtensionType extension = EXTENSION_REPEAT;
  ImageAlphaType alpha_type = IMAGE_ALPHA_AUTO;
  ustring colorspace = u_colorspace_raw;
  float frame = 0;
  friend bool operator==(const ImageParams&, const ImageParams&) = default;
};

enum ImageDataType { IMAGE_DATA_TYPE_FLOAT4, IMAGE_DATA_TYPE_BYTE4, IMAGE_DATA_TYPE_FLOAT, IMAGE_DATA_TYPE_BYTE };

struct ImageDeviceFeatures {};

struct ImageMetaData {
  int channels = 0;  // as many as load_pixels delivers, whatever the type says
  std::size_t width = 0;
  std::size_t height = 0;
  std::size_t byte_size = 0;  // of the pixels that load_pixels delivers
  ImageDataType type = IMAGE_DATA_TYPE_BYTE4;
};

// Delivers the pixels of one image when the scene needs them, on a thread of the library.
// The first row delivered is the one at v = 0.
class ImageLoader {
 public:
  virtual ~ImageLoader() = default;

  virtual bool load_metadata(const ImageDeviceFeatures& features, ImageMetaData& metadata) = 0;
  virtual bool load_pixels(const ImageMetaData& metadata, void* pixels, std::size_t pixels_size,
                           bool associate_alpha) = 0;
  virtual std::string name() const = 0;
  virtual ustring osl_filepath() const = 0;
  virtual int get_tile_number() const { return 0; }
  virtual void cleanup() {}
  // Whether the other one would deliver the same pixels.
  virtual bool equals(const ImageLoader& other) const = 0;
  virtual bool is_vdb_loader() const { return false; }
};

struct ImageRecord;

// Keeps an image alive. An empty handle renders as a missing image.
class ImageHandle {
 public:
  ImageHandle() = default;
  bool empty() const { return !image_; }

 private:
  friend class ImageManager;
  friend const std::shared_ptr<ImageRecord>& GetImageRecord(const ImageHandle& handle);

  std::shared_ptr<ImageRecord> image_;
};

class ImageManager {
 public:
  // Equal loaders with equal parameters share one image.
  ImageHandle add_image(std::unique_ptr<ImageLoader> loader, const ImageParams& params, bool builtin = true);

  // Loads every image in use that isn't loaded yet.
  void load_images();

 private:
  std::mutex mutex_;
  // By the text of the loader's path, which equal loaders share.
  std::unordered_multimap<const std::string*, std::weak_ptr<ImageRecord>> images_;
};

}  // namespace ccl

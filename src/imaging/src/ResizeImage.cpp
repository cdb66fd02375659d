/*
 * Resizes images of bytes or floats with OpenImageIO into a new, tightly packed image of the same
 * channel order. The source's memory is wrapped without a copy, the result is computed in a buffer
 * of OpenImageIO and then copied out. Null comes back for a missing source, an empty size on
 * either side or a failed resize; only the last is logged.
 */
#include "imaging/ResizeImage.h"

#include <OpenImageIO/imagebuf.h>
#include <OpenImageIO/imagebufalgo.h>
#include <spdlog/spdlog.h>

#include <type_traits>
#include <vector>

namespace imaging {

template <typename T>
std::shared_ptr<const Image<T>> ResizeImage(const std::shared_ptr<const Image<T>>& source, cgmath::Size<int> target,
                                            const ResizeOptions& options) {
  if (!source || target.width < 1 || target.height < 1) return nullptr;
  const cgmath::Size<int> size = source->GetSize();
  const int num_channels = static_cast<int>(source->GetPixelFormat().GetNumChannels());
  if (num_channels < 1 || size.width < 1 || size.height < 1) return nullptr;

  const OIIO::TypeDesc type = std::is_same_v<T, float> ? OIIO::TypeFloat : OIIO::TypeUInt8;
  const auto pixel_stride = static_cast<OIIO::stride_t>(source->GetPixelFormat().GetPixelSizeInBytes());
  // This buffer refers to the source's memory, so the source must stay alive until the resize is
  // done. The const_cast only satisfies the constructor: the buffer is const and the resize merely
  // reads it.
  const OIIO::ImageBuf original(OIIO::ImageSpec(size.width, size.height, num_channels, type),
                                const_cast<T*>(source->GetData()), pixel_stride,
                                static_cast<OIIO::stride_t>(source->GetStride()));
  OIIO::ImageBuf resized(OIIO::ImageSpec(target.width, target.height, num_channels, type));
  // No region is given, so the size of the result is that of the buffer allocated above.
  if (!OIIO::ImageBufAlgo::resize(resized, original, options.filter_name ? options.filter_name : "",
                                  options.filter_width, OIIO::ROI::All(), options.num_threads)) {
    spdlog::error("Failed to resize image using OpenImageIO: {}", resized.geterror());
    return nullptr;
  }

  // In bytes: a target 100 pixels wide with four floats per pixel has rows of 1600 bytes.
  const std::size_t stride = pixel_stride * static_cast<std::size_t>(target.width);
  auto pixels = std::make_shared<std::vector<std::uint8_t>>(stride * target.height);
  resized.get_pixels(resized.roi(), type, pixels->data());
  return std::make_shared<const Image<T>>(std::move(pixels), target, stride, source->GetPixelFormat().GetChannels());
}

// The template is defined in this source file, so other files can link only against the types
// instantiated here. Another type would also need its own case in the choice of the TypeDesc
// above.
template std::shared_ptr<const Image<float>> ResizeImage(const std::shared_ptr<const Image<float>>&, cgmath::Size<int>,
                                                         const ResizeOptions&);
template std::shared_ptr<const Image<unsigned char>> ResizeImage(const std::shared_ptr<const Image<unsigned char>>&,
                                                                 cgmath::Size<int>, const ResizeOptions&);

}  // namespace imaging

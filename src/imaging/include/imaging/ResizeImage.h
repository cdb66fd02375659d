#pragma once

#include <cstdint>
#include <memory>

#include "cgmath/Size.h"
#include "imaging/Image.h"

namespace imaging {

struct ResizeOptions {
  // 0 leaves the choice to the image library, as do no filter name and a width of 0.
  std::int32_t num_threads = 0;
  const char* filter_name = nullptr;
  float filter_width = 0;  // pixels
};

// The image at another size, for float and byte images; null when either size is empty or resampling fails.
template <typename T>
std::shared_ptr<const Image<T>> ResizeImage(const std::shared_ptr<const Image<T>>& source, cgmath::Size<int> target,
                                            const ResizeOptions& options);

extern template std::shared_ptr<const Image<float>> ResizeImage(const std::shared_ptr<const Image<float>>&,
                                                                cgmath::Size<int>, const ResizeOptions&);
extern template std::shared_ptr<const Image<unsigned char>> ResizeImage(
    const std::shared_ptr<const Image<unsigned char>>&, cgmath::Size<int>, const ResizeOptions&);

}  // namespace imaging

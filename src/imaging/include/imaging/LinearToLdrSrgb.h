#pragma once

#include <memory>

#include "imaging/Image.h"

namespace imaging {

// Encodes a linear image with three or four channels as sRGB bytes; the fourth channel is alpha and stays linear. Null
// for any other layout.
std::shared_ptr<const Image<unsigned char>> LinearToLdrSrgb(const std::shared_ptr<const Image<float>>& image);

}  // namespace imaging

#pragma once

#include <memory>

#include "graphics/Texture.h"
#include "sokol_gfx.h"

namespace graphics::sokol {

// The texture is not valid when the GPU refuses the image; the device has logged why.
std::shared_ptr<const Texture> MakeTexture(const sg_image_desc& desc);

// An image with id 0 when the texture is empty.
sg_image GetSokolImage(const Texture& texture);

}  // namespace graphics::sokol

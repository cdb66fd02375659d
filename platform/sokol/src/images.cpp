/*
 * Makes textures with fixed storage, fills them from memory or from a buffer, and looks them up by
 * id. The size and format are checked before OpenGL is asked for anything, and the format stays
 * with the pooled image, where later copies find out how to read their source. Uploads change
 * pixel-store state that belongs to the whole context.
 */
#include <algorithm>

#include "device.h"

namespace sokol {

// Formats that images can't have give all zeros, which `sg_make_image` recognises by the internal
// format of 0.
GlPixelFormat ToGl(sg_pixel_format format) {
  switch (format) {
    case SG_PIXELFORMAT_RG8:
      return {GL_RG8, GL_RG, GL_UNSIGNED_BYTE, 2};
    case SG_PIXELFORMAT_RGBA8:
      return {GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, 4};
    case SG_PIXELFORMAT_BGRA8:
      // The upload reorders the channels: the third of every four bytes arrives as red.
      return {GL_RGBA8, GL_BGRA, GL_UNSIGNED_BYTE, 4};
    case SG_PIXELFORMAT_RG32F:
      return {GL_RG32F, GL_RG, GL_FLOAT, 8};
    case SG_PIXELFORMAT_RGBA16F:
      return {GL_RGBA16F, GL_RGBA, GL_HALF_FLOAT, 8};
    case SG_PIXELFORMAT_RGBA32F:
      return {GL_RGBA32F, GL_RGBA, GL_FLOAT, 16};
    case SG_PIXELFORMAT_DEPTH_STENCIL:
    case SG_PIXELFORMAT_NONE:
    case _SG_PIXELFORMAT_DEFAULT:
      return {};
  }
  return {};
}

}  // namespace sokol

using namespace sokol;

sg_image sg_make_image(const sg_image_desc& desc) {
  Device& device = TheDevice();
  if (!device.valid) return {};

  const sg_pixel_format format =
      desc.pixel_format == _SG_PIXELFORMAT_DEFAULT ? device.defaults.color_format : desc.pixel_format;
  const GlPixelFormat gl_format = ToGl(format);
  const std::string what = "Image " + Quoted(desc.label) + " of " + std::to_string(desc.width) + "x" +
                           std::to_string(desc.height) + " pixels";
  GLint largest = 0;
  glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largest);
  if (std::min(desc.width, desc.height) < 1 || std::max(desc.width, desc.height) > largest) {
    Log(kError, what + " is outside of the 1 to " + std::to_string(largest) + " that the GPU can hold.");
    return {};
  }
  const sg_range& data = desc.data.mip_levels[0];
  // Widened before multiplying, since an int would overflow: 16384 x 16384 pixels of 16 bytes are
  // 4294967296 bytes. Both sides are known to be positive here.
  const size_t needed = static_cast<size_t>(desc.width) * static_cast<size_t>(desc.height) * gl_format.bytes;
  if (gl_format.internal_format == 0 || (data.ptr && data.size != needed)) {
    Log(kError, what + " has a format that images can't have, or data of another size.");
    return {};
  }

  // With the limit of INT32_MAX, 16384 x 8192 pixels of 16 bytes are refused: 2147483648 bytes are
  // one too many.
  if (needed > device.largest_image) {
    Log(kError, what + " takes " + std::to_string(needed >> 20) + " MB, and this machine, which has no GPU, can hold " +
                    std::to_string(device.largest_image >> 20) + " in one image.");
    return {};
  }

  // Clears old errors, so that the check after the allocation speaks of this image alone.
  while (glGetError() != GL_NO_ERROR) {
  }
  GLuint name = 0;
  glCreateTextures(GL_TEXTURE_2D, 1, &name);
  Image image{.gl = GlTexture(name), .width = desc.width, .height = desc.height, .format = format};
  glTextureStorage2D(name, 1, gl_format.internal_format, desc.width, desc.height);
  if (glGetError() != GL_NO_ERROR) {
    Log(kError, what + " does not fit into the memory of the GPU.");
    return {};
  }
  if (data.ptr) {
    // Rows are packed without gaps. Under OpenGL's default alignment of 4, the 6-byte rows of an
    // RG8 image 3 pixels wide would be read as 8 bytes apart.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTextureSubImage2D(name, 0, 0, 0, desc.width, desc.height, gl_format.format, gl_format.type, data.ptr);
  }
  return {AddTo(device.images, std::move(image), "image", desc.label)};
}

void sg_destroy_image(sg_image image) { TheDevice().images.Remove(image.id); }

sg_resource_state sg_query_image_state(sg_image image) {
  return TheDevice().images.Find(image.id) ? SG_RESOURCESTATE_VALID : SG_RESOURCESTATE_INVALID;
}

void sg_copy_buffer_to_image(sg_buffer source, size_t source_offset, int bytes_per_row, sg_image destination,
                             const sg_image_region& region) {
  Device& device = TheDevice();
  const Buffer* buffer = device.buffers.Find(source.id);
  const Image* image = device.images.Find(destination.id);
  if (!buffer || !image) return;

  const GlPixelFormat format = ToGl(image->format);
  // While a buffer is bound here, the last argument of the upload is an offset into it instead of
  // an address.
  glBindBuffer(GL_PIXEL_UNPACK_BUFFER, buffer->gl.Name());
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  // OpenGL counts the row length in pixels: 256 bytes per row at 4 bytes each are 64. The divisor
  // is never 0, as `sg_make_image` refuses formats without a size.
  glPixelStorei(GL_UNPACK_ROW_LENGTH, bytes_per_row / format.bytes);
  glTextureSubImage2D(image->gl.Name(), 0, region.x, region.y, region.width, region.height, format.format, format.type,
                      reinterpret_cast<const void*>(source_offset));
  // Both settings outlast this call. `sg_make_image` uploads from memory with tight rows and would
  // misread its data if either stayed.
  glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
  glBindBuffer(GL_PIXEL_UNPACK_BUFFER, 0);
}

sg_gl_image_info sg_gl_query_image_info(sg_image id) {
  const Image* image = TheDevice().images.Find(id.id);
  return {.tex = {image ? image->gl.Name() : 0}};
}

// Textures as the passes use them.
#pragma once

#include <memory>

#include "cgmath/Size.h"
#include "graphics/sokol/Scoped.h"
#include "graphics/sokol/Texture.h"

namespace postprocessing {

// A texture that one pass draws and a later one reads.
struct RenderTarget {
  std::shared_ptr<const graphics::Texture> texture;
  cgmath::Size<int> size;
  graphics::sokol::ScopedView attachment;
  graphics::sokol::ScopedView view;

  RenderTarget() = default;
  RenderTarget(cgmath::Size<int> size, sg_pixel_format format, const char* label);

  // False when the GPU had no room for it.
  bool IsValid() const { return attachment.IsValid() && view.IsValid(); }
};

graphics::sokol::ScopedView MakeTextureView(const graphics::Texture& texture, const char* label);

// Beyond the edge a picture goes on with its outermost pixels.
graphics::sokol::ScopedSampler MakeSampler(sg_filter filter, const char* label);

}  // namespace postprocessing

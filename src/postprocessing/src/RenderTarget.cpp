/*
 * Creates the textures that passes draw into, along with the views and samplers for using them. A
 * RenderTarget has two views of one texture, so that one pass can draw it and a later one can read
 * it.
 */
#include "RenderTarget.h"

namespace postprocessing {

// The members are set up in the order of their declaration, and texture must stay the first, since
// both views are made from it.
RenderTarget::RenderTarget(cgmath::Size<int> size, sg_pixel_format format, const char* label)
    : texture(graphics::sokol::MakeTexture({.usage = {.color_attachment = true},
                                            .width = size.width,
                                            .height = size.height,
                                            .pixel_format = format,
                                            .label = label})),
      size(size),
      attachment(sg_make_view({.color_attachment = {graphics::sokol::GetSokolImage(*texture)}, .label = label})),
      view(MakeTextureView(*texture, label)) {}

// The view doesn't keep the texture alive, so whoever holds the view has to hold the texture as
// well.
graphics::sokol::ScopedView MakeTextureView(const graphics::Texture& texture, const char* label) {
  return graphics::sokol::ScopedView(
      sg_make_view({.texture = {graphics::sokol::GetSokolImage(texture)}, .label = label}));
}

graphics::sokol::ScopedSampler MakeSampler(sg_filter filter, const char* label) {
  return graphics::sokol::ScopedSampler(sg_make_sampler({.min_filter = filter,
                                                         .mag_filter = filter,
                                                         .wrap_u = SG_WRAP_CLAMP_TO_EDGE,
                                                         .wrap_v = SG_WRAP_CLAMP_TO_EDGE,
                                                         .label = label}));
}

}  // namespace postprocessing

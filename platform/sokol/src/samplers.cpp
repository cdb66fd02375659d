/*
 * Makes the sampler objects that sg_apply_bindings binds to the same unit as their texture, so
 * filtering and wrapping are independent of the image.
 */
#include "device.h"

using namespace sokol;

namespace {

// Anything but linear, an unset filter included, becomes nearest; in the same way, anything but
// clamping to the edge repeats.
GLint ToGl(sg_filter filter) { return filter == SG_FILTER_LINEAR ? GL_LINEAR : GL_NEAREST; }
GLint ToGl(sg_wrap wrap) { return wrap == SG_WRAP_CLAMP_TO_EDGE ? GL_CLAMP_TO_EDGE : GL_REPEAT; }

}  // namespace

sg_sampler sg_make_sampler(const sg_sampler_desc& desc) {
  Device& device = TheDevice();
  if (!device.valid) return {};

  GLuint name = 0;
  glCreateSamplers(1, &name);
  // Images have one level, so the filter between levels has nothing to do.
  glSamplerParameteri(name, GL_TEXTURE_MIN_FILTER, ToGl(desc.min_filter));
  glSamplerParameteri(name, GL_TEXTURE_MAG_FILTER, ToGl(desc.mag_filter));
  glSamplerParameteri(name, GL_TEXTURE_WRAP_S, ToGl(desc.wrap_u));
  glSamplerParameteri(name, GL_TEXTURE_WRAP_T, ToGl(desc.wrap_v));
  return {AddTo(device.samplers, Sampler{GlSampler(name)}, "sampler", desc.label)};
}

void sg_destroy_sampler(sg_sampler sampler) { TheDevice().samplers.Remove(sampler.id); }

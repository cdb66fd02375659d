/*
 * Makes views, which let a pass use an image as a texture or a target, or a buffer as storage. A
 * view keeps the ids of these, so it doesn't keep them alive.
 */
#include "device.h"

using namespace sokol;

sg_view sg_make_view(const sg_view_desc& desc) {
  Device& device = TheDevice();
  if (!device.valid) return {};

  // The texture goes first; the target counts only when no texture is given.
  const sg_image image{desc.texture.image.id != SG_INVALID_ID ? desc.texture.image : desc.color_attachment.image};
  if (!device.images.Find(image.id) && !device.buffers.Find(desc.storage_buffer.buffer.id)) {
    Log(kError, "View " + Quoted(desc.label) + " is of an image or a buffer that does not exist.");
    return {};
  }

  View view{.texture = desc.texture.image,
            .storage_buffer = desc.storage_buffer.buffer,
            .color_attachment = desc.color_attachment.image,
            .framebuffer = {}};
  // The framebuffer is made and checked once here, so that sg_begin_pass only has to bind it.
  if (const Image* target = device.images.Find(desc.color_attachment.image.id)) {
    GLuint name = 0;
    glCreateFramebuffers(1, &name);
    view.framebuffer = GlFramebuffer(name);
    glNamedFramebufferTexture(name, GL_COLOR_ATTACHMENT0, target->gl.Name(), 0);
    if (glCheckNamedFramebufferStatus(name, GL_DRAW_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE) {
      Log(kError, "View " + Quoted(desc.label) + " is of an image that the GPU can't draw into.");
      return {};
    }
  }
  return {AddTo(device.views, std::move(view), "view", desc.label)};
}

void sg_destroy_view(sg_view view) { TheDevice().views.Remove(view.id); }

// Tells about the view alone: it stays valid when its image or buffer is destroyed.
sg_resource_state sg_query_view_state(sg_view view) {
  return TheDevice().views.Find(view.id) ? SG_RESOURCESTATE_VALID : SG_RESOURCESTATE_INVALID;
}

/*
 * Runs render and compute passes on OpenGL: one begins, a pipeline is applied, then its bindings
 * and uniforms, then come draws or dispatches, and the end. The steps share the device's `pass`.
 * One that fails leaves it inactive, without a usable pipeline or not ready to draw, and the steps
 * that depend on this return early. Pipelines, shaders, views and buffers are looked up by id when
 * a step needs them, so one destroyed in the meantime counts as missing.
 */
#include "device.h"

using namespace sokol;

namespace {

// `otherwise` stands in for a default factor and depends on the place: ApplyBlend passes one for
// the source and zero for the destination, which together write the source unchanged.
GLenum ToGl(sg_blend_factor factor, GLenum otherwise) {
  switch (factor) {
    case _SG_BLENDFACTOR_DEFAULT:
      return otherwise;
    case SG_BLENDFACTOR_ZERO:
      return GL_ZERO;
    case SG_BLENDFACTOR_ONE:
      return GL_ONE;
    case SG_BLENDFACTOR_SRC_ALPHA:
      return GL_SRC_ALPHA;
    case SG_BLENDFACTOR_ONE_MINUS_SRC_ALPHA:
      return GL_ONE_MINUS_SRC_ALPHA;
  }
  return otherwise;
}

void ApplyBlend(const sg_blend_state& blend) {
  if (!blend.enabled) return glDisable(GL_BLEND);
  glEnable(GL_BLEND);
  glBlendFuncSeparate(ToGl(blend.src_factor_rgb, GL_ONE), ToGl(blend.dst_factor_rgb, GL_ZERO),
                      ToGl(blend.src_factor_alpha, GL_ONE), ToGl(blend.dst_factor_alpha, GL_ZERO));
}

// OpenGL counts rows from the bottom.
int FromBottom(int y, int height, bool origin_top_left) {
  // In a pass 600 high, a rectangle 100 high at y = 10 from the top starts at 600 - (10 + 100) =
  // 490 from the bottom.
  return origin_top_left ? TheDevice().pass.height - (y + height) : y;
}

// These calls name the program they change, so it need not be in use. OpenGL ignores a location of
// -1, which a member has when the linked program doesn't use it.
void SetUniform(GLuint program, const Uniform& uniform, const std::byte* block) {
  const auto* floats = reinterpret_cast<const GLfloat*>(block + uniform.offset);
  switch (uniform.type) {
    case SG_UNIFORMTYPE_INVALID:
      break;
    case SG_UNIFORMTYPE_FLOAT:
      return glProgramUniform1fv(program, uniform.location, 1, floats);
    case SG_UNIFORMTYPE_FLOAT2:
      return glProgramUniform2fv(program, uniform.location, 1, floats);
    case SG_UNIFORMTYPE_FLOAT3:
      return glProgramUniform3fv(program, uniform.location, 1, floats);
    case SG_UNIFORMTYPE_FLOAT4:
      return glProgramUniform4fv(program, uniform.location, 1, floats);
    case SG_UNIFORMTYPE_INT:
      return glProgramUniform1iv(program, uniform.location, 1, reinterpret_cast<const GLint*>(block + uniform.offset));
  }
}

// The pipeline of the current pass with its shader, as long as both exist.
struct Current {
  const Pipeline* pipeline = nullptr;
  const Shader* shader = nullptr;
};

// Gives both or neither, so callers test just one of the two. Outside of a pass it gives neither.
Current FindCurrent() {
  Device& device = TheDevice();
  const Pipeline* pipeline = device.pass.active ? device.pipelines.Find(device.pass.pipeline.id) : nullptr;
  const Shader* shader = pipeline ? device.shaders.Find(pipeline->shader.id) : nullptr;
  return shader ? Current{pipeline, shader} : Current{};
}

}  // namespace

void sg_begin_pass(const sg_pass& pass) {
  Device& device = TheDevice();
  // Reset before anything can fail: after a failed begin the pass is inactive, and nothing is
  // drawn into the target of an earlier one.
  device.pass = {};
  if (!device.valid) return;
  ++device.stats.cur_frame.num_passes;
  if (pass.compute) {
    device.pass.active = device.pass.compute = true;
    return;
  }

  const View* view = device.views.Find(pass.attachments.colors[0].id);
  const Image* target = view ? device.images.Find(view->color_attachment.id) : nullptr;
  if (!target) return Log(kError, "Pass " + Quoted(pass.label) + " has nothing to draw into.");
  device.pass.active = true;
  device.pass.width = target->width;
  device.pass.height = target->height;
  device.pass.color_format = target->format;

  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, view->framebuffer.Name());
  glViewport(0, 0, target->width, target->height);
  // The scissor test limits clears too, so a rectangle left on would keep the clear below from
  // reaching the whole image.
  glDisable(GL_SCISSOR_TEST);
  const sg_color_attachment_action& action = pass.action.colors[0];
  // Anything but an explicit load clears. The call reads four floats from `r` on, so the colour's
  // members must follow each other in memory.
  if (action.load_action != SG_LOADACTION_LOAD) {
    glClearNamedFramebufferfv(view->framebuffer.Name(), GL_COLOR, 0, &action.clear_value.r);
  }
}

void sg_apply_viewport(int x, int y, int width, int height, bool origin_top_left) {
  if (TheDevice().pass.active) glViewport(x, FromBottom(y, height, origin_top_left), width, height);
}

void sg_apply_scissor_rect(int x, int y, int width, int height, bool origin_top_left) {
  if (!TheDevice().pass.active) return;
  // Stays on for the later draws of the pass, until sg_end_pass turns it off.
  glEnable(GL_SCISSOR_TEST);
  glScissor(x, FromBottom(y, height, origin_top_left), width, height);
}

void sg_apply_pipeline(sg_pipeline id) {
  Pass& pass = TheDevice().pass;
  // Stored first, because FindCurrent reads the id from the pass. Bindings have to be applied
  // again after each change of pipeline, even to the same one.
  pass.pipeline = id;
  pass.ready_to_draw = false;
  const auto [pipeline, shader] = FindCurrent();
  if (!pipeline) return;

  // Nothing has a depth buffer, so a pipeline made for one is as wrong as one for another colour format.
  const bool fits =
      pipeline->compute == pass.compute &&
      (pass.compute || (pipeline->color_format == pass.color_format && pipeline->depth_format == SG_PIXELFORMAT_NONE));
  if (!fits) {
    // Without an id, the bindings, uniforms and draws that follow find no pipeline and do nothing.
    pass.pipeline = {};
    return Log(kError, "A pipeline was made for another kind of pass or other formats than those drawn into.");
  }

  glUseProgram(shader->gl.Name());
  if (pass.compute) return;
  glBindVertexArray(pipeline->vertex_array.Name());
  ApplyBlend(pipeline->blend);
}

void sg_apply_bindings(const sg_bindings& bindings) {
  Device& device = TheDevice();
  // Set again only at the very end, so that a draw is skipped when an early return has left some
  // of its bindings from before.
  device.pass.ready_to_draw = false;
  const auto [pipeline, shader] = FindCurrent();
  if (!pipeline) return;

  // The position in `textures` is the unit that sg_make_shader wrote into the sampler uniform of
  // the same pair; both must go through the list in the same order.
  for (GLuint unit = 0; unit < shader->textures.size(); ++unit) {
    const View* view = device.views.Find(bindings.views[shader->textures[unit].view_slot].id);
    const Image* image = view ? device.images.Find(view->texture.id) : nullptr;
    const Sampler* sampler = device.samplers.Find(bindings.samplers[shader->textures[unit].sampler_slot].id);
    if (!image || !sampler) return Log(kError, "A draw lacks a texture or its sampler.");
    glBindTextureUnit(unit, image->gl.Name());
    glBindSampler(unit, sampler->gl.Name());
  }
  for (const Shader::StorageBuffer& storage : shader->storage_buffers) {
    const View* view = device.views.Find(bindings.views[storage.view_slot].id);
    const Buffer* buffer = view ? device.buffers.Find(view->storage_buffer.id) : nullptr;
    if (!buffer) return Log(kError, "A dispatch lacks a storage buffer.");
    glBindBufferBase(GL_SHADER_STORAGE_BUFFER, storage.binding, buffer->gl.Name());
  }
  // sg_draw knows only indexed draws, so a render pipeline needs both buffers. A compute pipeline
  // has no vertex array to put them in.
  if (!pipeline->compute) {
    const Buffer* vertices = device.buffers.Find(bindings.vertex_buffers[0].id);
    const Buffer* indices = device.buffers.Find(bindings.index_buffer.id);
    if (!vertices || !indices) return Log(kError, "A draw lacks its vertices or indices.");
    // Binding 0 is where EnableAttribute connects the attributes. Both buffers go into the
    // pipeline's own vertex array, which sg_apply_pipeline has bound.
    glVertexArrayVertexBuffer(pipeline->vertex_array.Name(), 0, vertices->gl.Name(), bindings.vertex_buffer_offsets[0],
                              pipeline->vertex_stride);
    glVertexArrayElementBuffer(pipeline->vertex_array.Name(), indices->gl.Name());
    device.pass.index_offset = static_cast<size_t>(bindings.index_buffer_offset);
  }
  device.pass.ready_to_draw = true;
}

void sg_apply_uniforms(int slot, const sg_range& data) {
  // Needs a pipeline but no bindings, so it may come before or after them. `slot` must be a valid
  // index, and the data must reach to the end of the block's last member; a slot without a block
  // has no members to set.
  const Shader* shader = FindCurrent().shader;
  if (!shader) return;
  for (const Uniform& uniform : shader->uniform_blocks[slot]) {
    SetUniform(shader->gl.Name(), uniform, static_cast<const std::byte*>(data.ptr));
  }
}

void sg_draw(int base_element, int element_count, int instance_count) {
  const Pass& pass = TheDevice().pass;
  if (!pass.ready_to_draw || pass.compute) return;
  // OpenGL takes a byte offset into the index buffer, in the guise of a pointer. With the indices
  // bound at byte 120, element 6 is at 120 + 6 * 2 = 132.
  const size_t offset = pass.index_offset + static_cast<size_t>(base_element) * sizeof(uint16_t);
  glDrawElementsInstanced(GL_TRIANGLES, element_count, GL_UNSIGNED_SHORT, reinterpret_cast<const void*>(offset),
                          instance_count);
}

void sg_dispatch(int groups_x, int groups_y, int groups_z) {
  const Pass& pass = TheDevice().pass;
  if (!pass.ready_to_draw || !pass.compute) return;
  glDispatchCompute(static_cast<GLuint>(groups_x), static_cast<GLuint>(groups_y), static_cast<GLuint>(groups_z));
}

void sg_end_pass() {
  Pass& pass = TheDevice().pass;
  if (!pass.active) return;
  if (pass.compute) {
    // Makes what the shaders wrote into storage buffers visible to later shaders and to buffer
    // updates and reads. It comes once per pass, so dispatches within one can't count on each
    // other's writes.
    glMemoryBarrier(GL_SHADER_STORAGE_BARRIER_BIT | GL_BUFFER_UPDATE_BARRIER_BIT);
  } else {
    // Left as OpenGL starts, for code that copies the result with calls of its own.
    glDisable(GL_SCISSOR_TEST);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
  }
  pass = {};
}

/*
 * Makes, refills and frees the OpenGL buffers that the device keeps in its pool. A buffer gets its
 * size at creation and keeps it: every update gives it new storage of that same size, and data
 * that would not fit is refused.
 */
#include "device.h"

using namespace sokol;

sg_buffer sg_make_buffer(const sg_buffer_desc& desc) {
  Device& device = TheDevice();
  if (!device.valid) return {};

  const size_t size = desc.size != 0 ? desc.size : desc.data.size;
  if (size == 0 || (desc.data.ptr && desc.data.size != size)) {
    Log(kError, "Buffer " + Quoted(desc.label) + " needs a size that its data has.");
    return {};
  }

  // Errors left by earlier calls would otherwise be blamed on this buffer by the check below.
  while (glGetError() != GL_NO_ERROR) {
  }
  GLuint name = 0;
  glCreateBuffers(1, &name);
  // From here on `buffer` owns the name, so the early return below also deletes it.
  Buffer buffer{.gl = GlBuffer(name), .size = size};
  const bool rewritten = desc.usage.stream_update;
  glNamedBufferData(name, static_cast<GLsizeiptr>(size), desc.data.ptr, rewritten ? GL_STREAM_DRAW : GL_STATIC_DRAW);
  // Storage made from null data has undefined content; clearing it with a null value writes zeros.
  if (!desc.data.ptr && !rewritten) glClearNamedBufferData(name, GL_R8, GL_RED, GL_UNSIGNED_BYTE, nullptr);
  if (glGetError() != GL_NO_ERROR) {
    Log(kError, "No GPU memory for buffer " + Quoted(desc.label) + " of " + std::to_string(size) + " bytes.");
    return {};
  }
  return {AddTo(device.buffers, std::move(buffer), "buffer", desc.label)};
}

void sg_destroy_buffer(sg_buffer buffer) { TheDevice().buffers.Remove(buffer.id); }

void sg_update_buffer(sg_buffer id, const sg_range& data) {
  const Buffer* buffer = TheDevice().buffers.Find(id.id);
  if (!buffer || data.size == 0) return;
  if (data.size > buffer->size) {
    return Log(kError, "An update of " + std::to_string(data.size) + " bytes does not fit into a buffer of " +
                           std::to_string(buffer->size) + ".");
  }

  // Storage of its own for every update: the GPU may still read the old one.
  glNamedBufferData(buffer->gl.Name(), static_cast<GLsizeiptr>(buffer->size), nullptr, GL_STREAM_DRAW);
  // After a shorter update, the bytes past `data.size` are undefined, since the storage is new.
  glNamedBufferSubData(buffer->gl.Name(), 0, static_cast<GLsizeiptr>(data.size), data.ptr);
}

void sg_write_buffer_transient(sg_buffer buffer, const sg_range& data) { sg_update_buffer(buffer, data); }

sg_gl_buffer_info sg_gl_query_buffer_info(sg_buffer id) {
  const Buffer* buffer = TheDevice().buffers.Find(id.id);
  return {.buf = {buffer ? buffer->gl.Name() : 0}};
}

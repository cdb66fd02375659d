// What the OpenGL back end knows: its objects and the pass being recorded.
#pragma once

#include <cstdint>
#include <source_location>
#include <string>
#include <vector>

#include "gl_object.h"
#include "pool.h"
#include "sokol_gfx.h"

namespace sokol {

struct Buffer {
  GlBuffer gl;
  size_t size = 0;
};

struct Image {
  GlTexture gl;
  int width = 0;
  int height = 0;
  sg_pixel_format format = SG_PIXELFORMAT_NONE;
};

struct Sampler {
  GlSampler gl;
};

struct View {
  sg_image texture;
  sg_buffer storage_buffer;
  sg_image color_attachment;
  GlFramebuffer framebuffer;  // of the colour attachment
};

struct Uniform {
  sg_uniform_type type;
  GLint location;  // -1 when the shader does not use it
  size_t offset;
};

struct Shader {
  GlProgram gl;
  std::vector<Uniform> uniform_blocks[SG_MAX_UNIFORMBLOCK_BINDSLOTS];
  std::vector<sg_shader_texture_sampler_pair> textures;  // the texture unit of each is its index
  struct StorageBuffer {
    int view_slot;
    GLuint binding;
  };
  std::vector<StorageBuffer> storage_buffers;
};

struct Pipeline {
  bool compute = false;
  sg_shader shader;
  GlVertexArray vertex_array;
  int vertex_stride = 0;
  sg_pixel_format color_format = SG_PIXELFORMAT_NONE;
  sg_pixel_format depth_format = SG_PIXELFORMAT_NONE;
  sg_blend_state blend;
};

struct Pass {
  bool active = false;
  bool compute = false;
  int width = 0;
  int height = 0;
  sg_pixel_format color_format = SG_PIXELFORMAT_NONE;
  sg_pipeline pipeline;
  size_t index_offset = 0;
  bool ready_to_draw = false;  // a pipeline and all its bindings are in place
};

struct Device {
  bool valid = false;
  size_t largest_image = SIZE_MAX;  // bytes
  sg_logger logger;
  sg_environment_defaults defaults;
  Pool<Buffer> buffers;
  Pool<Image> images;
  Pool<Sampler> samplers;
  Pool<View> views;
  Pool<Shader> shaders;
  Pool<Pipeline> pipelines;
  Pass pass;
  sg_stats stats;
};

Device& TheDevice();

enum LogLevel { kPanic, kError, kWarning, kInfo };
void Log(LogLevel level, const std::string& message, std::source_location where = std::source_location::current());

// Text for messages about an object.
inline std::string Quoted(const char* label) { return std::string("'") + (label ? label : "unnamed") + "'"; }

// Adds an object and reports a full pool.
template <class Object>
uint32_t AddTo(Pool<Object>& pool, Object object, const char* kind, const char* label) {
  const uint32_t id = pool.Add(std::move(object));
  if (id == SG_INVALID_ID)
    Log(kError, std::string("No room for ") + kind + " " + Quoted(label) + ": the pool is full.");
  return id;
}

// How OpenGL stores and receives a pixel format.
struct GlPixelFormat {
  GLenum internal_format = 0;  // 0 when images can't have the format
  GLenum format = 0;
  GLenum type = 0;
  int bytes = 0;
};
GlPixelFormat ToGl(sg_pixel_format format);

}  // namespace sokol

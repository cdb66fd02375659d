/*
 * Makes pipelines: the fixed state that sg_apply_pipeline later checks against the pass and hands
 * to OpenGL. A render pipeline gets a vertex array that describes its attributes, while the
 * buffers are put into it by sg_apply_bindings; a compute pipeline has none. The shader is kept by
 * id, so it must exist here and still exist when the pipeline is used.
 */
#include "device.h"

using namespace sokol;

namespace {

void EnableAttribute(GLuint vertex_array, GLuint index, const sg_vertex_attr_state& attribute) {
  const auto offset = static_cast<GLuint>(attribute.offset);
  switch (attribute.format) {
    // An unused attribute stays disabled, as it is in a new vertex array.
    case SG_VERTEXFORMAT_INVALID:
      return;
    case SG_VERTEXFORMAT_FLOAT2:
      glVertexArrayAttribFormat(vertex_array, index, 2, GL_FLOAT, GL_FALSE, offset);
      break;
    case SG_VERTEXFORMAT_FLOAT3:
      glVertexArrayAttribFormat(vertex_array, index, 3, GL_FLOAT, GL_FALSE, offset);
      break;
    // Normalized: the shader sees bytes from 0 to 255 as floats from 0 to 1.
    case SG_VERTEXFORMAT_UBYTE4N:
      glVertexArrayAttribFormat(vertex_array, index, 4, GL_UNSIGNED_BYTE, GL_TRUE, offset);
      break;
  }
  glVertexArrayAttribBinding(vertex_array, index, 0);
  glEnableVertexArrayAttrib(vertex_array, index);
}

}  // namespace

sg_pipeline sg_make_pipeline(const sg_pipeline_desc& desc) {
  Device& device = TheDevice();
  if (!device.valid) return {};
  if (!device.shaders.Find(desc.shader.id)) {
    Log(kError, "Pipeline " + Quoted(desc.label) + " has no shader.");
    return {};
  }
  // sg_draw always reads indices as 16-bit numbers and steps through them by two bytes.
  if (!desc.compute && desc.index_type != SG_INDEXTYPE_UINT16) {
    Log(kError, "Pipeline " + Quoted(desc.label) + " has no 16-bit indices.");
    return {};
  }

  const auto or_default = [](sg_pixel_format format, sg_pixel_format otherwise) {
    return format == _SG_PIXELFORMAT_DEFAULT ? otherwise : format;
  };
  // The stride is kept because OpenGL takes it along with the buffer, not with the attribute
  // formats. Default formats are resolved here, so that sg_apply_pipeline can compare them
  // directly.
  Pipeline pipeline{.compute = desc.compute,
                    .shader = desc.shader,
                    .vertex_array = {},
                    .vertex_stride = desc.layout.buffers[0].stride,
                    .color_format = or_default(desc.colors[0].pixel_format, device.defaults.color_format),
                    .depth_format = or_default(desc.depth.pixel_format, device.defaults.depth_format),
                    .blend = desc.colors[0].blend};
  if (!desc.compute) {
    GLuint name = 0;
    glCreateVertexArrays(1, &name);
    pipeline.vertex_array = GlVertexArray(name);
    for (GLuint i = 0; i < SG_MAX_VERTEX_ATTRIBUTES; ++i) EnableAttribute(name, i, desc.layout.attrs[i]);
  }
  return {AddTo(device.pipelines, std::move(pipeline), "pipeline", desc.label)};
}

void sg_destroy_pipeline(sg_pipeline pipeline) { TheDevice().pipelines.Remove(pipeline.id); }

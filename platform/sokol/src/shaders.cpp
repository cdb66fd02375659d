/*
 * Compiles and links GLSL, then works out what the passes need to feed the program. sg_make_shader
 * attaches the stages that have source, links them, and only then asks for uniform locations,
 * which don't exist earlier. It keeps three tables: the members of each uniform block with their
 * offsets, the storage buffers with their bindings, and the texture and sampler pairs in the order
 * of their units.
 */
#include "device.h"

using namespace sokol;

namespace {

struct UniformShape {
  size_t size;
  size_t std140_alignment;
};

// Size and alignment differ for three floats: they start at a multiple of 16 but fill only 12
// bytes, so under std140 a single float can follow at 12.
UniformShape ShapeOf(sg_uniform_type type) {
  switch (type) {
    case SG_UNIFORMTYPE_FLOAT:
    case SG_UNIFORMTYPE_INT:
      return {4, 4};
    case SG_UNIFORMTYPE_FLOAT2:
      return {8, 8};
    case SG_UNIFORMTYPE_FLOAT3:
      return {12, 16};
    case SG_UNIFORMTYPE_FLOAT4:
      return {16, 16};
    case SG_UNIFORMTYPE_INVALID:
      break;
  }
  return {0, 1};
}

// Places the members one after the other, up to the first unused one. An empty result means
// failure, so a block that has a stage must list at least one member.
std::vector<Uniform> LayOut(const sg_shader_uniform_block& block, GLuint program) {
  std::vector<Uniform> uniforms;
  size_t end = 0;
  for (const sg_glsl_shader_uniform& member : block.glsl_uniforms) {
    if (member.type == SG_UNIFORMTYPE_INVALID) break;
    const UniformShape shape = ShapeOf(member.type);
    const size_t alignment = block.layout == SG_UNIFORMLAYOUT_STD140 ? shape.std140_alignment : 4;
    // Rounds up to the next multiple. For two floats after a single one, `end` is 4: std140 gives
    // (4 + 7) / 8 * 8 = 8, the other layout (4 + 3) / 4 * 4 = 4.
    const size_t offset = (end + alignment - 1) / alignment * alignment;
    uniforms.push_back({member.type, glGetUniformLocation(program, member.glsl_name), offset});
    end = offset + shape.size;
  }
  return end <= block.size ? uniforms : std::vector<Uniform>();
}

std::string ShaderLog(GLuint name) {
  GLint length = 0;
  // The length counts the terminating zero, and is 0 when there is no log.
  glGetShaderiv(name, GL_INFO_LOG_LENGTH, &length);
  std::string log(static_cast<size_t>(length), '\0');
  if (length > 0) glGetShaderInfoLog(name, length, nullptr, log.data());
  return log;
}

std::string ProgramLog(GLuint name) {
  GLint length = 0;
  glGetProgramiv(name, GL_INFO_LOG_LENGTH, &length);
  std::string log(static_cast<size_t>(length), '\0');
  if (length > 0) glGetProgramInfoLog(name, length, nullptr, log.data());
  return log;
}

// Compiles one stage and attaches it. A stage without source is no error: the program decides by linking.
bool Attach(GLuint program, GLenum stage, const sg_shader_function& function, const char* label) {
  if (!function.source) return true;

  const GlShader shader(glCreateShader(stage));
  glShaderSource(shader.Name(), 1, &function.source, nullptr);
  glCompileShader(shader.Name());
  GLint compiled = GL_FALSE;
  glGetShaderiv(shader.Name(), GL_COMPILE_STATUS, &compiled);
  if (!compiled) {
    Log(kError, "Shader " + Quoted(label) + " does not compile: " + ShaderLog(shader.Name()));
    return false;
  }
  glAttachShader(program, shader.Name());
  return true;
}

}  // namespace

sg_shader sg_make_shader(const sg_shader_desc& desc) {
  Device& device = TheDevice();
  if (!device.valid) return {};

  Shader shader;
  shader.gl = GlProgram(glCreateProgram());
  const GLuint program = shader.gl.Name();
  if (!Attach(program, GL_VERTEX_SHADER, desc.vertex_func, desc.label) ||
      !Attach(program, GL_FRAGMENT_SHADER, desc.fragment_func, desc.label) ||
      !Attach(program, GL_COMPUTE_SHADER, desc.compute_func, desc.label)) {
    return {};
  }
  glLinkProgram(program);
  GLint linked = GL_FALSE;
  glGetProgramiv(program, GL_LINK_STATUS, &linked);
  if (!linked) {
    Log(kError, "Shader " + Quoted(desc.label) + " does not link: " + ProgramLog(program));
    return {};
  }

  for (int slot = 0; slot < SG_MAX_UNIFORMBLOCK_BINDSLOTS; ++slot) {
    const sg_shader_uniform_block& block = desc.uniform_blocks[slot];
    if (block.stage == SG_SHADERSTAGE_NONE) continue;
    shader.uniform_blocks[slot] = LayOut(block, program);
    // sg_apply_uniforms reads the caller's data at these offsets, so members beyond the declared
    // size must not get through.
    if (shader.uniform_blocks[slot].empty()) {
      Log(kError, "Shader " + Quoted(desc.label) + " has a uniform block that is smaller than its members.");
      return {};
    }
  }
  // The slot finds the view among the bindings, the binding number is the one in the GLSL source;
  // they may differ.
  for (int slot = 0; slot < SG_MAX_VIEW_BINDSLOTS; ++slot) {
    const sg_shader_storage_buffer_view& buffer = desc.views[slot].storage_buffer;
    if (buffer.stage != SG_SHADERSTAGE_NONE) shader.storage_buffers.push_back({slot, buffer.glsl_binding_n});
  }
  for (const sg_shader_texture_sampler_pair& pair : desc.texture_sampler_pairs) {
    if (pair.stage == SG_SHADERSTAGE_NONE) continue;
    // Units are counted over the used pairs only: if the first and third are used, they get 0 and
    // 1. The uniform keeps its unit, so it is set just once.
    const auto unit = static_cast<GLint>(shader.textures.size());
    glProgramUniform1i(program, glGetUniformLocation(program, pair.glsl_name), unit);
    shader.textures.push_back(pair);
  }
  return {AddTo(device.shaders, std::move(shader), "shader", desc.label)};
}

void sg_destroy_shader(sg_shader shader) { TheDevice().shaders.Remove(shader.id); }

/*
 * Turns a FullScreenShader into a sokol shader and pipeline, and holds the one quad that such
 * passes draw. A caller builds a FullScreenPipeline once, then within a pass calls Bind with the
 * textures, followed by one or more Draws. The order of the texture names in the description
 * decides the order in which Bind expects the views.
 */
#include "FullScreenPass.h"

#include <array>
#include <cstdint>
#include <string>

namespace postprocessing {
namespace {

struct Vertex {
  float x, y, z;
  float u, v;
};

// The corners run clockwise from the top right. The texture coordinates are (x + 1) / 2 and (y +
// 1) / 2, so v is 1 at the top.
constexpr std::array<Vertex, 4> kVertices{{{1, 1, 0, 1, 1}, {1, -1, 0, 1, 0}, {-1, -1, 0, 0, 0}, {-1, 1, 0, 0, 1}}};
// Two triangles that share the diagonal from corner 1 to corner 3. FullScreenQuad::Draw counts on
// these being 6.
constexpr std::array<std::uint16_t, 6> kIndices{0, 1, 3, 1, 2, 3};

sg_shader MakeShader(const FullScreenShader& description) {
  // Needs a name of its own, because the descriptor only points to its characters until
  // sg_make_shader has read them.
  const std::string fragment = std::string(kFullScreenFragmentHead) + description.fragment_source;
  sg_shader_desc shader{
      .vertex_func = {description.vertex_source}, .fragment_func = {fragment.c_str()}, .label = description.label};
  shader.uniform_blocks[0] = description.uniforms;
  // A block without a stage counts as unused in sokol, which is right for shaders without
  // uniforms, such as the copy.
  if (description.uniforms.size != 0) shader.uniform_blocks[0].stage = SG_SHADERSTAGE_FRAGMENT;
  shader.samplers[0].stage = SG_SHADERSTAGE_FRAGMENT;
  // Ends at the first missing name, so the names must have no gaps. Each texture is paired with
  // sampler slot 0, the only one that Bind fills.
  for (std::uint8_t slot = 0; slot < SG_MAX_VIEW_BINDSLOTS && description.textures[slot]; ++slot) {
    shader.views[slot].texture.stage = SG_SHADERSTAGE_FRAGMENT;
    shader.texture_sampler_pairs[slot] = {
        .stage = SG_SHADERSTAGE_FRAGMENT, .view_slot = slot, .glsl_name = description.textures[slot]};
  }
  return sg_make_shader(shader);
}

}  // namespace

FullScreenPipeline::FullScreenPipeline(const FullScreenShader& description) : shader(MakeShader(description)) {
  // The target becomes the sum of both: 0.5 in it and 0.25 from the shader give 0.75. Without this
  // state the shader's output replaces it.
  const sg_blend_state add{.enabled = true,
                           .src_factor_rgb = SG_BLENDFACTOR_ONE,
                           .dst_factor_rgb = SG_BLENDFACTOR_ONE,
                           .src_factor_alpha = SG_BLENDFACTOR_ONE,
                           .dst_factor_alpha = SG_BLENDFACTOR_ONE};
  pipeline = graphics::sokol::ScopedPipeline(
      sg_make_pipeline({.shader = shader.Get(),
                        .layout = {.buffers = {{sizeof(Vertex)}},
                                   .attrs = {{offsetof(Vertex, x), SG_VERTEXFORMAT_FLOAT3},
                                             {offsetof(Vertex, u), SG_VERTEXFORMAT_FLOAT2}}},
                        .depth = {SG_PIXELFORMAT_NONE},
                        .colors = {{description.target_format, description.adds_to_target ? add : sg_blend_state{}}},
                        .index_type = SG_INDEXTYPE_UINT16,
                        .label = description.label}));
}

FullScreenQuad::FullScreenQuad()
    : vertices_(sg_make_buffer({.usage = {.vertex_buffer = true, .immutable = true},
                                .data = SG_RANGE(kVertices),
                                .label = "full_screen_vertices"})),
      indices_(sg_make_buffer({.usage = {.index_buffer = true, .immutable = true},
                               .data = SG_RANGE(kIndices),
                               .label = "full_screen_indices"})) {}

// The views fill the slots from 0 on and must not outnumber them. The pipeline is applied first
// because sokol checks and sets the bindings against the current one.
void FullScreenQuad::Bind(const FullScreenPipeline& pipeline, std::initializer_list<sg_view> textures,
                          sg_sampler sampler) const {
  sg_bindings bindings{.vertex_buffers = {vertices_.Get()}, .index_buffer = indices_.Get(), .samplers = {sampler}};
  std::ranges::copy(textures, bindings.views);
  sg_apply_pipeline(pipeline.pipeline.Get());
  sg_apply_bindings(bindings);
}

}  // namespace postprocessing

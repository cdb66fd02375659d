/*
 * Draws the interface that Dear ImGui lays out, through one shader and one pipeline made at
 * set-up. In each frame the font texture is renewed if needed, then the flush joins the geometry
 * of all draw lists into one vertex and one index buffer, and the draw walks the same lists in the
 * same order to find the part of each command. The draw therefore relies on the flush of the same
 * frame. Ids, buffer capacities and the scale are kept in the global `renderer` between calls.
 */
#include <algorithm>
#include <cstdint>
#include <vector>

#include "sokol_imgui.h"

namespace {

// Maps ImGui's coordinates, with y pointing down, to clip space, with y pointing up. On a display
// of 800 x 600, (0, 0) becomes (-1, 1) and (800, 600) becomes (1, -1).
constexpr char kVertexShader[] = R"glsl(#version 450
uniform vec2 display_size;
layout(location = 0) in vec2 position;
layout(location = 1) in vec2 texture_position;
layout(location = 2) in vec4 color;
out vec2 uv;
out vec4 tint;

void main() {
  gl_Position = vec4((position / display_size - 0.5) * vec2(2, -2), 0, 1);
  uv = texture_position;
  tint = color;
}
)glsl";

// ImGui points plain shapes at a white pixel of the font atlas, so this one product serves text,
// shapes and pictures.
constexpr char kFragmentShader[] = R"glsl(#version 450
uniform sampler2D picture;
in vec2 uv;
in vec4 tint;
out vec4 color;

void main() {
  color = texture(picture, uv) * tint;
}
)glsl";

// A buffer that is made anew when a frame needs more than it holds.
struct FrameBuffer {
  sg_buffer buffer;
  size_t capacity = 0;
};

struct Renderer {
  sg_shader shader;
  sg_pipeline pipeline;
  sg_sampler sampler;
  sg_image font_image;
  sg_view font_view;
  FrameBuffer vertices;
  FrameBuffer indices;
  float dpi_scale = 1;
};

Renderer renderer;

void DestroyFontTexture() {
  sg_destroy_view(renderer.font_view);
  sg_destroy_image(renderer.font_image);
}

void UploadFonts(ImFontAtlas& fonts) {
  unsigned char* pixels = nullptr;
  int width = 0;
  int height = 0;
  fonts.GetTexDataAsRGBA32(&pixels, &width, &height);

  // The rebuilt atlas may have another size, and the storage of an image is fixed, so both image
  // and view are made anew.
  DestroyFontTexture();
  renderer.font_image =
      sg_make_image({.usage = {.immutable = true},
                     .width = width,
                     .height = height,
                     .pixel_format = SG_PIXELFORMAT_RGBA8,
                     .data = {.mip_levels = {{pixels, static_cast<size_t>(width) * static_cast<size_t>(height) * 4}}},
                     .label = "imgui_fonts"});
  renderer.font_view = sg_make_view({.texture = {renderer.font_image}, .label = "imgui_fonts"});
  fonts.SetTexID(simgui_imtextureid_with_sampler(renderer.font_view, renderer.sampler));
  // Pixels that are there again tell that the atlas was rebuilt.
  fonts.ClearTexData();
}

// Grows by half more than needed, so that an interface that gains a little each frame doesn't need
// a new buffer each time, and never shrinks. 100000 bytes lead to a capacity of 150000, while
// 10000 would give 15000 and are raised to 65536.
void Update(FrameBuffer& target, const sg_buffer_usage& usage, const sg_range& data, const char* label) {
  if (data.size > target.capacity) {
    sg_destroy_buffer(target.buffer);
    target.capacity = std::max<size_t>(data.size * 3 / 2, 65536);
    target.buffer = sg_make_buffer({.size = target.capacity, .usage = usage, .label = label});
  }
  sg_update_buffer(target.buffer, data);
}

// The pipeline goes first, because bindings and uniforms are meant for its shader. `display_size`
// is two floats, just what uniform block 0 declares.
void ApplyState(const ImVec2& display_size, const sg_bindings& bindings) {
  sg_apply_pipeline(renderer.pipeline);
  sg_apply_bindings(bindings);
  sg_apply_uniforms(0, SG_RANGE(display_size));
}

}  // namespace

void simgui_setup(const simgui_desc_t& desc) {
  if (!ImGui::GetCurrentContext()) ImGui::CreateContext();
  ImGuiIO& io = ImGui::GetIO();
  io.BackendRendererName = "sokol_imgui";
  // Lets ImGui split a list with more vertices than 16-bit indices can reach into commands with a
  // `VtxOffset`, which `simgui_draw` honours.
  io.BackendFlags |= ImGuiBackendFlags_RendererHasVtxOffset;

  renderer = {};
  renderer.sampler = sg_make_sampler({.min_filter = SG_FILTER_LINEAR,
                                      .mag_filter = SG_FILTER_LINEAR,
                                      .wrap_u = SG_WRAP_CLAMP_TO_EDGE,
                                      .wrap_v = SG_WRAP_CLAMP_TO_EDGE,
                                      .label = "imgui_sampler"});
  sg_shader_desc shader{.vertex_func = {kVertexShader}, .fragment_func = {kFragmentShader}, .label = "imgui_shader"};
  shader.uniform_blocks[0] = {.stage = SG_SHADERSTAGE_VERTEX,
                              .size = sizeof(ImVec2),
                              .glsl_uniforms = {{SG_UNIFORMTYPE_FLOAT2, "display_size"}}};
  shader.views[0].texture.stage = SG_SHADERSTAGE_FRAGMENT;
  shader.samplers[0].stage = SG_SHADERSTAGE_FRAGMENT;
  // Both slots stay 0 and so mean the view and sampler that `simgui_draw` puts into slot 0 for
  // each command.
  shader.texture_sampler_pairs[0] = {.stage = SG_SHADERSTAGE_FRAGMENT, .glsl_name = "picture"};
  renderer.shader = sg_make_shader(shader);

  // Alpha uses ONE for the source so that coverage adds up: 0.5 drawn over 0.5 gives 0.5 + 0.5 *
  // 0.5 = 0.75. With SRC_ALPHA it would stay at 0.5.
  const sg_blend_state over{.enabled = true,
                            .src_factor_rgb = SG_BLENDFACTOR_SRC_ALPHA,
                            .dst_factor_rgb = SG_BLENDFACTOR_ONE_MINUS_SRC_ALPHA,
                            .src_factor_alpha = SG_BLENDFACTOR_ONE,
                            .dst_factor_alpha = SG_BLENDFACTOR_ONE_MINUS_SRC_ALPHA};
  // The order of the attributes has to match locations 0, 1 and 2 of the vertex shader. The
  // colour's four bytes arrive there as floats from 0 to 1.
  renderer.pipeline =
      sg_make_pipeline({.shader = renderer.shader,
                        .layout = {.buffers = {{sizeof(ImDrawVert)}},
                                   .attrs = {{static_cast<int>(offsetof(ImDrawVert, pos)), SG_VERTEXFORMAT_FLOAT2},
                                             {static_cast<int>(offsetof(ImDrawVert, uv)), SG_VERTEXFORMAT_FLOAT2},
                                             {static_cast<int>(offsetof(ImDrawVert, col)), SG_VERTEXFORMAT_UBYTE4N}}},
                        .depth = {desc.depth_format},
                        .colors = {{desc.color_format, over}},
                        .index_type = SG_INDEXTYPE_UINT16,
                        .label = "imgui_pipeline"});
}

void simgui_shutdown() {
  DestroyFontTexture();
  sg_destroy_buffer(renderer.vertices.buffer);
  sg_destroy_buffer(renderer.indices.buffer);
  sg_destroy_pipeline(renderer.pipeline);
  sg_destroy_shader(renderer.shader);
  sg_destroy_sampler(renderer.sampler);
  renderer = {};
  ImGui::DestroyContext();
}

void simgui_new_frame(const simgui_frame_desc_t& desc) {
  ImGuiIO& io = ImGui::GetIO();
  const ImFontAtlas& fonts = *io.Fonts;
  // Has to come before `ImGui::NewFrame`, which needs a built atlas. In a frame without font
  // changes none of these conditions holds.
  if (!fonts.IsBuilt() || !fonts.TexID || fonts.TexPixelsAlpha8 || fonts.TexPixelsRGBA32) UploadFonts(*io.Fonts);

  renderer.dpi_scale = desc.dpi_scale;
  // ImGui works in units that are independent of the pixel density: 1600 pixels at a scale of 2
  // are 800 units. The scale must not be 0.
  io.DisplaySize = {static_cast<float>(desc.width) / desc.dpi_scale, static_cast<float>(desc.height) / desc.dpi_scale};
  io.DeltaTime = static_cast<float>(desc.delta_time);
  ImGui::NewFrame();
}

// `GetDrawData` returns null between `NewFrame` and `Render`, which is how an open frame is told
// from an ended one.
void simgui_flush() {
  // The caller may have ended the frame already, to look at what it draws.
  if (!ImGui::GetDrawData()) ImGui::Render();
  const ImDrawData& frame = *ImGui::GetDrawData();
  std::vector<ImDrawVert> vertices;
  std::vector<ImDrawIdx> indices;
  vertices.reserve(static_cast<size_t>(frame.TotalVtxCount));
  indices.reserve(static_cast<size_t>(frame.TotalIdxCount));
  for (int i = 0; i < frame.CmdListsCount; ++i) {
    const ImDrawList& list = *frame.CmdLists[i];
    vertices.insert(vertices.end(), list.VtxBuffer.begin(), list.VtxBuffer.end());
    // Indices are copied as they are and still count from the start of their own list; the vertex
    // offset in `simgui_draw` makes up for that.
    indices.insert(indices.end(), list.IdxBuffer.begin(), list.IdxBuffer.end());
  }
  // The buffers keep their old content then, but `simgui_draw` also stops when there are no
  // indices.
  if (indices.empty()) return;
  Update(renderer.vertices, {.vertex_buffer = true, .stream_update = true},
         {vertices.data(), vertices.size() * sizeof(ImDrawVert)}, "imgui_vertices");
  Update(renderer.indices, {.index_buffer = true, .stream_update = true},
         {indices.data(), indices.size() * sizeof(ImDrawIdx)}, "imgui_indices");
}

void simgui_draw() {
  const ImDrawData* frame = ImGui::GetDrawData();
  if (!frame || frame->TotalIdxCount == 0) return;

  sg_bindings bindings{.vertex_buffers = {renderer.vertices.buffer}, .index_buffer = renderer.indices.buffer};
  // Where the current list starts in the joined buffers. After a first list of 100 vertices and
  // 300 indices, the second starts at vertex 100 and index 300.
  int first_vertex = 0;
  int first_index = 0;
  for (int i = 0; i < frame->CmdListsCount; ++i) {
    const ImDrawList& list = *frame->CmdLists[i];
    for (const ImDrawCmd& command : list.CmdBuffer) {
      if (command.UserCallback) {
        // A callback may apply a pipeline of its own. Every draw below applies ours again.
        if (command.UserCallback != ImDrawCallback_ResetRenderState) command.UserCallback(&list, &command);
        continue;
      }

      const float scale = renderer.dpi_scale;
      const ImVec4& clip = command.ClipRect;
      // Clip rectangles are in ImGui's units and may begin left of or above the display, so they
      // are scaled to pixels and cut off at 0.
      const int left = static_cast<int>(std::max(clip.x * scale, 0.0f));
      const int top = static_cast<int>(std::max(clip.y * scale, 0.0f));
      const int right = static_cast<int>(clip.z * scale);
      const int bottom = static_cast<int>(clip.w * scale);
      // A rectangle from -30 to -10 gives left 0 and right -10, which would be a negative width.
      if (right <= left || bottom <= top) continue;

      const auto id = reinterpret_cast<uint64_t>(command.GetTexID());
      bindings.views[0] = {static_cast<uint32_t>(id)};
      bindings.samplers[0] = {static_cast<uint32_t>(id >> 32)};
      // Moves the start of the vertex buffer, in bytes, instead of changing the indices: at 20
      // bytes per vertex, a list that starts at vertex 100 is bound at 2000.
      bindings.vertex_buffer_offsets[0] =
          static_cast<int>((first_vertex + static_cast<int>(command.VtxOffset)) * static_cast<int>(sizeof(ImDrawVert)));
      ApplyState(frame->DisplaySize, bindings);
      sg_apply_scissor_rect(left, top, right - left, bottom - top, true);
      sg_draw(first_index + static_cast<int>(command.IdxOffset), static_cast<int>(command.ElemCount), 1);
    }
    // Advances by the whole list, whatever was skipped, because the offsets in commands count from
    // the start of their list.
    first_vertex += list.VtxBuffer.Size;
    first_index += list.IdxBuffer.Size;
  }
}

// The sampler id is widened before the shift, which would push it out of 32 bits. View 5 with
// sampler 2 gives 0x200000005, which `simgui_draw` takes apart again.
ImTextureID simgui_imtextureid_with_sampler(sg_view view, sg_sampler sampler) {
  return reinterpret_cast<ImTextureID>(uint64_t{sampler.id} << 32 | view.id);
}

// The interface of sokol_gfx, as far as this program calls it, over OpenGL 4.5.
//
// Objects are made from descriptions and named by ids. An id of 0 names nothing: it is what a failed creation
// returns, after the logger has heard why. A draw or dispatch that uses a missing object is skipped.
// Zero means the default in every field. All calls come from the thread that the OpenGL context is current on.
#pragma once

#include <cstddef>
#include <cstdint>

enum {
  SG_INVALID_ID = 0,
  SG_NUM_INFLIGHT_FRAMES = 1,
  SG_MAX_MIPMAPS = 1,
  SG_MAX_COLOR_ATTACHMENTS = 1,
  SG_MAX_VERTEXBUFFER_BINDSLOTS = 1,
  SG_MAX_VERTEX_ATTRIBUTES = 4,
  SG_MAX_UNIFORMBLOCK_BINDSLOTS = 4,
  SG_MAX_UNIFORMBLOCK_MEMBERS = 16,
  SG_MAX_VIEW_BINDSLOTS = 4,
  SG_MAX_SAMPLER_BINDSLOTS = 4,
  SG_MAX_TEXTURE_SAMPLER_PAIRS = 4,
};

struct sg_buffer {
  uint32_t id = 0;
};
struct sg_image {
  uint32_t id = 0;
};
struct sg_sampler {
  uint32_t id = 0;
};
struct sg_shader {
  uint32_t id = 0;
};
struct sg_pipeline {
  uint32_t id = 0;
};
struct sg_view {
  uint32_t id = 0;
};

struct sg_range {
  const void* ptr = nullptr;
  size_t size = 0;
};
#define SG_RANGE(x) \
  sg_range { &(x), sizeof(x) }

struct sg_color {
  float r = 0, g = 0, b = 0, a = 0;
};

enum sg_resource_state { SG_RESOURCESTATE_VALID, SG_RESOURCESTATE_INVALID };

enum sg_pixel_format {
  _SG_PIXELFORMAT_DEFAULT,  // the environment's
  SG_PIXELFORMAT_NONE,
  SG_PIXELFORMAT_RG8,
  SG_PIXELFORMAT_RGBA8,
  SG_PIXELFORMAT_BGRA8,  // stored as RGBA8, OpenGL has no other order
  SG_PIXELFORMAT_RG32F,
  SG_PIXELFORMAT_RGBA16F,
  SG_PIXELFORMAT_RGBA32F,
  SG_PIXELFORMAT_DEPTH_STENCIL,
};

// ---- Set-up

struct sg_environment_defaults {
  sg_pixel_format color_format = SG_PIXELFORMAT_RGBA8;
  sg_pixel_format depth_format = SG_PIXELFORMAT_DEPTH_STENCIL;
  int sample_count = 1;
};

struct sg_environment {
  sg_environment_defaults defaults{};
};

// Levels: 0 panic, 1 error, 2 warning, 3 info. Message and file name may be null.
struct sg_logger {
  void (*func)(const char* tag, uint32_t log_level, uint32_t log_item_id, const char* message_or_null, uint32_t line_nr,
               const char* filename_or_null, void* user_data) = nullptr;
  void* user_data = nullptr;
};

struct sg_desc {
  int buffer_pool_size = 128;
  int image_pool_size = 128;
  int sampler_pool_size = 64;
  int shader_pool_size = 32;
  int pipeline_pool_size = 64;
  int view_pool_size = 256;
  sg_logger logger{};
  sg_environment environment{};
};

// Works on the current OpenGL context. Without one of version 4.5 or newer, `sg_isvalid` stays false.
void sg_setup(const sg_desc& desc);
void sg_shutdown();
bool sg_isvalid();

// ---- Buffers

struct sg_buffer_usage {
  bool vertex_buffer = false;
  bool index_buffer = false;
  bool storage_buffer = false;
  bool immutable = false;
  bool stream_update = false;
};

struct sg_buffer_desc {
  size_t size = 0;  // may be left out when there is data
  sg_buffer_usage usage{};
  sg_range data{};  // without it the buffer is zero-filled
  const char* label = nullptr;
};

sg_buffer sg_make_buffer(const sg_buffer_desc& desc);
void sg_destroy_buffer(sg_buffer buffer);

// Replaces the content from the start on. Draws made before keep reading what they were given.
void sg_update_buffer(sg_buffer buffer, const sg_range& data);

// The same for a staging buffer, whose content only the copies that follow in this frame read.
void sg_write_buffer_transient(sg_buffer buffer, const sg_range& data);

// ---- Images: two-dimensional, one level, one sample

struct sg_image_usage {
  bool color_attachment = false;
  bool immutable = false;
};

struct sg_image_data {
  sg_range mip_levels[SG_MAX_MIPMAPS]{};
};

struct sg_image_desc {
  sg_image_usage usage{};
  int width = 0;
  int height = 0;
  sg_pixel_format pixel_format{};
  sg_image_data data{};
  const char* label = nullptr;
};

struct sg_image_region {
  int x = 0, y = 0, width = 0, height = 0;
};

sg_image sg_make_image(const sg_image_desc& desc);
void sg_destroy_image(sg_image image);
sg_resource_state sg_query_image_state(sg_image image);

// Fills a region of the image from rows that lie `bytes_per_row` apart in the buffer.
void sg_copy_buffer_to_image(sg_buffer source, size_t source_offset, int bytes_per_row, sg_image destination,
                             const sg_image_region& region);

// ---- Samplers

enum sg_filter { _SG_FILTER_DEFAULT, SG_FILTER_NEAREST, SG_FILTER_LINEAR };
enum sg_wrap { _SG_WRAP_DEFAULT, SG_WRAP_REPEAT, SG_WRAP_CLAMP_TO_EDGE };

struct sg_sampler_desc {
  sg_filter min_filter{};
  sg_filter mag_filter{};
  sg_filter mipmap_filter{};
  sg_wrap wrap_u{};
  sg_wrap wrap_v{};
  const char* label = nullptr;
};

sg_sampler sg_make_sampler(const sg_sampler_desc& desc);
void sg_destroy_sampler(sg_sampler sampler);

// ---- Views: an image or a buffer in one of its roles

struct sg_image_view_desc {
  sg_image image{};
};
struct sg_buffer_view_desc {
  sg_buffer buffer{};
};

// Exactly one of the three is given.
struct sg_view_desc {
  sg_image_view_desc texture{};
  sg_buffer_view_desc storage_buffer{};
  sg_image_view_desc color_attachment{};
  const char* label = nullptr;
};

sg_view sg_make_view(const sg_view_desc& desc);
void sg_destroy_view(sg_view view);
sg_resource_state sg_query_view_state(sg_view view);

// ---- Shaders

enum sg_shader_stage {
  SG_SHADERSTAGE_NONE,
  SG_SHADERSTAGE_VERTEX,
  SG_SHADERSTAGE_FRAGMENT,
  SG_SHADERSTAGE_COMPUTE,
};

enum sg_uniform_type {
  SG_UNIFORMTYPE_INVALID,
  SG_UNIFORMTYPE_FLOAT,
  SG_UNIFORMTYPE_FLOAT2,
  SG_UNIFORMTYPE_FLOAT3,
  SG_UNIFORMTYPE_FLOAT4,
  SG_UNIFORMTYPE_INT,
};

enum sg_uniform_layout { _SG_UNIFORMLAYOUT_DEFAULT, SG_UNIFORMLAYOUT_NATIVE, SG_UNIFORMLAYOUT_STD140 };

struct sg_shader_function {
  const char* source = nullptr;
};

struct sg_glsl_shader_uniform {
  sg_uniform_type type{};
  const char* glsl_name = nullptr;
};

// The bytes given to `sg_apply_uniforms` are spread over plain uniforms of the shader, in this order. Members follow
// one another closely, or with the gaps of std140.
struct sg_shader_uniform_block {
  sg_shader_stage stage{};
  uint32_t size = 0;
  sg_uniform_layout layout{};
  sg_glsl_shader_uniform glsl_uniforms[SG_MAX_UNIFORMBLOCK_MEMBERS]{};
};

struct sg_shader_texture_view {
  sg_shader_stage stage{};
};

struct sg_shader_storage_buffer_view {
  sg_shader_stage stage{};
  bool readonly = false;
  uint8_t glsl_binding_n = 0;
};

struct sg_shader_view {
  sg_shader_texture_view texture{};
  sg_shader_storage_buffer_view storage_buffer{};
};

struct sg_shader_sampler {
  sg_shader_stage stage{};
};

struct sg_shader_texture_sampler_pair {
  sg_shader_stage stage{};
  uint8_t view_slot = 0;
  uint8_t sampler_slot = 0;
  const char* glsl_name = nullptr;
};

struct sg_shader_desc {
  sg_shader_function vertex_func{};
  sg_shader_function fragment_func{};
  sg_shader_function compute_func{};
  sg_shader_uniform_block uniform_blocks[SG_MAX_UNIFORMBLOCK_BINDSLOTS]{};
  sg_shader_view views[SG_MAX_VIEW_BINDSLOTS]{};
  sg_shader_sampler samplers[SG_MAX_SAMPLER_BINDSLOTS]{};
  sg_shader_texture_sampler_pair texture_sampler_pairs[SG_MAX_TEXTURE_SAMPLER_PAIRS]{};
  const char* label = nullptr;
};

sg_shader sg_make_shader(const sg_shader_desc& desc);
void sg_destroy_shader(sg_shader shader);

// ---- Pipelines: compute, or indexed triangles without culling

enum sg_vertex_format {
  SG_VERTEXFORMAT_INVALID,
  SG_VERTEXFORMAT_FLOAT2,
  SG_VERTEXFORMAT_FLOAT3,
  SG_VERTEXFORMAT_UBYTE4N,
};

enum sg_index_type { _SG_INDEXTYPE_DEFAULT, SG_INDEXTYPE_UINT16 };

enum sg_blend_factor {
  _SG_BLENDFACTOR_DEFAULT,  // ONE for the source, ZERO for the destination
  SG_BLENDFACTOR_ZERO,
  SG_BLENDFACTOR_ONE,
  SG_BLENDFACTOR_SRC_ALPHA,
  SG_BLENDFACTOR_ONE_MINUS_SRC_ALPHA,
};

struct sg_vertex_buffer_layout_state {
  int stride = 0;
};

struct sg_vertex_attr_state {
  int offset = 0;
  sg_vertex_format format{};
};

struct sg_vertex_layout_state {
  sg_vertex_buffer_layout_state buffers[SG_MAX_VERTEXBUFFER_BINDSLOTS]{};
  sg_vertex_attr_state attrs[SG_MAX_VERTEX_ATTRIBUTES]{};
};

struct sg_depth_state {
  sg_pixel_format pixel_format{};
};

struct sg_blend_state {
  bool enabled = false;
  sg_blend_factor src_factor_rgb{};
  sg_blend_factor dst_factor_rgb{};
  sg_blend_factor src_factor_alpha{};
  sg_blend_factor dst_factor_alpha{};
};

struct sg_color_target_state {
  sg_pixel_format pixel_format{};
  sg_blend_state blend{};
};

struct sg_pipeline_desc {
  bool compute = false;
  sg_shader shader{};
  sg_vertex_layout_state layout{};
  sg_depth_state depth{};
  sg_color_target_state colors[SG_MAX_COLOR_ATTACHMENTS]{};
  sg_index_type index_type{};
  const char* label = nullptr;
};

sg_pipeline sg_make_pipeline(const sg_pipeline_desc& desc);
void sg_destroy_pipeline(sg_pipeline pipeline);

// ---- Passes

enum sg_load_action { _SG_LOADACTION_DEFAULT, SG_LOADACTION_CLEAR, SG_LOADACTION_LOAD };

struct sg_color_attachment_action {
  sg_load_action load_action{};  // clears
  sg_color clear_value{};
};

struct sg_pass_action {
  sg_color_attachment_action colors[SG_MAX_COLOR_ATTACHMENTS]{};
};

struct sg_attachments {
  sg_view colors[SG_MAX_COLOR_ATTACHMENTS]{};
};

struct sg_pass {
  bool compute = false;
  sg_pass_action action{};
  sg_attachments attachments{};
  const char* label = nullptr;
};

struct sg_bindings {
  sg_buffer vertex_buffers[SG_MAX_VERTEXBUFFER_BINDSLOTS]{};
  int vertex_buffer_offsets[SG_MAX_VERTEXBUFFER_BINDSLOTS] = {};
  sg_buffer index_buffer{};
  int index_buffer_offset = 0;
  sg_view views[SG_MAX_VIEW_BINDSLOTS]{};
  sg_sampler samplers[SG_MAX_SAMPLER_BINDSLOTS]{};
};

// Passes run in order: a later one may sample what an earlier one drew.
void sg_begin_pass(const sg_pass& pass);
void sg_apply_viewport(int x, int y, int width, int height, bool origin_top_left);
void sg_apply_scissor_rect(int x, int y, int width, int height, bool origin_top_left);
void sg_apply_pipeline(sg_pipeline pipeline);
void sg_apply_bindings(const sg_bindings& bindings);
void sg_apply_uniforms(int slot, const sg_range& data);
void sg_draw(int base_element, int element_count, int instance_count);
void sg_dispatch(int groups_x, int groups_y, int groups_z);
void sg_end_pass();

// Ends the frame: hands everything recorded so far to the GPU.
void sg_commit();

// What was recorded since the last `sg_commit`.
struct sg_frame_stats {
  uint32_t num_passes = 0;
};
struct sg_stats {
  sg_frame_stats cur_frame{};
};

sg_stats sg_query_stats();

// ---- The OpenGL objects behind images and buffers, 0 where there is none

struct sg_gl_image_info {
  uint32_t tex[SG_NUM_INFLIGHT_FRAMES] = {};
  int active_slot = 0;
};

struct sg_gl_buffer_info {
  uint32_t buf[SG_NUM_INFLIGHT_FRAMES] = {};
  int active_slot = 0;
};

sg_gl_image_info sg_gl_query_image_info(sg_image image);
sg_gl_buffer_info sg_gl_query_buffer_info(sg_buffer buffer);

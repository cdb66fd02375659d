// The interface of sokol_imgui, as far as this program calls it: draws Dear ImGui through sokol_gfx.
//
// A frame: `simgui_new_frame`, the interface, `simgui_flush` outside of any pass, `simgui_draw` inside one.
#pragma once

#include <imgui.h>

#include "sokol_gfx.h"

struct simgui_desc_t {
  sg_pixel_format color_format = _SG_PIXELFORMAT_DEFAULT;
  sg_pixel_format depth_format = _SG_PIXELFORMAT_DEFAULT;
};

struct simgui_frame_desc_t {
  int width = 0;  // of the framebuffer
  int height = 0;
  double delta_time = 0;  // seconds
  float dpi_scale = 1;
};

// Serves the current ImGui context; makes one when there is none.
void simgui_setup(const simgui_desc_t& desc);

// Also destroys the ImGui context.
void simgui_shutdown();

// Begins an ImGui frame. Fonts that were added or rebuilt since the last one reach the GPU here.
void simgui_new_frame(const simgui_frame_desc_t& desc);

// Ends the ImGui frame and hands its geometry to the GPU.
void simgui_flush();

void simgui_draw();

// What `ImGui::Image` takes: the view in the low and the sampler in the high 32 bits.
ImTextureID simgui_imtextureid_with_sampler(sg_view view, sg_sampler sampler);

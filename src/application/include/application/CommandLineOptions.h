#pragma once

#include <optional>
#include <string>

#include "cgmath/Color.h"
#include "cgmath/Size.h"
#include "gui/UiCaptureOptions.h"
#include "util/Path.h"
#include "world/rendering/PostProcessing.h"
#include "world/rendering/RenderMethod.h"
#include "world/scene/Camera.h"
#include "world/scene/Environment.h"

namespace application {

// What a run without the host is to do. Inside the host nothing of it is set.
struct CommandLineOptions {
  std::optional<util::Path> import_scene;
  std::optional<util::Path> render_output;
  std::optional<util::Path> json_override;
  bool exit_after_render = false;
  bool hidden_window = false;
  bool dump_scene = false;
  bool disable_mcp = false;
  std::optional<cgmath::Size<int>> offscreen_size;  // the interface is drawn into memory, in place of a window
  std::optional<gui::UiCaptureOptions> ui_capture;  // takes pictures of the interface, without a window, and ends

  // Single settings, changed after the override document was applied.
  std::optional<float> camera_fov;
  std::optional<cgmath::Size<int>> camera_resolution;
  std::optional<world::ProjectionType> camera_projection;
  std::optional<int> render_spp;
  std::optional<world::RenderMethod> render_method;
  std::optional<int> render_max_diffuse_depth;
  std::optional<int> render_max_glossy_depth;
  std::optional<int> render_max_transmission_depth;
  std::optional<int> render_max_transparent_depth;
  std::optional<float> render_highlight_clamp;
  std::optional<world::EnvironmentType> env_type;
  std::optional<cgmath::RgbColor<float>> env_color;
  std::optional<std::string> env_hdri;
  std::optional<float> env_power;
  std::optional<bool> env_transparent;
  std::optional<float> env_sun_elevation;  // degrees
  std::optional<float> env_sun_rotation;   // degrees
  std::optional<bool> post_denoise;
  std::optional<float> post_exposure;
  std::optional<world::ToneMappingOperator> post_tonemapper;
  std::optional<bool> post_bloom;
};

}  // namespace application

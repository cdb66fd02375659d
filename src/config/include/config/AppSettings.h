#pragma once

#include <optional>
#include <set>
#include <string>

#include "config/PolyHaven.h"
#include "util/Path.h"

namespace config {

// All processors but two, which stay free for the host and the interface.
int GetDefaultNumberOfRenderThreads();

// What the user prefers in every scene.
struct AppSettings {
  bool enable_anonymous_usage_data = true;
  float desktop_scale_factor = 1.0f;
  std::string asset_author_name;
  int asset_thumbnail_size = 1000;  // 1000 small, 1001 medium, 1002 large
  PolyHavenSettings poly_haven;
  int number_of_render_threads = GetDefaultNumberOfRenderThreads();
  bool use_gpu_rendering = false;
  std::set<std::string> enabled_gpu_device_ids;
  int window_width = 1400;
  int window_height = 800;
  bool window_maximized = false;
  bool layout_show_scene_editor = true;
  bool layout_show_asset_manager = true;
  float layout_right_panel_ratio = 0.3f;   // of the window's width
  float layout_bottom_panel_ratio = 0.3f;  // of the window's height

  bool operator==(const AppSettings&) const = default;
};

// Nothing when the file can't be read; the log says why. With `allow_legacy`, the settings of an older version are
// taken when the file doesn't exist.
std::optional<AppSettings> LoadAppSettings(const util::Path& path, bool allow_legacy);

// Replaces in the file what differs from `known`, its content when this program last read or wrote it. Others may have
// changed more since, and that stays. Gives what the file then holds, or nothing, with a line in the log, when it can't
// be written and is as it was.
std::optional<AppSettings> SaveAppSettings(const util::Path& path, const AppSettings& settings,
                                           const AppSettings& known);

}  // namespace config

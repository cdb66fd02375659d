#include "config/AppSettings.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <cmath>
#include <exception>
#include <nlohmann/json.hpp>
#include <type_traits>

#include "LegacyAppSettings.h"
#include "config/AppGlobals.h"
#include "util/Files.h"
#include "util/JsonFields.h"

namespace config {

namespace {

// Calls `visit(key, field)` for every field that is stored.
template <typename Settings, typename Visitor>
void ForEachField(Settings& settings, Visitor visit) {
  visit("EnableAnonymousUsageData", settings.enable_anonymous_usage_data);
  visit("DesktopScaleFactor", settings.desktop_scale_factor);
  visit("NumberOfRenderThreads", settings.number_of_render_threads);
  visit("AssetAuthorName", settings.asset_author_name);
  visit("AssetThumbnailSize", settings.asset_thumbnail_size);
  visit("PolyHavenHdriResolution", settings.poly_haven.hdri_resolution);
  visit("PolyHavenHdriFileFormat", settings.poly_haven.hdri_file_format);
  visit("PolyHavenTextureResolution", settings.poly_haven.texture_resolution);
  visit("PolyHavenTextureFileFormat", settings.poly_haven.texture_file_format);
  visit("UseGpuRendering", settings.use_gpu_rendering);
  visit("EnabledGpuDeviceIds", settings.enabled_gpu_device_ids);
  visit("WindowWidth", settings.window_width);
  visit("WindowHeight", settings.window_height);
  visit("WindowMaximized", settings.window_maximized);
  visit("LayoutShowSceneEditor", settings.layout_show_scene_editor);
  visit("LayoutShowAssetManager", settings.layout_show_asset_manager);
  visit("LayoutRightPanelRatio", settings.layout_right_panel_ratio);
  visit("LayoutBottomPanelRatio", settings.layout_bottom_panel_ratio);
}

nlohmann::json ToJson(const AppSettings& settings) {
  nlohmann::json json = nlohmann::json::object();
  ForEachField(settings, [&](const char* key, const auto& field) {
    // JSON has no infinite number, and a null in its place would spoil the whole file for the next reader.
    if constexpr (std::is_same_v<decltype(field), const float&>) {
      if (!std::isfinite(field)) return;
    }
    json[key] = field;
  });
  return json;
}

}  // namespace

int GetDefaultNumberOfRenderThreads() { return std::max(AppGlobals::GetNumCpuCores(), 3) - 2; }

std::optional<AppSettings> LoadAppSettings(const util::Path& path, bool allow_legacy) {
  if (allow_legacy && !path.ExistsAsFile()) {
    const util::Path legacy_path = AppGlobals::GetLegacyAppSettingsFilePath();
    if (legacy_path.ExistsAsFile()) {
      spdlog::info("Loading legacy app settings from file: {}", legacy_path);
      return LoadLegacyAppSettings(legacy_path);
    }
  }

  const std::optional<std::string> text = util::ReadFile(path);
  if (!text) {
    spdlog::error("Failed to open settings file: {}", path);
    return std::nullopt;
  }
  if (text->empty()) {
    spdlog::error("Settings file is empty: {}", path);
    return std::nullopt;
  }

  try {
    AppSettings settings;
    const auto json = nlohmann::json::parse(*text);
    ForEachField(settings, [&](const char* key, auto& field) {
      if (const auto found = json.find(key); found != json.end()) util::ReadJson(*found, field);
    });
    return settings;
  } catch (const std::exception& error) {
    spdlog::error("Failed to load app settings (file {}): {}", path, error.what());
    return std::nullopt;
  }
}

bool SaveAppSettings(const util::Path& path, const AppSettings& settings) {
  std::string text;
  try {
    text = ToJson(settings).dump(4);
  } catch (const std::exception& error) {
    spdlog::error("Failed to save app settings (file {}): {}", path, error.what());
    return false;
  }

  try {
    util::WriteTextToFile(path, text);
  } catch (const std::exception& error) {
    spdlog::error(error.what());
    return false;
  }
  return true;
}

}  // namespace config

/*
 * Loads the user's settings from a JSON file and merges changes back into it. ForEachField ties
 * each key to its field, and both directions of the conversion run through it. Saving compares
 * three states: what the caller last knew, what it wants now and what the file holds. Only the
 * differences between the first two go into the third, which is then checked like a loaded file
 * and written.
 */
#include "config/AppSettings.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <cmath>
#include <exception>
#include <nlohmann/json.hpp>
#include <type_traits>
#include <utility>

#include "LegacyAppSettings.h"
#include "config/AppGlobals.h"
#include "util/Files.h"
#include "util/JsonFields.h"

namespace config {

namespace {

constexpr const char* kConsentKey = "EnableAnonymousUsageData";

// Calls `visit(key, field)` for every field that is stored.
template <typename Settings, typename Visitor>
void ForEachField(Settings& settings, Visitor visit) {
  // A field listed here is loaded, merged and saved without further code. The keys are the format
  // of the file: a renamed key no longer finds the value stored under the old one. Settings is
  // const when writing and mutable when reading.
  visit(kConsentKey, settings.enable_anonymous_usage_data);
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

// Each value that makes no sense costs only itself.
AppSettings FromJson(const nlohmann::json& json, const util::Path& path) {
  AppSettings settings;
  // What is there and no clear yes is no consent.
  settings.enable_anonymous_usage_data = !json.contains(kConsentKey);
  ForEachField(settings, [&]<class Field>(const char* key, Field& field) {
    const auto found = json.find(key);
    // A missing key keeps the value from above: the default, or true for consent.
    if (found == json.end()) return;
    try {
      // Reading into a separate value keeps a conversion that throws halfway from leaving the
      // field half changed, such as a set with only some of its ids.
      Field value;
      util::ReadJson(*found, value);
      field = std::move(value);
    } catch (const std::exception& error) {
      spdlog::error("Ignoring the setting \"{}\" (file {}): {}", key, path, error.what());
    }
  });

  const AppSettings defaults;
  // Width and height fall back separately: a stored size of 0 x 900 becomes 1400 x 900.
  if (settings.window_width <= 1) settings.window_width = defaults.window_width;
  if (settings.window_height <= 1) settings.window_height = defaults.window_height;
  return settings;
}

// Nothing when the file can't be read.
std::optional<nlohmann::json> ReadSettingsFile(const util::Path& path) {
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
    auto json = nlohmann::json::parse(*text);
    // Valid JSON of another kind, such as a list, counts as an object without keys, because the
    // callers look values up by key.
    return json.is_object() ? std::move(json) : nlohmann::json::object();
  } catch (const std::exception& error) {
    spdlog::error("Failed to load app settings (file {}): {}", path, error.what());
    return std::nullopt;
  }
}

// What the file holds now, for a program that found `known` in it some time ago.
nlohmann::json ReadCurrentSettings(const util::Path& path, const AppSettings& known) {
  // Without a file, `known` is the base, so the first save writes the fields the caller didn't
  // change as well.
  if (!path.Exists()) return ToJson(known);
  if (auto json = ReadSettingsFile(path)) return std::move(*json);
  // It may have held a refusal.
  nlohmann::json json = ToJson(known);
  // Consent then returns only if the user switches it from off to on in this very save. If it was
  // on in both `known` and the new settings, there is no difference to apply and the refusal
  // stays.
  json[kConsentKey] = false;
  return json;
}

}  // namespace

// The lower bound of 3 leaves at least one thread: 1, 2 or 3 processors give 1, and 16 give 14.
int GetDefaultNumberOfRenderThreads() { return std::max(AppGlobals::GetNumCpuCores(), 3) - 2; }

std::optional<AppSettings> LoadAppSettings(const util::Path& path, bool allow_legacy) {
  // Only an absent file leads to the legacy settings. One that is there but damaged ends in an
  // empty result below.
  if (allow_legacy && !path.ExistsAsFile()) {
    const util::Path legacy_path = AppGlobals::GetLegacyAppSettingsFilePath();
    if (legacy_path.ExistsAsFile()) {
      spdlog::info("Loading legacy app settings from file: {}", legacy_path);
      return LoadLegacyAppSettings(legacy_path);
    }
  }

  const auto json = ReadSettingsFile(path);
  return json ? std::optional(FromJson(*json, path)) : std::nullopt;
}

std::optional<AppSettings> SaveAppSettings(const util::Path& path, const AppSettings& settings,
                                           const AppSettings& known) {
  nlohmann::json json = ReadCurrentSettings(path, known);
  const nlohmann::json before = ToJson(known);
  const nlohmann::json after = ToJson(settings);
  for (const auto& [key, value] : after.items()) {
    // If `known` has a width of 1400 and another program has since stored 1600, an unchanged 1400
    // leaves the 1600 alone, while a new 1200 replaces it. A key missing from `before` compares as
    // null, so its new value is written.
    if (before.value(key, nlohmann::json()) != value) json[key] = value;
  }
  AppSettings merged = FromJson(json, path);
  // Puts the checked values back over those that FromJson refused, so file and result agree. Keys
  // that ForEachField doesn't list stay in the file.
  json.update(ToJson(merged));

  std::string text;
  try {
    // dump throws on text that isn't valid UTF-8, such as a damaged author name. This happens
    // before the file is touched.
    text = json.dump(4);
  } catch (const std::exception& error) {
    spdlog::error("Failed to save app settings (file {}): {}", path, error.what());
    return std::nullopt;
  }

  try {
    util::WriteTextToFile(path, text);
  } catch (const std::exception& error) {
    spdlog::error(error.what());
    return std::nullopt;
  }
  // This is the `known` for the caller's next save, as it includes what others changed.
  return merged;
}

}  // namespace config

/*
 * Turns an XML settings file into AppSettings, starting from the defaults and overwriting a field
 * for each VALUE element with a known name. LoadLegacyAppSettings walks the elements and hands
 * each name and text to ReadValue, which converts the text and stores it. A failed conversion
 * throws before its field is assigned, so a bad entry is logged and leaves the field as it was.
 */
#include "LegacyAppSettings.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <pugixml.hpp>
#include <stdexcept>
#include <string_view>
#include <system_error>

namespace config {

namespace {

// Independent of the locale, which the host may have set.
template <typename Number>
Number ToNumber(const std::string& text) {
  // from_chars doesn't skip white space itself. For blank text the search gives npos, which min
  // turns into the size: the range is empty and the parse fails.
  const auto begin = std::min(text.find_first_not_of(" \t\r\n"), text.size());
  Number number = 0;
  const auto result = std::from_chars(text.data() + begin, text.data() + text.size(), number);
  // For a float, from_chars also accepts "inf" and "nan".
  if (result.ec != std::errc() || !std::isfinite(static_cast<double>(number))) {
    throw std::runtime_error(fmt::format("'{}' is not a number", text));
  }
  return number;
}

// The set sorts the parts and drops duplicates: "2,0,2" gives "0" and "2".
std::set<std::string> SplitAtCommas(std::string_view text) {
  std::set<std::string> parts;
  for (std::size_t comma; (comma = text.find(',')) != std::string_view::npos; text.remove_prefix(comma + 1)) {
    parts.emplace(text.substr(0, comma));
  }
  parts.emplace(text);
  return parts;
}

// Names that match nothing are ignored.
void ReadValue(const std::string& name, const std::string& text, AppSettings& settings) {
  if (name == "NumberOfRenderThreads") settings.number_of_render_threads = ToNumber<int>(text);
  if (name == "PolyHavenHdriResolution") settings.poly_haven.hdri_resolution = text;
  if (name == "EnableAnonymousUsageData") settings.enable_anonymous_usage_data = text == "1";
  if (name == "UseGpuRendering") settings.use_gpu_rendering = text == "1";
  if (name == "AssetAuthorName") settings.asset_author_name = text;
  // "150" becomes 1.5.
  if (name == "DesktopScaleFactor") settings.desktop_scale_factor = ToNumber<float>(text) / 100;  // from per cent
  if (name == "EnabledGpuDeviceIds") settings.enabled_gpu_device_ids = SplitAtCommas(text);
}

}  // namespace

// Empty only when the file can't be loaded as XML. Without a PROPERTIES node the loop has nothing
// to visit and the defaults come back.
std::optional<AppSettings> LoadLegacyAppSettings(const util::Path& path) {
  pugi::xml_document document;
  if (!document.load_file(path.ToString().c_str())) {
    spdlog::error("Failed to load XML file: {}", path);
    return std::nullopt;
  }

  AppSettings settings;
  for (const auto& value : document.child("PROPERTIES").children("VALUE")) {
    const std::string name = value.attribute("name").value();
    try {
      ReadValue(name, value.attribute("val").value(), settings);
    } catch (const std::exception& error) {
      spdlog::error("Ignoring the setting \"{}\" (file {}): {}", name, path, error.what());
    }
  }
  return settings;
}

}  // namespace config

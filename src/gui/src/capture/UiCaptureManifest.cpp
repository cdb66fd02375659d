#include "capture/UiCaptureManifest.h"

#include <spdlog/spdlog.h>

#include <fstream>
#include <nlohmann/json.hpp>

#include "config/AppGlobals.h"

namespace gui {
namespace {

using nlohmann::json;

json ToJson(const UiCaptureManifestEntry& entry) {
  const UiCaptureTarget& target = entry.target;
  json asset_type;
  if (entry.asset_type) asset_type = entry.asset_type == asslib::AssetType::kHdri ? "hdri" : "material";
  // A frame in memory always has the size that was asked for.
  return {
      {"app_version", config::AppGlobals::GetVersionString()},
      {"filename", MakeUiCaptureFilename(target)},
      {"scenario", ToString(target.scenario)},
      {"scale", target.scale},
      {"width", target.size.width},
      {"height", target.size.height},
      {"requested_width", target.size.width},
      {"requested_height", target.size.height},
      {"selected_asset_type", asset_type},
      {"status", entry.warning ? "partial" : "ready"},
      {"warnings", entry.warning ? json::array({*entry.warning}) : json::array()},
  };
}

}  // namespace

bool WriteUiCaptureManifest(const util::Path& folder, const std::vector<UiCaptureManifestEntry>& entries) {
  json manifest{{"app_version", config::AppGlobals::GetVersionString()}, {"captures", json::array()}};
  for (const UiCaptureManifestEntry& entry : entries) manifest["captures"].push_back(ToJson(entry));

  const util::Path path = folder / "ui-capture.json";
  std::ofstream file(path.ToString(), std::ios::binary);
  if (!file) {
    spdlog::error("Failed to open UI capture manifest '{}'.", path);
    return false;
  }
  file << manifest.dump(2, ' ', false, json::error_handler_t::replace) << '\n' << std::flush;
  if (!file) spdlog::error("Failed to write UI capture manifest '{}'.", path);
  return file.good();
}

}  // namespace gui

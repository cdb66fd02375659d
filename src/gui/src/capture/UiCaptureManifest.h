#pragma once

#include <optional>
#include <string>
#include <vector>

#include "gui/UiCaptureOptions.h"

namespace gui {

struct UiCaptureManifestEntry {
  UiCaptureTarget target;
  std::optional<asslib::AssetType> asset_type;
  std::optional<std::string> warning;  // why it wasn't ready, if it wasn't
};

// Writes "ui-capture.json". False, with a line in the log, when that fails.
bool WriteUiCaptureManifest(const util::Path& folder, const std::vector<UiCaptureManifestEntry>& entries);

}  // namespace gui

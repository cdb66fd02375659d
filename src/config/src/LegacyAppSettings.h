#pragma once

#include <optional>

#include "config/AppSettings.h"

namespace config {

// Reads the XML file in which older versions kept the settings.
std::optional<AppSettings> LoadLegacyAppSettings(const util::Path& path);

}  // namespace config

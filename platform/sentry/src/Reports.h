#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "sentry.h"

namespace sentry {

// Reports that lie in the folder, the oldest first.
std::vector<std::filesystem::path> FindReports(const std::filesystem::path& folder);

std::filesystem::path GetAttachmentPath(const std::filesystem::path& report, std::size_t index);

void DeleteReport(const std::filesystem::path& report);

// Where and as whom reports are sent.
struct Address {
  std::string url, key;
};

// From "https://KEY@HOST/PROJECT"; an empty URL for anything else.
Address ParseDsn(const std::string& dsn);

// The body of the request that delivers a report.
std::string MakeEnvelope(const std::filesystem::path& report);

}  // namespace sentry

#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <string_view>

#include "util/Path.h"

namespace config {

// Whether the text is a random UUID (version 4) in lower case.
bool IsValidInstallationId(std::string_view text);

// A new random UUID (version 4) in lower case.
std::string GenerateSessionId();

// The id of this installation, kept in a file. Processes that start at once agree on one id.
class InstallationIdFile {
 public:
  explicit InstallationIdFile(util::Path path);

  // Never fails: an id that can't be kept in the file lasts as long as the process. Safe on any thread.
  std::string GetInstallationId();

 private:
  std::optional<std::string> Read() const;
  std::optional<std::string> ReadOrWrite(const std::string& candidate) const;

  util::Path path_;
  std::mutex mutex_;
  std::optional<std::string> cached_id_;
};

}  // namespace config

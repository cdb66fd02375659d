/*
 * Asks the file system about paths and converts them from text and to and from JSON, turning
 * backslashes into slashes on the way in.
 */
#include "util/Path.h"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <system_error>

namespace util {

bool Path::Exists() const {
  // With an error code the query returns false on failure instead of throwing.
  std::error_code error;
  return std::filesystem::exists(path_, error);
}

bool Path::ExistsAsFile() const {
  std::error_code error;
  return std::filesystem::is_regular_file(path_, error);
}

bool Path::ExistsAsDirectory() const {
  std::error_code error;
  return std::filesystem::is_directory(path_, error);
}

Path ToPath(const std::string& text) {
  std::string path = text;
  std::ranges::replace(path, '\\', '/');
  return path;
}

void to_json(nlohmann::json& json, const Path& path) { json = path.ToString(); }

void from_json(const nlohmann::json& json, Path& path) { path = ToPath(json.get<std::string>()); }

}  // namespace util

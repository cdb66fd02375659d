#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "util/Path.h"

// Work with files and folders. Failures show in the result; only ReplaceFile and WriteTextToFile throw.
namespace util {

// True also for a folder that exists already.
[[nodiscard]] bool CreateDirectories(const Path& path);
// Deletes a folder with all it holds; true also when there is nothing.
[[nodiscard]] bool DeleteDirectories(const Path& path);

// An empty file, unless there is a file already.
[[nodiscard]] bool CreateFile(const Path& path);
// A new empty file in the temporary folder that only the user can read, or an empty path. The suffix carries its dot.
[[nodiscard]] Path CreateTempFile(const std::string& prefix, const std::string& suffix);

// Copies one file, over an existing one as well. That one stays when copying fails.
[[nodiscard]] bool Copy(const Path& from, const Path& to);
[[nodiscard]] bool DeleteFile(const Path& path);

// The files whose names contain `name_part` (all when it is empty), in the order of the file system.
std::vector<Path> FindFiles(const Path& folder, const std::string& name_part, bool recursive);

// The whole content of a file; nothing when any of it can't be read.
[[nodiscard]] std::optional<std::string> ReadFile(const Path& path);

// Makes a new version of a file: `write` fills a file at the path it is given, which has the target's extension and
// takes the target's place afterwards. When anything fails, an exception says what, and the target is as it was.
void ReplaceFile(const Path& target, const std::function<void(const Path& path)>& write);

// Replaces the content of a file as a whole, or throws a std::runtime_error that names the file.
void WriteTextToFile(const Path& path, std::string_view text);

}  // namespace util

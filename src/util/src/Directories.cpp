#include "util/Directories.h"

#include <dlfcn.h>
#include <pwd.h>
#include <spdlog/spdlog.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <system_error>
#include <vector>

namespace util {

namespace {

Path GetHomeDirectory() {
  if (const char* home = std::getenv("HOME")) return home;

  std::vector<char> buffer(16'384);
  passwd entry;
  passwd* found = nullptr;
  if (getpwuid_r(getuid(), &entry, buffer.data(), buffer.size(), &found) == 0 && found && found->pw_dir) {
    spdlog::warn("HOME environment variable is not set, falling back to passwd entry: {}", found->pw_dir);
    return found->pw_dir;
  }
  spdlog::warn("HOME environment variable is not set and passwd lookup failed, falling back to /tmp");
  return "/tmp";
}

Path GetTempDirectory() {
  const char* variable = std::getenv("TMPDIR");
  const std::filesystem::path text = variable ? variable : "/tmp";
  std::error_code error;
  const auto canonical = std::filesystem::weakly_canonical(text, error);
  const auto& folder = error ? text : canonical;
  const bool ends_in_separator = !folder.has_filename() && folder.has_relative_path();
  return ends_in_separator ? folder.parent_path() : folder;
}

}  // namespace

Path GetSpecialDirectory(SpecialDirectoryType type) {
  const Path home = GetHomeDirectory();
  switch (type) {
    case SpecialDirectoryType::kAppData:
    case SpecialDirectoryType::kLocalAppData:
      return home / "Library/Application Support";
    case SpecialDirectoryType::kCommonAppData:
      return "/Library/Application Support";
    case SpecialDirectoryType::kDocuments:
      return home / "Documents";
    case SpecialDirectoryType::kDesktop:
      return home / "Desktop";
    case SpecialDirectoryType::kHome:
      return home;
    case SpecialDirectoryType::kTemp:
      return GetTempDirectory();
    case SpecialDirectoryType::kPrograms:
    case SpecialDirectoryType::kPrograms32:
      return "/Applications";
    case SpecialDirectoryType::kSystem:
      return "/System";
  }
  return {};
}

Path GetCurrentWorkingDirectory() {
  std::error_code error;
  Path path = std::filesystem::current_path(error);
  if (error) {
    spdlog::error("Failed to get the current working directory: {}", error.message());
    return {};
  }
  return path;
}

bool SetCurrentWorkingDirectory(const Path& path) {
  std::error_code error;
  std::filesystem::current_path(path, error);
  return !error;
}

}  // namespace util

namespace PlatformUtils {

std::optional<util::Path> GetModuleDirectory() {
  Dl_info info;
  if (dladdr(reinterpret_cast<const void*>(&GetModuleDirectory), &info) == 0 || !info.dli_fname) {
    const char* error = dlerror();
    spdlog::error("dladdr failed: {}", error ? error : "unknown error");
    return std::nullopt;
  }
  // A program that was found through PATH is known by its bare name.
  const std::filesystem::path name = info.dli_fname;
  std::error_code error;
  const auto file = std::filesystem::weakly_canonical(name.has_parent_path() ? name : "/proc/self/exe", error);
  return util::Path(error ? name : file).GetParent();
}

}  // namespace PlatformUtils

#pragma once

#include <optional>

#include "util/Path.h"

namespace util {

enum class SpecialDirectoryType {
  kAppData,
  kLocalAppData,
  kCommonAppData,
  kDocuments,
  kDesktop,
  kHome,
  kTemp,
  kPrograms,
  kPrograms32,
  kSystem,
};

// Where the user and the machine keep things of a kind. The folder need not exist.
Path GetSpecialDirectory(SpecialDirectoryType type);

// Empty, with a line in the log, when the folder is gone.
Path GetCurrentWorkingDirectory();
bool SetCurrentWorkingDirectory(const Path& path);

}  // namespace util

namespace PlatformUtils {

// The folder of the program or shared library that holds this code.
std::optional<util::Path> GetModuleDirectory();

}  // namespace PlatformUtils

/*
 * Makes up a unique name in a folder, clears old entries of the same kind there, and deletes what
 * is left under its own name at the end.
 */
#include "ScratchPath.h"

#include <fmt/format.h>

#include <chrono>
#include <filesystem>
#include <system_error>

#include "util/UUID.h"

namespace asslib {

namespace {

namespace fs = std::filesystem;

constexpr std::string_view kPrefix = ".lumentide_";

void DeleteLeftovers(const util::Path& folder, std::string_view extension) {
  // Younger entries may belong to a job that is still running, perhaps in another program.
  const auto yesterday = fs::file_time_type::clock::now() - std::chrono::hours(24);
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    const std::string name = entry->path().filename();
    if (!name.starts_with(kPrefix) || !name.ends_with(extension)) continue;
    // Another job may delete the entry meanwhile. A separate error code keeps that from ending the
    // loop.
    std::error_code gone;
    if (entry->last_write_time(gone) < yesterday && !gone) fs::remove_all(entry->path(), gone);
  }
}

}  // namespace

ScratchPath::ScratchPath(const util::Path& folder, std::string_view extension)
    : path_(folder / fmt::format("{}{}{}", kPrefix, util::UUID(), extension)) {
  DeleteLeftovers(folder, extension);
}

ScratchPath::~ScratchPath() {
  std::error_code ignored;
  fs::remove_all(path_, ignored);
}

}  // namespace asslib

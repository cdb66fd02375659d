#pragma once

#include <utility>
#include <vector>

#include "util/Path.h"

namespace util {

// Collects files and packs them into a new zip archive.
class ArchiveCreator {
 public:
  explicit ArchiveCreator(Path archive_path);

  // `name` is the path in the archive. A source that is no file is logged and left out.
  void AddFile(const Path& source, const Path& name);

  // False, with a line in the log, when the archive isn't complete. An older one is then still there.
  bool Pack();

 private:
  struct Entry {
    Path name;
    Path source;
  };

  Path archive_path_;
  std::vector<Entry> entries_;
};

}  // namespace util

#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "util/Path.h"

namespace util {

// Collects files and packs them into a new zip archive.
class ArchiveCreator {
 public:
  // Files that are compressed already are only stored.
  enum class Method { kCompress, kStore };

  explicit ArchiveCreator(Path archive_path, Method method = Method::kCompress);

  // `name` is the path in the archive. A source that is no file is logged and left out.
  void AddFile(const Path& source, const Path& name);

  // False, with a line in the log, when the archive isn't complete. An older one is then still there. `report` hears
  // what part is done, 0 to 1.
  bool Pack(const std::function<void(float done)>& report = {});

 private:
  struct Entry {
    Path name;
    Path source;
  };

  Path archive_path_;
  Method method_;
  std::vector<Entry> entries_;
};

}  // namespace util

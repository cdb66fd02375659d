#pragma once

#include <string_view>

#include "util/Path.h"

namespace asslib {

// A name of one's own in a folder that other jobs and other programs write to: a file or folder is made under it and
// renamed when it is complete. What still has the name at the end is deleted.
class ScratchPath {
 public:
  // The extension tells the kind of work. What a crash left of that kind more than a day ago is deleted here.
  ScratchPath(const util::Path& folder, std::string_view extension);
  ~ScratchPath();
  ScratchPath(const ScratchPath&) = delete;
  ScratchPath& operator=(const ScratchPath&) = delete;

  const util::Path& Get() const { return path_; }

 private:
  util::Path path_;
};

}  // namespace asslib

#pragma once

#include <filesystem>

namespace Log {

// A new file for the log of this process. Older ones are kept beside it, with a number behind their name. As long as
// their processes live they keep theirs, however often the program is started meanwhile.
class LogFile {
 public:
  // Throws a std::system_error when the file can't be made.
  explicit LogFile(const std::filesystem::path& path);
  ~LogFile();
  LogFile(const LogFile&) = delete;
  LogFile& operator=(const LogFile&) = delete;

  // Names the file for this process alone, wherever a later run has moved it.
  std::filesystem::path GetPath() const;

 private:
  int descriptor_ = -1;
};

}  // namespace Log

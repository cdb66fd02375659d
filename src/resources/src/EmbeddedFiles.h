#pragma once

#include <string_view>

// The files that are compiled into the program, as a read-only file system.
namespace lumentide_embedded {

// The bytes of a file, there for the whole run.
class File {
 public:
  File(const char* begin, const char* end) : begin_(begin), end_(end) {}
  const char* begin() const { return begin_; }
  const char* end() const { return end_; }

 private:
  const char* begin_;
  const char* end_;
};

// Paths have forward slashes and begin with "resources/"; slashes more than needed don't matter.
class FileSystem {
 public:
  bool exists(std::string_view path) const;
  // The file must exist.
  File open(std::string_view path) const;
};

FileSystem get_filesystem();

}  // namespace lumentide_embedded

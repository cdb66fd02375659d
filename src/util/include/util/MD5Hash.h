#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "util/Path.h"

namespace util {

// MD5 digests as 32 lower-case hexadecimal digits. They tell whether a download is complete, not who made it.
class MD5Hash {
 public:
  static std::string CalculateHash(const void* data, std::size_t size);
  static std::string CalculateHash(const std::vector<char>& data);
  static std::string CalculateHash(const std::string& data);

  // Empty when the file can't be read.
  static std::string CalculateFileHash(const Path& path);
};

}  // namespace util

#pragma once

#include <miniz.h>

#include <optional>
#include <string>
#include <vector>

#include "openskp/Bytes.h"

namespace openskp {

// The zip archive that follows the header of a file.
class ZipContainer {
 public:
  // Throws a SkpParseError when there is none. The bytes must outlive it.
  explicit ZipContainer(Bytes file);
  ~ZipContainer();
  ZipContainer(const ZipContainer&) = delete;
  ZipContainer& operator=(const ZipContainer&) = delete;

  // Without the folders.
  const std::vector<std::string>& entry_names() const { return entry_names_; }

  // Both whatever the case of the name.
  bool has_entry(const std::string& name);
  // Nothing for an entry that is missing or damaged; throws a SkpParseError for one that is too large to be true.
  std::optional<ByteBuffer> read_entry(const std::string& name);

 private:
  mz_zip_archive archive_ = {};
  std::vector<std::string> entry_names_;
  std::uint64_t bytes_left_;  // for all entries together
};

}  // namespace openskp

/*
 * Creates a uniquely named folder below the system's temporary directory and removes it with all
 * its contents on destruction.
 */
#pragma once

#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

// A folder for the files of one test, gone when it ends.
class TemporaryFolder {
 public:
  TemporaryFolder() {
    std::string name = (std::filesystem::temp_directory_path() / "lumentide-test-XXXXXX").string();
    // mkdtemp replaces the X's in place, so the name has to be a writable string.
    path_ = mkdtemp(name.data());
  }
  ~TemporaryFolder() {
    std::error_code error;
    // With an error code, a failed removal doesn't throw from the destructor.
    std::filesystem::remove_all(path_, error);
  }
  // A copy would delete the same folder.
  TemporaryFolder(const TemporaryFolder&) = delete;

  std::filesystem::path operator/(const std::filesystem::path& name) const { return path_ / name; }
  operator const std::filesystem::path&() const { return path_; }
  const std::filesystem::path& GetPath() const { return path_; }

  // Returns the path of the new file.
  std::string Write(const std::string& name, std::string_view content) const {
    const auto path = path_ / name;
    std::filesystem::create_directories(path.parent_path());
    std::ofstream(path, std::ios::binary) << content;
    return path.string();
  }

 private:
  std::filesystem::path path_;
};

/*
 * Gives a test a folder of its own under the system's temporary one, and removes it with all its
 * content at the end.
 */
#pragma once

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>

// A folder for the files of one test, gone when it ends.
class TemporaryFolder {
 public:
  TemporaryFolder() {
    std::string name = (std::filesystem::temp_directory_path() / "lumentide-importers-XXXXXX").string();
    // Replaces the X's in place with a unique ending, so the name must be writable.
    path_ = mkdtemp(name.data());
  }
  ~TemporaryFolder() { std::filesystem::remove_all(path_); }

  const std::filesystem::path& GetPath() const { return path_; }

  std::string Write(const std::string& name, const std::string& content) const {
    const auto path = path_ / name;
    // The name may lead into subfolders.
    std::filesystem::create_directories(path.parent_path());
    std::ofstream(path, std::ios::binary) << content;
    return path.string();
  }

 private:
  std::filesystem::path path_;
};

#pragma once

#include <cstdlib>
#include <optional>
#include <string>

#include "TemporaryFolder.h"

// The user's home, with all files of the program, is elsewhere while this lives: in an empty folder by default.
class HomeFolder {
 public:
  HomeFolder() : folder_(std::in_place) { Set(folder_->GetPath()); }
  explicit HomeFolder(const std::string& path) { Set(path); }
  ~HomeFolder() { Set(previous_); }

 private:
  static void Set(const std::string& path) { setenv("HOME", path.c_str(), 1); }

  std::string previous_ = std::getenv("HOME") ? std::getenv("HOME") : "";
  std::optional<TemporaryFolder> folder_;
};

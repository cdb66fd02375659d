#pragma once

#include <fmt/core.h>

#include <compare>
#include <cstddef>
#include <filesystem>
#include <functional>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <string_view>
#include <utility>

namespace util {

// A file-system path with forward slashes, kept as it was written and compared element by element, "." and ".."
// included. It passes for a std::filesystem::path wherever one is taken; questions to the file system never throw.
class Path {
 public:
  Path() = default;
  Path(std::filesystem::path path) : path_(std::move(path)) {}
  Path(std::string path) : path_(std::move(path)) {}
  Path(std::string_view path) : path_(path) {}
  Path(const char* path) : path_(path) {}

  operator const std::filesystem::path&() const { return path_; }
  const std::string& ToString() const { return path_.native(); }

  bool IsEmpty() const { return path_.empty(); }
  bool IsAbsolute() const { return path_.is_absolute(); }
  bool HasRootDirectory() const { return path_.has_root_directory(); }
  Path GetParent() const { return path_.parent_path(); }
  Path GetFileName() const { return path_.filename(); }
  Path GetStem() const { return path_.stem(); }
  // The last dot of the file name and what follows.
  Path GetExtension() const { return path_.extension(); }
  Path GetNormalized() const { return path_.lexically_normal(); }
  Path GetRelativeTo(const Path& base) const { return path_.lexically_relative(base.path_); }

  bool Exists() const;
  bool ExistsAsFile() const;
  bool ExistsAsDirectory() const;

  Path& operator/=(const Path& other) {
    path_ /= other.path_;
    return *this;
  }
  friend Path operator/(const Path& left, const Path& right) { return left.path_ / right.path_; }
  friend bool operator==(const Path& left, const Path& right) { return left.path_ == right.path_; }
  friend std::strong_ordering operator<=>(const Path& left, const Path& right) { return left.path_ <=> right.path_; }

 private:
  std::filesystem::path path_;
};

// A path from text of the outside world: every backslash becomes a slash.
Path ToPath(const std::string& text);

void to_json(nlohmann::json& json, const Path& path);
void from_json(const nlohmann::json& json, Path& path);

}  // namespace util

template <>
struct std::hash<util::Path> {
  std::size_t operator()(const util::Path& path) const noexcept { return std::filesystem::hash_value(path); }
};

template <>
struct fmt::formatter<util::Path> : fmt::formatter<std::string_view> {
  template <typename Context>
  auto format(const util::Path& path, Context& context) const {
    return fmt::formatter<std::string_view>::format(path.ToString(), context);
  }
};

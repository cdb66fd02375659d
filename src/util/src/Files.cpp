#include "util/Files.h"

#include <fcntl.h>
#include <spdlog/spdlog.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <random>
#include <stdexcept>
#include <system_error>
#include <utility>

#include "logging/Log.h"
#include "util/Directories.h"

namespace util {

namespace {

// Creates a file that didn't exist before, whoever else looks for a free name at the same time. Empty on failure.
Path CreateUniqueFile(const Path& folder, const std::string& prefix, const std::string& suffix, mode_t mode) {
  const auto time = std::chrono::system_clock::now().time_since_epoch();
  const auto seconds = std::chrono::duration_cast<std::chrono::seconds>(time);
  const auto milliseconds = std::chrono::duration_cast<std::chrono::milliseconds>(time - seconds);

  std::mt19937 engine(std::random_device("/dev/urandom")());
  std::uniform_int_distribution<int> number(1000, 9999);
  constexpr int kAttempts = 1000;
  for (int i = 0; i < kAttempts; ++i) {
    const Path path =
        folder / fmt::format("{}_{}_{}_{}{}", prefix, seconds.count(), milliseconds.count(), number(engine), suffix);
    const int descriptor = open(path.ToString().c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, mode);
    if (descriptor >= 0) {
      close(descriptor);
      return path;
    }
    if (errno != EEXIST) break;
  }
  return {};
}

template <typename Iterator>
void CollectFiles(const Path& folder, const std::string& name_part, std::vector<Path>& files) {
  std::error_code error;
  for (Iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    std::error_code ignored;
    if (!entry->is_regular_file(ignored)) continue;
    if (entry->path().filename().native().find(name_part) == std::string::npos) continue;
    files.push_back(entry->path());
  }
  if (error) spdlog::error("Failed to read directory: {}", folder);
}

// Right after the call that failed.
std::error_code GetLastError() { return {errno, std::generic_category()}; }

[[noreturn]] void ThrowOpenError(const Path& path) {
  throw std::system_error(GetLastError(), fmt::format("Failed to open file for writing: {}", path));
}

[[noreturn]] void ThrowWriteError(const Path& path, std::error_code cause) {
  throw std::system_error(cause, fmt::format("Failed to write to file: {}", path));
}

}  // namespace

bool CreateDirectories(const Path& path) {
  if (path.ExistsAsDirectory()) return true;
  std::error_code error;
  std::filesystem::create_directories(path, error);
  // The caller can say what for.
  if (error) Log::FileOnly()->error("Failed to create directories: {}", error.message());
  return !error;
}

bool DeleteDirectories(const Path& path) {
  std::error_code error;
  std::filesystem::remove_all(path, error);
  if (error) spdlog::error("Failed to delete directories: {}", error.message());
  return !error;
}

bool CreateFile(const Path& path) { return path.ExistsAsFile() || std::ofstream(path.ToString()).is_open(); }

Path CreateTempFile(const std::string& prefix, const std::string& suffix) {
  const Path folder = GetSpecialDirectory(SpecialDirectoryType::kTemp);
  if (folder.IsEmpty()) return {};
  return CreateUniqueFile(folder, prefix, suffix, S_IRUSR | S_IWUSR);
}

bool Copy(const Path& from, const Path& to) {
  if (!from.ExistsAsFile()) return false;
  try {
    ReplaceFile(to, [&](const Path& file) {
      std::filesystem::copy_file(from, file, std::filesystem::copy_options::overwrite_existing);
    });
    return true;
  } catch (const std::exception&) {
    return false;
  }
}

bool DeleteFile(const Path& path) {
  if (!path.ExistsAsFile()) return false;
  std::error_code error;
  return std::filesystem::remove(path, error);
}

std::vector<Path> FindFiles(const Path& folder, const std::string& name_part, bool recursive) {
  std::vector<Path> files;
  if (!folder.ExistsAsDirectory()) return files;
  if (recursive) {
    CollectFiles<std::filesystem::recursive_directory_iterator>(folder, name_part, files);
  } else {
    CollectFiles<std::filesystem::directory_iterator>(folder, name_part, files);
  }
  return files;
}

std::optional<std::string> ReadFile(const Path& path) {
  std::ifstream stream(path.ToString(), std::ios::binary);
  if (!stream) return std::nullopt;

  std::string content;
  std::array<char, 64 * 1024> chunk;
  while (stream) {
    stream.read(chunk.data(), chunk.size());
    content.append(chunk.data(), static_cast<std::size_t>(stream.gcount()));
  }
  return stream.bad() ? std::nullopt : std::optional(std::move(content));
}

void ReplaceFile(const Path& target, const std::function<void(const Path& path)>& write) {
  // A pipe or a device can't be replaced, only written to. A link stays, and what it names is replaced.
  const bool exists = target.Exists();
  if (exists && !target.ExistsAsFile()) return write(target);
  const Path file = exists ? Path(std::filesystem::canonical(target)) : target;

  // The folder alone decides whether a file can be replaced, so a write-protected one is respected here.
  const bool is_protected = exists && access(file.ToString().c_str(), W_OK) != 0;
  constexpr mode_t kUsualMode = 0666;  // less what the user masks
  const Path temporary =
      is_protected ? Path()
                   : CreateUniqueFile(file.GetParent(), ".lumentide", file.GetExtension().ToString(), kUsualMode);
  if (temporary.IsEmpty()) ThrowOpenError(target);

  try {
    write(temporary);
    std::error_code error;
    if (exists) std::filesystem::permissions(temporary, std::filesystem::status(file).permissions(), error);
    std::filesystem::rename(temporary, file, error);
    if (error) ThrowWriteError(target, error);
  } catch (...) {
    std::ignore = DeleteFile(temporary);  // the first failure is the one to tell
    throw;
  }
}

void WriteTextToFile(const Path& path, std::string_view text) {
  ReplaceFile(path, [&](const Path& file) {
    std::ofstream stream(file.ToString(), std::ios::binary);
    if (!stream) ThrowOpenError(path);
    stream.write(text.data(), static_cast<std::streamsize>(text.size()));
    stream.close();
    if (!stream) ThrowWriteError(path, GetLastError());
  });
}

}  // namespace util

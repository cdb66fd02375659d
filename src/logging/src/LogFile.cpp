/*
 * Makes one new log file per process and shifts the files of earlier runs to higher numbers. A
 * lock on the open descriptor marks a file as in use, and rotation reads these locks to decide
 * what may go. The descriptor follows its file through renames, so the path handed out goes
 * through it.
 */
#include "LogFile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <string>
#include <system_error>

namespace Log {
namespace {

namespace fs = std::filesystem;

constexpr int kOlderFiles = 3;

fs::path GetNumberedFile(const fs::path& file, int number) {
  return number == 0 ? file : fs::path(file.native() + "." + std::to_string(number));
}

bool Exists(const fs::path& file) {
  std::error_code ignored;
  return fs::exists(file, ignored);
}

// Whether a process that lives has locked it.
bool IsInUse(const fs::path& file) {
  const int descriptor = open(file.c_str(), O_RDONLY | O_CLOEXEC);
  if (descriptor < 0) return false;
  // A living owner holds a shared lock, so this exclusive one is refused at once. If it is
  // granted, the close below gives it back.
  const bool is_locked = flock(descriptor, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
  close(descriptor);
  return is_locked;
}

// Gives every file the next number, up to the oldest that may go.
void RotateFiles(const fs::path& file) {
  std::error_code ignored;
  int last = kOlderFiles;
  while (Exists(GetNumberedFile(file, last + 1))) ++last;
  for (; last > kOlderFiles && !IsInUse(GetNumberedFile(file, last)); --last) {
    fs::remove(GetNumberedFile(file, last), ignored);
  }

  // Gives up the highest number that isn't in use. With .3 in use and .2 not, .2 goes, .1 becomes
  // .2, the unnumbered file becomes .1 and .3 stays. With all three in use nothing is lost and .3
  // becomes .4.
  int free = last;
  while (free > 0 && IsInUse(GetNumberedFile(file, free))) --free;
  if (free == 0) free = last + 1;

  fs::remove(GetNumberedFile(file, free), ignored);
  for (int i = free; i > 0; --i) fs::rename(GetNumberedFile(file, i - 1), GetNumberedFile(file, i), ignored);
}

}  // namespace

LogFile::LogFile(const fs::path& path) {
  std::error_code ignored;
  fs::create_directories(path.parent_path(), ignored);

  // Another run may make its own file between the two steps.
  constexpr int kAttempts = 10;
  for (int i = 0; i < kAttempts && descriptor_ < 0; ++i) {
    RotateFiles(path);
    descriptor_ = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (descriptor_ < 0 && errno != EEXIST) break;
  }
  if (descriptor_ < 0) throw std::system_error(errno, std::generic_category(), path.native());
  flock(descriptor_, LOCK_SH);
}

LogFile::~LogFile() { close(descriptor_); }

fs::path LogFile::GetPath() const { return "/proc/self/fd/" + std::to_string(descriptor_); }

}  // namespace Log

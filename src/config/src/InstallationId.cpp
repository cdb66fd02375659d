/*
 * Creates random UUIDs and keeps one of them in a file as the id of the installation. The first
 * call looks for a valid id under a shared lock, and if there is none, ReadOrWrite takes an
 * exclusive lock, looks again and writes a candidate. Locks on the file settle races between
 * processes, and the mutex those between threads. If the file can't be used, the candidate serves
 * for this process alone.
 */
#include "config/InstallationId.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <spdlog/spdlog.h>
#include <sys/file.h>
#include <sys/random.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <cstdint>
#include <filesystem>
#include <iterator>
#include <stdexcept>
#include <system_error>
#include <utility>

#include "logging/Log.h"
#include "util/Text.h"

namespace config {

namespace {

// 32 hexadecimal digits and 4 hyphens.
constexpr std::size_t kIdLength = 36;
// In bytes. Leaves room for white space around an id; a larger file is taken as invalid without
// being read.
constexpr off_t kLargestFile = 128;

// Repeats a system call while signals interrupt it.
template <typename Call>
auto Uninterrupted(Call call) {
  // Takes a callable because the system call has to be made anew each time. Other errors go back
  // to the caller with errno untouched.
  auto result = call();
  while (result == -1 && errno == EINTR) result = call();
  return result;
}

// An open file with the lock that is held on it.
class LockedFile {
 public:
  // Takes over the descriptor, which must be open, and closes it at the end of its scope.
  explicit LockedFile(int descriptor) : descriptor_(descriptor) {}
  ~LockedFile() { close(descriptor_); }  // releases the lock as well
  // A copy would close the same descriptor a second time and drop the lock while the other object
  // still relies on it.
  LockedFile(const LockedFile&) = delete;
  LockedFile& operator=(const LockedFile&) = delete;

  bool Lock(int kind) {
    // Waits until the lock is free, since the callers pass no LOCK_NB.
    return Uninterrupted([&] { return flock(descriptor_, kind); }) == 0;
  }
  int GetDescriptor() const { return descriptor_; }

 private:
  int descriptor_;
};

// Reports the failure of the last system call. A picture needs no identity, so the user is spared it.
void LogError(fmt::format_string<const util::Path&, std::string> message, const util::Path& path) {
  // Reads errno here, so callers must report a failure before they make another call that could
  // change it.
  Log::FileOnly()->error(message, path, std::generic_category().message(errno));
}

// What a readable file holds. Without an id the content is invalid and may be replaced, whereas a
// missing Content means that reading failed and the file must be left alone.
struct Content {
  off_t size = 0;
  std::optional<std::string> id;
};

std::optional<Content> ReadContent(int descriptor, const util::Path& path) {
  struct stat status;
  if (fstat(descriptor, &status) != 0) {
    LogError("Failed to inspect the installation identity file '{}': {}", path);
    return std::nullopt;
  }
  if (status.st_size > kLargestFile) return Content{status.st_size, std::nullopt};

  std::string text(status.st_size, '\0');
  // pread may deliver less than asked, so the loop goes on from where the last call stopped.
  for (std::size_t done = 0; done < text.size();) {
    const auto count = Uninterrupted(
        [&] { return pread(descriptor, text.data() + done, text.size() - done, static_cast<off_t>(done)); });
    if (count < 0) {
      LogError("Failed to read the installation identity file '{}': {}", path);
      return std::nullopt;
    }
    // The file is shorter than fstat said. That counts as a failure and not as an invalid id, so
    // it isn't overwritten.
    if (count == 0) {
      spdlog::error("Failed to read the installation identity file '{}': unexpected end of file", path);
      return std::nullopt;
    }
    done += count;
  }

  const std::string_view id = util::Trim(text);
  if (!IsValidInstallationId(id)) return Content{status.st_size, std::nullopt};
  return Content{status.st_size, std::string(id)};
}

bool WriteContent(int descriptor, const std::string& id, const util::Path& path) {
  // Emptying the file first keeps the tail of longer old content from staying behind the 36 new
  // characters. If the process dies before the id is complete, the next start finds it invalid and
  // replaces it.
  if (Uninterrupted([&] { return ftruncate(descriptor, 0); }) != 0) {
    LogError("Failed to replace the installation identity file '{}': {}", path);
    return false;
  }
  for (std::size_t done = 0; done < id.size();) {
    const auto count =
        Uninterrupted([&] { return pwrite(descriptor, id.data() + done, id.size() - done, static_cast<off_t>(done)); });
    // A write of 0 bytes has to end the loop as well, or it would never finish.
    if (count <= 0) {
      LogError("Failed to write the installation identity file '{}': {}", path);
      return false;
    }
    done += count;
  }
  // The id counts as kept only once the system has flushed it to the device.
  if (Uninterrupted([&] { return fsync(descriptor); }) != 0) {
    LogError("Failed to flush the installation identity file '{}': {}", path);
    return false;
  }
  return true;
}

bool CreateFolder(const util::Path& folder) {
  // A bare file name has no parent and lies in the working directory, so there is nothing to
  // create.
  if (folder.IsEmpty()) return true;
  std::error_code error;
  std::filesystem::create_directories(folder, error);
  if (error)
    Log::FileOnly()->error("Failed to create the installation identity directory '{}': {}", folder, error.message());
  return !error;
}

}  // namespace

bool IsValidInstallationId(std::string_view text) {
  if (text.size() != kIdLength) return false;
  for (std::size_t i = 0; i < text.size(); ++i) {
    // Each position has its own set of characters, as in 00000000-0000-4000-8000-000000000000,
    // where the 4 is at index 14 and the last 8 at index 19. Upper case is refused.
    std::string_view allowed = "0123456789abcdef";
    if (i == 8 || i == 13 || i == 18 || i == 23) allowed = "-";
    if (i == 14) allowed = "4";     // version
    if (i == 19) allowed = "89ab";  // variant
    if (allowed.find(text[i]) == std::string_view::npos) return false;
  }
  return true;
}

std::string GenerateSessionId() {
  std::array<std::uint8_t, 16> bytes;
  if (Uninterrupted([&] { return getrandom(bytes.data(), bytes.size(), 0); }) != std::ssize(bytes)) {
    constexpr const char* kMessage = "The platform UUID API returned an invalid UUIDv4";
    spdlog::error(kMessage);
    throw std::runtime_error(kMessage);
  }
  // The upper four bits become 4 and the lower four stay random: 0xab turns into 0x4b.
  bytes[6] = 0x40 | (bytes[6] & 0x0f);  // version
  // The top two bits become 10, so the first digit is 8, 9, a or b: 0xff turns into 0xbf.
  bytes[8] = 0x80 | (bytes[8] & 0x3f);  // variant

  std::string id;
  for (std::size_t i = 0; i < bytes.size(); ++i) {
    // Four bytes make 8 digits, so the first hyphen lands at index 8 and the others at 13, 18 and
    // 23, where IsValidInstallationId expects them.
    if (i == 4 || i == 6 || i == 8 || i == 10) id += '-';
    id += fmt::format("{:02x}", bytes[i]);
  }
  return id;
}

InstallationIdFile::InstallationIdFile(util::Path path) : path_(std::move(path)) {}

std::string InstallationIdFile::GetInstallationId() {
  // Held during the work on the file too, so threads that arrive meanwhile wait and then get the
  // cached id.
  const std::lock_guard lock(mutex_);
  if (cached_id_) return *cached_id_;

  const std::string candidate = GenerateSessionId();
  if (CreateFolder(path_.GetParent())) {
    // An existing id needs only the right to read, and the shared lock lets several processes read
    // at once.
    cached_id_ = Read();
    if (!cached_id_) cached_id_ = ReadOrWrite(candidate);
  }
  if (!cached_id_) {
    // Caching the candidate keeps the id the same for the rest of the process; the file isn't
    // tried again.
    cached_id_ = candidate;
    Log::FileOnly()->error("Using a process-local installation ID because '{}' could not be persisted", path_);
  }
  spdlog::info("Installation ID: {}", *cached_id_);
  return *cached_id_;
}

std::optional<std::string> InstallationIdFile::Read() const {
  const int descriptor = open(path_.ToString().c_str(), O_RDONLY | O_CLOEXEC);
  if (descriptor < 0) {
    // A missing file is normal at the first start and isn't logged.
    if (errno != ENOENT) LogError("Failed to open the installation identity file for reading '{}': {}", path_);
    return std::nullopt;
  }
  LockedFile file(descriptor);
  if (!file.Lock(LOCK_SH)) {
    LogError("Failed to lock the installation identity file for reading '{}': {}", path_);
    return std::nullopt;
  }
  const auto content = ReadContent(file.GetDescriptor(), path_);
  return content ? content->id : std::nullopt;
}

std::optional<std::string> InstallationIdFile::ReadOrWrite(const std::string& candidate) const {
  const char* path = path_.ToString().c_str();
  // O_EXCL makes exactly one process the creator; the others get EEXIST and open the file that is
  // there. Only its owner may read and write it.
  int descriptor = open(path, O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR);
  const bool is_new = descriptor >= 0;
  if (!is_new) {
    if (errno != EEXIST) {
      LogError("Failed to create the installation identity file '{}': {}", path_);
      return std::nullopt;
    }
    descriptor = open(path, O_RDWR | O_CLOEXEC);
    if (descriptor < 0) {
      LogError("Failed to open the installation identity file '{}': {}", path_);
      return std::nullopt;
    }
  }
  LockedFile file(descriptor);
  if (!file.Lock(LOCK_EX)) {
    LogError("Failed to lock the installation identity file '{}': {}", path_);
    return std::nullopt;
  }

  // Another process may have written its id before this one got the lock.
  const auto content = ReadContent(file.GetDescriptor(), path_);
  // Nothing is written if the content couldn't be read. An id found here wins over the candidate:
  // if this process creates the file but another gets the lock first, both end up with the other's
  // id.
  if (!content || content->id) return content ? content->id : std::nullopt;

  // A file just created and still empty is the normal case and needs no warning.
  if (!is_new || content->size > 0) spdlog::warn("Replacing an invalid installation identity file: {}", path_);
  if (!WriteContent(file.GetDescriptor(), candidate, path_)) return std::nullopt;
  return candidate;
}

}  // namespace config

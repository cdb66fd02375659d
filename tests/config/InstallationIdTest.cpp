/*
 * Checks how an installation id is made, validated, stored in a file and read again. An
 * InstallationIdFile returns the valid id that its file holds, or else makes a new one and tries
 * to write it there. Most tests use a fresh object for the second read, so that the answer has to
 * come from the file and not from memory.
 */
#include "config/InstallationId.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <set>

#include "TemporaryFolder.h"
#include "util/Files.h"

using config::InstallationIdFile;

namespace {

constexpr const char* kId = "0a1b2c3d-4e5f-4a6b-8c7d-0123456789ab";

}  // namespace

TEST(InstallationId, IsARandomUuidInLowerCase) {
  EXPECT_TRUE(config::IsValidInstallationId(config::GenerateSessionId()));
  EXPECT_TRUE(config::IsValidInstallationId(kId));
  // Apart from the empty text, each differs from kId in one respect: an upper-case letter, version
  // 1 instead of 4, a variant digit c instead of 8, a missing last digit, and a 0 in place of a
  // hyphen.
  for (const char* text : {"", "0A1b2c3d-4e5f-4a6b-8c7d-0123456789ab", "0a1b2c3d-4e5f-1a6b-8c7d-0123456789ab",
                           "0a1b2c3d-4e5f-4a6b-cc7d-0123456789ab", "0a1b2c3d-4e5f-4a6b-8c7d-0123456789a",
                           "0a1b2c3d04e5f-4a6b-8c7d-0123456789ab"}) {
    EXPECT_FALSE(config::IsValidInstallationId(text)) << text;
  }
}

TEST(InstallationId, IsKeptInAPrivateFile) {
  const TemporaryFolder folder;
  // The folder data doesn't exist yet, so it has to be created along with the file.
  const util::Path path = folder / "data" / "installation_id";

  const std::string id = InstallationIdFile(path).GetInstallationId();

  EXPECT_EQ(util::ReadFile(path), id);
  EXPECT_EQ(InstallationIdFile(path).GetInstallationId(), id);
  struct stat status;
  stat(path.ToString().c_str(), &status);
  EXPECT_EQ(status.st_mode & 0777, 0600u);
}

TEST(InstallationId, IsReadWithSpaceAroundIt) {
  const TemporaryFolder folder;
  const std::string text = fmt::format(" {}\r\n", kId);
  util::WriteTextToFile(folder / "id", text);

  EXPECT_EQ(InstallationIdFile(folder / "id").GetInstallationId(), kId);
  EXPECT_EQ(util::ReadFile(folder / "id"), text);
}

TEST(InstallationId, ReplacesAFileThatHoldsNone) {
  const TemporaryFolder folder;
  // The last text is a valid id padded with spaces to 129 characters: spaces around an id are
  // accepted, but not at this length.
  for (const std::string& text : {std::string(), std::string("nonsense"), fmt::format("{:129}", kId)}) {
    util::WriteTextToFile(folder / "id", text);

    const std::string id = InstallationIdFile(folder / "id").GetInstallationId();

    EXPECT_TRUE(config::IsValidInstallationId(id));
    EXPECT_EQ(util::ReadFile(folder / "id"), id);
  }
}

TEST(InstallationId, LastsForTheProcessWhenItCannotBeKept) {
  const TemporaryFolder folder;
  EXPECT_TRUE(util::CreateFile(folder / "file"));
  // The parent of this path is a plain file, so nothing can be stored; the same object must then
  // repeat its id.
  InstallationIdFile file(folder / "file" / "id");

  const std::string id = file.GetInstallationId();

  EXPECT_TRUE(config::IsValidInstallationId(id));
  EXPECT_EQ(file.GetInstallationId(), id);
}

TEST(InstallationId, IsAgreedBetweenProcessesThatStartAtOnce) {
  const TemporaryFolder folder;
  constexpr int kProcesses = 16;
  for (int i = 0; i < kProcesses; ++i) {
    if (fork() == 0) {
      const std::string id = InstallationIdFile(folder / "id").GetInstallationId();
      util::WriteTextToFile(folder / ("seen" + std::to_string(i)), id);
      // Leaves without running destructors or exit handlers, which belong to the parent's test
      // run.
      _exit(0);
    }
  }
  for (int i = 0; i < kProcesses; ++i) wait(nullptr);

  std::multiset<std::string> seen;
  for (const auto& path : util::FindFiles(folder.GetPath(), "seen", false)) seen.insert(util::ReadFile(path).value());
  // All 16 processes must have seen the very id that ended up in the file.
  EXPECT_EQ(seen.count(util::ReadFile(folder / "id").value()), kProcesses);
}

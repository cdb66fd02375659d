/*
 * Exercises the file helpers on a real file system: paths from outside, special directories,
 * temporary files, searching, copying and replacing. Tests that touch files work in a folder of
 * their own, and those that depend on an environment variable change it through a guard that puts
 * it back. Failures are provoked with missing folders, a callback that throws and /dev/full.
 */
#include "util/Files.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <fstream>

#include "TemporaryFolder.h"
#include "util/Directories.h"

namespace {

mode_t ModeOf(const util::Path& path) {
  struct stat status;
  stat(path.ToString().c_str(), &status);
  // Keeps the permission bits and drops the file type, which st_mode holds as well.
  return status.st_mode & 0777;
}

// Sets an environment variable, or unsets it, until the end of the test.
class Environment {
 public:
  Environment(const char* name, const char* value) : name_(name) {
    // Copied, because the pointer from getenv may not outlive the change that follows.
    if (const char* old = std::getenv(name)) old_ = old;
    Set(value);
  }
  // A variable that wasn't set before is unset again rather than left empty.
  ~Environment() { Set(old_ ? old_->c_str() : nullptr); }

 private:
  void Set(const char* value) { value ? setenv(name_, value, 1) : unsetenv(name_); }

  // Only the pointer is kept, so the name has to outlive this object. The tests pass literals.
  const char* name_;
  std::optional<std::string> old_;
};

}  // namespace

TEST(Path, ComesFromOutsideWithAnySeparators) {
  EXPECT_EQ(util::ToPath("a\\b/c"), "a/b/c");
  EXPECT_EQ(nlohmann::json("C:\\tex\\wood.png").get<util::Path>(), "C:/tex/wood.png");
  // Writing a path to JSON doesn't normalize it: the dot stays.
  EXPECT_EQ(nlohmann::json(util::Path("a/./b")), "a/./b");
}

TEST(Directories, LieBelowTheHomeFolder) {
  const Environment home("HOME", "/home/somebody");

  EXPECT_EQ(util::GetSpecialDirectory(util::SpecialDirectoryType::kAppData),
            "/home/somebody/Library/Application Support");
  EXPECT_EQ(util::GetSpecialDirectory(util::SpecialDirectoryType::kDocuments), "/home/somebody/Documents");
}

TEST(Directories, TakeTheTemporaryFolderWithoutItsLastSlash) {
  const TemporaryFolder folder;
  // The folder has to exist before TMPDIR points to it. The text may be a temporary, as setenv
  // copies it.
  const Environment variable("TMPDIR", (folder.GetPath().string() + "/").c_str());

  EXPECT_EQ(util::GetSpecialDirectory(util::SpecialDirectoryType::kTemp), util::Path(folder.GetPath()));
}

TEST(Files, TemporaryOnesAreNewAndPrivate) {
  const util::Path first = util::CreateTempFile("preview", ".png");
  const util::Path second = util::CreateTempFile("preview", ".png");

  EXPECT_NE(first, second);
  // The prefix is followed by two numbers and a third one from 1000 to 9999, then the extension.
  EXPECT_THAT(first.GetFileName().ToString(), testing::MatchesRegex("preview_[0-9]+_[0-9]+_[1-9][0-9][0-9][0-9].png"));
  EXPECT_EQ(ModeOf(first), 0600u);
  EXPECT_TRUE(util::DeleteFile(first));
  EXPECT_TRUE(util::DeleteFile(second));
}

TEST(Files, AreFoundByAPartOfTheirName) {
  const TemporaryFolder folder;
  EXPECT_TRUE(util::CreateDirectories(folder / "sub"));
  for (const char* name : {"a.zip", "b.zip.bak", "c.png", "sub/d.zip"}) ASSERT_TRUE(util::CreateFile(folder / name));

  using testing::UnorderedElementsAre;
  // The text may stand anywhere in the name, so b.zip.bak counts. Without recursion sub/d.zip
  // doesn't.
  EXPECT_THAT(util::FindFiles(folder.GetPath(), ".zip", false),
              UnorderedElementsAre(folder / "a.zip", folder / "b.zip.bak"));
  // An empty text matches every name. The folder sub itself isn't among the four.
  EXPECT_THAT(util::FindFiles(folder.GetPath(), "", true).size(), 4);
  EXPECT_THAT(util::FindFiles(folder / "a.zip", "", true), testing::IsEmpty());
}

TEST(Files, AreCopiedOverOthersButFoldersAreNot) {
  const TemporaryFolder folder;
  util::WriteTextToFile(folder / "from", "new");
  // Longer than its replacement: a copy that didn't truncate would leave "new and longer".
  util::WriteTextToFile(folder / "to", "old and longer");

  EXPECT_TRUE(util::Copy(folder / "from", folder / "to"));
  EXPECT_EQ(util::ReadFile(folder / "to"), "new");
  EXPECT_FALSE(util::Copy(folder.GetPath(), folder / "copy"));
  EXPECT_FALSE(util::DeleteFile(folder.GetPath()));
}

TEST(ReplaceFile, KeepsTheOldFileWhenTheNewOneFails) {
  const TemporaryFolder folder;
  const util::Path file = folder / "settings.json";
  util::WriteTextToFile(file, "old");

  // Fails halfway: something is already written to the given path when it throws.
  const auto write = [](const util::Path& path) {
    std::ofstream(path.ToString()) << "half";
    throw std::runtime_error("disk full");
  };

  EXPECT_THROW(util::ReplaceFile(file, write), std::runtime_error);
  EXPECT_EQ(util::ReadFile(file), "old");
  // The half-written file must be gone too, so the old one is all that the folder holds.
  EXPECT_THAT(util::FindFiles(folder.GetPath(), "", true), testing::ElementsAre(file));
}

TEST(ReplaceFile, KeepsPermissionsAndLinks) {
  const TemporaryFolder folder;
  util::WriteTextToFile(folder / "file", "old");
  // Set explicitly, so that the expected mode doesn't depend on the umask.
  chmod((folder / "file").c_str(), 0640);
  // The target is relative to the folder of the link.
  std::filesystem::create_symlink("file", folder / "link");

  // Writing through the link has to change the file behind it. Replacing the link itself would
  // leave "old" in the file.
  util::WriteTextToFile(folder / "link", "new");

  EXPECT_EQ(util::ReadFile(folder / "file"), "new");
  EXPECT_EQ(ModeOf(folder / "file"), 0640u);
  EXPECT_TRUE(std::filesystem::is_symlink(folder / "link"));
}

TEST(WriteTextToFile, NamesTheFileThatItCannotWrite) {
  const TemporaryFolder folder;
  const util::Path in_missing_folder = folder / "missing" / "file";

  EXPECT_THAT([&] { util::WriteTextToFile(in_missing_folder, "text"); },
              testing::ThrowsMessage<std::runtime_error>(
                  "Failed to open file for writing: " + in_missing_folder.ToString() + ": No such file or directory"));
  // /dev/full can be opened but refuses every write, which tells the second message from the
  // first.
  EXPECT_THAT(
      [] { util::WriteTextToFile("/dev/full", "text"); },
      testing::ThrowsMessage<std::runtime_error>("Failed to write to file: /dev/full: No space left on device"));
}

/*
 * Packs small files into a zip archive in a temporary folder, unpacks it with the zip library and
 * compares the names inside. Sources are looked at when they are added and again while packing, so
 * the tests cover both a file that was never there and one that vanishes in between.
 */
#include "util/ArchiveCreator.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <zip.h>

#include <algorithm>

#include "TemporaryFolder.h"
#include "util/Files.h"

namespace {

// Returns paths relative to the folder. A failed extraction gives an empty list, which then fails
// the caller's comparison.
std::vector<util::Path> Extract(const util::Path& archive, const util::Path& folder) {
  EXPECT_TRUE(util::CreateDirectories(folder));
  if (zip_extract(archive.ToString().c_str(), folder.ToString().c_str(), nullptr, nullptr) != 0) return {};
  auto files = util::FindFiles(folder, "", true);
  for (auto& file : files) file = file.GetRelativeTo(folder);
  return files;
}

}  // namespace

TEST(ArchiveCreator, PacksTheFilesThatExist) {
  const TemporaryFolder folder;
  util::WriteTextToFile(folder / "source", "text");
  util::ArchiveCreator archive(folder / "a.zip");

  archive.AddFile(folder / "source", "x.txt");
  // Neither a missing source nor a folder gets an entry, and neither makes Pack fail.
  archive.AddFile(folder / "missing", "missing.txt");
  archive.AddFile(folder.GetPath(), "folder");
  archive.AddFile(folder / "source", "sub/y.txt");

  EXPECT_TRUE(archive.Pack());
  EXPECT_THAT(Extract(folder / "a.zip", folder / "out"), testing::UnorderedElementsAre("x.txt", "sub/y.txt"));
}

TEST(ArchiveCreator, KeepsTheOldArchiveWhenASourceVanishes) {
  const TemporaryFolder folder;
  util::WriteTextToFile(folder / "source", "text");
  util::ArchiveCreator archive(folder / "a.zip");
  archive.AddFile(folder / "source", "x.txt");
  ASSERT_TRUE(archive.Pack());

  archive.AddFile(folder / "source", "y.txt");
  // The file was there when y.txt was added, so only the second Pack can notice the loss. The
  // archive of the first must survive it.
  EXPECT_TRUE(util::DeleteFile(folder / "source"));

  EXPECT_FALSE(archive.Pack());
  EXPECT_THAT(Extract(folder / "a.zip", folder / "out"), testing::ElementsAre("x.txt"));
  EXPECT_FALSE(util::ArchiveCreator(folder / "missing" / "a.zip").Pack());
  EXPECT_FALSE(util::ArchiveCreator("/dev/full").Pack());
}

TEST(ArchiveCreator, TellsItsProgress) {
  const TemporaryFolder folder;
  util::WriteTextToFile(folder / "source", std::string(1'000'000, 'x'));
  util::ArchiveCreator archive(folder / "a.zip");
  for (const char* name : {"a", "b"}) archive.AddFile(folder / "source", name);

  std::vector<float> parts;
  EXPECT_TRUE(archive.Pack([&](float done) { parts.push_back(done); }));
  // With two sources of equal size, a first report below 0.5 shows that progress is told within a
  // file, not just after each.
  EXPECT_TRUE(std::ranges::is_sorted(parts) && parts.front() < 0.5f && parts.back() == 1);
}

/*
 * Checks the MD5 and Base64 helpers against fixed pairs of input and output, and MD5 of a file
 * against that of the same text in memory.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "TemporaryFolder.h"
#include "util/Base64.h"
#include "util/Files.h"
#include "util/MD5Hash.h"

TEST(MD5Hash, GivesThePublishedDigests) {
  EXPECT_EQ(util::MD5Hash::CalculateHash(std::string()), "d41d8cd98f00b204e9800998ecf8427e");
  EXPECT_EQ(util::MD5Hash::CalculateHash(std::string("message digest")), "f96b697d7cb7938d525a2f31aaf161d0");
}

TEST(MD5Hash, ReadsFilesOfAnySize) {
  const TemporaryFolder folder;
  const std::string text(20'000, 'x');
  util::WriteTextToFile(folder / "file", text);

  EXPECT_EQ(util::MD5Hash::CalculateFileHash(folder / "file"), util::MD5Hash::CalculateHash(text));
  // What can't be read as a file gives an empty string and doesn't throw.
  EXPECT_EQ(util::MD5Hash::CalculateFileHash(folder / "missing"), "");
  EXPECT_EQ(util::MD5Hash::CalculateFileHash(folder.GetPath()), "");
}

TEST(Base64, EncodesWithPadding) {
  // The last case needs its explicit length, as a plain literal would end at the zero byte. Its
  // text holds both / and +.
  const std::pair<std::string, std::string> cases[] = {
      {"", ""},        {"f", "Zg=="},        {"fo", "Zm8="},
      {"foo", "Zm9v"}, {"foob", "Zm9vYg=="}, {std::string("\xff\0\xfe", 3), "/wD+"},
  };
  for (const auto& [bytes, text] : cases) {
    EXPECT_EQ(util::ToBase64(bytes), text);
    EXPECT_EQ(util::FromBase64(text), std::vector<std::uint8_t>(bytes.begin(), bytes.end()));
  }
}

TEST(Base64, IsReadLeniently) {
  const std::vector<std::uint8_t> foob = {'f', 'o', 'o', 'b'};
  // Missing, surplus and misplaced padding is skipped, as are line breaks and spaces.
  for (const char* text : {"Zm9vYg", "Zm9v\r\n Yg====", "Zm=9vYg"}) EXPECT_EQ(util::FromBase64(text), foob) << text;
  // A minus isn't skipped but counts as A, which is zero.
  EXPECT_EQ(util::FromBase64("--8="), util::FromBase64("AA8="));
}

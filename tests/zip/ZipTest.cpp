/*
 * Checks writing and reading of ZIP archives, through the zip functions and for archives in memory
 * through miniz. Pack writes an archive into a temporary folder and Extract unpacks it into the
 * subfolder "out". Many tests change the bytes of the archive between the two, to see that a
 * damaged, cut or misleading one is refused and, where that matters, that "out" stays empty.
 */
#include "zip.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>

#include "TemporaryFolder.h"
#include "miniz.h"

namespace fs = std::filesystem;

namespace {

std::string Read(const fs::path& path) {
  std::ifstream stream(path, std::ios::binary);
  return std::string(std::istreambuf_iterator<char>(stream), {});
}

class ZipTest : public testing::Test {
 protected:
  // The folder must exist even when nothing is extracted, because tests ask whether it is empty.
  void SetUp() override { fs::create_directories(folder_ / "out"); }

  zip_t* Create(const fs::path& archive) {
    int error = 0;
    return zip_openwitherror(archive.c_str(), level_, 'w', &error);
  }

  // Writes an archive with these entries, all of the same content.
  void Pack(const std::vector<std::string>& names, const std::string& content) {
    zip_t* zip = Create(archive_);
    // A failed ASSERT leaves just this function, and the calling test goes on.
    ASSERT_TRUE(zip);
    for (const std::string& name : names) {
      ASSERT_EQ(zip_entry_open(zip, name.c_str()), 0);
      ASSERT_EQ(zip_entry_write(zip, content.data(), content.size()), 0);
      ASSERT_EQ(zip_entry_close(zip), 0);
    }
    ASSERT_EQ(zip_close(zip), 0);
  }

  int Extract() { return zip_extract(archive_.c_str(), (folder_ / "out").c_str(), nullptr, nullptr); }

  TemporaryFolder folder_;
  fs::path archive_ = folder_ / "archive.zip";
  // The compression level for Create. Tests set it to 0 before Pack to have the content stored as
  // it is.
  int level_ = 6;
};

std::string MakeNoise(std::size_t size) {
  std::string text(size, '\0');
  // With its default seed the engine gives the same bytes in each run. They hardly compress, so
  // the archive is about as large as its content.
  std::minstd_rand engine;
  for (char& character : text) character = static_cast<char>(engine());
  return text;
}

}  // namespace

TEST_F(ZipTest, ExtractsWhatWasPacked) {
  const std::string content = MakeNoise(200'000);
  Pack({"a.bin", "Bäume/eiche.bin"}, content);

  ASSERT_EQ(Extract(), 0);

  // Compared inside EXPECT_TRUE, so a failure doesn't print 200'000 bytes of noise.
  EXPECT_TRUE(Read(folder_ / "out" / "a.bin") == content);
  EXPECT_TRUE(Read(folder_ / "out" / "Bäume" / "eiche.bin") == content);
}

TEST_F(ZipTest, IsValidWithoutEntries) {
  Pack({}, "");

  // What remains is the end record alone: its signature of 4 bytes and 18 zero bytes, for no
  // entries, no directory and no comment.
  EXPECT_EQ(Read(archive_), std::string("PK\5\6").append(18, '\0'));
}

TEST_F(ZipTest, StoresWhatIsNotToBeCompressed) {
  const std::string content(100'000, 'x');
  level_ = 0;
  Pack({"a"}, content);

  EXPECT_THAT(Read(archive_), testing::HasSubstr(content));
  ASSERT_EQ(Extract(), 0);
  EXPECT_TRUE(Read(folder_ / "out" / "a") == content);
}

TEST_F(ZipTest, ReadsSingleEntriesUntilToldToStop) {
  const std::string content = MakeNoise(200'000);
  Pack({"a", "b"}, content);
  int error = 0;
  zip_t* zip = zip_openwitherror(archive_.c_str(), 0, 'r', &error);
  ASSERT_TRUE(zip);
  ASSERT_EQ(zip_entries_total(zip), 2u);
  ASSERT_EQ(zip_entry_openbyindex(zip, 1), 0);
  EXPECT_STREQ(zip_entry_name(zip), "b");

  std::string read;
  // Called once for each piece of the content. The pieces must come in order without gaps, and
  // returning the full size asks for the next.
  const auto append = [](void* text, std::uint64_t offset, const void* data, std::size_t size) {
    auto& read = *static_cast<std::string*>(text);
    EXPECT_EQ(offset, read.size());
    read.append(static_cast<const char*>(data), size);
    return size;
  };
  EXPECT_EQ(zip_entry_extract(zip, append, &read), 0);
  EXPECT_TRUE(read == content);
  // Taking fewer bytes than offered stops the extraction with a write error.
  const auto refuse = [](void*, std::uint64_t, const void*, std::size_t) -> std::size_t { return 0; };
  EXPECT_EQ(zip_entry_extract(zip, refuse, nullptr), ZIP_EWRITE);
  EXPECT_LT(zip_entry_openbyindex(zip, 2), 0);
  zip_close(zip);
}

TEST_F(ZipTest, ReadsEntriesBehindTheFirst4GB) {
  // 5 GB that take no room on the disk, then an entry, then the directory.
  constexpr std::uint64_t kStart = 5'000'000'000;
  const std::string content = MakeNoise(100'000);
  Pack({"a"}, content);
  const std::string bytes = Read(archive_);
  // The small archive falls into three parts: the entry with its own header, the directory with
  // one record, and the end record.
  const std::size_t directory = bytes.find("PK\1\2"), end = bytes.find("PK\5\6");
  // Copies the lowest bytes of the value, which gives the byte order of ZIP on little-endian
  // machines.
  const auto number = [](std::uint64_t value, int size) {
    return std::string(reinterpret_cast<const char*>(&value), size);
  };
  // The extra field for 64-bit values: id 1, a length of 8, and the real start of the entry. The
  // 32-bit field holds 0xFFFFFFFF to say that the value stands there.
  const std::string far_field = number(1, 2) + number(8, 2) + number(kStart, 8), far = number(0xFFFFFFFF, 4);
  std::string entry = bytes.substr(directory, end - directory);
  // In a directory record, bytes 30 and 31 hold the length of the extra field and bytes 42 to 45
  // the start of the entry. The extra field itself goes behind the name.
  entry.replace(30, 2, number(far_field.size(), 2)).replace(42, 4, far).append(far_field);
  const std::uint64_t directory_start = kStart + directory;
  // The 64-bit end record. 44 is the length of what follows that number: 2 + 2 + 5 * 8 bytes.
  const std::string far_end = "PK\6\6" + number(44, 8) + number(45, 2) + number(45, 2) + number(0, 8) + number(1, 8) +
                              number(1, 8) + number(entry.size(), 8) + number(directory_start, 8);
  // Tells where the 64-bit end record begins, which is right behind the directory.
  const std::string locator = "PK\6\7" + number(0, 4) + number(directory_start + entry.size(), 8) + number(1, 4);
  std::ofstream stream(archive_, std::ios::binary);
  // Opening the stream emptied the file, and seeking past its end leaves a hole instead of writing
  // zeros.
  stream.seekp(kStart);
  // Bytes 16 to 19 of the old end record hold the start of the directory; 0xFFFFFFFF there sends
  // the reader to the 64-bit record.
  stream << bytes.substr(0, directory) << entry << far_end << locator << bytes.substr(end).replace(16, 4, far);
  stream.close();

  ASSERT_EQ(Extract(), 0);
  EXPECT_TRUE(Read(folder_ / "out" / "a") == content);
}

TEST_F(ZipTest, ReportsAFullDisk) {
  const std::string content = MakeNoise(200'000);
  // On Linux, each write to this device fails for lack of space.
  zip_t* zip = Create("/dev/full");
  ASSERT_TRUE(zip);

  // Buffering decides which call notices the failure, so the results are added up and one negative
  // value is enough.
  int errors = zip_entry_open(zip, "entry");
  errors += zip_entry_write(zip, content.data(), content.size());
  errors += zip_entry_close(zip);
  errors += zip_close(zip);

  EXPECT_LT(errors, 0);
}

TEST_F(ZipTest, WritesNothingOutsideOfTheFolder) {
  // The ordinary entry comes first and still must not remain, so a bad name spoils the whole
  // archive. Covered are parent folders, absolute paths and backslashes.
  for (const char* name : {"../outside", "a/../../outside", "/tmp/outside", "..\\outside"}) {
    Pack({"inside", name}, "text");

    EXPECT_LT(Extract(), 0) << name;
    EXPECT_TRUE(fs::is_empty(folder_ / "out")) << name;
  }
}

TEST_F(ZipTest, WritesNoMoreThanIsDeclaredAndAllowed) {
  // Sets the size of all entries, in their own headers and in the directory.
  const auto declare = [&](std::uint32_t size) {
    std::string bytes = Read(archive_);
    // The uncompressed size stands 22 bytes into an entry's own header and 24 bytes into its
    // directory record.
    for (const auto& [signature, offset] : {std::pair{"PK\3\4", 22}, std::pair{"PK\1\2", 24}}) {
      for (auto at = bytes.find(signature); at != bytes.npos; at = bytes.find(signature, at + 1)) {
        std::memcpy(&bytes[at + offset], &size, sizeof(size));
      }
    }
    // The temporary stream is closed at the end of the statement, so the bytes are in the file
    // before Extract opens it.
    std::ofstream(archive_, std::ios::binary) << bytes;
  };
  Pack({"a", "b"}, std::string(1'000'000, 'x'));

  // The real size is 1'000'000. Declaring less or more is noticed in reading, while 3'000'000'000
  // is refused for its size.
  for (const auto& [size, error] :
       {std::pair{10u, ZIP_EREAD}, {2'000'000u, ZIP_EREAD}, {3'000'000'000u, ZIP_ETOOLARGE}}) {
    declare(size);
    EXPECT_EQ(Extract(), error) << size;
    EXPECT_TRUE(fs::is_empty(folder_ / "out")) << size;
  }

  // The entries are empty, so it is their number and not their size that is too large.
  Pack(std::vector<std::string>(10'001, "a"), "");
  EXPECT_EQ(Extract(), ZIP_ETOOLARGE);
  EXPECT_TRUE(fs::is_empty(folder_ / "out"));
}

TEST_F(ZipTest, IsReadFromMemory) {
  const std::string content(100'000, 'x');
  Pack({"meta/", "meta/Data.xml"}, content);
  const std::string bytes = Read(archive_);

  mz_zip_archive archive = {};
  // The reader works on these bytes in place, so they must outlive it.
  ASSERT_TRUE(mz_zip_reader_init_mem(&archive, bytes.data(), bytes.size(), 0));
  ASSERT_EQ(mz_zip_reader_get_num_files(&archive), 2u);
  mz_zip_archive_file_stat stat;
  ASSERT_TRUE(mz_zip_reader_file_stat(&archive, 0, &stat));
  EXPECT_TRUE(stat.m_is_directory);
  // Without flags the search ignores case but compares the whole path, which is why the bare
  // "Data.xml" further down isn't found.
  const int index = mz_zip_reader_locate_file(&archive, "META/data.XML", nullptr, 0);
  ASSERT_EQ(index, 1);
  ASSERT_TRUE(mz_zip_reader_file_stat(&archive, index, &stat));
  EXPECT_STREQ(stat.m_filename, "meta/Data.xml");
  EXPECT_EQ(stat.m_uncomp_size, content.size());
  EXPECT_LT(stat.m_comp_size, 1000u);

  std::string extracted(content.size(), '\0');
  // A buffer that is one byte too small is refused instead of being filled partly.
  EXPECT_FALSE(mz_zip_reader_extract_to_mem(&archive, index, extracted.data(), extracted.size() - 1, 0));
  EXPECT_TRUE(mz_zip_reader_extract_to_mem(&archive, index, extracted.data(), extracted.size(), 0));
  EXPECT_TRUE(extracted == content);
  EXPECT_EQ(mz_zip_reader_locate_file(&archive, "Data.xml", nullptr, 0), -1);
  mz_zip_reader_end(&archive);
}

TEST_F(ZipTest, RefusesDamagedData) {
  const std::string content = MakeNoise(10'000);
  Pack({"entry"}, content);
  std::string bytes = Read(archive_);
  // Flips one bit inside the stored noise. Headers and directory stay intact, so the damage has to
  // be noticed in the content.
  bytes[5000] ^= 1;
  std::ofstream(archive_, std::ios::binary) << bytes;

  EXPECT_LT(Extract(), 0);

  mz_zip_archive archive = {};
  ASSERT_TRUE(mz_zip_reader_init_mem(&archive, bytes.data(), bytes.size(), 0));
  std::string extracted(content.size(), '\0');
  EXPECT_FALSE(mz_zip_reader_extract_to_mem(&archive, 0, extracted.data(), extracted.size(), 0));
  mz_zip_reader_end(&archive);

  // The first half of an archive lacks the directory and the end record, which stand at its end.
  for (const std::string& text : {std::string(), std::string("no archive"), bytes.substr(0, bytes.size() / 2)}) {
    EXPECT_FALSE(mz_zip_reader_init_mem(&archive, text.data(), text.size(), 0));
  }
}

TEST_F(ZipTest, TakesNoArchiveInsideForOneThatWasCutShort) {
  Pack({"a"}, MakeNoise(10'000));
  const std::string inner = Read(archive_);
  // Stored without compression, the inner archives keep their own end records readable, and a
  // search backwards from the cut could take one of them for the outer one's.
  level_ = 0;
  Pack({"1.zip", "2.zip"}, inner);
  const std::string whole = Read(archive_);
  // Searching behind the first inner archive finds the header of "2.zip" and not one inside of
  // "1.zip".
  const std::size_t second = whole.find("PK\3\4", whole.find(inner) + inner.size());

  // Cuts before the second entry, inside its header, inside its data, right behind it (5 is the
  // length of its name), before the last directory record and before the end record.
  for (const std::size_t size : {second, second + 10, second + 5000, whole.find("2.zip", second) + 5 + inner.size(),
                                 whole.rfind("PK\1\2"), whole.rfind("PK\5\6")}) {
    std::ofstream(archive_, std::ios::binary) << whole.substr(0, size);
    EXPECT_EQ(Extract(), ZIP_ENOTOPEN) << size;
  }

  // The added line moves the archive by 10 bytes, so the reader has to correct the positions
  // stored in it.
  std::ofstream(archive_, std::ios::binary) << "#!/bin/sh\n" << whole;
  EXPECT_EQ(Extract(), 0) << "what stands before an archive doesn't matter";
}

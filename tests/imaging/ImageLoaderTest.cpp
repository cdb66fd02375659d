/*
 * Loads pictures from files and memory and checks their format, pixels, error texts and caching.
 * Most tests write a picture into a temporary folder, sometimes damage its bytes, and load it
 * through the fixture's loader, which shares its cache with the test. A direct load reports
 * failure in its error text, while LoadFromCacheOrDisk answers with a variant: index 0 for
 * nothing, 1 for a float image, 2 for a byte image.
 */
#include "imaging/ImageLoader.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <malloc.h>
#include <zlib.h>

#include <algorithm>
#include <cstring>
#include <random>

#include "TestFiles.h"
#include "imaging/ImageOutput.h"

namespace imaging {
namespace {

using testing::ElementsAre;
using testing::FloatNear;
using testing::HasSubstr;
using Loaded = ImageLoader::LoadedImage;

class ImageLoaderTest : public testing::Test {
 protected:
  // Reinterprets the start of the buffer without converting, so T must match the channel depth and
  // the image must have loaded. It returns as many values as the format has channels.
  template <typename T>
  static std::vector<T> FirstPixel(const Loaded& image) {
    const T* data = reinterpret_cast<const T*>(image.pixels->data());
    return {data, data + image.format.GetNumChannels()};
  }

  TemporaryFolder folder_;
  // Declared before the loader, which takes it in its initialiser.
  std::shared_ptr<AggregateImageCache> cache_ = AggregateImageCache::MakeCache();
  ImageLoader loader_{cache_};
};

TEST_F(ImageLoaderTest, ReadsEveryUsualFormat) {
  struct Case {
    const char* name;
    OIIO::TypeDesc stored_as;
    int num_channels;
    const char* format;
  };
  // The depth in memory need not be the one in the file: 16-bit PNG channels come back as bytes,
  // and half floats as full floats.
  for (const Case& file : {
           Case{"a.png", OIIO::TypeUInt8, 4, "RGBA-Byte"},
           Case{"b.png", OIIO::TypeUInt16, 3, "RGB-Byte"},
           Case{"c.png", OIIO::TypeUInt8, 1, "Y-Byte"},
           Case{"d.jpg", OIIO::TypeUInt8, 3, "RGB-Byte"},
           Case{"e.tif", OIIO::TypeHalf, 3, "RGB-Float"},
           Case{"f.tga", OIIO::TypeUInt8, 4, "RGBA-Byte"},
           Case{"g.bmp", OIIO::TypeUInt8, 3, "RGB-Byte"},
           Case{"h.hdr", OIIO::TypeFloat, 3, "RGB-Float"},
           Case{"i.exr", OIIO::TypeHalf, 2, "YA-Float"},
       }) {
    const std::string path = folder_ / file.name;
    WritePicture(path, 3, 2, std::vector<float>(file.num_channels, 1), file.stored_as);

    const Loaded image = loader_.LoadLdrFromDisk(path);

    EXPECT_TRUE(loader_.CanLoad(path)) << file.name;
    ASSERT_EQ(image.error, "") << file.name;
    EXPECT_EQ(image.format.ToString(), file.format) << file.name;
    EXPECT_EQ(image.size, (cgmath::Size<int>{3, 2})) << file.name;
    // Rows are packed without padding: three RGBA byte pixels make a stride of 12.
    EXPECT_EQ(image.stride, 3 * image.format.GetPixelSizeInBytes()) << file.name;
    EXPECT_EQ(image.pixels->size(), image.size_in_bytes) << file.name;
    if (image.format.GetChannelDepth() == PixelFormat::ChannelDepth::kFloat) {
      EXPECT_THAT(FirstPixel<float>(image), testing::Each(FloatNear(1, 0.01f))) << file.name;
    } else {
      // Leaves room for lossy formats such as JPEG, where white may come back as 254.
      EXPECT_THAT(FirstPixel<std::uint8_t>(image), testing::Each(testing::Ge(254))) << file.name;
    }
  }
}

TEST_F(ImageLoaderTest, TakesAQuestionMarkForPartOfTheName) {
  WritePicture(folder_ / "a.png", 3, 2, {1, 0, 0}, OIIO::TypeUInt8);
  // OpenImageIO can take what follows a question mark for options instead of a part of the path.
  // The second name also no longer ends in a plain image extension.
  for (const char* name : {"what now?.png", "photo.png?width=300"}) {
    std::filesystem::copy_file(folder_ / "a.png", folder_ / name);
    const Loaded image = loader_.LoadLdrFromDisk(folder_ / name);
    ASSERT_EQ(image.error, "") << name;
    EXPECT_THAT(FirstPixel<std::uint8_t>(image), ElementsAre(255, 0, 0)) << name;
  }
}

TEST_F(ImageLoaderTest, KeepsTheColoursOfTransparentPixels) {
  const std::string path = folder_ / "a.png";
  OIIO::ImageSpec spec(1, 1, 4, OIIO::TypeUInt8);
  // Declares the colours as not multiplied by alpha, so that they are stored as given. A loader
  // that multiplied them would turn 200 into about 100 at alpha 128.
  spec.attribute("oiio:UnassociatedAlpha", 1);
  spec.attribute("oiio:ColorSpace", "GammaCorrected");
  spec.attribute("oiio:Gamma", 2.2f);
  const std::array<std::uint8_t, 4> pixel{200, 100, 50, 128};
  const auto output = OIIO::ImageOutput::create(path);
  ASSERT_TRUE(output->open(path, spec) && output->write_image(OIIO::TypeUInt8, pixel.data()) && output->close());

  EXPECT_THAT(FirstPixel<std::uint8_t>(loader_.LoadLdrFromDisk(path)), ElementsAre(200, 100, 50, 128));

  // Also through a file of our own.
  const std::array<cgmath::Tuple4<unsigned char>, 1> written{{{200, 100, 50, 10}}};
  // A low alpha exposes a round trip through multiplied bytes: at alpha 10, 200 would shrink to 8
  // and come back as 204.
  ASSERT_TRUE(ImageOutput().SaveRgba8AsPng(path, written, 1, 1));
  EXPECT_THAT(FirstPixel<std::uint8_t>(loader_.LoadLdrFromDisk(path)), ElementsAre(200, 100, 50, 10));
}

TEST_F(ImageLoaderTest, FindsTheColourChannelsOfExrFilesByName) {
  struct Case {
    std::vector<std::string> names;
    std::vector<float> pixel;
    std::vector<float> rgba;
  };
  // Pixel values stand in the order of the names, and the result in the order red, green, blue,
  // alpha. Layer prefixes are ignored when matching, so "diffuse.R" is red, while "Z" and "depth"
  // are passed over. The last case arrives as alpha, blue, green, red and has to be turned round.
  // Without an alpha channel, alpha becomes 1.
  for (const Case& file : {
           Case{{"Y"}, {.25f}, {.25f, .25f, .25f, 1}},
           Case{{"Y", "A"}, {.25f, .5f}, {.25f, .5f, .25f, .5f}},
           Case{{"R", "G", "B"}, {1, 2, 3}, {1, 2, 3, 1}},
           Case{{"Z", "depth", "diffuse.R", "diffuse.G", "diffuse.B"}, {9, 8, 1, 2, 3}, {1, 2, 3, 1}},
           Case{{"x.A", "x.B", "x.G", "x.R", "z"}, {.5f, 3, 2, 1, 9}, {1, 2, 3, .5f}},
       }) {
    const std::string path = folder_ / "layers.exr";
    WritePicture(path, 2, 2, file.pixel, OIIO::TypeFloat, file.names);

    const Loaded image = loader_.LoadExrFromDisk(path);

    ASSERT_EQ(image.error, "") << testing::PrintToString(file.names);
    EXPECT_EQ(image.format.ToString(), "RGBA-Float");
    EXPECT_EQ(FirstPixel<float>(image), file.rgba) << testing::PrintToString(file.names);
  }
}

TEST_F(ImageLoaderTest, SaysWhyAFileIsNoImage) {
  const std::string five_channels = folder_ / "five.tif";
  WritePicture(five_channels, 2, 2, {0, 0, 0, 0, 0}, OIIO::TypeUInt8);
  const std::string text = folder_ / "text.png";
  WriteBytes(text, {'h', 'e', 'l', 'l', 'o'});

  EXPECT_EQ(loader_.LoadLdrFromDisk(folder_ / "none.png").error,
            "Image '" + (folder_ / "none.png").string() + "' does not exist");
  // Joining an empty name yields the folder itself, so a directory counts as a missing image.
  EXPECT_EQ(loader_.LoadLdrFromDisk(folder_ / "").error, "Image '" + (folder_ / "").string() + "' does not exist");
  EXPECT_EQ(loader_.LoadLdrFromDisk(five_channels).error,
            "Image '" + five_channels + "' has unsupported channel count (5)");
  EXPECT_NE(loader_.LoadLdrFromDisk(text).error, "");
  EXPECT_EQ(loader_.LoadFromCacheOrDisk(text).index(), 0u);
  EXPECT_FALSE(loader_.CanLoad(text));
  // CanLoad is no promise that LoadLdrFromDisk succeeds: that call refuses this same file for its
  // channel count.
  EXPECT_TRUE(loader_.CanLoad(five_channels)) << "as four of them";
  // Failed loads must leave no entry behind.
  EXPECT_EQ(cache_->byte_cache->Size(), 0u);
}

TEST_F(ImageLoaderTest, SurvivesFilesThatEndEarly) {
  for (const char* name : {"a.png", "a.jpg", "a.tif", "a.tga", "a.bmp", "a.hdr", "a.exr"}) {
    const std::string path = folder_ / name;
    WritePicture(path, 64, 64, {.1f, .2f, .3f}, OIIO::TypeUInt8);
    const std::vector<std::uint8_t> whole = ReadBytes(path);
    // Cuts the file to a twentieth, to half and by a single byte, each time from the intact copy
    // read above.
    for (const std::size_t length : {whole.size() / 20, whole.size() / 2, whole.size() - 1}) {
      WriteBytes(path, {whole.begin(), whole.begin() + static_cast<std::ptrdiff_t>(length)});
      const Loaded image = loader_.LoadLdrFromDisk(path);
      // A decoder may reject the file or deliver what it could read, but a buffer shorter than its
      // stated size is never acceptable, since callers would read past its end.
      EXPECT_TRUE(!image.error.empty() || image.pixels->size() == image.size_in_bytes) << name << " " << length;
    }
  }
}

// Left to itself, the library unpacks its parts at the same time.
TEST_F(ImageLoaderTest, SurvivesALargeTiffFileThatEndsEarly) {
  // Blocks from 128 KiB up then get their own mapping, which is removed on release, so a late
  // access crashes instead of passing unnoticed. The picture takes 1,000,000 bytes, well above
  // that. The setting stays in force for the rest of the process.
  mallopt(M_MMAP_THRESHOLD, 1 << 17);  // memory that was freed is gone at once
  constexpr int kSide = 1000;
  std::vector<std::uint8_t> noise(kSide * kSide);
  // Noise keeps compression from shrinking the file to almost nothing, and the generator's default
  // seed makes each run the same.
  std::ranges::generate(noise, [random = std::minstd_rand()]() mutable { return random() % 16; });
  const std::string path = folder_ / "a.tif";
  const OIIO::ImageSpec spec(kSide, kSide, 1, OIIO::TypeUInt8);
  const auto output = OIIO::ImageOutput::create(path);
  ASSERT_TRUE(output->open(path, spec) && output->write_image(OIIO::TypeUInt8, noise.data()) && output->close());
  std::filesystem::resize_file(path, std::filesystem::file_size(path) - 1);

  // Stricter than the test of small files: here one missing byte has to give an error.
  EXPECT_NE(loader_.LoadLdrFromDisk(path).error, "");
}

TEST_F(ImageLoaderTest, RefusesSizesThatNoFileOfItsLengthCanHold) {
  const std::string path = folder_ / "huge.png";
  for (const int high_byte : {8, 1}) {  // 800 GB, or 13 GB, which some machines would have
    WritePicture(path, 2, 2, {0, 0, 0}, OIIO::TypeUInt8);
    std::vector<std::uint8_t> bytes = ReadBytes(path);
    constexpr std::size_t kHeader = 12, kWidth = 16, kHeight = 20, kCheckSum = 29;
    // Sizes in PNG are four bytes with the highest first, so setting the second byte to 8 turns a
    // width of 2 into 8 * 65536 + 2 = 524290.
    bytes[kWidth + 1] = bytes[kHeight + 1] = static_cast<std::uint8_t>(high_byte);
    // The checksum covers the chunk's type and its 13 bytes of data, 17 in all. Without a matching
    // one the file could be refused as corrupt before its size is looked at.
    const auto check = static_cast<std::uint32_t>(crc32(0, &bytes[kHeader], kCheckSum - kHeader));
    // The checksum is stored with its highest byte first, so the shifts run 24, 16, 8, 0.
    for (int i = 0; i < 4; ++i) bytes[kCheckSum + i] = static_cast<std::uint8_t>(check >> (24 - 8 * i));
    WriteBytes(path, bytes);

    EXPECT_THAT(loader_.LoadLdrFromDisk(path).error, HasSubstr("is too large to load"));
    EXPECT_EQ(loader_.LoadFromCacheOrDisk(path).index(), 0u);
  }
}

// The library would write every layer, far beyond the memory for one picture.
TEST_F(ImageLoaderTest, RefusesAVolume) {
  constexpr std::uint32_t kSide = 16, kLayers = 64;
  std::vector<std::uint32_t> header(32);
  header[0] = 0x20534444;  // "DDS "
  header[1] = 124;         // bytes that follow
  header[2] = 0x801007;    // which of the fields hold
  header[3] = header[4] = kSide;
  header[6] = kLayers;
  header[19] = 32;    // bytes of the pixel format, ...
  header[20] = 0x40;  // ... which is RGB ...
  header[22] = 24;    // ... in so many bits, with these masks
  header[23] = 0xff0000, header[24] = 0xff00, header[25] = 0xff;
  header[27] = 0x1008, header[28] = 0x200000;  // a volume
  // The buffer holds all 64 layers, 128 + 3 * 16 * 16 * 64 = 49280 bytes, so the refusal cannot
  // come from missing data.
  std::vector<std::uint8_t> bytes(sizeof(std::uint32_t) * header.size() + 3 * kSide * kSide * kLayers);
  // DDS fields are little-endian, so copying them as they lie in memory relies on a machine of
  // that order.
  std::memcpy(bytes.data(), header.data(), sizeof(std::uint32_t) * header.size());

  EXPECT_THAT(loader_.LoadLdrFromMemory(bytes, "smoke.dds").error, HasSubstr("is a volume of 64 layers"));
}

TEST_F(ImageLoaderTest, ReadsEncodedImagesInMemory) {
  const std::string path = folder_ / "a.png";
  WritePicture(path, 3, 2, {1, 0, 0}, OIIO::TypeUInt8);

  const Loaded image = loader_.LoadLdrFromMemory(ReadBytes(path), "a.png");
  EXPECT_EQ(image.error, "");
  EXPECT_THAT(FirstPixel<std::uint8_t>(image), ElementsAre(255, 0, 0));
  EXPECT_EQ(loader_.LoadLdrFromMemory({}, "").error, "Image memory buffer is empty");
  EXPECT_NE(loader_.LoadLdrFromMemory(std::vector<std::uint8_t>{1, 2, 3}, "").error, "");
}

TEST_F(ImageLoaderTest, ReadsAFileAgainOnlyWhenItHasChanged) {
  const std::string path = folder_ / "a.tif";
  WritePicture(path, 2, 2, {1, 0, 0}, OIIO::TypeUInt8);
  const ImageVariant first = loader_.LoadFromCacheOrDisk(path);
  ASSERT_EQ(first.index(), 2u);
  // The variants hold shared pointers, so equality means that the same image came back and not a
  // second decoding of the file.
  EXPECT_EQ(loader_.LoadFromCacheOrDisk(path), first);

  WritePicture(path, 4, 4, {1, 0, 0}, OIIO::TypeFloat);
  const ImageVariant second = loader_.LoadFromCacheOrDisk(path);
  ASSERT_EQ(second.index(), 1u);
  // The aggregate prefers bytes, so this holds only if the outdated byte image has left the cache.
  EXPECT_EQ(cache_->Get(path), second);

  // Once the file is gone, the last image loaded from it is still served.
  std::filesystem::remove(path);
  EXPECT_EQ(loader_.LoadFromCacheOrDisk(path), second);
}

TEST_F(ImageLoaderTest, FallsBackWhenTheExtensionLies) {
  const std::string path = folder_ / "really_exr.png";
  WritePicture(folder_ / "a.exr", 2, 2, {1, 2, 3}, OIIO::TypeHalf);
  // Renamed after writing, so the content is EXR under a PNG name. Index 1 shows that it was read
  // as floats.
  std::filesystem::rename(folder_ / "a.exr", path);
  EXPECT_EQ(loader_.LoadFromCacheOrDisk(path).index(), 1u);
}

TEST(ImageLoader, KnowsExtensionsInAnyCase) {
  EXPECT_TRUE(ImageLoader::IsExr("TEX.EXR"));
  EXPECT_TRUE(ImageLoader::IsHdr("sky.HDR"));
  EXPECT_TRUE(ImageLoader::IsHdr("sky.Pfm"));
  EXPECT_FALSE(ImageLoader::IsHdr("sky.exr"));
  // A name without a dot has no extension, even if it spells one.
  EXPECT_FALSE(ImageLoader::IsExr("exr"));
}

}  // namespace
}  // namespace imaging

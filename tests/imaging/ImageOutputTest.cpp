/*
 * Saves or encodes RGBA pixels and decodes the result with ImageLoader to compare. Pixel rows go
 * in bottom first, while decoded images start at the top, so expected values list the last input
 * row first. Saving reports failure as false, and encoding reports it as an empty buffer.
 */
#include "imaging/ImageOutput.h"

#include <Imath/half.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "TestFiles.h"
#include "imaging/ImageLoader.h"

namespace imaging {
namespace {

using Pixel = cgmath::Tuple4<unsigned char>;

constexpr Pixel kRed{255, 0, 0, 255}, kBlue{0, 0, 255, 255}, kClearGreen{0, 255, 0, 0};

// Uses EXPECT because ASSERT cannot be used in a function that returns a value. After a failed
// load the result is empty, so the caller's matcher fails instead of a null pointer being
// followed.
std::vector<std::uint8_t> Decode(const std::vector<std::uint8_t>& bytes) {
  const auto image = ImageLoader(AggregateImageCache::MakeNullCache()).LoadLdrFromMemory(bytes, "image");
  EXPECT_EQ(image.error, "");
  return image.pixels ? *image.pixels : std::vector<std::uint8_t>();
}

TEST(ImageOutput, WritesTheLastRowFirst) {
  const TemporaryFolder folder;
  const std::vector<Pixel> pixels{kRed, kRed, kBlue, kBlue};

  ASSERT_TRUE(ImageOutput().SaveRgba8AsPng(folder / "a.png", pixels, 2, 2));

  EXPECT_THAT(Decode(ReadBytes(folder / "a.png")),
              testing::ElementsAre(0, 0, 255, 255, 0, 0, 255, 255, 255, 0, 0, 255, 255, 0, 0, 255));
}

TEST(ImageOutput, KeepsTheValuesOfRendersInExr) {
  const TemporaryFolder folder;
  const auto bits = [](float value) { return half(value).bits(); };
  // One pixel wide and two high. The values 1000 and -0.5 would show any clamping to the range 0
  // to 1.
  const std::vector<cgmath::Tuple4<unsigned short>> pixels{{bits(0), bits(1), bits(2), bits(1)},
                                                           {bits(1000), bits(-.5f), bits(.1f), bits(.25f)}};

  ASSERT_TRUE(ImageOutput().SaveRgba16AsExr(folder / "a.exr", pixels, 1, 2));

  const auto image = ImageLoader(AggregateImageCache::MakeNullCache()).LoadExrFromDisk(folder / "a.exr");
  ASSERT_EQ(image.error, "");
  EXPECT_EQ(image.color_space, "Linear");
  const float* values = reinterpret_cast<const float*>(image.pixels->data());
  // Half precision cannot hold 0.1 exactly, so the expected value is rounded the same way.
  EXPECT_THAT(std::vector<float>(values, values + 8), testing::ElementsAre(1000, -.5f, half(.1f), .25f, 0, 1, 2, 1));
}

TEST(ImageOutput, EncodesInMemory) {
  const std::vector<Pixel> pixels(64, kClearGreen);
  const ImageOutput output;

  const auto png = output.EncodeRgba8(pixels, 8, 8, {});
  EXPECT_THAT(Decode(png), testing::SizeIs(8 * 8 * 4));

  // JPEG has no alpha: the colour of clear pixels shows.
  const auto jpeg = output.EncodeRgba8(pixels, 8, 8, {.format = EncodedImageFormat::kJpeg, .quality = 100});
  const auto decoded = Decode(jpeg);
  ASSERT_THAT(decoded, testing::SizeIs(8 * 8 * 3));
  // The limits allow for JPEG's loss around pure green.
  EXPECT_LT(decoded[0], 3);
  EXPECT_GT(decoded[1], 252);

  // Five pixels cannot fill 3 x 2, and a width of zero is refused even with pixels at hand.
  EXPECT_THAT(output.EncodeRgba8({pixels.data(), 5}, 3, 2, {}), testing::IsEmpty());
  EXPECT_THAT(output.EncodeRgba8(pixels, 0, 2, {}), testing::IsEmpty());
}

TEST(ImageOutput, TakesQualitiesOutOfRangeForTheNearest) {
  std::vector<Pixel> noise;
  // The cast wraps modulo 256, and 97 is odd, so the reds run 0, 97, 194, 35 and go through all
  // 256 values before repeating. Such uneven data makes the encoded size depend on quality.
  for (int i = 0; i < 32 * 32; ++i) noise.push_back({static_cast<unsigned char>(i * 97), 0, 0, 255});
  const auto size = [&](int quality) {
    return ImageOutput().EncodeRgba8(noise, 32, 32, {.format = EncodedImageFormat::kJpeg, .quality = quality}).size();
  };
  EXPECT_EQ(size(0), size(1));
  EXPECT_EQ(size(250), size(100));
  EXPECT_LT(size(1), size(100));
}

// "/dev/full" takes every file and has no room for a byte.
TEST(ImageOutput, ReportsAFullDisk) {
  const std::vector<Pixel> pixels{kRed};
  const TemporaryFolder folder;
  for (const char* name : {"a.png", "a.jpg"}) {
    // The link's name supplies the extension while the bytes go to the device. Opening succeeds
    // there, so the failure has to be noticed when writing or closing.
    std::filesystem::create_symlink("/dev/full", folder / name);
    EXPECT_FALSE(ImageOutput().SaveRgba8AsPng(folder / name, pixels, 1, 1)) << name;
  }
  EXPECT_FALSE(ImageOutput().SaveRgba8AsPng(folder / "no folder/a.png", pixels, 1, 1));
  EXPECT_FALSE(ImageOutput().SaveRgba8AsPng(folder / "a.what", pixels, 1, 1));
}

TEST(ImageOutput, RefusesTooFewPixels) {
  const TemporaryFolder folder;
  const std::vector<Pixel> pixels{kRed};
  EXPECT_FALSE(ImageOutput().SaveRgba8AsPng(folder / "a.png", pixels, 2, 1));
  EXPECT_FALSE(ImageOutput().SaveRgba8AsPng(folder / "a.png", pixels, 0, 1));
  // The pixel count is checked before a file is created, so a refusal leaves nothing on disk.
  EXPECT_FALSE(std::filesystem::exists(folder / "a.png"));
}

}  // namespace
}  // namespace imaging

/*
 * Writes byte and float images to disk and reads them back through a loader that caches nothing.
 * Rows keep their order here: the first in memory is the first in the file.
 */
#include "imaging/ImageWriter.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>

#include "TestFiles.h"
#include "imaging/ImageLoader.h"

namespace imaging {
namespace {

using Channels = PixelFormat::Channels;

// Builds an image one pixel wide and derives its height from the data: six RGB bytes give 6 / 3 =
// 2 rows. The number of values should be a multiple of the channel count, as the division drops a
// remainder.
template <typename T>
std::shared_ptr<const Image<T>> MakeColumn(Channels channels, const std::vector<T>& values) {
  auto pixels = std::make_shared<std::vector<std::uint8_t>>(values.size() * sizeof(T));
  std::memcpy(pixels->data(), values.data(), pixels->size());
  const std::size_t pixel_size = PixelFormat(channels, kChannelDepthOf<T>).GetPixelSizeInBytes();
  const cgmath::Size<int> size{1, static_cast<int>(pixels->size() / pixel_size)};
  return std::make_shared<const Image<T>>(pixels, size, pixel_size, channels);
}

TEST(ImageWriter, WritesRowsInTheirOrder) {
  const TemporaryFolder folder;
  const ImageLoader loader(AggregateImageCache::MakeNullCache());

  ASSERT_TRUE(ImageWriter().WriteByteImageToDisk(folder / "a.png",
                                                 MakeColumn<unsigned char>(Channels::kRGB, {255, 0, 0, 0, 0, 255})));
  const auto bytes = loader.LoadLdrFromDisk(folder / "a.png");
  ASSERT_EQ(bytes.error, "");
  EXPECT_THAT(*bytes.pixels, testing::ElementsAre(255, 0, 0, 0, 0, 255));

  ASSERT_TRUE(ImageWriter().WriteFloatImageToDisk(folder / "a.exr", MakeColumn<float>(Channels::kRGB, {1, 2, 3})));
  const auto floats = loader.LoadHdrFromDisk(folder / "a.exr");
  ASSERT_EQ(floats.error, "");
  // Index 2 is the blue of the first pixel.
  EXPECT_EQ(reinterpret_cast<const float*>(floats.pixels->data())[2], 3);
}

TEST(ImageWriter, WritesBytesOnlyInOrdersThatFilesKnow) {
  const TemporaryFolder folder;
  EXPECT_FALSE(
      ImageWriter().WriteByteImageToDisk(folder / "a.png", MakeColumn<unsigned char>(Channels::kAY, {255, 0})));
  // Alpha before grey is fine for EXR, which stores channels by name, whereas PNG fixes the order
  // as grey, then alpha.
  EXPECT_TRUE(ImageWriter().WriteFloatImageToDisk(folder / "a.exr", MakeColumn<float>(Channels::kAY, {1, 0})));
  // A null image is reported as a failed write.
  EXPECT_FALSE(ImageWriter().WriteByteImageToDisk(folder / "b.png", nullptr));
  EXPECT_FALSE(ImageWriter().WriteFloatImageToDisk(folder / "b.exr", nullptr));
}

}  // namespace
}  // namespace imaging

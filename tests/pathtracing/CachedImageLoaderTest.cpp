/*
 * Builds tiny images in memory and checks what a CachedImageLoader reports about them and copies
 * out of them. The metadata is loaded first, because its byte_size gives the size of the pixel
 * buffer.
 */
#include "CachedImageLoader.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <numeric>

#include "imaging/Image.h"

namespace engine {
namespace {

using imaging::PixelFormat;

// 2 × 2 pixels with `padding` unused bytes after each row; the bytes count up.
world::ImageData MakeImage(PixelFormat::Channels channels, std::size_t padding) {
  const std::size_t stride = 2 * PixelFormat(channels, PixelFormat::ChannelDepth::kByte).GetNumChannels() + padding;
  // The last row has no padding after it, so two RGB rows with a padding of 2 take 2 * 8 - 2 = 14
  // bytes, numbered 0 to 13.
  auto pixels = std::make_shared<std::vector<std::uint8_t>>(2 * stride - padding);
  std::iota(pixels->begin(), pixels->end(), std::uint8_t{0});

  world::ImageData data;
  data.image = std::make_shared<imaging::Image<unsigned char>>(pixels, cgmath::Size<int>{2, 2}, stride, channels);
  data.source = world::DiskImageRef{.path = "textures/wood.png", .disk_path = "/cache/1234.png"};
  return data;
}

TEST(CachedImageLoader, DeliversTheRowsWithoutTheirPadding) {
  CachedImageLoader loader(MakeImage(PixelFormat::Channels::kRGB, 2));
  ccl::ImageMetaData metadata;
  ASSERT_TRUE(loader.load_metadata({}, metadata));
  EXPECT_EQ(metadata.channels, 3);
  EXPECT_EQ(metadata.byte_size, 12u);
  EXPECT_EQ(metadata.type, ccl::IMAGE_DATA_TYPE_BYTE4);

  std::vector<std::uint8_t> pixels(metadata.byte_size);
  ASSERT_TRUE(loader.load_pixels(metadata, pixels.data(), pixels.size(), false));
  // The second row starts at byte 8. Bytes 6 and 7 are padding and must not turn up in the result.
  EXPECT_THAT(pixels, testing::ElementsAre(0, 1, 2, 3, 4, 5, 8, 9, 10, 11, 12, 13));
}

TEST(CachedImageLoader, FailsForAnImageThatIsNotLoaded) {
  CachedImageLoader loader{world::ImageData()};
  ccl::ImageMetaData metadata;
  EXPECT_FALSE(loader.load_metadata({}, metadata));
  EXPECT_FALSE(loader.load_pixels(metadata, nullptr, 0, false));
}

TEST(CachedImageLoader, EqualsOthersWithTheSamePixels) {
  const world::ImageData image = MakeImage(PixelFormat::Channels::kRGBA, 0);
  const CachedImageLoader loader(image);
  EXPECT_EQ(loader.name(), "1234.png");
  EXPECT_EQ(loader.osl_filepath().string(), "textures/wood.png");
  EXPECT_TRUE(loader.equals(CachedImageLoader(image)));
  // This image has equal bytes and equal source paths, so equality goes by the shared image object
  // and not by its contents.
  EXPECT_FALSE(loader.equals(CachedImageLoader(MakeImage(PixelFormat::Channels::kRGBA, 0)))) << "loaded again";
}

}  // namespace
}  // namespace engine

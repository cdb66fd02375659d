/*
 * Compares the sizes, properties and names of a few pixel formats with a table and checks how
 * channel names are read back.
 */
#include "imaging/PixelFormat.h"

#include <gtest/gtest.h>

namespace imaging {
namespace {

using Channels = PixelFormat::Channels;
using Depth = PixelFormat::ChannelDepth;

TEST(PixelFormat, KnowsItsSizesAndItsName) {
  struct Case {
    PixelFormat format;
    std::size_t channels, bytes, bits;
    bool is_greyscale, has_alpha;
    const char* name;
  };
  // Two channels of 2-byte halves make 4 bytes or 32 bits. The last case casts 3 to a depth to get
  // one without a size: bytes and bits are 0, and the name has no part for the depth.
  for (const Case& expected : {
           Case{{Channels::kYA, Depth::kHalf}, 2, 4, 32, true, true, "YA-Half"},
           Case{{Channels::kBGR, Depth::kFloat}, 3, 12, 96, false, false, "BGR-Float"},
           Case{{Channels::kRGBA, Depth::kByte}, 4, 4, 32, false, true, "RGBA-Byte"},
           Case{{Channels::kABGR, static_cast<Depth>(3)}, 4, 0, 0, false, true, "ABGR"},
       }) {
    EXPECT_EQ(expected.format.GetNumChannels(), expected.channels) << expected.name;
    EXPECT_EQ(expected.format.GetPixelSizeInBytes(), expected.bytes) << expected.name;
    EXPECT_EQ(expected.format.GetPixelSizeInBits(), expected.bits) << expected.name;
    EXPECT_EQ(expected.format.IsGreyscale(), expected.is_greyscale) << expected.name;
    EXPECT_EQ(expected.format.HasAlpha(), expected.has_alpha) << expected.name;
    EXPECT_EQ(expected.format.ToString(), expected.name);
  }
}

TEST(PixelFormat, TakesAnUnknownNameForRgba) {
  EXPECT_EQ(PixelFormat::StringToChannels("BGR"), Channels::kBGR);
  EXPECT_EQ(PixelFormat::StringToChannels("AY"), Channels::kAY);
  // Case matters in these names, and one that matches nothing becomes RGBA instead of an error.
  EXPECT_EQ(PixelFormat::StringToChannels("bgr"), Channels::kRGBA);
  EXPECT_EQ(PixelFormat::StringToChannels(""), Channels::kRGBA);
}

}  // namespace
}  // namespace imaging

/*
 * Checks that images and buffers can be read back from the GPU without waiting at the request. A
 * request returns a shared result at once, whose done and failed flags tell how far it is.
 * ProcessReadbacks moves the pending requests on by one step, and FinishReadbacks carries them
 * through to the end. Pixels or data count only when done is set and failed is not.
 */
#include <gmock/gmock.h>

#include <cstring>

#include "graphics/HiddenDevice.h"
#include "graphics/sokol/Readback.h"
#include "graphics/sokol/Scoped.h"
#include "graphics/sokol/Texture.h"

namespace {

using graphics::sokol::RequestBufferReadback;
using graphics::sokol::RequestImageReadback;
using Pixel = cgmath::Tuple4<unsigned char>;

// Three rows of two pixels. No two bytes are equal, so a wrong order of rows, pixels or channels
// shows.
constexpr std::array<Pixel, 6> kPixels{
    {{1, 2, 3, 4}, {5, 6, 7, 8}, {9, 10, 11, 12}, {13, 14, 15, 16}, {17, 18, 19, 20}, {21, 22, 23, 24}}};

class Readbacks : public testing::Test {
 protected:
  // Stands before the texture, since members are built in this order and destroyed in reverse: the
  // texture needs the device at both times.
  graphics::HiddenDevice device_;
  std::shared_ptr<const graphics::Texture> texture_ =
      graphics::sokol::MakeTexture({.usage = {.immutable = true},
                                    .width = 2,
                                    .height = 3,
                                    .pixel_format = SG_PIXELFORMAT_RGBA8,
                                    .data = {.mip_levels = {SG_RANGE(kPixels)}}});
};

TEST_F(Readbacks, DeliverImagesInALaterFrame) {
  const auto as_stored = RequestImageReadback({texture_, 2, 3, false});
  const auto flipped = RequestImageReadback({texture_, 2, 3, true});
  texture_.reset();  // the request keeps it alive

  // One step only starts the copy, so the result isn't there yet.
  graphics::sokol::ProcessReadbacks();
  EXPECT_FALSE(as_stored->done);

  graphics::sokol::FinishReadbacks();
  ASSERT_TRUE(as_stored->done && !as_stored->failed && flipped->done && !flipped->failed);
  EXPECT_THAT(as_stored->pixels, testing::ElementsAreArray(kPixels));
  // The rows change places but the pixels within a row don't: rows 0, 1, 2 come as 2, 1, 0.
  EXPECT_THAT(flipped->pixels,
              testing::ElementsAre(kPixels[4], kPixels[5], kPixels[2], kPixels[3], kPixels[0], kPixels[1]));
}

TEST_F(Readbacks, DeliverBuffers) {
  const std::array<int, 3> numbers{7, 8, 9};
  const graphics::sokol::ScopedBuffer buffer(
      sg_make_buffer({.usage = {.storage_buffer = true}, .data = SG_RANGE(numbers)}));

  // Asks for two of the three numbers, so the result must have the requested size and not that of
  // the buffer.
  const auto readback = RequestBufferReadback(buffer.Get(), 2 * sizeof(int));
  graphics::sokol::FinishReadbacks();

  ASSERT_TRUE(readback->done && !readback->failed);
  ASSERT_EQ(readback->data.size(), 2 * sizeof(int));
  EXPECT_EQ(std::memcmp(readback->data.data(), numbers.data(), 2 * sizeof(int)), 0);
}

TEST_F(Readbacks, FailAtOnceForNothingAndLaterForWhatDoesNotFit) {
  const auto half_float =
      graphics::sokol::MakeTexture({.width = 2, .height = 3, .pixel_format = SG_PIXELFORMAT_RGBA16F});

  // No texture, no width or no buffer can be told from the request itself, so the result is failed
  // before any step.
  for (const auto& impossible : {RequestImageReadback({nullptr, 2, 3}), RequestImageReadback({texture_, 0, 3})}) {
    EXPECT_TRUE(impossible->done && impossible->failed);
  }
  EXPECT_TRUE(RequestBufferReadback({}, 4)->failed);

  // A wrong size or pixel format is noticed only when the request is processed, so these two are
  // still open until then.
  const auto other_size = RequestImageReadback({texture_, 3, 3});
  const auto other_format = RequestImageReadback({half_float, 2, 3});
  EXPECT_FALSE(other_size->done || other_format->done);
  graphics::sokol::ProcessReadbacks();
  EXPECT_TRUE(other_size->done && other_size->failed);
  EXPECT_TRUE(other_format->done && other_format->failed);
}

TEST(ConvertPixels, SwapsRedAndBlue) {
  std::vector<Pixel> pixels{{1, 2, 3, 4}};
  // A single pixel looks the same in any row order, so only the exchange of channels 0 and 2
  // shows. Alpha stays in place.
  graphics::sokol::detail::ConvertPixels(pixels, {1, 1}, true, true);
  EXPECT_EQ(pixels.front(), (Pixel{3, 2, 1, 4}));
}

}  // namespace

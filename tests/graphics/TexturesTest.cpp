/*
 * Checks how long a Texture keeps its sokol image, and that one without a usable image says so
 * instead of failing later.
 */
#include <gtest/gtest.h>

#include "graphics/HiddenDevice.h"
#include "graphics/sokol/Texture.h"

namespace {

using graphics::Texture;
using graphics::sokol::GetSokolImage;

constexpr sg_image_desc kSmall{.width = 2, .height = 2, .pixel_format = SG_PIXELFORMAT_RGBA8};

TEST(Textures, DestroyTheirImageWithTheLastOwner) {
  const graphics::HiddenDevice device;
  std::shared_ptr<const Texture> texture = graphics::sokol::MakeTexture(kSmall);
  // A plain copy of the handle, which owns nothing and so can still be queried when the texture is
  // gone.
  const sg_image image = GetSokolImage(*texture);
  auto second_owner = texture;

  texture.reset();
  EXPECT_EQ(sg_query_image_state(image), SG_RESOURCESTATE_VALID);

  second_owner.reset();
  EXPECT_EQ(sg_query_image_state(image), SG_RESOURCESTATE_INVALID);
}

TEST(Textures, AreNotValidWhenEmptyOrRefusedByTheGpu) {
  const graphics::HiddenDevice device;

  EXPECT_FALSE(Texture().IsValid());
  EXPECT_EQ(GetSokolImage(Texture()).id, SG_INVALID_ID);
  // Even a refused texture comes as an object that can be asked, not as a null pointer.
  EXPECT_FALSE(graphics::sokol::MakeTexture({.width = 1 << 20, .height = 1})->IsValid());
  // The largest picture that the editor offers. Tests run without a GPU, and only that could hold it.
  constexpr int kLargest = 16384;
  // At 8 bytes a pixel this takes 16384 * 16384 * 8 bytes, which is 2 GiB.
  EXPECT_FALSE(
      graphics::sokol::MakeTexture({.width = kLargest, .height = kLargest, .pixel_format = SG_PIXELFORMAT_RGBA16F})
          ->IsValid());
}

TEST(Textures, MayOutliveTheDevice) {
  std::shared_ptr<const Texture> texture;
  {
    const graphics::HiddenDevice device;
    texture = graphics::sokol::MakeTexture(kSmall);
  }
  const graphics::HiddenDevice next_device;
  const auto next_texture = graphics::sokol::MakeTexture(kSmall);

  // The image went with the first device, and its handle may equal one of the next device's.
  // Destroying it now could hit next_texture.
  texture.reset();

  EXPECT_EQ(sg_query_image_state(GetSokolImage(*next_texture)), SG_RESOURCESTATE_VALID);
}

}  // namespace

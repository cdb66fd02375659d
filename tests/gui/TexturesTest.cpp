/*
 * Tests the cache that turns pictures into textures for ImGui: the conversion of channels, the
 * lifetime of textures, icons, and the making of room. Colours are checked by drawing a texture
 * over the whole 64 by 64 window and reading the middle pixel of a capture. The cache lives in the
 * world's context and is shared by the steps of a test.
 */
#include "InterfaceTest.h"
#include "TemporaryFolder.h"
#include "imaging/ImageOutput.h"
#include "thumbnails/ImTextureCache.h"

namespace {

using imaging::PixelFormat;
using Channels = PixelFormat::Channels;
using Pixel = cgmath::Tuple4<unsigned char>;

class Textures : public InterfaceTest {
 protected:
  Textures() : InterfaceTest({64, 64}) { DrawFrame(); }

  thumbnails::ImTextureCache& GetCache() { return world.ctx().get<thumbnails::ImTextureCache>(); }

  // A picture of one pixel.
  template <class T>
  static imaging::ImageLoader::LoadedImage MakeImage(Channels channels, std::vector<T> values) {
    const PixelFormat format(channels, imaging::kChannelDepthOf<T>);
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(values.data());
    const size_t size = values.size() * sizeof(T);
    return {.format = format,
            .size_in_bytes = size,
            .size = {1, 1},
            .stride = size,
            .pixels = std::make_shared<std::vector<std::uint8_t>>(bytes, bytes + size)};
  }

  // The colour in which a texture appears over black.
  Pixel GetDrawnColor(const thumbnails::ImGuiTexture& texture) {
    widgets = [&] {
      ImDrawList& canvas = *ImGui::GetForegroundDrawList();
      canvas.AddRectFilled({0, 0}, {64, 64}, IM_COL32_BLACK);
      canvas.AddImage(texture.GetImTextureId(), {0, 0}, {64, 64});
    };
    const auto capture = user.Play({}, true);
    // The callback refers to the texture of the caller, so it must be gone before that texture is.
    widgets = [] {};
    return GetPixel(*capture, 32, 32);
  }
};

TEST_F(Textures, ShowEveryOrderOfChannelsInTheRightColors) {
  // The expected colours are in RGBA order: BGR {10, 20, 30} appears as {30, 20, 10}, and ABGR
  // {255, 20, 30, 40} as {40, 30, 20}. Floats are scaled by 255, so 0.2 becomes 51. Alpha is 255
  // because the background is opaque.
  const std::pair<imaging::ImageLoader::LoadedImage, Pixel> cases[] = {
      {MakeImage<unsigned char>(Channels::kRGB, {10, 20, 30}), {10, 20, 30, 255}},
      {MakeImage<unsigned char>(Channels::kRGBA, {10, 20, 30, 255}), {10, 20, 30, 255}},
      {MakeImage<unsigned char>(Channels::kBGR, {10, 20, 30}), {30, 20, 10, 255}},
      {MakeImage<unsigned char>(Channels::kBGRA, {10, 20, 30, 255}), {30, 20, 10, 255}},
      {MakeImage<unsigned char>(Channels::kABGR, {255, 20, 30, 40}), {40, 30, 20, 255}},
      {MakeImage<unsigned char>(Channels::kY, {50}), {50, 50, 50, 255}},
      {MakeImage<unsigned char>(Channels::kYA, {50, 255}), {50, 50, 50, 255}},
      {MakeImage<unsigned char>(Channels::kAY, {255, 50}), {50, 50, 50, 255}},
      {MakeImage<float>(Channels::kY, {0.2f}), {51, 51, 51, 255}},
      {MakeImage<float>(Channels::kRGB, {0.2f, 0.4f, 0.6f}), {51, 102, 153, 255}},
  };
  for (const auto& [image, color] : cases) {
    SCOPED_TRACE(image.format.ToString());
    const auto texture = GetCache().AddFromLoadedImage("image", image);
    ASSERT_TRUE(texture);
    EXPECT_EQ(GetDrawnColor(*texture), color);
  }
}

TEST_F(Textures, StayUntilTheFrameThatMayDrawThemIsOver) {
  // The returned pointer is dropped at once, so whether the weak pointer expires shows how long
  // the cache itself keeps the texture. A frame being built may already refer to the first texture
  // when the second takes its name.
  const std::weak_ptr first = GetCache().AddFromLoadedImage("a", MakeImage<unsigned char>(Channels::kY, {1}));
  const std::weak_ptr second = GetCache().AddFromLoadedImage("a", MakeImage<unsigned char>(Channels::kY, {2}));
  EXPECT_FALSE(first.expired());
  GetCache().Erase("a");
  EXPECT_EQ(GetCache().GetImage("a"), nullptr);
  EXPECT_FALSE(second.expired());

  DrawFrame();
  EXPECT_TRUE(first.expired());
  EXPECT_TRUE(second.expired());
}

TEST_F(Textures, KeepTheirNameWhenTheNextPictureFails) {
  const auto texture = GetCache().AddFromLoadedImage("a", MakeImage<unsigned char>(Channels::kY, {1}));
  // A failed load returns null and must leave the earlier texture under the name.
  EXPECT_EQ(GetCache().AddFromDisk("a", TemporaryFolder() / "missing.png"), nullptr);
  EXPECT_EQ(GetCache().GetImage("a"), texture);
}

TEST_F(Textures, MakeIconsAsWhiteShapesOfTheAskedSize) {
  const std::string resource = "resources/icons/favorite.png";
  const auto icon = GetCache().GetIcon(resource, 24);
  ASSERT_TRUE(icon);
  EXPECT_EQ(icon->GetSize(), (cgmath::Size<int>{24, 24}));
  // The name and the size together identify an icon: the same pair gives the same texture, another
  // size gives another one, and size 0 none.
  EXPECT_EQ(GetCache().GetIcon(resource, 24), icon);
  EXPECT_NE(GetCache().GetIcon(resource, 16), icon);
  EXPECT_EQ(GetCache().GetIcon(resource, 0), nullptr);
  const Pixel color = GetDrawnColor(*icon);
  // White drawn with some transparency over black is grey, so the three channels agree whether or
  // not the shape covers the middle.
  EXPECT_TRUE(color.x == color.y && color.y == color.z);
}

TEST_F(Textures, MakeRoomForNewOnesWhenTheyCanBeMadeAgain) {
  // Each picture takes 2048 * 2048 * 4 bytes, which is 16 MiB. Three of them fit, and the fourth
  // forces one out.
  constexpr std::uint64_t kSide = 2048, kStride = 4 * kSide;
  const imaging::ImageLoader::LoadedImage large = {
      .format = PixelFormat(Channels::kRGBA, PixelFormat::ChannelDepth::kByte),
      .size_in_bytes = kStride * kSide,
      .size = {kSide, kSide},
      .stride = kStride,
      .pixels = std::make_shared<std::vector<std::uint8_t>>(kStride * kSide)};
  for (const char* name : {"a", "b", "c"}) GetCache().AddReplaceable(name, large);
  // Lets the frames that may draw the three textures pass, as those are not given up before.
  for (int frame = 0; frame < 2; ++frame) DrawFrame();
  // Asking for "a" counts as a use, so "b" is now the one unused for longest and goes when "d"
  // arrives.
  GetCache().GetImage("a");

  GetCache().AddReplaceable("d", large);

  std::string left;
  for (const char* name : {"a", "b", "c", "d"}) left += GetCache().GetImage(name) ? name : "";
  EXPECT_EQ(left, "acd");
}

}  // namespace

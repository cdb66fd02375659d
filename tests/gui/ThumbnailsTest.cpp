/*
 * Shrinks images of several pixel formats to thumbnails, then drives the system that gives image
 * entities their thumbnails over a number of frames. The first tests call MakeThumbnail directly
 * on images of one repeated pixel, so reading the first pixel of the result is enough. The fixture
 * runs the creation system against a real task system, but replaces the upload with a callback
 * that records names, so no graphics device is needed. DrawFrame lets the system start jobs first
 * and then finishes them, which means their results are there for the next frame.
 */
#include <gmock/gmock.h>

#include "gui/ThumbCreationSystem.h"
#include "thumbnails/Thumbnail.h"
#include "world/World.h"
#include "world/images/ImageData.h"
#include "world/systems/TaskSystem.h"

namespace {

using Channels = imaging::PixelFormat::Channels;
using testing::ElementsAre;

// Every pixel holds the same values.
template <class T>
std::shared_ptr<const imaging::Image<T>> MakeImage(cgmath::Size<int> size, Channels layout,
                                                   const std::vector<T>& pixel) {
  // Rows are packed without padding, and the stride counts bytes: 3 float RGBA pixels take 3 * 4 *
  // 4 = 48.
  const size_t stride = static_cast<size_t>(size.width) * pixel.size() * sizeof(T);
  auto bytes = std::make_shared<std::vector<std::uint8_t>>(stride * static_cast<size_t>(size.height));
  auto* values = reinterpret_cast<T*>(bytes->data());
  // The channel values repeat through the buffer. With three channels, value 4 is channel 1 of the
  // second pixel.
  for (size_t i = 0; i < bytes->size() / sizeof(T); ++i) values[i] = pixel[i % pixel.size()];
  return std::make_shared<const imaging::Image<T>>(bytes, size, stride, layout);
}

// An empty vector means that no thumbnail was made. Otherwise its length is the number of
// channels, so the tests check the format and the colors at once.
std::vector<int> GetFirstPixel(const imaging::ImageVariant& source) {
  const auto thumbnail = gui::MakeThumbnail(source);
  if (!thumbnail) return {};
  const unsigned char* pixel = thumbnail->GetData();
  return {pixel, pixel + thumbnail->GetPixelFormat().GetNumChannels()};
}

TEST(Thumbnails, HaveAtMost512PixelsAlongASide) {
  // The longer side becomes 512 and the other follows, rounded down: 1000 * 512 / 3000 = 170.67
  // gives 170. For 5000 x 2 that would be 0, so a side is kept at 1 or more.
  const std::pair<cgmath::Size<int>, cgmath::Size<int>> cases[] = {
      {{2048, 1024}, {512, 256}}, {{1000, 3000}, {170, 512}}, {{300, 200}, {300, 200}}, {{5000, 2}, {512, 1}}};
  for (const auto& [size, expected] : cases) {
    const auto image = MakeImage<unsigned char>(size, Channels::kRGB, {1, 2, 3});
    const auto thumbnail = gui::MakeThumbnail(image);
    ASSERT_TRUE(thumbnail);
    EXPECT_EQ(thumbnail->GetSize(), expected);
    // This compares the pointers, not the pixels: an image that already fits must come back as the
    // same object, without a copy.
    EXPECT_EQ(thumbnail == image, size == expected) << "small images are shared";
  }
}

TEST(Thumbnails, ShowEveryKindOfImageInItsColors) {
  constexpr cgmath::Size<int> kSize{3, 2};
  EXPECT_THAT(GetFirstPixel(MakeImage<unsigned char>(kSize, Channels::kY, {7})), ElementsAre(7, 7, 7));
  // Gray is spread over red, green and blue, and a fourth channel appears when the source has
  // alpha.
  EXPECT_THAT(GetFirstPixel(MakeImage<unsigned char>(kSize, Channels::kYA, {7, 9})), ElementsAre(7, 7, 7, 9));
  EXPECT_THAT(GetFirstPixel(MakeImage<float>(kSize, Channels::kY, {5.6f})), ElementsAre(255, 255, 255));
  // Floats are cut off at 1 before they are scaled to bytes, so 1000 and 1e30 both end at 255. The
  // scale is linear: 0.2 * 255 = 51.
  EXPECT_THAT(GetFirstPixel(MakeImage<float>(kSize, Channels::kRGBA, {0, 1000, 1e30f, 0.2f})),
              ElementsAre(0, 255, 255, 51));
  // Float images in this channel order, 16 bit images and a variant without an image yield no
  // thumbnail instead of wrong colors.
  EXPECT_THAT(GetFirstPixel(MakeImage<float>(kSize, Channels::kAY, {1, 1})), ElementsAre());
  EXPECT_THAT(GetFirstPixel(MakeImage<unsigned short>(kSize, Channels::kRGBA, {1, 1, 1, 1})), ElementsAre());
  EXPECT_THAT(GetFirstPixel({}), ElementsAre());
}

class ThumbCreation : public testing::Test {
 protected:
  ThumbCreation() {
    tasks.OnInit(world);
    system.OnInit(world);
  }
  // The tasks are ended while the world still exists, since members are destroyed after this body.
  ~ThumbCreation() override { tasks.OnDestroy(world); }

  world::Entity AddImage(const imaging::ImageVariant& pixels) {
    // The key is the number of images so far, so the first one is "0". It is also the name under
    // which the upload callback sees the image.
    const std::string key = std::to_string(world.view<world::ImageData>().size());
    return CreateImageEntity(world, {pixels, world::EmbeddedImageRef{key}, std::nullopt});
  }

  void DrawFrame() {
    system.OnUpdate(world);
    // The jobs are counted before the loop below, which runs until none are left.
    most_jobs = std::max(most_jobs, tasks.GetActiveTaskCount());
    while (tasks.GetActiveTaskCount() > 0) tasks.OnUpdate(world);
  }

  world::World world;
  world::TaskSystem tasks{2};
  std::vector<std::string> uploads;
  std::shared_ptr<const thumbnails::ImGuiTexture> uploaded =
      std::make_shared<thumbnails::ImGuiTexture>(nullptr, cgmath::Size<int>());
  // `uploaded` is read at each call, so a test can set it to null later to make uploads fail. The
  // texture data itself is ignored.
  gui::ThumbCreationSystem system{[this](const std::string& name, const auto&) {
    uploads.push_back(name);
    return uploaded;
  }};
  size_t most_jobs = 0;
};

TEST_F(ThumbCreation, MakesAFewAtATime) {
  std::vector<world::Entity> images;
  for (int i = 0; i < 5; ++i) images.push_back(AddImage(MakeImage<unsigned char>({2, 2}, Channels::kRGB, {1, 2, 3})));
  // Five images at two per frame need three frames to start, 2 + 2 + 1, and the fourth is there to
  // take in the last result.
  for (int frame = 0; frame < 4; ++frame) DrawFrame();

  EXPECT_EQ(most_jobs, 2u);
  EXPECT_EQ(uploads.size(), 5u);
  for (const world::Entity image : images) EXPECT_TRUE(image.Has<thumbnails::Thumbnail>());

  // A missing thumbnail is the request for a new one, so taking it off is enough to have it made
  // again.
  images[0].Remove<thumbnails::Thumbnail>();
  for (int frame = 0; frame < 2; ++frame) DrawFrame();
  EXPECT_TRUE(images[0].Has<thumbnails::Thumbnail>()) << "it was taken off for a new one";

  // Shutting down takes the thumbnails off entities that live on.
  system.OnDestroy(world);
  EXPECT_FALSE(images[0].Has<thumbnails::Thumbnail>());
}

TEST_F(ThumbCreation, DoesNotTryAgainBeforeThePixelsChange) {
  // A null texture stands for a failed upload. Without a memory of the failure, the four frames
  // would record the name more than once.
  uploaded = nullptr;
  const world::Entity image = AddImage(MakeImage<unsigned char>({2, 2}, Channels::kRGB, {1, 2, 3}));
  for (int frame = 0; frame < 4; ++frame) DrawFrame();
  EXPECT_THAT(uploads, ElementsAre("0"));

  // The pixels stay the same object here. The new source alone makes the system try again, under
  // the new key.
  image.Get<world::ImageData>().source = world::EmbeddedImageRef{"other"};
  for (int frame = 0; frame < 4; ++frame) DrawFrame();
  EXPECT_THAT(uploads, ElementsAre("0", "other"));
}

}  // namespace

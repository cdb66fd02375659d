/*
 * Drives image loading from request to result: a test emplaces a request component on a texture or
 * image entity, one system update picks it up, and the task updates carry the load to its end. The
 * tests write real PNG files into a temporary folder and tell them apart by their width. Finish
 * runs a load to completion, while a bare system update leaves it under way so that the state in
 * between can be checked. Results are read back from the entities, the image cache and the
 * notification requests in the world's context.
 */
#include <gmock/gmock.h>

#include "TemporaryFolder.h"
#include "gui/ImageLoadingSystem.h"
#include "images/NormalMapOwner.h"
#include "imaging/ImageCache.h"
#include "imaging/ImageOutput.h"
#include "thumbnails/Thumbnail.h"
#include "world/World.h"
#include "world/app/Notifications.h"
#include "world/images/ImageCache.h"
#include "world/images/ImageData.h"
#include "world/images/ImageLoadRequest.h"
#include "world/images/MissingImages.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/systems/TaskSystem.h"

namespace {

class ImageLoading : public testing::Test {
 protected:
  ImageLoading() {
    world::SetImageCache(world, imaging::AggregateImageCache::MakeCache());
    tasks.OnInit(world);
  }
  // Runs before the members are destroyed, so the tasks end while the world and the system still
  // exist.
  ~ImageLoading() override { tasks.OnDestroy(world); }

  // An image file, `size` pixels wide and high.
  util::Path WriteImage(const std::string& name, int size) {
    // The pixel values don't matter, since the tests compare widths only. The largest size used,
    // 1500, gives 2,250,000 pixels, which an int still holds.
    const std::vector<cgmath::Tuple4<unsigned char>> pixels(static_cast<size_t>(size * size));
    const util::Path path = folder / name;
    EXPECT_TRUE(imaging::ImageOutput().SaveRgba8AsPng(path, pixels, size, size));
    return path;
  }

  // Updates the system once, so a request that is emplaced later needs another call. The loop then
  // runs until no task is active; a load that never ended would hang the test here.
  void Finish() {
    system.OnUpdate(world);
    while (tasks.GetActiveTaskCount() > 0) tasks.OnUpdate(world);
  }

  std::vector<std::string> GetMessages() const {
    std::vector<std::string> messages;
    // Without any request object in the context, find gives null and the list stays empty, which
    // is what the tests without failures expect.
    if (const auto* requests = world.ctx().find<world::DisplayNotificationRequests>()) {
      for (const auto& notification : requests->notifications) messages.push_back(notification.message);
    }
    return messages;
  }

  // std::get throws when the image holds another kind of value, so an unexpected pixel type fails
  // the test as well.
  int GetWidth(util::UUID image_id) const {
    const auto image = world.GetByUUID(image_id)->Get<world::ImageData>().image;
    return std::get<std::shared_ptr<const imaging::Image<unsigned char>>>(image)->GetSize().width;
  }

  TemporaryFolder folder;
  world::World world;
  world::TaskSystem tasks{2};
  gui::ImageLoadingSystem system;
};

TEST_F(ImageLoading, ReloadsAnImageAndLeavesItsTextureAlone) {
  const util::Path path = WriteImage("a.png", 3);
  // The two paths differ on purpose: the file is read from the second one, while the cache knows
  // the image by the first, "as/stored.png".
  const world::Entity image = CreateImageEntity(world, {{}, world::DiskImageRef{"as/stored.png", path}, {}});
  const world::ImageTexture settings{.image_id = image.Get<util::UUID>(), .mapping = world::BoxMapping()};
  const world::Entity texture = CreateTextureEntity(world, settings);
  // The second round overwrites the file under the same name. Width 5 can then only come from
  // reading it again, not from the copy cached in the first round.
  for (const int size : {3, 5}) {
    WriteImage("a.png", size);
    // Cleared in each round, so that the check for Dirty below proves that this reload set it.
    world.clear<world::Dirty>();
    texture.Emplace<world::ReloadImageTexture>();
    Finish();

    EXPECT_EQ(GetWidth(settings.image_id), size);
    EXPECT_EQ(world::GetImageCache(world)->Get("as/stored.png"), image.Get<world::ImageData>().image);
    EXPECT_TRUE(image.Has<world::Dirty>());
    ASSERT_FALSE(texture.Has<world::ReloadImageTexture>());
  }
  EXPECT_EQ(texture.Get<world::Texture>(), world::Texture(settings));

  // A copied folder's scene still names the file that it was copied from.
  const util::Path original = WriteImage("original.png", 3);
  // Both files exist and have the same size, so loading the wrong one would go unnoticed in the
  // image itself. The byte cache gives it away, since it would then contain the original.
  image.Get<world::ImageData>().source = world::DiskImageRef{original, path};
  texture.Emplace<world::ReloadImageTexture>();
  Finish();
  EXPECT_FALSE(world::GetImageCache(world)->byte_cache->Contains(original));
}

TEST_F(ImageLoading, TurnsATextureIntoTheImage) {
  const world::Entity color = CreateConstantTextureEntity(world, {1, 0, 0});
  const world::Entity value = CreateFloatConstantTextureEntity(world, 1);
  // The same request must respect the kind of its target: the colour texture becomes an
  // ImageTexture and the float texture a FloatImageTexture. std::get below throws if they are
  // mixed up.
  for (const world::Entity texture : {color, value}) texture.Emplace<world::ImageLoadRequest>(WriteImage("a.png", 3));
  Finish();

  EXPECT_EQ(GetWidth(std::get<world::ImageTexture>(color.Get<world::Texture>().data).image_id), 3);
  EXPECT_EQ(GetWidth(std::get<world::FloatImageTexture>(value.Get<world::Texture>().data).image_id), 3);
  EXPECT_THAT(GetMessages(), testing::IsEmpty());
}

TEST_F(ImageLoading, SwitchesTheNormalMapOn) {
  const world::Entity texture = CreateConstantTextureEntity(world, {});
  const world::Entity material = CreateMaterialEntity(world, "Wall", {});
  material.Get<world::Material>().normal_map.enabled = false;
  // Ties the texture to the material by UUID, so that a load on the texture can reach the normal
  // map's switch.
  texture.Emplace<gui::NormalMapOwner>(material.Get<util::UUID>());

  // The failing load comes first: it must leave the switch off, and it must not keep the second
  // request on the same texture from turning it on.
  texture.Emplace<world::ImageLoadRequest>(folder / "missing.png");
  Finish();
  EXPECT_FALSE(material.Get<world::Material>().normal_map.enabled);

  texture.Emplace<world::ImageLoadRequest>(WriteImage("a.png", 1));
  Finish();
  EXPECT_TRUE(material.Get<world::Material>().normal_map.enabled);
}

TEST_F(ImageLoading, ShowsWhatWasAskedForLast) {
  // The large file takes much longer.
  for (const auto& [first, last] : {std::pair{1500, 2}, {2, 1500}}) {
    const world::Entity texture = CreateConstantTextureEntity(world, {});
    for (const int width : {first, last}) {
      texture.Emplace<world::ImageLoadRequest>(WriteImage("width-" + std::to_string(width) + ".png", width));
      // Starts the first load before the second request is made, so that two loads compete for one
      // texture.
      system.OnUpdate(world);
    }
    Finish();
    EXPECT_EQ(GetWidth(std::get<world::ImageTexture>(texture.Get<world::Texture>().data).image_id), last);
    EXPECT_FALSE(texture.Has<world::ImageLoadInProgress>());
  }
}

TEST_F(ImageLoading, ReplacesThePixelsOfAnImage) {
  const world::Entity image = CreateImageEntity(world, {});
  // Added by hand, to show that new pixels remove a thumbnail made from the old ones.
  image.Emplace<thumbnails::Thumbnail>();
  const util::Path path = WriteImage("a.png", 5);
  image.Emplace<world::ImageLoadRequest>(path);
  // The tasks are not updated yet, so the load is still under way and its marker can be seen.
  system.OnUpdate(world);
  EXPECT_TRUE(image.Has<world::ImageLoadInProgress>());
  Finish();

  EXPECT_EQ(GetWidth(image.Get<util::UUID>()), 5);
  EXPECT_EQ(image.Get<world::ImageData>().GetCacheKey(), path);
  EXPECT_FALSE(image.Has<thumbnails::Thumbnail>()) << "it shows the old pixels";
}

TEST_F(ImageLoading, TellsWhichFileCannotBeRead) {
  const world::Entity image = CreateImageEntity(world, {});
  // The name contains a printf and a format placeholder. It has to reach the message unchanged, so
  // it must never be used as a format string.
  const util::Path path = folder / "100%s {}.png";
  image.Emplace<world::ImageLoadRequest>(path);
  Finish();
  EXPECT_THAT(GetMessages(),
              testing::ElementsAre("Failed to load image '" + path.ToString() + "': Failed to load image from disk"));
  EXPECT_FALSE(image.Has<world::ImageLoadInProgress>());

  image.Emplace<world::ImageLoadRequest>();
  system.OnUpdate(world);
  EXPECT_FALSE(image.Has<world::ImageLoadInProgress>()) << "nothing was asked for";
}

TEST_F(ImageLoading, SurvivesTheDeletionOfItsTarget) {
  const world::Entity texture = CreateConstantTextureEntity(world, {});
  texture.Emplace<world::ImageLoadRequest>(WriteImage("a.png", 1));
  // The load has begun when its target goes away. Its result then has no entity to go to and must
  // be dropped without a crash or a message.
  system.OnUpdate(world);
  world.DeleteEntity(texture);
  Finish();
  EXPECT_THAT(GetMessages(), testing::IsEmpty());
}

TEST_F(ImageLoading, ReplacesAMissingFileEverywhere) {
  const util::Path missing = folder / "missing.png";
  // Two images that refer to the same missing file, since one replacement has to reach both of
  // them.
  const auto add_image = [&] {
    return CreateImageEntity(world, {{}, world::DiskImageRef{missing, missing}, std::nullopt});
  };
  const world::Entity first = add_image();
  const world::Entity second = add_image();
  const util::Path replacement = WriteImage("a.png", 4);

  // A replacement is refused when it does not exist, when it is a folder, and when the path to be
  // replaced is not a missing file. Only the last call queues requests, which Finish then loads.
  EXPECT_FALSE(gui::QueueMissingImageFileReplacement(world, missing, folder / "nowhere.png"));
  EXPECT_FALSE(gui::QueueMissingImageFileReplacement(world, missing, replacement.GetParent())) << "a folder";
  EXPECT_FALSE(gui::QueueMissingImageFileReplacement(world, replacement, replacement)) << "not missing";
  EXPECT_TRUE(gui::QueueMissingImageFileReplacement(world, missing, replacement));
  Finish();
  EXPECT_EQ(GetWidth(first.Get<util::UUID>()), 4);
  EXPECT_EQ(GetWidth(second.Get<util::UUID>()), 4);
  EXPECT_TRUE(world.ctx().contains<world::WithdrawMissingImageFilesNotifications>());
}

}  // namespace

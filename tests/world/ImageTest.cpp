/*
 * Checks how images find their files and what happens when a file is absent. A source is either a
 * file on disk or an image embedded in the model, and normalizing turns it into one consistent
 * form. Paths are then resolved against the folder of the model, and images still without a usable
 * file are grouped, replaced by an embedded image of the same name or reported. The tests share no
 * World, since each test and each path case makes its own.
 */
#include <gmock/gmock.h>

#include "TemporaryFolder.h"
#include "TestFolder.h"
#include "world/Dirty.h"
#include "world/World.h"
#include "world/app/Notifications.h"
#include "world/images/ImageData.h"
#include "world/images/ImagePaths.h"
#include "world/images/MissingImages.h"

namespace world {
namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

decltype(ImageData::source) Normalized(decltype(ImageData::source) source) {
  ImageData image{.source = std::move(source)};
  NormalizeImageDataPaths(image);
  return image.source;
}

TEST(ImageData, PathsAreFilledFromEachOther) {
  const decltype(ImageData::source) a = DiskImageRef{"a", "a"};
  EXPECT_EQ(Normalized(DiskImageRef{"a", ""}), a);
  EXPECT_EQ(Normalized(DiskImageRef{"", "a"}), a);
  // An embedded reference whose source is the disk becomes a disk reference, with the key used as
  // the path.
  EXPECT_EQ(Normalized(EmbeddedImageRef{"a", ImageSource::kDisk}), a);

  const decltype(ImageData::source) none = EmbeddedImageRef{"", ImageSource::kNone};
  // Without a key there is nothing to find, so the source falls back to kNone.
  EXPECT_EQ(Normalized(EmbeddedImageRef{"", ImageSource::kSketchUp}), none);
}

TEST(ImagePaths, AreBesideTheModelOrWhereTheSceneKnewThem) {
  // The scene was saved with its textures in old_folder and is now opened from folder.
  const TemporaryFolder old_folder, folder;
  const util::Path original = old_folder.Write("tex/oak.png", "");
  const util::Path came_along = folder.Write("tex/oak.png", "");
  const util::Path stayed_behind = old_folder.Write("tex/elm.png", "");
  const util::Path among_images = folder.Write("images/pine.png", "");
  // A relative path is tried beside the model first, so came_along wins although the original
  // still exists. Next comes the place the scene knew, and a file of the same name in the images
  // folder also serves. If nothing is found, an absolute path stays as it is and a relative one is
  // placed beside the model.
  const struct {
    DiskImageRef stored;
    util::Path file;
  } cases[] = {
      {{original, "tex/oak.png"}, came_along},
      {{stayed_behind, "tex/elm.png"}, stayed_behind},
      {{old_folder / "gone/oak.png", "tex/oak.png"}, came_along},
      {{"oak.png", "tex/oak.png"}, came_along},
      {{"C:/tex/pine.png", "C:/tex/pine.png"}, among_images},
      {{"C:/tex/gone.png", "C:/tex/gone.png"}, "C:/tex/gone.png"},
      {{"gone.png", "gone.png"}, folder / "gone.png"},
  };
  for (const auto& [stored, file] : cases) {
    World world;
    const Entity image = CreateImageEntity(world, {.source = stored});
    ResolveImagePaths(world, folder / "house.skp", ImageScope::kAnywhere);
    EXPECT_EQ(std::get<DiskImageRef>(image.Get<ImageData>().source).disk_path, file);
  }
}

class MissingImages : public testing::Test {
 protected:
  util::UUID CreateImage(util::Path path, util::Path disk_path, bool has_pixels = false) {
    ImageData image{.source = DiskImageRef{std::move(path), std::move(disk_path)}};
    // A null pointer is enough here, because the variant then no longer holds std::monostate and
    // the image counts as loaded.
    if (has_pixels) image.image = std::shared_ptr<const imaging::Image<float>>();
    return CreateImageEntity(world, image).Get<util::UUID>();
  }

  World world;
  const util::Path folder = kTestFolder;
  // This file exists but is not a picture, so an image that points to it has no pixels.
  const util::Path present = folder / "CMakeLists.txt";
};

// An image is listed when its file is absent, even if it has pixels, and also when the file exists
// but gave no pixels. The two images of wood.png share one entry.
TEST_F(MissingImages, AreListedOncePerFile) {
  const util::UUID a = CreateImage("wood.png", folder / "absent.png", true);
  const util::UUID b = CreateImage("wood.png", folder / "absent.png", true);
  const util::UUID unreadable = CreateImage("", present);
  CreateImage("fine", folder / "WorldTest.cpp", true);

  const std::vector<MissingImageFile> missing = GetMissingImageFiles(world);

  ASSERT_EQ(missing.size(), 2);
  EXPECT_THAT(missing[0].image_ids, ElementsAre(unreadable));
  EXPECT_EQ(missing[1].path, "wood.png");
  EXPECT_THAT(missing[1].image_ids, UnorderedElementsAre(a, b));
}

TEST_F(MissingImages, UseAnImageOfTheModelThatHasTheirName) {
  const util::UUID absent = CreateImage("wood", "/nowhere/wood.png");
  CreateImage("stone", "/nowhere/stone.png");
  const ImageData embedded = MakeImageDataSource("wood", ImageSource::kSketchUp);
  CreateImageEntity(world, embedded);
  // Marks left from creating the images would be counted below, where just the one changed image
  // is expected.
  world.clear<Dirty>();

  // The key "wood" matches the embedded image and its source is taken over. Nothing is called
  // "stone", so that image keeps its path and is not counted.
  EXPECT_EQ(UseAvailableImagesForAbsentFiles(world), 1);

  EXPECT_EQ(world.GetByUUID(absent)->Get<ImageData>().source, embedded.source);
  EXPECT_EQ(world.view<Dirty>().size(), 1);
}

TEST_F(MissingImages, AreReportedToTheUser) {
  // A count of zero shows nothing, so three calls leave two notifications.
  DisplayMissingImageFilesNotification(world, 0);
  DisplayMissingImageFilesNotification(world, 1);
  DisplayMissingImageFilesNotification(world, 3);

  const auto& shown = world.ctx().get<DisplayNotificationRequests>().notifications;
  ASSERT_EQ(shown.size(), 2);
  EXPECT_EQ(shown[0].message, "1 missing image file in this scene.");
  EXPECT_EQ(shown[1].message, "3 missing image files in this scene.");
  EXPECT_EQ(shown[1].action->label, "Review files");
}

}  // namespace
}  // namespace world

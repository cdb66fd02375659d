/*
 * Checks which images LoadImages reads, and under which names it leaves them in the cache. A disk
 * image has a key, by which the scene knows it, and a disk path, from which it is read; the tests
 * let the two differ. Images are written into a temporary folder, entities are made for them, and
 * results are compared with the entries of a shared cache.
 */
#include "world/images/LoadImages.h"

#include <gtest/gtest.h>

#include "TemporaryFolder.h"
#include "imaging/ImageCache.h"
#include "world/World.h"
#include "world/images/ImageData.h"

namespace world {
namespace {

// The pixmap text is given with its length of 14 bytes, 11 of header and 3 of pixel, because the
// pixel ends in zero bytes that would otherwise cut the string short.
class LoadImagesTest : public testing::Test {
 protected:
  // A portable pixmap of one red pixel.
  util::Path WriteImage(const char* name) { return folder.Write(name, std::string("P6 1 1 255 \xff\0\0", 14)); }
  Entity CreateImage(util::Path key, util::Path disk_path) {
    return CreateImageEntity(world, {.source = DiskImageRef{std::move(key), std::move(disk_path)}});
  }
  // Index 0 is the first alternative of the variant, which an image still holds when nothing could
  // be read for it.
  static bool IsLoaded(Entity image) { return image.Get<ImageData>().image.index() != 0; }

  TemporaryFolder folder;
  World world;
  std::shared_ptr<imaging::AggregateImageCache> cache = imaging::AggregateImageCache::MakeCache();
};

TEST_F(LoadImagesTest, ReadsWhatItCanAndRemembersItUnderItsOldName) {
  const Entity moved = CreateImage("C:/old/a.ppm", WriteImage("a.ppm"));
  // This file is never written, so the load has to pass over it and still handle the others.
  const Entity missing = CreateImage("b.ppm", folder / "b.ppm");
  const Entity embedded = CreateImageEntity(world, MakeImageDataSource("C:/old/a.ppm", ImageSource::kSketchUp));

  LoadImages(world, cache);

  EXPECT_TRUE(IsLoaded(moved));
  EXPECT_FALSE(IsLoaded(missing));
  EXPECT_EQ(cache->Get("C:/old/a.ppm"), moved.Get<ImageData>().image);

  // The host's image has the same key, and is found in the cache now at the latest.
  LoadImages(world, cache);
  EXPECT_EQ(embedded.Get<ImageData>().image, moved.Get<ImageData>().image);
}

TEST_F(LoadImagesTest, TellsTheFilesOfACopiedFolderFromThoseThatTheSceneKnew) {
  const util::Path original = folder / "house/a.ppm", copy = WriteImage("house-2/a.ppm");
  // One model after the other, in the same window.
  std::vector<Entity> images;
  // In the first round only the copy exists, though the key names the original. The original is
  // written at the end of that round, so the second round can read it, and the third asks for the
  // copy again under the same key.
  for (const util::Path& file : {copy, original, copy}) {
    images.push_back(CreateImage(original, file));
    LoadImages(world, cache);
    WriteImage("house/a.ppm");
  }

  EXPECT_EQ(images[0].Get<ImageData>().image, cache->Get(copy));
  EXPECT_EQ(images[1].Get<ImageData>().image, cache->Get(original));
  EXPECT_EQ(images[2].Get<ImageData>().image, cache->Get(copy));
  // Both files hold the same red pixel, so the difference lies in their being separate images and
  // not in their content.
  EXPECT_NE(cache->Get(copy), cache->Get(original));
}

TEST_F(LoadImagesTest, ReadsManyAtATime) {
  std::vector<Entity> images;
  // All 40 entities share one key but have files of their own, 0.ppm to 39.ppm, so the key alone
  // can't decide what is already loaded.
  for (int i = 0; i < 40; ++i) images.push_back(CreateImage("", WriteImage(fmt::format("{}.ppm", i).c_str())));

  LoadImages(world, cache);

  for (const Entity image : images) EXPECT_TRUE(IsLoaded(image));
}

}  // namespace
}  // namespace world

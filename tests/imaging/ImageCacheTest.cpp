/*
 * Checks the caches that keep shared images by path: a simple one for a single image type, and an
 * aggregate of a float, a byte and a half cache. The aggregate's Get answers with a variant whose
 * index tells the source: 0 for nothing, 1 for float, 2 for byte, 3 for half.
 */
#include "imaging/ImageCache.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace imaging {
namespace {

template <typename T>
std::shared_ptr<const Image<T>> MakePixel() {
  return std::make_shared<const Image<T>>(std::make_shared<std::vector<std::uint8_t>>(sizeof(T)),
                                          cgmath::Size<int>{1, 1}, sizeof(T), PixelFormat::Channels::kY);
}

TEST(ImageCache, ReplacesAnImageAndSaysSo) {
  SimpleImageCache<Image<float>> cache;
  const auto first = MakePixel<float>(), second = MakePixel<float>();

  EXPECT_TRUE(cache.Put("a.exr", first));
  EXPECT_FALSE(cache.Put("a.exr", second));

  // Shared pointers compare by address, so the first image would fail here despite its equal
  // content.
  EXPECT_EQ(cache.Get("a.exr"), second);
  EXPECT_EQ(cache.Size(), 1u);
}

TEST(ImageCache, VisitsImagesInOrderOfPath) {
  SimpleImageCache<Image<float>> cache;
  for (const char* path : {"b", "c", "a"}) cache.Put(path, MakePixel<float>());

  std::vector<std::string> visited;
  cache.ForEach([&](const util::Path& path, const auto&) { visited.push_back(path.ToString()); });

  EXPECT_THAT(visited, testing::ElementsAre("a", "b", "c"));
}

TEST(AggregateImageCache, PrefersBytes) {
  const auto cache = AggregateImageCache::MakeCache();
  EXPECT_EQ(cache->Get("a").index(), 0u);
  // The caches are filled from the least preferred to the most, so each new entry must displace
  // the previous answer.
  cache->half_cache->Put("a", MakePixel<unsigned short>());
  EXPECT_EQ(cache->Get("a").index(), 3u);
  cache->float_cache->Put("a", MakePixel<float>());
  EXPECT_EQ(cache->Get("a").index(), 1u);
  cache->byte_cache->Put("a", MakePixel<unsigned char>());
  EXPECT_EQ(cache->Get("a").index(), 2u);
}

TEST(AggregateImageCache, KeepsNothingWhenMadeSo) {
  const auto cache = AggregateImageCache::MakeNullCache();
  // Put reports a new entry even though nothing is kept.
  EXPECT_TRUE(cache->byte_cache->Put("a", MakePixel<unsigned char>()));
  EXPECT_FALSE(cache->byte_cache->Contains("a"));
  EXPECT_EQ(cache->Get("a").index(), 0u);
}

}  // namespace
}  // namespace imaging

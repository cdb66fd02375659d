/*
 * Plays the renderer's part towards a DisplayDriver: begin, map, write, unmap, end. Finished
 * frames arrive through the callback and are kept, so that a reused buffer would show up as an
 * overwritten older frame.
 */
#include "DisplayDriver.h"

#include <gtest/gtest.h>

#include <vector>

namespace engine {
namespace {

TEST(DisplayDriver, GivesAwayEveryFrameAsAnImageOfItsOwn) {
  std::vector<std::shared_ptr<const imaging::Image<unsigned short>>> frames;
  std::vector<cgmath::Size<int>> sizes;
  DisplayDriver driver([&](auto frame, cgmath::Size<int> size) {
    frames.push_back(std::move(frame));
    sizes.push_back(size);
  });
  const auto show = [&](int width, int height, std::uint16_t value) {
    // The full size becomes the size of the image, while the halved width is what the callback
    // gets as its size: 2 × 2 for a 4 × 2 picture.
    driver.update_begin({.size = {width, height}}, width / 2, height);
    driver.map_texture_buffer()[width * height - 1].x = value;
    driver.unmap_texture_buffer();
    driver.update_end();
  };

  driver.zero();  // nothing to clear yet
  show(4, 2, 11);
  show(4, 2, 22);
  const auto* room = driver.map_texture_buffer();
  driver.unmap_texture_buffer();
  show(2, 2, 33);
  EXPECT_NE(driver.map_texture_buffer(), room) << "a smaller picture must not keep the room of a larger one";
  driver.unmap_texture_buffer();

  ASSERT_EQ(frames.size(), 3u);
  EXPECT_EQ(frames[0]->GetSize(), (cgmath::Size<int>{4, 2}));
  // The last of eight pixels, at four channels per pixel.
  EXPECT_EQ(frames[0]->GetData()[4 * 7], 11);
  EXPECT_EQ(frames[1]->GetData()[4 * 7], 22);
  EXPECT_EQ(frames[2]->GetData()[4 * 3], 33);
  EXPECT_EQ(sizes[0], (cgmath::Size<int>{2, 2}));
}

}  // namespace
}  // namespace engine

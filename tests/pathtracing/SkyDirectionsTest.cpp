// A wrong sign puts the shadows on the wrong side of a house.
#include <gtest/gtest.h>

#include <cmath>

#include "TestScene.h"
#include "world/images/ImageData.h"

namespace engine {
namespace {

class SkyDirections : public testing::Test {
 protected:
  void SetUp() override {
    auto& camera = scene_.camera.Get<world::Camera>();
    camera.projection_type = world::ProjectionType::kPerspective;
    camera.perspective_horizontal_fov_deg = 10;
    scene_.Start();
  }

  // Of twelve views along the horizon and a little up: the one with the most light, as a compass direction.
  int FindBrightest(const decltype(world::EnvironmentData::data)& sky) {
    scene_.environment.Get<world::EnvironmentData>().data = sky;
    scene_.environment.MarkDirty();
    int brightest = -1;
    float most = 0;
    for (int compass = 15; compass < 360; compass += 30) {
      const float angle = cgmath::DegreesToRadians(static_cast<float>(compass));
      auto& view = scene_.camera.Get<world::Camera>().look_at;
      view = {{0, 0, 5}, {std::sin(angle), std::cos(angle), 5.3f}, {0, 0, 1}};
      scene_.camera.MarkDirty();
      if (!scene_.Render()) return -1;
      if (scene_.Center().g > most) std::tie(most, brightest) = std::pair(scene_.Center().g, compass);
    }
    return brightest;
  }

  TestScene scene_{1, {8, 8}};
};

TEST_F(SkyDirections, TheSkyIsBrightestAtTheSun) {
  for (const int compass : {75, 165}) {
    const auto rotation = static_cast<float>(compass);
    EXPECT_EQ(FindBrightest(world::NishitaSky{.sun_elevation_degrees = 17, .sun_rotation_degrees = rotation}), compass);
  }
}

TEST_F(SkyDirections, AnImageTurnsClockwiseAroundItsTop) {
  // Of twelve columns one is white, above the horizon only. The middle of an image is in the east.
  const auto pixels = std::make_shared<std::vector<std::uint8_t>>(2 * 12 * 3);
  std::fill_n(pixels->begin() + 5 * 3, 3, std::uint8_t{255});
  const world::ImageData image{.image = std::make_shared<const imaging::Image<unsigned char>>(
                                   pixels, cgmath::Size<int>{12, 2}, 12 * 3, imaging::PixelFormat::Channels::kRGB)};
  world::TextureEnvironment sky{.image_id = world::CreateImageEntity(scene_.world, image).Get<util::UUID>()};

  EXPECT_EQ(FindBrightest(sky), 75);
  sky.transform.rotation.z = 90;
  EXPECT_EQ(FindBrightest(sky), 165);
}

}  // namespace
}  // namespace engine

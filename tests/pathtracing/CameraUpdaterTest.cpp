/*
 * Runs a CameraUpdater on an otherwise empty scene and checks the camera, film and buffer sizes
 * that come out. The scene and the buffer live as long as the test, so a later update works on top
 * of what an earlier one left behind.
 */
#include "updater/CameraUpdater.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "session/session.h"

namespace engine {
namespace {

class CameraUpdaterTest : public testing::Test {
 protected:
  const ccl::Camera& Update(const world::Camera& camera) {
    // The updater is a temporary, so nothing is carried over except through the scene. The
    // returned reference is to the scene's own camera and shows later updates too.
    CameraUpdater(scene_).Update(camera, buffer_);
    return *scene_.camera;
  }

  ccl::Scene scene_{ccl::SceneParams()};
  ccl::BufferParams buffer_;
};

TEST_F(CameraUpdaterTest, TheFieldOfViewLiesAlongTheShorterSide) {
  world::Camera camera;
  camera.perspective_horizontal_fov_deg = 90;
  const struct {
    cgmath::Size<int> resolution;
    // In the wide picture the vertical angle counts: 2 * atan(tan(45°) * 1080 / 1920) = 1.0248. In
    // the tall one the width is the shorter side, and the 90 degrees stay.
    float fov;
  } cases[] = {{{1920, 1080}, 1.0248f}, {{1000, 1000}, std::numbers::pi_v<float> / 2}, {{1080, 1920}, 1.5708f}};
  for (const auto& [resolution, fov] : cases) {
    camera.resolution = resolution;
    EXPECT_NEAR(Update(camera).fov, fov, 1e-3);
    EXPECT_EQ(buffer_.width, resolution.width);
    EXPECT_EQ(buffer_.full_height, resolution.height);
  }
}

TEST_F(CameraUpdaterTest, AFieldOfViewOf180DegreesIsJustBelow) {
  const world::Camera camera{.perspective_horizontal_fov_deg = 180, .resolution = {100, 100}};
  EXPECT_LT(Update(camera).fov, 3.13f);
}

TEST_F(CameraUpdaterTest, ResolutionsStayWithinWhatCanBeRendered) {
  world::Camera camera;
  camera.resolution = {-5, 2'000'000'000};
  const ccl::Camera& updated = Update(camera);
  EXPECT_EQ(updated.full_width, 1);
  EXPECT_EQ(updated.full_height, 16384);
  EXPECT_TRUE(std::isfinite(updated.fov));
}

TEST_F(CameraUpdaterTest, TurnsTheAxesOfAPanorama) {
  world::Camera camera;
  camera.projection_type = world::ProjectionType::kPanoramic;
  camera.look_at = {{4, 5, 6}, {4, 9, 6}, {0, 0, 1}};
  const ccl::Transform& matrix = Update(camera).matrix;
  // Read by columns: the camera's x axis points forward (+y here), its y axis to the left (-x) and
  // its z axis up.
  EXPECT_EQ(matrix, (ccl::Transform{{0, -1, 0, 4}, {1, 0, 0, 5}, {0, 0, 1, 6}}));
}

TEST_F(CameraUpdaterTest, SetsLensClipAndFilter) {
  world::Camera camera;
  camera.near_clip_depth = -1;
  camera.perspective_lens_radius = 0.2f;
  camera.perspective_focal_distance = 3;
  camera.pixel_filter_type = world::PixelFilterType::kBox;
  camera.pixel_filter_size = 1.5f;
  EXPECT_EQ(Update(camera).nearclip, 1e-5f);
  EXPECT_EQ(Update(camera).aperturesize, 0);
  // The pixel filter size is a radius, and the film wants the full width: 2 * 1.5.
  EXPECT_EQ(scene_.film->filter_width, 3);

  camera.perspective_enable_dof = true;
  camera.pixel_filter_type = world::PixelFilterType::kNone;
  EXPECT_EQ(Update(camera).aperturesize, 0.2f);
  EXPECT_EQ(Update(camera).focaldistance, 3);
  EXPECT_EQ(scene_.film->filter_width, 1);
}

TEST_F(CameraUpdaterTest, AnOrthographicViewIsInMetres) {
  world::Camera camera;
  camera.projection_type = world::ProjectionType::kOrthographic;
  camera.ortho_height = 10;
  camera.resolution = {200, 100};
  const ccl::Camera& updated = Update(camera);
  // The height of 10 gives ±5, and the aspect ratio of 2 widens that to ±10.
  EXPECT_EQ(updated.viewplane_left, -10);
  EXPECT_EQ(updated.viewplane_right, 10);
  EXPECT_EQ(updated.viewplane_bottom, -5);
  EXPECT_EQ(updated.viewplane_top, 5);
}

}  // namespace
}  // namespace engine

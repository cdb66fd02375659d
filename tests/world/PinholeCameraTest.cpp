/*
 * Checks the geometry that turns a camera's position, target and up vector into rays through
 * pixels, and back again. MakeCameraFrame supplies the axes, the perspective and orthographic
 * factories lay out a plane of pixels by an origin and two steps, GetRay goes from a pixel to a
 * ray, and GetPixel goes the other way. Expected values are worked out by hand for views along
 * simple axes, and a tilted camera is covered by a round trip.
 */
#include "world/scene/PinholeCamera.h"

#include <gtest/gtest.h>

#include "world/scene/Camera.h"

namespace world {
namespace {

using cgmath::Vector3f;

void ExpectNear(const Vector3f& actual, const Vector3f& expected) {
  EXPECT_NEAR(actual.x, expected.x, 1e-5);
  EXPECT_NEAR(actual.y, expected.y, 1e-5);
  EXPECT_NEAR(actual.z, expected.z, 1e-5);
}

TEST(CameraFrame, IsProperWhateverTheCameraLooksAt) {
  // Each look_at lists position, target and up. The expected up is always perpendicular to the
  // view: for {0, 1, 1} and a view along y, the part along y is taken off, leaving {0, 0, 1}.
  // Where up can't be used, z takes its place, or y if the view itself runs along z.
  const struct {
    cgmath::LookAt look_at;
    Vector3f direction, up;
  } cases[] = {
      {{{0, 0, 0}, {0, 5, 0}, {0, 0, 2}}, {0, 1, 0}, {0, 0, 1}},
      {{{0, 0, 0}, {0, 5, 0}, {0, 1, 1}}, {0, 1, 0}, {0, 0, 1}},   // up leans forward
      {{}, {0, 1, 0}, {0, 0, 1}},                                  // looks nowhere
      {{{1, 0, 0}, {2, 0, 0}, {0, 0, 0}}, {1, 0, 0}, {0, 0, 1}},   // no up
      {{{1, 0, 0}, {2, 0, 0}, {-3, 0, 0}}, {1, 0, 0}, {0, 0, 1}},  // up along the view
      {{{0, 0, 9}, {0, 0, 0}, {0, 0, 1}}, {0, 0, -1}, {0, 1, 0}},  // straight down
  };
  for (const auto& [look_at, direction, up] : cases) {
    const CameraFrame frame = MakeCameraFrame(look_at);
    ExpectNear(frame.direction, direction);
    ExpectNear(frame.up, up);
    // The order of the factors fixes the handedness: looking along y with z up, right is +x.
    ExpectNear(frame.right, Cross(direction, up));
  }
}

TEST(PinholeCamera, PerspectiveRaysSpanTheHorizontalFieldOfView) {
  const cgmath::LookAt look_at{{1, 2, 3}, {1, 9, 3}, {0, 0, 1}};
  // The focal distance moves the plane of pixels but must not turn the rays, and 0 has to give
  // usable directions too.
  for (const float focal_distance : {0.0f, 1.0f, 7.0f}) {
    const PinholeCamera camera =
        PinholeCamera::MakePerspectiveCamera({200, 100}, look_at, 90, false, 0.5f, focal_distance, 0);
    ExpectNear(GetRay(camera, {100, 50}).direction, {0, 1, 0});
    // Half of 90 degrees has a tangent of 1, so the left edge lies one unit aside for each unit
    // ahead. The picture is half as high as it is wide, which gives 0.5 for the top edge below.
    ExpectNear(GetRay(camera, {0, 50}).direction, Normalize(Vector3f{-1, 1, 0}));
    ExpectNear(GetRay(camera, {100, 0}).direction, Normalize(Vector3f{0, 1, 0.5f}));
    EXPECT_EQ(camera.lens_radius, 0);
  }
}

TEST(PinholeCamera, StaysUprightAtTheWidestFieldOfView) {
  const cgmath::LookAt look_at{{0, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  // Half of 180 degrees is 90, where the tangent has no finite value and rounding can even make it
  // negative. A negative extent would mirror the picture, so the signs of the steps are what
  // matters here.
  const PinholeCamera camera = PinholeCamera::MakePerspectiveCamera({100, 100}, look_at, 180, false, 0, 1, 0);
  EXPECT_GT(camera.pixel_step_x.x, 0);
  EXPECT_LT(camera.pixel_step_y.z, 0);
}

TEST(PinholeCamera, OrthographicPixelsCoverTheHeight) {
  const cgmath::LookAt look_at{{0, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  const PinholeCamera camera = PinholeCamera::MakeOrthographicCamera({200, 100}, look_at, 10, 0);
  // A height of 10 over 100 pixels is 0.1 per pixel, so 200 pixels are 20 wide. The top left
  // corner is therefore 10 to the left and 5 up, on a plane one unit ahead.
  ExpectNear(ToVector(camera.plane_origin), {-10, 1, 5});
  ExpectNear(camera.pixel_step_x, {0.1f, 0, 0});
  ExpectNear(camera.pixel_step_y, {0, 0, -0.1f});
}

TEST(PinholeCamera, DistancesAreThoseThatTheRendererMeans) {
  Camera camera;
  camera.look_at = {{0, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  // By default the distance is the depth along the view, here the y of 4. A panorama has no single
  // view direction and uses the straight length, the root of 9 + 16.
  EXPECT_FLOAT_EQ(GetViewDistance(camera, {3, 4, 0}), 4);
  camera.projection_type = ProjectionType::kPanoramic;
  EXPECT_FLOAT_EQ(GetViewDistance(camera, {3, 4, 0}), 5);
}

TEST(PinholeCamera, FindsThePixelOfWhatARayMeets) {
  for (const auto type : {ProjectionType::kPerspective, ProjectionType::kOrthographic, ProjectionType::kPanoramic}) {
    // One set of values serves all three projections. The up vector is deliberately neither
    // upright nor perpendicular to the view, so that mixed up axes would show.
    const PinholeCamera camera = MakePinholeCamera({.projection_type = type,
                                                    .ortho_height = 3,
                                                    .perspective_focal_distance = 2,
                                                    .resolution = {400, 240},
                                                    .look_at = {{1, -3, 2}, {0.5f, 0.5f, 0.5f}, {0.2f, 0.1f, 1}}});
    for (const cgmath::Point2f pixel : {cgmath::Point2f{200, 120}, {10, 20}, {390, 30}, {150, 235}}) {
      const CameraRay ray = GetRay(camera, pixel);
      // The factor 7 is arbitrary, since any point ahead on a ray belongs to the same pixel.
      const cgmath::Point2f found = GetPixel(camera, ray.origin + 7 * ray.direction);
      EXPECT_NEAR(found.x, pixel.x, 1e-2) << GetName(type);
      EXPECT_NEAR(found.y, pixel.y, 1e-2) << GetName(type);
    }
  }
}

}  // namespace
}  // namespace world

/*
 * Checks how a camera takes over the view of SketchUp and what a reset leaves of the user's
 * changes. The tests start from one made-up view, apply it directly or put it into the context of
 * a world, and compare the camera's fields.
 */
#include "world/scene/Camera.h"

#include <gtest/gtest.h>

#include "world/World.h"
#include "world/sketchup/SketchUpModel.h"
#include "world/sketchup/SketchUpView.h"

namespace world {
namespace {

// The viewport is twice as wide as it is high, which matters where a vertical angle is converted.
SketchUpView MakeView(SketchUpCameraType type) {
  SketchUpView view;
  view.camera.type = type;
  view.camera.look_at = {{1, 2, 3}, {4, 5, 6}, {0, 0, 1}};
  view.camera.fov = 60.0f;
  view.camera.ortho_height = 100.0f;
  view.viewport_width = 2000.0f;
  view.viewport_height = 1000.0f;
  return view;
}

TEST(Camera, FollowsTheViewOfTheHost) {
  Camera camera;
  ApplySketchUpView(camera, MakeView(SketchUpCameraType::kTwoPointPerspective));

  EXPECT_EQ(camera.look_at.target, (cgmath::Point3f{4, 5, 6}));
  EXPECT_EQ(camera.projection_type, ProjectionType::kPerspective);
  EXPECT_FLOAT_EQ(camera.perspective_horizontal_fov_deg, 60.0f);
  // The height comes in inches and is kept in meters: 100 * 0.0254 = 2.54. The look-at points are
  // taken over unscaled.
  EXPECT_FLOAT_EQ(camera.ortho_height, 2.54f);
}

TEST(Camera, TurnsAVerticalFieldOfViewIntoTheHorizontalOne) {
  SketchUpView view = MakeView(SketchUpCameraType::kPerspective);
  view.camera.fov = 90.0f;
  view.camera.fov_is_height = true;

  Camera camera;
  ApplySketchUpView(camera, view);
  // Half of 90 degrees has a tangent of 1, times the aspect of 2000 / 1000 gives 2.
  EXPECT_NEAR(camera.perspective_horizontal_fov_deg, 126.870f, 1e-3f);  // 2 atan 2

  // A view that was never shown counts as 1000 x 400.
  view.viewport_width = 0.0f;
  // Neither size is usable, so the aspect becomes 1000 / 400 = 2.5.
  view.viewport_height = -1.0f;
  ApplySketchUpView(camera, view);
  EXPECT_NEAR(camera.perspective_horizontal_fov_deg, 136.397f, 1e-3f);  // 2 atan 2.5
}

TEST(Camera, KeepsWhatTheUserOverrides) {
  Camera camera{.ortho_height = 7.0f,
                .ortho_override_height = true,
                .perspective_horizontal_fov_deg = 20.0f,
                .perspective_override_fov = true};

  // Position and projection type still follow the host. The flags protect only the height and the
  // angle.
  ApplySketchUpView(camera, MakeView(SketchUpCameraType::kOrthographic));

  EXPECT_EQ(camera.projection_type, ProjectionType::kOrthographic);
  EXPECT_EQ(camera.look_at.position, (cgmath::Point3f{1, 2, 3}));
  EXPECT_EQ(camera.ortho_height, 7.0f);
  EXPECT_EQ(camera.perspective_horizontal_fov_deg, 20.0f);
}

TEST(Camera, ResetKeepsTheFramingUnlessTheHostGivesOne) {
  const Camera edited{.projection_type = ProjectionType::kOrthographic,
                      .ortho_height = 7.0f,
                      .ortho_override_height = true,
                      .perspective_enable_dof = true,
                      .resolution = {10, 10}};
  World world;
  world.ctx().emplace<SketchUpView>(MakeView(SketchUpCameraType::kPerspective));

  Camera camera = edited;
  ResetCameraSettings(world, camera);
  // The world has a view but no model yet, so the view is ignored. Projection and height stay,
  // while the override flag, depth of field and resolution return to their defaults.
  EXPECT_EQ(camera, (Camera{.projection_type = ProjectionType::kOrthographic, .ortho_height = 7.0f}));

  camera = edited;
  // With a model present the reset applies the view, so the edited projection and height of 7 give
  // way to those of the host.
  world.ctx().emplace<SketchUpModel>();
  ResetCameraSettings(world, camera);
  EXPECT_EQ(camera.projection_type, ProjectionType::kPerspective);
  EXPECT_FLOAT_EQ(camera.ortho_height, 2.54f);
  // The resolution goes back to its default in this case as well.
  EXPECT_EQ(camera.resolution.width, 1920);
}

}  // namespace
}  // namespace world

/*
 * Checks where the overlay places a light on the rendered picture, and when it gives it no place
 * at all. The first test calls the projection directly with points whose positions can be worked
 * out by hand. The second runs the system on a world and watches the light's LightScreenPosition
 * appear, move and vanish as the viewport and the camera change.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "gui/LightOverlaySystem.h"
#include "viewport/LightScreenPosition.h"
#include "world/World.h"
#include "world/app/ViewportCamera.h"
#include "world/scene/Camera.h"
#include "world/scene/Light.h"

namespace {

using gui::LightOverlaySystem;
using world::ProjectionType;

// Stands at the origin and looks along +y with z up. At 90 degrees, half the picture's width
// equals the depth.
world::Camera MakeCamera(ProjectionType projection = ProjectionType::kPerspective) {
  world::Camera camera;
  camera.projection_type = projection;
  camera.perspective_horizontal_fov_deg = 90;
  camera.ortho_height = 10;
  camera.near_clip_depth = 0.1f;
  camera.resolution = {200, 100};
  camera.look_at = {{0, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  return camera;
}

world::ViewportCamera MakeViewport() {
  world::ViewportCamera viewport;
  viewport.render_result_size = {200, 100};
  return viewport;
}

TEST(LightOverlay, FollowsTheProjection) {
  struct Case {
    ProjectionType projection;
    cgmath::Point3f point;
    cgmath::Point2f expected;
  };
  // In perspective {1, 5, 2} lies 1/5 to the right and 2/5 up, at 100 pixels per unit: x = 100 +
  // 20, y = 50 - 40. Orthographic shows 10 units in 100 pixels, so depth plays no part: x = 100 +
  // 50, y = 50 + 25. The panorama spreads 360 degrees over 200 pixels and 180 over 100: 45 degrees
  // are 25 pixels, 60 degrees up are 33.3.
  const Case cases[] = {
      {ProjectionType::kPerspective, {1, 5, 2}, {120, 10}},
      {ProjectionType::kPerspective, {0, 7, 0}, {100, 50}},
      {ProjectionType::kPerspective, {5, 5, -2.5f}, {200, 100}},  // the last corner still counts
      {ProjectionType::kOrthographic, {5, 7, -2.5f}, {150, 75}},
      {ProjectionType::kPanoramic, {1, 1, 0}, {125, 50}},
      {ProjectionType::kPanoramic, {0, 1, std::numbers::sqrt3_v<float>}, {100, 100.0f / 6}},
  };
  for (const Case& c : cases) {
    const auto position = LightOverlaySystem::ProjectToScreen(c.point, MakeCamera(c.projection), MakeViewport());
    ASSERT_TRUE(position);
    EXPECT_NEAR(position->x, c.expected.x, 1e-3);
    EXPECT_NEAR(position->y, c.expected.y, 1e-3);
  }
}

TEST(LightOverlay, MarksOnlyWhatThePictureShows) {
  world::World world;
  // Kept as a reference, so that the later change of the offset reaches the system.
  auto& viewport = world.ctx().emplace<world::ViewportCamera>(MakeViewport());
  world::Entity camera = CreateCameraEntity(world, MakeCamera());
  const world::Entity light = CreateLightEntity(world, "Lamp", {}, cgmath::Translation({1, 5, 2}));
  LightOverlaySystem system;

  system.OnUpdate(world);
  ASSERT_TRUE(light.Has<gui::LightScreenPosition>());

  // Panned away, the place moves along.
  viewport.render_result_offset = {1000, 0};
  system.OnUpdate(world);
  EXPECT_NEAR(light.Get<gui::LightScreenPosition>().position.x, 1120, 1e-3);

  camera.Get<world::Camera>().look_at.target = {0, -1, 0};
  system.OnUpdate(world);
  EXPECT_FALSE(light.Has<gui::LightScreenPosition>()) << "it is behind the camera";

  // The view direction and the up vector are both +y. Their cross product is zero, so there is no
  // sideways axis to project onto.
  camera.Get<world::Camera>().look_at = {{0, 0, 0}, {0, 1, 0}, {0, 1, 0}};
  system.OnUpdate(world);
  EXPECT_FALSE(light.Has<gui::LightScreenPosition>()) << "nothing is up";
}

}  // namespace

/*
 * Creates camera entities and resets a camera's settings without losing its view.
 */
#include "world/scene/Camera.h"

#include "world/World.h"
#include "world/sketchup/SketchUpModel.h"
#include "world/sketchup/SketchUpView.h"

namespace world {

Entity CreateCameraEntity(World& world, const Camera& camera) {
  Entity entity = world.CreateEntity("Camera");
  entity.Emplace<Camera>(camera);
  return entity;
}

void ResetCameraSettings(const World& world, Camera& camera) {
  // Projection, field of view, orthographic height and position survive the reset; the other
  // fields return to their defaults.
  const Camera framing = camera;
  camera = Camera{};
  camera.projection_type = framing.projection_type;
  camera.ortho_height = framing.ortho_height;
  camera.perspective_horizontal_fov_deg = framing.perspective_horizontal_fov_deg;
  camera.look_at = framing.look_at;

  const SketchUpView* view = world.ctx().find<SketchUpView>();
  // Comes last so that the SketchUp view overrides the kept framing, provided a model is present.
  if (view && world.ctx().contains<SketchUpModel>()) ApplySketchUpView(camera, *view);
}

}  // namespace world

#pragma once

#include "world/Forward.h"
#include "world/sketchup/SketchUpView.h"

namespace su {

// Keeps the host's view, and moves the render's camera to it when asked to.
class SketchUpCameraManager {
 public:
  explicit SketchUpCameraManager(world::World& world);

  void UpdateView(const world::SketchUpView& view);
  // The camera is to take the view's size too, and to drop the user's overrides.
  void MatchViewport();
  void Clear();

  bool IsCameraBehind() const { return is_view_new_ || matches_viewport_; }
  void UpdateCamera();

 private:
  world::SketchUpView& GetView() const;

  world::World& world_;
  bool is_view_new_ = false;
  bool matches_viewport_ = false;
};

}  // namespace su

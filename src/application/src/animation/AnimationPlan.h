#pragma once

#include <vector>

#include "cgmath/LookAt.h"
#include "world/app/Animation.h"
#include "world/sketchup/SketchUpScenes.h"

namespace application {

// The way of the camera through the host's scenes, as they were when the animation began.
struct AnimationPlan {
  std::vector<world::SketchUpScene> scenes;
  std::vector<world::AnimationSegment> segments;
  bool animate_shadows = false;
  int first_frame = 0;
  int frame_count = 0;  // to be rendered, beginning with the first one
};

// A scene need not store a view or shadows. As in the host, it then leaves them as they are: those of the scene before
// it, or these.
struct AnimationStart {
  cgmath::LookAt look_at;
  world::SketchUpShadows shadows;
};

AnimationPlan PlanAnimation(const world::SketchUpScenes& scenes, const world::SketchUpAnimation& settings,
                            const AnimationStart& start = {});

struct AnimationView {
  cgmath::LookAt look_at;
  cgmath::Vector3f sun_direction;
};

// What one of the plan's frames shows.
AnimationView GetAnimationView(const AnimationPlan& plan, int frame_number);

}  // namespace application

#pragma once

#include <optional>
#include <string>
#include <utility>

#include "cgmath/LookAt.h"
#include "cgmath/Size.h"
#include "cgmath/Vector.h"
#include "util/Path.h"

// Context values around the rendering of the host's scenes as a numbered series of pictures.
namespace world {

// What the user set for animations of this model.
struct SketchUpAnimation {
  int frames_per_second = 24;
  util::Path output_directory;
  std::string filename_prefix = "animation";
  std::optional<std::pair<int, int>> frame_range;  // first and last, from 0; absent means all
  bool animate_shadows = false;
};

// Where the picture of a frame goes. Frames count from 0.
util::Path GetFramePath(const SketchUpAnimation& animation, int frame_number);

// What replaces the scene's own settings while the next animation is rendered.
struct AnimationSettingsOverrides {
  bool override_resolution = false;
  int width = 1000;
  int height = 1000;
  bool override_samples = false;
  int samples_per_pixel = 256;
};

struct StartAnimationRequest {};
struct StopAnimationRequest {};
struct DismissAnimationCompletedRequest {};

// There while an animation is being rendered. Holds what it changes as the user had set it: this comes back at the end,
// and a scene document that is written meanwhile holds it, too.
struct AnimationRenderMode {
  std::optional<cgmath::LookAt> look_at;
  std::optional<cgmath::Size<int>> resolution;
  std::optional<int> samples_per_pixel;
  std::optional<cgmath::Vector3f> sun_direction;
};

struct AnimationProgress {
  int frame_number = 0;
  int total_frames = 0;
  float fraction = 0.0f;
  util::Path output_file;  // written last
  double elapsed_seconds = 0.0;
  double remaining_seconds = 0.0;
  std::optional<cgmath::Size<int>> resolution_override;
  std::optional<int> samples_override;
};

// There from the end of an animation until the user dismisses it.
struct AnimationCompleted {
  int total_frames = 0;
  double total_seconds = 0.0;
  util::Path output_directory;
};

}  // namespace world

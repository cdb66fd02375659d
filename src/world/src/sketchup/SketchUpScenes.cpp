/*
 * Turns the scenes included in the animation into timed segments: a hold on each scene, preceded
 * by a move from the one before if there is a transition. Times come from the scene itself or from
 * the page options. CalculateTotalFrames adds up the frames of the same segments, so both agree on
 * the length.
 */
#include "world/sketchup/SketchUpScenes.h"

#include <algorithm>

namespace world {

// A negative time means that the scene has none of its own; zero counts as a real time.
double GetSceneDelayTimeInSeconds(const SketchUpScene& scene, const PageOptions& options) {
  return scene.delay_time >= 0.0 ? scene.delay_time : options.slide_time;
}

double GetSceneTransitionTimeInSeconds(const SketchUpScene& scene, const PageOptions& options) {
  return scene.transition_time >= 0.0 ? scene.transition_time : options.transition_time;
}

std::vector<std::size_t> GetIncludedSceneIndices(const SketchUpScenes& scenes) {
  std::vector<std::size_t> indices;
  for (std::size_t i = 0; i < scenes.scenes.size(); ++i) {
    if (scenes.scenes[i].include_in_animation) indices.push_back(i);
  }
  return indices;
}

// Two scenes with a delay of 1 s and a transition of 2 s give, at 30 frames per second, segments
// of 30, 60 and 30 frames.
std::vector<AnimationSegment> GetAnimationSegments(const SketchUpScenes& scenes, int frames_per_second) {
  constexpr double kMostFrames = 1e6;  // of one segment; the host takes any time
  const int rate = std::clamp(frames_per_second, 1, 120);
  // Fractions are cut off: 2.5 s at 25 frames per second gives 62. The limit applies before the
  // cast, as a double beyond the range of int has no defined conversion.
  const auto to_frames = [&](double seconds) {
    return seconds > 0.0 ? static_cast<int>(std::min(seconds * rate, kMostFrames)) : 0;
  };

  std::vector<AnimationSegment> segments;
  for (const std::size_t index : GetIncludedSceneIndices(scenes)) {
    const SketchUpScene& scene = scenes.scenes[index];
    const double transition = GetSceneTransitionTimeInSeconds(scene, scenes.page_options);
    // Nothing leads into the first scene. A move shows both of its ends.
    if (const int frames = to_frames(transition); !segments.empty() && frames > 0) {
      segments.push_back({segments.back().to, index, transition, std::max(frames, 2)});
    }
    const double delay = GetSceneDelayTimeInSeconds(scene, scenes.page_options);
    // At least one frame, so that a scene without delay still appears.
    segments.push_back({index, index, delay, std::max(to_frames(delay), 1)});
  }
  return segments;
}

int CalculateTotalFrames(const SketchUpScenes& scenes, int frames_per_second) {
  int total = 0;
  for (const AnimationSegment& segment : GetAnimationSegments(scenes, frames_per_second)) total += segment.frames;
  return total;
}

}  // namespace world

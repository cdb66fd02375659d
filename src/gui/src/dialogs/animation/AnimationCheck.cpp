/*
 * Finds out whether an animation can be rendered and which picture it would replace first.
 * CanWriteInto tries the folder on disk, and its caller keeps the answer and passes it to
 * CheckAnimation as a flag. CheckAnimation goes from the plain settings to the frame count and
 * returns the text of the first check that fails.
 */
#include "dialogs/animation/AnimationCheck.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace gui {
namespace {

bool IsWithin(int value, cgmath::Tuple2<int> range) { return value >= range.x && value <= range.y; }

}  // namespace

bool CanWriteInto(const util::Path& folder) {
  if (!folder.ExistsAsDirectory()) return false;
  std::string path = (folder / ".lumentide_write_test-XXXXXX").ToString();
  // mkstemp replaces the X's in `path` itself, so unlink gets the real name. The name is a new
  // one, so no file of the user is overwritten.
  const int file = mkstemp(path.data());
  if (file < 0) return false;
  const bool written = write(file, "ok", 2) == 2;
  // Closing can report a write error that came late, so it counts too. The file is removed
  // whatever the results are.
  const bool closed = close(file) == 0;
  unlink(path.c_str());
  return written && closed;
}

std::optional<util::Path> FindExistingFrame(const world::SketchUpAnimation& animation, int total_frames) {
  const auto [first, last] = animation.frame_range.value_or(std::pair(0, total_frames - 1));
  // Both ends count from 0 and are included. With 48 frames a range of 40 to 100 looks at 40 to
  // 47.
  for (int number = first; number <= std::min(last, total_frames - 1); ++number) {
    util::Path path = GetFramePath(animation, number);
    if (path.Exists()) return path;
  }
  return std::nullopt;
}

std::optional<std::string> CheckAnimation(const world::SketchUpScenes& scenes,
                                          const world::SketchUpAnimation& animation,
                                          const world::AnimationSettingsOverrides& overrides, bool folder_is_writable) {
  if (GetIncludedSceneIndices(scenes).size() < 2) return "At least two scenes marked for animation are required.";
  if (animation.output_directory.IsEmpty()) return "No output directory is configured.";
  if (!folder_is_writable) return "Output directory is not writable.";
  if (animation.filename_prefix.empty()) return "Filename prefix cannot be empty.";
  if (!IsWithin(animation.frames_per_second, kAnimationFrameRates))
    return "Frames per second must be between 1 and 120.";
  if (overrides.override_resolution &&
      !(IsWithin(overrides.width, kAnimationSides) && IsWithin(overrides.height, kAnimationSides))) {
    return "Override resolution is out of bounds.";
  }
  if (overrides.override_samples && !IsWithin(overrides.samples_per_pixel, kAnimationSamples)) {
    return "Override samples per pixel must be between 1 and 32000.";
  }

  const int total_frames = CalculateTotalFrames(scenes, animation.frames_per_second);
  if (total_frames <= 0) return "Calculated total frames is zero.";
  if (!animation.frame_range) return std::nullopt;
  const auto [first, last] = *animation.frame_range;
  if (first < 0 || first > last) return "Invalid frame range specified.";
  // An end beyond the animation is no error, as FindExistingFrame shows. With 48 frames the last
  // start that passes is 47.
  if (first >= total_frames) return "Frame range start is beyond animation length.";
  return std::nullopt;
}

}  // namespace gui

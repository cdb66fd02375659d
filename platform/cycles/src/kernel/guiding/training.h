#pragma once

#include <atomic>
#include <vector>

#include "kernel/guiding/guide.h"
#include "kernel/render_scene.h"

namespace ccl {

// Learns a guide for one view of one scene, in lessons: each traces paths with the guide so far, and makes a better one
// from them and those of the first lessons. These paths are not part of the picture, and when a lesson is due depends
// on nothing but the samples that the picture has and is to get. So a render is the same from run to run.
class Training {
 public:
  const Guide& guide() const { return guide_; }

  // What is known before the first lesson: the guide from an earlier view of the same scene. It serves the preview,
  // which is all that a drag shows. The picture itself must not depend on what was shown before.
  const Guide& earlier_guide() const { return earlier_guide_; }

  // Begins anew, for another view or, unless `is_same_scene`, for another scene.
  void Restart(bool is_same_scene);
  // Holds the lessons that are due before this sample of the picture is taken. False when cancelled.
  bool CatchUp(const RenderScene& scene, int sample, const std::atomic<bool>& cancelled);
  // The sample before which the next one is due.
  int NextLesson() const;

 private:
  bool HoldLesson(const RenderScene& scene, int path_count, const std::atomic<bool>& cancelled);

  Guide guide_;
  size_t lessons_ = 0;  // so far
  Guide earlier_guide_;
  std::vector<PathVertex> vertices_;  // the first ones
  int64_t kept_paths_ = 0;            // that made them
};

}  // namespace ccl

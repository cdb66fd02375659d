#pragma once

#include <atomic>
#include <optional>
#include <vector>

#include "kernel/guiding/guide.h"
#include "kernel/render_scene.h"

namespace ccl {

// Learns a guide for one view of one scene, in lessons: each traces paths with the guide so far, and makes a better one
// from them and those of the first lessons. These paths are not part of the picture. They are traced between its
// samples, a few at a time, so that it never stands still; how many, and when the better guide is used, depends on
// nothing but the samples that the picture has and is to get. So a render is the same from run to run.
class Training {
 public:
  const Guide& guide() const { return guide_; }

  // What is known before the first lesson: the guide from an earlier view of the same scene. It serves the preview,
  // which is all that a drag shows. The picture itself must not depend on what was shown before.
  const Guide& earlier_guide() const { return earlier_guide_; }

  // Begins anew, for another view or, unless `is_same_scene`, for another scene.
  void Restart(bool is_same_scene);
  // Traces the paths that are due before this sample of the picture is taken, and adds their number to `paths`. False
  // when cancelled.
  bool CatchUp(const RenderScene& scene, int sample, const std::atomic<bool>& cancelled, int& paths);
  // The sample before which the next ones are due.
  int NextSample() const;

  // As many as people can wait for between two pictures without wondering.
  static constexpr int kMostPathsAtOnce = 200'000;

 private:
  struct Lesson {
    int first_sample;  // its paths are spread over the samples from here on
    int last_sample;   // before this one it ends
    int path_count;
    int64_t known_paths;  // of the lessons before
    int traced = 0;

    int DueBefore(int sample) const;
  };

  // False if the picture is not worth another one.
  bool BeginLesson(const SceneData& scene, int sample);
  bool TracePaths(const RenderScene& scene, const std::atomic<bool>& cancelled);
  bool MakeLearner(const std::atomic<bool>& cancelled);
  bool EndLesson(const std::atomic<bool>& cancelled);

  Guide guide_;
  size_t lessons_ = 0;  // so far
  Guide earlier_guide_;
  std::optional<Lesson> lesson_;         // the current one
  std::optional<GuideLearner> learner_;  // of the current lesson, once there is no more room for vertices
  std::vector<PathVertex> vertices_;     // the first ones
  int64_t kept_paths_ = 0;               // that made them
  // Of the newest paths. They are used again: memory is dear when it is first touched.
  std::vector<std::vector<PathVertex>> parts_;
  std::vector<PathVertex> batch_;
};

}  // namespace ccl

#include "kernel/guiding/training.h"

#include <tbb/parallel_for.h>

#include <array>
#include <limits>

#include "kernel/flush_to_zero.h"
#include "kernel/integrator.h"

namespace ccl {
namespace {

struct Lesson {
  int before_sample;
  int most_paths;  // a picture of 1280 by 720 pixels has 900,000 in each sample
};
// The picture stands still during a lesson: the last is as long as people can wait without wondering.
constexpr Lesson kLessons[] = {{0, 8'000}, {0, 24'000}, {1, 64'000}, {4, 128'000}, {8, 1'000'000}, {64, 3'000'000}};
constexpr size_t kFirstLessons = 4;

// Limits the memory, whatever the number of bounces.
constexpr size_t kMostVertices = 1'000'000;

// 0 for a lesson that is left out.
int PathsOf(size_t lesson, const SceneData& scene, const Guide& guide) {
  const auto [sample, most] = kLessons[lesson];
  const int64_t pixels = int64_t{scene.camera.width} * scene.camera.height;
  // A small picture is done sooner than much can be learned for it.
  if (lesson < kFirstLessons) return static_cast<int>(std::min<int64_t>(most, pixels * (sample + 1) / 2));

  // The others take a share of the work that is left, the more the noisier the picture, if that makes them better than
  // the one before.
  const float share = std::min(sqr(guide.noise()), 4.0f) / 48;
  const auto work = static_cast<float>(pixels * (scene.integrator.planned_samples - sample));
  const float paths = std::min(share * work, static_cast<float>(most));
  return paths >= 2.0f * static_cast<float>(kLessons[lesson - 1].most_paths) ? static_cast<int>(paths) : 0;
}

// The paths of a lesson, a batch at a time.
class Paths {
 public:
  Paths(const RenderScene& scene, const Guide& guide, size_t lesson, int count)
      : scene_(scene), guide_(guide), seed_(Hash(~static_cast<uint32_t>(lesson))), count_(count) {}

  int traced() const { return traced_; }

  // Gives their vertices. False when no paths are left.
  bool TraceBatch(std::vector<PathVertex>& vertices, const std::atomic<bool>& cancelled) {
    if (traced_ == count_) return false;
    const int end = std::min(traced_ + kParts * kPartSize, count_);
    tbb::parallel_for(0, kParts, [&](int part) {
      const FlushToZero flush;
      ShadingSpace space;
      parts_[part].clear();
      const int first = traced_ + part * kPartSize;
      for (int i = first; i < std::min(first + kPartSize, end) && !cancelled; ++i) {
        // As if the whole picture were one pixel.
        const Sampler sampler(seed_, static_cast<uint32_t>(i));
        const Sampler::Points random = sampler.Get(0);
        TraceTrainingPath(scene_, guide_, {random[kSamplePlace], random[kSampleLens], sampler}, space, parts_[part]);
      }
    });
    traced_ = end;
    vertices.clear();
    for (const auto& part : parts_) vertices.insert(vertices.end(), part.begin(), part.end());
    return true;
  }

 private:
  static constexpr int kParts = 128, kPartSize = 128;

  const RenderScene& scene_;
  const Guide& guide_;
  const uint32_t seed_;
  const int count_;
  int traced_ = 0;
  std::array<std::vector<PathVertex>, kParts> parts_;  // used again: memory is dear when it is first touched
};

}  // namespace

void Training::Restart(bool is_same_scene) {
  // A pause in a drag is enough for the first lessons, but not for a better guide than the one that is there.
  constexpr size_t kEnoughLessons = 3;
  if (!is_same_scene) {
    earlier_guide_ = {};
  } else if (lessons_ >= kEnoughLessons) {
    earlier_guide_ = std::move(guide_);
  }
  guide_ = {};
  lessons_ = 0;
  vertices_.clear();
  kept_paths_ = 0;
}

int Training::NextLesson() const {
  return lessons_ < std::size(kLessons) ? kLessons[lessons_].before_sample : std::numeric_limits<int>::max();
}

bool Training::CatchUp(const RenderScene& scene, int sample, const std::atomic<bool>& cancelled) {
  if (scene.data->film.pass != PassType::kCombined) lessons_ = std::size(kLessons);
  while (NextLesson() <= sample) {
    if (!HoldLesson(scene, PathsOf(lessons_, *scene.data, guide_), cancelled)) return false;
    ++lessons_;
    if (lessons_ >= kFirstLessons && lessons_ < std::size(kLessons) && PathsOf(lessons_, *scene.data, guide_) == 0) {
      lessons_ = std::size(kLessons);
    }
  }
  if (lessons_ == std::size(kLessons)) vertices_ = std::vector<PathVertex>();
  return true;
}

bool Training::HoldLesson(const RenderScene& scene, int path_count, const std::atomic<bool>& cancelled) {
  Paths paths(scene, guide_, lessons_, path_count);
  const size_t known = vertices_.size();
  vertices_.reserve(kMostVertices);
  for (std::vector<PathVertex> batch;
       vertices_.size() < kMostVertices && !cancelled && paths.TraceBatch(batch, cancelled);) {
    batch.resize(std::min(batch.size(), kMostVertices - vertices_.size()));
    vertices_.insert(vertices_.end(), batch.begin(), batch.end());
  }

  const int64_t kept_paths = kept_paths_ + paths.traced();
  const float growth = static_cast<float>(kept_paths_ + path_count + 1) / static_cast<float>(kept_paths + 1);
  const auto next_batch = [&](std::vector<PathVertex>& batch) { return paths.TraceBatch(batch, cancelled); };
  Guide better = cancelled ? Guide() : Guide({vertices_, growth, next_batch}, cancelled);
  if (cancelled) {
    vertices_.resize(known);
    return false;
  }
  guide_ = std::move(better);
  kept_paths_ = kept_paths;
  return true;
}

}  // namespace ccl

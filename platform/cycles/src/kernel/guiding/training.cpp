#include "kernel/guiding/training.h"

#include <tbb/parallel_for.h>

#include <array>
#include <limits>

#include "kernel/flush_to_zero.h"
#include "kernel/integrator.h"

namespace ccl {
namespace {

struct Plan {
  int before_sample;  // or later, if there are too many paths
  int most_paths;     // a picture of 1280 by 720 pixels has 900,000 in each sample
};
constexpr Plan kLessons[] = {{0, 8'000}, {0, 24'000}, {1, 64'000}, {4, 128'000}, {8, 1'000'000}, {64, 3'000'000}};
constexpr size_t kFirstLessons = 4;

// Paths are traced in batches of so many parts of so many paths.
constexpr int kParts = 128, kPartSize = 128;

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

}  // namespace

int Training::Lesson::DueBefore(int sample) const {
  if (sample >= last_sample) return path_count;
  const int64_t due = int64_t{path_count} * (sample - first_sample) / (last_sample - first_sample);
  return static_cast<int>(due / (kParts * kPartSize) * (kParts * kPartSize));
}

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
  lesson_.reset();
  learner_.reset();
  vertices_.clear();
  kept_paths_ = 0;
}

int Training::NextSample() const {
  if (!lesson_) return lessons_ < std::size(kLessons) ? 0 : std::numeric_limits<int>::max();
  int sample = lesson_->first_sample;
  while (sample < lesson_->last_sample && lesson_->DueBefore(sample) <= lesson_->traced) ++sample;
  return sample;
}

bool Training::CatchUp(const RenderScene& scene, int sample, const std::atomic<bool>& cancelled, int& paths) {
  while (lesson_ || BeginLesson(*scene.data, sample)) {
    const int traced = lesson_->traced;
    while (lesson_->traced < lesson_->DueBefore(sample)) {
      if (!TracePaths(scene, cancelled)) return false;
    }
    paths += lesson_->traced - traced;
    if (sample < lesson_->last_sample) return true;
    if (!EndLesson(cancelled)) return false;
  }
  return true;
}

bool Training::BeginLesson(const SceneData& scene, int sample) {
  const bool is_worth_it = lessons_ < std::size(kLessons) && scene.film.pass == PassType::kCombined;
  const int paths = is_worth_it ? PathsOf(lessons_, scene, guide_) : 0;
  if (paths == 0 && (!is_worth_it || lessons_ >= kFirstLessons)) {
    lessons_ = std::size(kLessons);
    vertices_ = std::vector<PathVertex>();
    parts_.clear();
    batch_ = std::vector<PathVertex>();
    return false;
  }
  const int least_samples = (paths - 1) / kMostPathsAtOnce;
  lesson_ = {sample, std::max(kLessons[lessons_].before_sample, sample + least_samples), paths, kept_paths_};
  vertices_.reserve(kMostVertices);
  return true;
}

bool Training::TracePaths(const RenderScene& scene, const std::atomic<bool>& cancelled) {
  const uint32_t seed = Hash(~static_cast<uint32_t>(lessons_));
  const int begin = lesson_->traced, end = std::min(begin + kParts * kPartSize, lesson_->path_count);
  parts_.resize(kParts);
  tbb::parallel_for(0, kParts, [&](int part) {
    const FlushToZero flush;
    ShadingSpace space;
    parts_[part].clear();
    const int first = begin + part * kPartSize;
    for (int i = first; i < std::min(first + kPartSize, end) && !cancelled; ++i) {
      // As if the whole picture were one pixel.
      const Sampler sampler(seed, static_cast<uint32_t>(i));
      const Sampler::Points random = sampler.Get(0);
      TraceTrainingPath(scene, guide_, {random[kSamplePlace], random[kSampleLens], sampler}, space, parts_[part]);
    }
  });
  if (cancelled) return false;

  batch_.clear();
  for (const auto& part : parts_) batch_.insert(batch_.end(), part.begin(), part.end());
  if (const size_t room = kMostVertices - vertices_.size(); room > 0) {
    vertices_.insert(vertices_.end(), batch_.begin(), batch_.begin() + std::min(room, batch_.size()));
    kept_paths_ += end - begin;
  } else {
    if (!learner_ && !MakeLearner(cancelled)) return false;
    learner_->Add(batch_);
  }
  lesson_->traced = end;
  return true;
}

bool Training::MakeLearner(const std::atomic<bool>& cancelled) {
  const int64_t paths = lesson_->known_paths + lesson_->path_count;
  learner_.emplace(vertices_, static_cast<float>(paths + 1) / static_cast<float>(kept_paths_ + 1), cancelled);
  if (cancelled) learner_.reset();
  return !cancelled;
}

bool Training::EndLesson(const std::atomic<bool>& cancelled) {
  if (!learner_ && !MakeLearner(cancelled)) return false;
  Guide better = learner_->Finish(cancelled);
  if (cancelled) return false;
  guide_ = std::move(better);
  ++lessons_;
  lesson_.reset();
  learner_.reset();
  return true;
}

}  // namespace ccl

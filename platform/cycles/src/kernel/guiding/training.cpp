#include "kernel/guiding/training.h"

#include <tbb/parallel_for.h>

#include <limits>

#include "kernel/flush_to_zero.h"
#include "kernel/integrator.h"

namespace ccl {
namespace {

struct Lesson {
  int before_sample;
  int paths;  // a picture of 1280 by 720 pixels has 900,000 in each sample
};
constexpr Lesson kLessons[] = {{0, 8'000}, {0, 24'000}, {1, 64'000}, {4, 128'000}, {128, 256'000}};

// Limits the memory, whatever the number of bounces.
constexpr size_t kMostVertices = 2'000'000;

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
}

int Training::NextLesson() const {
  return lessons_ < std::size(kLessons) ? kLessons[lessons_].before_sample : std::numeric_limits<int>::max();
}

bool Training::CatchUp(const RenderScene& scene, int sample, const std::atomic<bool>& cancelled) {
  if (scene.data->film.pass != PassType::kCombined) lessons_ = std::size(kLessons);
  while (NextLesson() <= sample) {
    // A small picture is done sooner than much can be learned for it.
    const int64_t pixels = int64_t{scene.data->camera.width} * scene.data->camera.height;
    const int64_t paths = std::min<int64_t>(kLessons[lessons_].paths, pixels * (sample + 1) / 2);
    const size_t known = vertices_.size();
    Trace(scene, static_cast<int>(paths), cancelled);
    Guide better = cancelled ? Guide() : Guide(vertices_, cancelled);
    if (cancelled) {
      vertices_.resize(known);
      return false;
    }
    guide_ = std::move(better);
    lessons_ = vertices_.size() < kMostVertices ? lessons_ + 1 : std::size(kLessons);
  }
  if (lessons_ == std::size(kLessons)) vertices_ = std::vector<PathVertex>();
  return true;
}

void Training::Trace(const RenderScene& scene, int path_count, const std::atomic<bool>& cancelled) {
  // Memory is dear when it is first touched: a few batches are used again and again.
  constexpr int kBatch = 128, kBatches = 128;
  std::vector<std::vector<PathVertex>> batches(kBatches);
  vertices_.reserve(kMostVertices);
  for (int first = 0; first < path_count && !cancelled; first += kBatch * kBatches) {
    tbb::parallel_for(0, kBatches, [&](int batch) {
      const FlushToZero flush;
      ShadingSpace space;
      batches[batch].clear();
      for (int i = first + batch * kBatch; i < std::min(first + (batch + 1) * kBatch, path_count) && !cancelled; ++i) {
        // As if the whole picture were one pixel.
        const Sampler sampler(Hash(~static_cast<uint32_t>(lessons_)), static_cast<uint32_t>(i));
        const Sampler::Points random = sampler.Get(0);
        TraceTrainingPath(scene, guide_, {random[kSamplePlace], random[kSampleLens], sampler}, space, batches[batch]);
      }
    });
    for (const auto& batch : batches) {
      const auto taken = static_cast<ptrdiff_t>(std::min(batch.size(), kMostVertices - vertices_.size()));
      vertices_.insert(vertices_.end(), batch.begin(), batch.begin() + taken);
    }
  }
}

}  // namespace ccl

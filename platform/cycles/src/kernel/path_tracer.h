#pragma once

#include <atomic>
#include <memory>

#include "kernel/scene_data.h"

namespace ccl {

// Renders one snapshot of a scene after the other. All calls come from one thread; the work is spread over
// `thread_count` threads (0: all). Every call ends soon after `cancelled` becomes true.
class PathTracer {
 public:
  explicit PathTracer(int thread_count = 0);
  ~PathTracer();

  // Takes over a snapshot and starts again at no samples. Builds only what differs from the snapshot before. Returns
  // false when cancelled: then it must be called again before anything is rendered.
  bool SetScene(std::shared_ptr<const SceneData> scene, const std::atomic<bool>& cancelled);

  // A quick first image with fewer, larger pixels, to be shown until the first pass is complete.
  bool RenderPreview(const std::atomic<bool>& cancelled);

  // Adds samples to every pixel, or fewer when there was much to learn on the way. Returns false when cancelled; the
  // next call then completes the same pass.
  bool RenderPass(int samples, const std::atomic<bool>& cancelled);

  // Samples that every pixel has.
  int samples() const;

  // The image so far, at full size: linear, premultiplied, the bottom row first.
  void ReadImage(half4* pixels) const;

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace ccl

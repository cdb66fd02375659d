#pragma once

#include <chrono>
#include <cstdint>
#include <future>
#include <memory>

#include "denoise/DenoisePolicy.h"
#include "imaging/Image.h"
#include "world/systems/ISystem.h"

namespace world {
struct PathTraceOutput;
}

namespace denoise {

// Publishes the picture to show, world::DenoiseOutput: the newest denoised image as long as the scene is still the one
// it shows, else the frame as it was rendered. Passes run beside the frames, one at a time.
class DenoiseSystem final : public ISystem {
 public:
  using HalfImage = std::shared_ptr<const imaging::Image<unsigned short>>;

  explicit DenoiseSystem(DenoisePolicy policy);
  ~DenoiseSystem() override;

  void OnInit(world::World& world) override;
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World& world) override;

  // Denoises one image on the calling thread; null when there is nothing to denoise or no denoiser.
  static HalfImage Denoise(const HalfImage& image);

 private:
  class Impl;

  struct Pass {
    HalfImage image;  // null when nothing was produced
    std::chrono::steady_clock::time_point start, finish;
  };

  void CollectPass();
  void StartPass(const world::PathTraceOutput& frame);

  DenoisePolicy policy_;
  std::unique_ptr<Impl> impl_;

  std::future<Pass> running_pass_;
  HalfImage running_input_;
  std::uint32_t running_level_ = 0;
  std::uint32_t running_samples_ = 0;

  // Images are compared by identity: each frame is an object of its own.
  HalfImage denoised_input_;
  HalfImage denoised_output_;
  HalfImage failed_input_;
  LastPass last_pass_;
};

}  // namespace denoise

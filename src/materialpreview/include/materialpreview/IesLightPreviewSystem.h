#pragma once

#include <chrono>
#include <string>
#include <vector>

#include "materialpreview/IesPreviewImageCache.h"
#include "materialpreview/IesPreviewScheduler.h"
#include "world/systems/ISystem.h"

namespace materialpreview {

// Answers world::IesLightPreviewRequest, one light at a time: the picture becomes the light's thumbnail, and its
// world::IesLightPreviewState tells how far that is. A picture of settings that have changed since is never shown.
class IesLightPreviewSystem final : public ISystem {
 public:
  explicit IesLightPreviewSystem(std::chrono::milliseconds delay = std::chrono::milliseconds(350), int samples = 128)
      : scheduler_(delay), samples_(samples) {}

  void OnInit(world::World&) override {}
  void PreUpdate(world::World& world) override;
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World&) override {}

 private:
  struct CompletedPreview {
    IesPreviewJob job;
    std::string cache_key;
    PreviewImage image;
  };

  void Answer(world::World& world, const IesPreviewJob& job);
  void StartRender(world::World& world, world::Entity light, const IesPreviewJob& job, const std::string& cache_key);
  void FinishTask(world::World& world, const IesPreviewJob& job);

  IesPreviewScheduler scheduler_;
  int samples_;
  IesPreviewImageCache image_cache_{32};
  std::vector<CompletedPreview> completed_;  // published at the start of the next frame
};

}  // namespace materialpreview

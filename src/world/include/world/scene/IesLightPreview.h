#pragma once

#include <cstdint>
#include <string>

#include "world/Forward.h"

namespace world {

// Component of a light: asks for a preview picture. A raised version asks for a new one.
struct IesLightPreviewRequest {
  std::uint64_t version = 0;
};

enum class IesLightPreviewStatus : std::uint32_t { kPending = 0, kRendering = 1, kReady = 2, kFailed = 3 };

// Component of a light: how far its preview is.
struct IesLightPreviewState {
  IesLightPreviewStatus status = IesLightPreviewStatus::kPending;
  std::uint64_t version = 0;  // of the request that the status speaks of
  std::string cache_key;      // of the published picture
  std::string error;
};

void RequestIesLightPreview(Entity light);

}  // namespace world

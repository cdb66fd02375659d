// What the scripts fetch from the renderer, and their answers.
#include "ManagerState.h"
#include "apisketchup/RequestJson.h"
#include "world/scene/Lens.h"

namespace api {
namespace {

constexpr float kInchesPerMetre = 39.3701f;
// Keeps the version in the range of an int. GetScatterPreviewVersion adds 1 to the remainder, so 0
// stays free for "no renderer": version 0 gives 1, 999,999,999 gives 1,000,000,000, and
// 1,000,000,000 starts again at 1.
constexpr std::uint64_t kPreviewVersions = 1'000'000'000;  // fits an int

int ToConfigType(world::ProjectionType type) {
  if (type == world::ProjectionType::kOrthographic) return CameraConfig::kOrthographic;
  return type == world::ProjectionType::kPanoramic ? CameraConfig::kPanoramic : CameraConfig::kPerspective;
}

}  // namespace

// Without a renderer the default record comes back: perspective, with angles and resolution 0. The
// locked pointer keeps the system alive until the values are read.
CameraConfig SuModelManager::GetCameraConfig() const {
  const auto system = state_->system.lock();
  if (!system) return {};

  const world::Camera camera = system->GetSharedData().GetCamera();
  const auto [width, height] = camera.resolution;
  const float aspect = height == 0 ? 0.0f : static_cast<float>(width) / static_cast<float>(height);
  // The camera's horizontal angle is passed on, and the vertical one is derived from it with
  // height over width: 1920 by 1080 gives a factor of 0.5625. An orthographic height of 2 metres
  // becomes about 78.74 inches.
  return {.type = ToConfigType(camera.projection_type),
          .hfov_degrees = camera.perspective_horizontal_fov_deg,
          .vfov_degrees = world::ScaleFov(camera.perspective_horizontal_fov_deg, 1 / aspect),
          .autofocus = camera.perspective_auto_focus,
          .ortho_height = camera.ortho_height * kInchesPerMetre,
          .resolution_x = width,
          .resolution_y = height};
}

int SuModelManager::GetScatterPreviewVersion() const {
  const auto system = state_->system.lock();
  return system ? static_cast<int>(system->GetSharedData().GetScatterPreviewVersion() % kPreviewVersions) + 1 : 0;
}

// Returns a string of its own, which stays valid when the renderer ends.
std::string SuModelManager::GetScatterPreview() const {
  const auto system = state_->system.lock();
  return system ? *system->GetSharedData().GetScatterPreview() : "";
}

// Without a renderer the answer is an empty JSON array, so scripts can parse it in either case.
std::string SuModelManager::TakeLightRequests() const {
  const auto system = state_->system.lock();
  return system ? su::LightRequestsToJson(system->GetSharedData().TakeLightRequests()) : "[]";
}

// The id goes back to the unsigned type that the message carries. If the renderer has stopped
// meanwhile, Send drops the answer.
void SuModelManager::OnLightRequestDone(long long request_id, long long persistent_id, const std::string& error) {
  state_->Send(su::LightRequestDoneMessage{static_cast<std::uint64_t>(request_id), persistent_id, error});
}

std::string SuModelManager::TakeCameraRequests() const {
  const auto system = state_->system.lock();
  return system ? su::CameraRequestsToJson(system->GetSharedData().TakeCameraRequests()) : "[]";
}

void SuModelManager::OnCameraRequestDone(long long request_id, const std::string& error) {
  state_->Send(su::CameraRequestDoneMessage{static_cast<std::uint64_t>(request_id), error});
}

}  // namespace api

/*
 * Carries state between the world and callers that don't hold it. Publish copies the camera and
 * preview out of the world and moves the requests over; the getters and takers then work on those
 * copies under the same mutex.
 */
#include "apisketchup/SharedData.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "world/Find.h"
#include "world/scatter/ScatterPreview.h"
#include "world/sketchup/SketchUpShadows.h"

namespace su {
namespace {

template <class Request>
void MoveToEnd(std::vector<Request>& from, std::vector<Request>& to) {
  std::ranges::move(from, std::back_inserter(to));
  // Moving the elements leaves their emptied shells behind, which would be published again next
  // time.
  from.clear();
}

}  // namespace

void SharedData::Publish(world::World& world) {
  shadows_enabled_ = world.ctx().get<world::SketchUpShadows>().enabled;

  const std::lock_guard lock(mutex_);
  // Marked or not: the mark of an agent's change is set after this and gone by the next frame.
  if (const auto* camera = world::FindNewest<world::Camera>(world)) camera_snapshot_ = *camera;

  const auto* preview = world.ctx().find<world::ScatterPreview>();
  if (preview && preview->version != scatter_preview_version_) {
    // A new version without data keeps the former preview, but still counts as seen.
    if (preview->data) scatter_preview_ = preview->data;
    scatter_preview_version_ = preview->version;
  }

  // Appended behind requests that nobody has taken yet, so their order holds.
  MoveToEnd(world.ctx().get<world::SketchUpLightRequests>().requests, light_requests_);
  MoveToEnd(world.ctx().get<world::SketchUpCameraRequests>().requests, camera_requests_);
}

world::Camera SharedData::GetCamera() const {
  const std::lock_guard lock(mutex_);
  return camera_snapshot_;
}

std::shared_ptr<const std::string> SharedData::GetScatterPreview() const {
  const std::lock_guard lock(mutex_);
  return scatter_preview_;
}

std::vector<world::SketchUpLightRequest> SharedData::TakeLightRequests() {
  const std::lock_guard lock(mutex_);
  // Leaves an empty list behind, so each request is handed out once.
  return std::exchange(light_requests_, {});
}

std::vector<world::SketchUpCameraRequest> SharedData::TakeCameraRequests() {
  const std::lock_guard lock(mutex_);
  return std::exchange(camera_requests_, {});
}

}  // namespace su

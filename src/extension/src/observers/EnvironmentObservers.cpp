/*
 * Passes the host's environment events on to the renderer as messages. The added, changed and
 * set-current events share one template, which reads the Ruby object, caches its HDR image in
 * asset_dir and sends the converted record, while a removal needs only the id. The handlers for
 * environments first ask HostHasEnvironments and stop with an info line on a host that has none.
 */
#include <spdlog/spdlog.h>

#include "ManagerState.h"
#include "readers/Entities.h"
#include "readers/Environments.h"

namespace api {
namespace {

// False for an object that is no environment.
template <class Message>
bool SendEnvironment(const char* observer, RUBY_VALUE object, const util::Path& image_folder,
                     const std::weak_ptr<su::SketchUpSystem>& receiver,
                     spdlog::level::level_enum image_level = spdlog::level::debug) {
  const auto environment = FromRuby(object, AsEnvironment);
  if (!environment) return false;
  spdlog::debug("{}() entity-id={} name={}", observer, GetId(*environment), GetEnvironmentName(*environment));

  const util::Path image_path = ExtractEnvironmentHdrImage(*environment, image_folder);
  // An empty path means that no image file was cached; the environment is sent all the same, with
  // that empty path.
  if (!image_path.IsEmpty()) spdlog::log(image_level, "Environment HDR image cached: {}", image_path);
  // Without a running system nothing is sent, yet the result stays true, since the object was
  // valid. The image has been cached by then in either case.
  if (const auto system = receiver.lock()) system->Send(Message{ConvertEnvironment(*environment, image_path)});
  return true;
}

}  // namespace

void SuModelManager::OnEnvironmentAdded(unsigned long environment) {
  if (!HostHasEnvironments()) return spdlog::info("Environment added (requires SketchUp 2025+)");
  // Only this event logs the cached image at info level; the other two use the template's debug
  // default.
  if (!SendEnvironment<su::AddEnvironmentMessage>("OnEnvironmentAdded", environment, state_->asset_dir, state_->system,
                                                  spdlog::level::info)) {
    spdlog::error("OnEnvironmentAdded() invalid-entity");
  }
}

void SuModelManager::OnEnvironmentChanged(unsigned long environment) {
  if (!HostHasEnvironments()) return spdlog::info("Environment changed (requires SketchUp 2025+)");
  if (!SendEnvironment<su::UpdateEnvironmentMessage>("OnEnvironmentChanged", environment, state_->asset_dir,
                                                     state_->system)) {
    spdlog::error("OnEnvironmentChanged() invalid-entity");
  }
}

void SuModelManager::OnEnvironmentSetCurrent(unsigned long environment) {
  if (!HostHasEnvironments()) return spdlog::info("Environment set current (requires SketchUp 2025+)");
  if (!SendEnvironment<su::SetCurrentEnvironmentMessage>("OnEnvironmentSetCurrent", environment, state_->asset_dir,
                                                         state_->system)) {
    // An object that is no environment is taken here to mean that none is current. So it isn't an
    // error as in the two handlers above, and the renderer is told to clear its current
    // environment.
    spdlog::debug("OnEnvironmentSetCurrent() invalid-entity, clearing current environment");
    state_->Send(su::ClearCurrentEnvironmentMessage{});
  }
}

void SuModelManager::OnEnvironmentRemoved(int id) {
  if (!HostHasEnvironments()) return spdlog::info("Environment removed (requires SketchUp 2025+)");
  spdlog::debug("OnEnvironmentRemoved() entity-id={}", id);
  // This event brings no object to read, so the message is built from the number alone, wrapped in
  // the id type for environments.
  state_->Send(su::RemoveEnvironmentMessage{world::SketchUpEnvironmentId(id)});
}

void SuModelManager::SetEnvironmentTracking(bool enabled) {
  if (!HostHasEnvironments()) return spdlog::info("Environment tracking requires SketchUp 2025+");
  spdlog::debug("SetEnvironmentTracking({})", enabled);
  state_->Send(su::SetEnvironmentTrackingMessage{enabled});
}

// There is no host check here, unlike in the other handlers: the switch is passed on whether or
// not the host has environments.
void SuModelManager::SetNishitaSunTracking(bool enabled) {
  spdlog::debug("SetNishitaSunTracking({})", enabled);
  state_->Send(su::SetNishitaSunTrackingMessage{enabled});
}

}  // namespace api

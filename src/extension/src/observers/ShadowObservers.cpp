#include <spdlog/spdlog.h>

#include "ManagerState.h"
#include "readers/HostCall.h"
#include "readers/Model.h"
#include "readers/Shadows.h"

namespace api {

void SuModelManager::SetShadowsEnabled(bool enabled) {
  if (state_->system.expired()) return;
  const auto model = GetActiveModel();
  if (!model) return spdlog::error("Can't read the shadow settings: no model is open.");

  world::SketchUpShadows shadows = ConvertShadows(Get(SUModelGetShadowInfo, *model));
  shadows.enabled = enabled;
  state_->Send(su::UpdateShadowsMessage{shadows});
}

bool SuModelManager::AreShadowsEnabled() const {
  const auto system = state_->system.lock();
  return system && system->GetSharedData().AreShadowsEnabled();
}

// A scene of the host switches shadows on and moves the sun with no frame in between.
void SuModelManager::OnShadowInfoChanged() {
  const auto system = state_->system.lock();
  SetShadowsEnabled(system && system->WillShadowsBeEnabled());
}

}  // namespace api

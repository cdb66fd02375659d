/*
 * Keeps the settings in the world's context, next to a copy of them as last read or written. A
 * SaveAppSettingsRequest in the context leads to a save, which is given both and whose result
 * replaces both.
 */
#include "AppSettingsSystem.h"

#include <spdlog/spdlog.h>

#include <utility>

#include "config/AppGlobals.h"
#include "world/World.h"
#include "world/app/AppRequests.h"

namespace application {

void AppSettingsSystem::OnInit(world::World& world) {
  world_ = &world;
  auto& settings = world.ctx().emplace<config::AppSettings>();

  const util::Path path = config::AppGlobals::GetAppSettingsFilePath();
  // A legacy file alone also means that this isn't the first start, so a failed load then ends in
  // the branch that turns usage data off.
  const bool is_first_start = !path.Exists() && !config::AppGlobals::GetLegacyAppSettingsFilePath().Exists();
  if (!is_first_start) {
    if (auto stored = config::LoadAppSettings(path, true)) {
      settings = std::move(*stored);
    } else {
      settings.enable_anonymous_usage_data = false;  // the user may have refused it
    }
  }
  stored_ = settings;
}

void AppSettingsSystem::OnUpdate(world::World& world) { SaveOnRequest(world); }

void AppSettingsSystem::OnDestroy(world::World& world) { SaveOnRequest(world); }

void AppSettingsSystem::SaveOnRequest(world::World& world) {
  // The request is used up before the save, so a save that fails isn't repeated until somebody
  // asks again.
  if (!world.ctx().erase<world::SaveAppSettingsRequest>()) return;

  const util::Path path = config::AppGlobals::GetAppSettingsFilePath();
  auto& settings = world.ctx().get<config::AppSettings>();
  if (auto saved = config::SaveAppSettings(path, settings, stored_)) {
    settings = stored_ = std::move(*saved);
  } else {
    spdlog::error("Failed to save app settings to '{}'.", path);
  }
}

const config::AppSettings& AppSettingsSystem::GetAppSettings() const {
  return world_->ctx().get<config::AppSettings>();
}

}  // namespace application

#include "AppSettingsSystem.h"

#include <spdlog/spdlog.h>

#include "config/AppGlobals.h"
#include "config/AppSettings.h"
#include "world/World.h"
#include "world/app/AppRequests.h"

namespace application {

void AppSettingsSystem::OnInit(world::World& world) {
  world_ = &world;
  auto& settings = world.ctx().emplace<config::AppSettings>();

  const util::Path path = config::AppGlobals::GetAppSettingsFilePath();
  const bool is_first_start = !path.Exists() && !config::AppGlobals::GetLegacyAppSettingsFilePath().Exists();
  if (is_first_start) return;
  if (auto stored = config::LoadAppSettings(path, true)) settings = std::move(*stored);
}

void AppSettingsSystem::OnUpdate(world::World& world) {
  if (!world.ctx().erase<world::SaveAppSettingsRequest>()) return;

  const util::Path path = config::AppGlobals::GetAppSettingsFilePath();
  if (!config::SaveAppSettings(path, GetAppSettings())) spdlog::error("Failed to save app settings to '{}'.", path);
}

const config::AppSettings& AppSettingsSystem::GetAppSettings() const {
  return world_->ctx().get<config::AppSettings>();
}

}  // namespace application

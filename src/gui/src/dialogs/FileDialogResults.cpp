#include "dialogs/FileDialogResults.h"

#include <spdlog/spdlog.h>

#include <optional>
#include <utility>

#include "gui/FileDialogs.h"
#include "util/LowerCase.h"
#include "world/AppRequests.h"
#include "world/Notifications.h"
#include "world/SaveRequests.h"
#include "world/World.h"

namespace gui {
namespace {

std::optional<util::Path> TakePath(DialogType type) {
  DialogResult result = DrawDialog(type);
  if (result.state != DialogState::kOk) return std::nullopt;
  return std::move(result.paths.front());
}

void ReportNoRender(world::World& world, const char* reason) {
  spdlog::error(reason);
  world::DisplayErrorNotification(world, "Nothing was saved: there is no render yet.");
}

void SaveExr(world::World& world, const util::Path& path) {
  const auto* render = world.ctx().find<world::DenoiseOutput>();
  if (!render || !render->image) return ReportNoRender(world, "No render result available for EXR save");
  world.ctx().emplace<world::SaveExrResultRequest>(path, render->image);
}

void SavePng(world::World& world, const util::Path& path) {
  const auto* result = world.ctx().find<world::ToneMappedResult>();
  if (!result || !result->output.texture) {
    return ReportNoRender(world, "No tone mapped result available for PNG save");
  }
  world.ctx().emplace<world::SavePngResultRequest>(path, *result);
}

void SaveRender(world::World& world, const util::Path& path) {
  const std::string extension = util::ToLowerCase(path.GetExtension().ToString());
  if (extension == ".exr") return SaveExr(world, path);
  SavePng(world, extension.empty() ? util::Path(path.ToString() + ".png") : path);
}

}  // namespace

void TakeFileDialogResults(world::World& world) {
  if (const auto path = TakePath(DialogType::kImportScene)) world.ctx().emplace<world::SceneImportRequest>(*path);
  if (const auto path = TakePath(DialogType::kSaveRender)) SaveRender(world, *path);
}

}  // namespace gui

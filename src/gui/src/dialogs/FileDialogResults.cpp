#include "dialogs/FileDialogResults.h"

#include <optional>
#include <utility>

#include "dialogs/FileDialogs.h"
#include "world/World.h"
#include "world/app/AppRequests.h"
#include "world/app/Notifications.h"
#include "world/rendering/SaveRequests.h"

namespace gui {
namespace {

std::optional<util::Path> TakePath(DialogType type) {
  DialogResult result = DrawDialog(type);
  if (result.state != DialogState::kOk) return std::nullopt;
  return std::move(result.paths.front());
}

void SaveRender(world::World& world, const util::Path& path) {
  const bool has_extension = !path.GetExtension().IsEmpty();
  if (!world::RequestSaveResult(world, has_extension ? path : util::Path(path.ToString() + ".png"))) {
    world::DisplayErrorNotification(world, "Nothing was saved: there is no render yet.");
  }
}

}  // namespace

void TakeFileDialogResults(world::World& world) {
  if (const auto path = TakePath(DialogType::kImportScene)) world.ctx().emplace<world::SceneImportRequest>(*path);
  if (const auto path = TakePath(DialogType::kSaveRender)) SaveRender(world, *path);
}

}  // namespace gui

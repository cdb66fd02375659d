/*
 * Asks in each frame for the results of four file dialogs and puts a request into the world's
 * context for a finished one; a render goes through RequestSaveResult instead. Since a result is
 * handed out once, each choice leads to one request.
 */
#include "dialogs/FileDialogResults.h"

#include <optional>
#include <utility>

#include "assetlibrary/AssetRequests.h"
#include "assetlibrary/AssetSelection.h"
#include "dialogs/FileDialogs.h"
#include "nfd_control.h"
#include "world/World.h"
#include "world/app/AppRequests.h"
#include "world/app/Notifications.h"
#include "world/rendering/SaveRequests.h"

namespace gui {
namespace {

// The state kOk comes with at least one path, so front() is valid here.
std::optional<util::Path> TakePath(DialogType type) {
  DialogResult result = DrawDialog(type);
  if (result.state != DialogState::kOk) return std::nullopt;
  return std::move(result.paths.front());
}

// A name typed without an extension gets the default: "render" becomes "render.png".
util::Path EnsureExtension(const util::Path& path, const char* extension) {
  return nfd::HasExtension(path.ToString()) ? path : util::Path(path.ToString() + extension);
}

void SaveRender(world::World& world, const util::Path& path) {
  if (!world::RequestSaveResult(world, EnsureExtension(path, ".png"))) {
    world::DisplayErrorNotification(world, "Nothing was saved: there is no render yet.");
  }
}

void ExportMaterials(world::World& world, const util::Path& path) {
  // Gives the selection that is already in the context, or a new empty one.
  const auto& selected = world.ctx().emplace<asslib::MaterialSelection>().assets;
  world.ctx().emplace<asslib::ExportMaterialsRequest>(asslib::AssetSet(selected.begin(), selected.end()),
                                                      EnsureExtension(path, ".zip"));
}

}  // namespace

void TakeFileDialogResults(world::World& world) {
  if (const auto path = TakePath(DialogType::kImportScene)) world.ctx().emplace<world::SceneImportRequest>(*path);
  // This dialog can give several paths, and TakePath would keep only the first.
  if (DialogResult packs = DrawDialog(DialogType::kOpenMaterialPacks); packs.state == DialogState::kOk) {
    world.ctx().emplace<asslib::ImportMaterialsRequest>(std::move(packs.paths));
  }
  if (const auto path = TakePath(DialogType::kSaveMaterialPack)) ExportMaterials(world, *path);
  if (const auto path = TakePath(DialogType::kSaveRender)) SaveRender(world, *path);
}

}  // namespace gui

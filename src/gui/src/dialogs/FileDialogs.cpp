/*
 * Runs the desktop's file dialogs on a thread of their own, so that frames go on while one is
 * open. Open starts Ask with std::async and keeps the future in `pending`; DrawDialog polls it and
 * hands the paths over once. `pending` stays set from opening until the result is taken, and that
 * is what limits the program to one dialog. Ask gives an empty list both for a cancelled dialog
 * and for an error, so callers see kCancelled for either.
 */
#include "dialogs/FileDialogs.h"

#include <fmt/ranges.h>
#include <spdlog/spdlog.h>

#include <chrono>
#include <future>
#include <string>

#include "importers/ImporterFactory.h"
#include "logging/Check.h"
#include "nfd.h"
#include "nfd_control.h"

namespace gui {
namespace {

using Paths = std::vector<util::Path>;

enum class DialogKind { kOpenMultiple, kSave, kOpen, kPickFolder };

struct Filter {
  std::string name;        // none without extensions
  std::string extensions;  // "png,exr"
};

struct DialogDefinition {
  DialogKind kind;
  Filter filter;
};

struct PendingDialog {
  DialogType type;
  std::future<Paths> paths;
};

// Used by the functions that open, poll and clean up, but not by the worker, which gets copies of
// all it needs.
std::optional<PendingDialog> pending;
nfdwindowhandle_t parent_window{};

DialogDefinition GetDefinition(DialogType type) {
  switch (type) {
    case DialogType::kSaveMaterialPack:
      return {DialogKind::kSave, {"Material Pack", "zip"}};
    case DialogType::kOpenMaterialPacks:
      return {DialogKind::kOpenMultiple, {"Material Pack", "zip"}};
    case DialogType::kOpenIesProfile:
      return {DialogKind::kOpen, {"IES photometric profiles", "ies"}};
    case DialogType::kOpenImage:
      return {DialogKind::kOpen, {"Images", "png,jpg,jpeg,exr,hdr"}};
    case DialogType::kOpenAnyFile:
      return {DialogKind::kOpen, {}};
    case DialogType::kImportScene:
      // Joins the extensions into the form of the other filters, such as "png,exr".
      return {DialogKind::kOpen,
              {"Scenes", fmt::format("{}", fmt::join(importer::GetSupportedSceneExtensions(), ","))}};
    case DialogType::kSaveRender:
      return {DialogKind::kSave, {"Images", "png,exr"}};
    case DialogType::kPickFolder:
      return {DialogKind::kPickFolder, {}};
  }
  CHECK(false, "Invalid dialog type: {}", static_cast<int>(type));
  return {};
}

// Takes over the set and frees it, along with each path. Paths that can't be read are left out, so
// the result may be empty.
Paths TakeSeveral(const nfdpathset_t* set) {
  Paths paths;
  nfdpathsetsize_t count = 0;
  NFD_PathSet_GetCount(set, &count);
  for (nfdpathsetsize_t i = 0; i < count; ++i) {
    nfdu8char_t* path = nullptr;
    if (NFD_PathSet_GetPathU8(set, i, &path) != NFD_OKAY) continue;
    paths.push_back(util::Path(path));
    NFD_PathSet_FreePathU8(path);
  }
  NFD_PathSet_Free(set);
  return paths;
}

// Blocks until the user has answered.
Paths Ask(const DialogDefinition& dialog, const std::string& folder, nfdwindowhandle_t parent) {
  if (NFD_Init() != NFD_OKAY) {
    spdlog::critical("File dialog error: {}", NFD_GetError());
    return {};
  }

  // Points into the strings of `dialog`, which have to outlive the call below.
  const nfdu8filteritem_t filter{dialog.filter.name.c_str(), dialog.filter.extensions.c_str()};
  // Without a name no filter is passed, and the dialog offers all files.
  const nfdfiltersize_t filter_count = dialog.filter.name.empty() ? 0 : 1;
  const nfdopendialogu8args_t open{&filter, filter_count, folder.c_str(), parent};
  const nfdsavedialogu8args_t save{&filter, filter_count, folder.c_str(), nullptr, parent};
  const nfdpickfolderu8args_t pick_folder{folder.c_str(), parent};

  nfdu8char_t* path = nullptr;
  const nfdpathset_t* set = nullptr;
  nfdresult_t result = NFD_ERROR;
  switch (dialog.kind) {
    case DialogKind::kOpenMultiple:
      result = NFD_OpenDialogMultipleU8_With(&set, &open);
      break;
    case DialogKind::kSave:
      result = NFD_SaveDialogU8_With(&path, &save);
      break;
    case DialogKind::kOpen:
      result = NFD_OpenDialogU8_With(&path, &open);
      break;
    case DialogKind::kPickFolder:
      result = NFD_PickFolderU8_With(&path, &pick_folder);
      break;
  }
  if (result == NFD_ERROR) spdlog::error("File dialog error: {}\n", NFD_GetError());
  if (result != NFD_OKAY) return {};
  // Only kOpenMultiple fills the set. The other kinds leave it null and fill `path`.
  if (set) return TakeSeveral(set);

  // Copies the text before the library's own string is freed.
  Paths paths{util::Path(path)};
  NFD_FreePathU8(path);
  return paths;
}

bool Open(DialogType type, DialogDefinition dialog, const std::optional<util::Path>& folder) {
  if (pending) return false;
  pending = {type,
             std::async(std::launch::async, Ask, std::move(dialog), folder ? folder->ToString() : "", parent_window)};
  return true;
}

}  // namespace

void SetFileDialogParent(unsigned long x11_window) {
  parent_window = {x11_window ? NFD_WINDOW_HANDLE_TYPE_X11 : NFD_WINDOW_HANDLE_TYPE_UNSET,
                   reinterpret_cast<void*>(x11_window)};
}

bool OpenDialog(DialogType type, const std::optional<util::Path>& folder) {
  return Open(type, GetDefinition(type), folder);
}

void OpenSaveRenderDialog(bool allow_exr) {
  const Filter filter = allow_exr ? Filter{"Images", "png,exr"} : Filter{"PNG image", "png"};
  Open(DialogType::kSaveRender, {DialogKind::kSave, filter}, std::nullopt);
}

DialogResult DrawDialog(DialogType type) {
  if (!pending) return {DialogState::kPending, {}};
  if (pending->type != type) return {DialogState::kBusy, {}};
  // A wait of zero only looks whether the answer is there, and doesn't hold up the frame.
  if (pending->paths.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return {DialogState::kPending, {}};

  // A future gives its value only once, so the dialog is forgotten right after.
  Paths paths = pending->paths.get();
  pending.reset();
  // The state is set before the paths are moved, as the members are initialized in order.
  return {paths.empty() ? DialogState::kCancelled : DialogState::kOk, std::move(paths)};
}

void CleanupFileDialogs() {
  // The dialog may only just be coming up.
  while (pending && pending->paths.wait_for(std::chrono::milliseconds(20)) != std::future_status::ready) {
    // Repeated about every 20 ms until the worker has returned, since a cancel that comes too
    // early would find no dialog to close.
    nfd::CancelDialogs();
  }
  pending.reset();
  parent_window = {};
  NFD_Quit();
}

}  // namespace gui

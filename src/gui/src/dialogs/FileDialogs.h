#pragma once

#include <optional>
#include <vector>

#include "util/Path.h"

// The file dialogs of the desktop. Frames go on while one is open: open it once, then ask for its result in each frame.
// There is one dialog at a time in the whole program.
namespace gui {

enum class DialogType : int {
  kSaveMaterialPack = 1,
  kOpenMaterialPacks = 2,  // the only one that gives several paths
  kOpenIesProfile = 3,
  kOpenImage = 4,
  kOpenAnyFile = 5,
  kImportScene = 6,
  kSaveRender = 7,
  kPickFolder = 8,
};

enum class DialogState : int {
  kOk = 0,  // with at least one path
  kCancelled = 1,
  kPending = 2,  // also when there is no dialog
  kBusy = 3,     // a dialog of another type is open, or its result wasn't taken yet
};

struct DialogResult {
  DialogState state = DialogState::kPending;
  std::vector<util::Path> paths;
};

// The dialogs stay in front of this window, until CleanupFileDialogs. 0 is none.
void SetFileDialogParent(unsigned long x11_window);

// False, and nothing happens, while there is a dialog. `folder` is where it starts.
bool OpenDialog(DialogType type, const std::optional<util::Path>& folder = std::nullopt);
// The dialog kSaveRender, with or without EXR among its formats.
void OpenSaveRenderDialog(bool allow_exr);

// Forgets the dialog when it gives its result.
DialogResult DrawDialog(DialogType type);

// Cancels an open dialog.
void CleanupFileDialogs();

}  // namespace gui

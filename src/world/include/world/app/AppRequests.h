#pragma once

#include "util/Path.h"

// Context values that ask the application for something. Each is erased when it was handled.
namespace world {

// Ends the run after the current frame.
struct ExitAppRequest {
  int exit_code = 0;
};

// How a run ends that was to write a picture and has none.
inline constexpr int kNoPictureExitCode = 4;

// Ends the run once a render result has been saved.
struct ExitAfterRenderRequest {};

// The settings changed and should be on disk.
struct SaveAppSettingsRequest {};

struct SceneImportRequest {
  util::Path path;
};

// There when the scene that was asked for last could not be read.
struct SceneImportFailed {};

// There while a scene is being imported, for the window to show it.
struct DisplaySceneLoaderRequest {
  util::Path path;
};

// Shows the splash screen for at least this time, and until HideSplashScreen is there.
struct ShowSplashScreen {
  int min_seconds = 2;
};
struct HideSplashScreen {};

}  // namespace world

#pragma once

#include <memory>
#include <vector>

#include "capture/UiCaptureManifest.h"
#include "capture/UiCaptureSession.h"
#include "world/Forward.h"
#include "world/app/UiAutomation.h"

namespace gui {

class ImMainWindow;

// A scripted capture from frame to frame: prepares a target, waits until it is ready, writes its picture, and after the
// last one the manifest.
class UiCaptureRun {
 public:
  // Makes the folder.
  explicit UiCaptureRun(UiCaptureOptions options);

  // Around the drawing of the main window.
  void Prepare(world::World& world, ImMainWindow& main_window);
  void Observe(world::World& world);

  bool IsFinished() const { return session_.GetCurrentTarget() == nullptr; }
  // Not 0 once the scene could not be read or a file not be written; the log says which.
  int GetExitCode() const { return exit_code_; }

 private:
  bool HasLayoutMoved();
  void SavePicture();

  UiCaptureSession session_;
  std::vector<float> layout_;                            // of the last frame
  std::shared_ptr<world::UiAutomationRequest> picture_;  // while it is read back; its entry is the last one
  std::vector<UiCaptureManifestEntry> entries_;
  int exit_code_ = 0;
};

}  // namespace gui

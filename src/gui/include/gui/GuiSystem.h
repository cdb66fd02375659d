#pragma once

#include <memory>
#include <optional>

#include "cgmath/Size.h"
#include "gui/UiCaptureOptions.h"
#include "world/systems/ISystem.h"

namespace graphics {
class HiddenDevice;
}

namespace gui {

class Interface;
class UiCaptureRun;
class Window;

// Owns the GPU device of a run and ends its frames. Unless the run is hidden, it opens the render window and draws the
// interface there; a scripted run draws the interface into memory. Neither of the last two needs a screen.
class GuiSystem final : public ISystem {
 public:
  // With `offscreen_size` the interface is drawn into memory, as it is for a `capture`, at the size of that. Failures
  // are logged, and the run is over at once.
  explicit GuiSystem(bool hidden, std::optional<cgmath::Size<int>> offscreen_size = std::nullopt,
                     const std::optional<UiCaptureOptions>& capture = std::nullopt);
  ~GuiSystem() override;

  void OnInit(world::World& world) override;
  void PreUpdate(world::World& world) override;
  void OnUpdate(world::World& world) override;
  void PostUpdate(world::World& world) override;
  void OnDestroy(world::World& world) override;

  // Whether the run is over for this system; asked before each frame.
  bool CloseWindow() const;
  // 1 for capture options that make no sense, 2 without a GPU device, 3 when a capture could not be written.
  int GetExitCode() const;

  // Ends a frame that an exception left half done, so that the next one can begin.
  void RecoverFrame(world::World& world);

 private:
  bool IsDeviceValid() const;
  void LoadWindowState(const world::World& world);
  void SaveWindowState(world::World& world) const;

  // The device is in one of these, and goes last.
  std::unique_ptr<graphics::HiddenDevice> hidden_device_;
  std::unique_ptr<Window> window_;
  std::unique_ptr<Interface> interface_;  // absent in a hidden run
  std::unique_ptr<UiCaptureRun> capture_;
  int exit_code_ = 0;
};

}  // namespace gui

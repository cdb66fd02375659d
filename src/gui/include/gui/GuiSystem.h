#pragma once

#include <memory>
#include <optional>

#include "gui/UiCaptureOptions.h"
#include "world/ISystem.h"

namespace graphics {
class HiddenDevice;
}

namespace gui {

// Owns the GPU device of a run and ends its frames. A hidden run has no interface, so it needs no screen.
class GuiSystem final : public ISystem {
 public:
  GuiSystem(bool hidden, std::optional<UiCaptureOptions> capture);
  ~GuiSystem() override;

  void OnInit(world::World& world) override;
  void OnUpdate(world::World& world) override;
  void PostUpdate(world::World& world) override;
  void OnDestroy(world::World& world) override;

  // Whether the run is over for this system; asked before each frame.
  bool CloseWindow() const;
  int GetExitCode() const { return exit_code_; }

  // Ends a frame that an exception left half done, so that the next one can begin.
  void RecoverFrame(world::World& world);

 private:
  std::unique_ptr<graphics::HiddenDevice> device_;
  int exit_code_ = 0;
};

}  // namespace gui

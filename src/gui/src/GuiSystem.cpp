#include "gui/GuiSystem.h"

#include "graphics/HiddenDevice.h"
#include "graphics/sokol/Readback.h"

namespace gui {

GuiSystem::GuiSystem(bool, std::optional<UiCaptureOptions>) : device_(std::make_unique<graphics::HiddenDevice>()) {}

GuiSystem::~GuiSystem() = default;

void GuiSystem::OnInit(world::World&) {
  if (!device_->IsValid()) exit_code_ = 2;
}

void GuiSystem::OnUpdate(world::World&) {}

void GuiSystem::PostUpdate(world::World&) {
  if (!device_->IsValid()) return;
  sg_commit();
  graphics::sokol::ProcessReadbacks();
}

void GuiSystem::OnDestroy(world::World&) {}

bool GuiSystem::CloseWindow() const { return !device_->IsValid() || exit_code_ != 0; }

void GuiSystem::RecoverFrame(world::World& world) { PostUpdate(world); }

}  // namespace gui

/*
 * Runs the GPU device and the interface through the phases of a frame, in one of three setups: a
 * window, a picture in memory, or a device with no interface at all. The constructor picks the
 * setup, and later steps follow from which pointers are set. PreUpdate begins the interface's
 * frame, OnUpdate draws it and PostUpdate ends it, so they must run in that order. A failure is
 * kept as an exit code, which CloseWindow turns into the end of the run.
 */
#include "gui/GuiSystem.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <string>

#include "Interface.h"
#include "capture/UiCaptureRun.h"
#include "config/AppGlobals.h"
#include "config/AppSettings.h"
#include "dialogs/FileDialogs.h"
#include "graphics/HiddenDevice.h"
#include "graphics/sokol/Readback.h"
#include "window/Window.h"
#include "world/World.h"
#include "world/app/AppRequests.h"

namespace gui {
namespace {

constexpr cgmath::Size<int> kDefaultSize{1400, 800};

std::string MakeTitle() {
  using config::AppGlobals;
  std::string title =
      fmt::format("{} - {} {} for SketchUp", "Render View", AppGlobals::GetAppName(), AppGlobals::GetVersionString());
  if (AppGlobals::IsDebugBuild()) title += " [DEBUG]";
  if (AppGlobals::IsReleaseWithDebugInfoBuild()) title += " [REL_DEBUG]";
  if (AppGlobals::IsASANBuild()) title += " [ASAN]";
  if (AppGlobals::WithTracyProfiling()) title += " [TRACY PROFILING]";
  if (AppGlobals::IsCpuOnlyBuild()) title += " [CPU-ONLY]";
  if (AppGlobals::IsInternalBuild()) title += fmt::format(" [INTERNAL] [{}]", config::GetBuildTime());
  const std::string stage = AppGlobals::GetAlphaOrBetaString();
  if (!stage.empty()) title += fmt::format(" [{}]", stage);
  return title;
}

}  // namespace

GuiSystem::GuiSystem(bool hidden, std::optional<cgmath::Size<int>> offscreen_size,
                     const std::optional<UiCaptureOptions>& capture) {
  // A valid capture replaces the offscreen size with its own. Rejected options still lead to the
  // hidden device below, so no window opens, and exit code 1 ends the run through CloseWindow.
  if (capture) {
    if (const auto error = ValidateUiCaptureTargets(*capture)) {
      spdlog::error("{}.", *error);
      exit_code_ = 1;
    } else {
      capture_ = std::make_unique<UiCaptureRun>(*capture);
      offscreen_size = capture->window_size;
    }
  }
  if (hidden || offscreen_size || capture) {
    hidden_device_ = std::make_unique<graphics::HiddenDevice>();
    if (offscreen_size && IsDeviceValid()) interface_ = std::make_unique<Interface>(nullptr, *offscreen_size);
    return;
  }
  window_ = std::make_unique<Window>(kDefaultSize, MakeTitle());
  if (IsDeviceValid()) interface_ = std::make_unique<Interface>(window_->GetHandle(), kDefaultSize);
}

GuiSystem::~GuiSystem() = default;

// The constructor sets exactly one of the two, so the hidden device exists whenever the window
// doesn't.
bool GuiSystem::IsDeviceValid() const { return window_ ? window_->IsValid() : hidden_device_->IsValid(); }

void GuiSystem::OnInit(world::World& world) {
  if (!IsDeviceValid()) {
    // Code 1 from bad capture options is kept, being the earlier failure.
    if (exit_code_ == 0) exit_code_ = 2;
    return;
  }
  if (window_) {
    LoadWindowState(world);
    SetFileDialogParent(window_->GetX11Window());
  }
  if (interface_) interface_->Init(world);
}

void GuiSystem::PreUpdate(world::World& world) {
  if (interface_) interface_->BeginFrame(world);
}

void GuiSystem::OnUpdate(world::World& world) {
  if (!interface_) return;
  if (capture_) capture_->Prepare(world, interface_->GetMainWindow());
  interface_->Draw(world);
  if (capture_) capture_->Observe(world);
}

void GuiSystem::PostUpdate(world::World&) {
  if (interface_) return interface_->EndFrame();
  // Without an interface this system has to commit the frame and collect readbacks;
  // Interface::EndFrame does both itself.
  if (!IsDeviceValid()) return;
  sg_commit();
  graphics::sokol::ProcessReadbacks();
}

void GuiSystem::RecoverFrame(world::World& world) {
  // Recover only closes what ImGui has open; the frame still has to be ended and committed, which
  // PostUpdate does.
  if (interface_) interface_->Recover();
  PostUpdate(world);
}

void GuiSystem::OnDestroy(world::World& world) {
  if (window_ && interface_) {
    SaveWindowState(world);
    // Work that can't be interrupted, an import for example, may keep the program busy for a while.
    window_->Hide();
  }
  if (interface_) interface_->Close(world);
}

int GuiSystem::GetExitCode() const {
  return capture_ && capture_->GetExitCode() != 0 ? capture_->GetExitCode() : exit_code_;
}

bool GuiSystem::CloseWindow() const {
  if (!IsDeviceValid() || GetExitCode() != 0) return true;
  if (capture_) return capture_->IsFinished();
  // A hidden run without a capture has no window, so with a valid device it doesn't ask to end
  // here.
  return window_ && window_->ShouldClose();
}

void GuiSystem::LoadWindowState(const world::World& world) {
  const auto& settings = world.ctx().get<config::AppSettings>();
  spdlog::info("Loading window state: size [{}x{}], maximized {}", settings.window_width, settings.window_height,
               settings.window_maximized);
  window_->SetState({{settings.window_width, settings.window_height}, settings.window_maximized});
}

void GuiSystem::SaveWindowState(world::World& world) const {
  const Window::State state = window_->GetState();
  auto& settings = world.ctx().get<config::AppSettings>();
  // With 1400x800 in the settings, closing a maximized window changes only the flag: the next
  // start gets 1400x800 plus maximized.
  settings.window_maximized = state.maximized;
  // The size to come back to is that of the plain window.
  if (!state.maximized && !state.minimized) {
    settings.window_width = state.size.width;
    settings.window_height = state.size.height;
  }
  spdlog::info("Saving window state: size=[{}x{}], maximized={}, minimized={}", settings.window_width,
               settings.window_height, state.maximized, state.minimized);
  world.ctx().emplace<world::SaveAppSettingsRequest>();
}

}  // namespace gui

/*
 * Turns input and world state into the finished ImGui picture, on a window or in memory.
 * BeginFrame polls input and opens the ImGui frame, Draw fills it with the splash screen or the
 * main window, and EndFrame renders, commits and presents. They share frame_active_, which is off
 * while the framebuffer has no area, and outdated_, which stays set until a picture is really
 * drawn. Init must run before the first frame, since it puts values into the world's context that
 * BeginFrame reads. Captures are queued in EndFrame and delivered once their readback is done.
 */
#include "Interface.h"

#define GLFW_INCLUDE_NONE
#include <GLFW/glfw3.h>
#include <imgui_internal.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <exception>
#include <random>

#include "FrameStats.h"
#include "config/AppGlobals.h"
#include "config/AppSettings.h"
#include "config/HostAppDescriptor.h"
#include "logging/Check.h"
#include "sokol_imgui.h"
#include "style/DpiScale.h"
#include "style/Style.h"
#include "util/Files.h"
#include "world/Find.h"
#include "world/World.h"
#include "world/app/AppRequests.h"
#include "world/images/ImageCache.h"

namespace gui {
namespace {

// That of the viewport panel, for the moments in which it isn't there.
constexpr sg_color kBackground{33 / 255.0f, 34 / 255.0f, 35 / 255.0f, 1};

util::Path GetLayoutFile() { return config::AppGlobals::GetAppDataFolder() / "lumentide_gui.ini"; }

// ImGui would write into the old file, which a full disk leaves empty.
void SaveLayout() {
  // Cleared before the write, so a failed save is tried again when ImGui next reports a change,
  // not in every frame.
  ImGui::GetIO().WantSaveIniSettings = false;
  std::size_t size = 0;
  const char* text = ImGui::SaveIniSettingsToMemory(&size);
  try {
    util::WriteTextToFile(GetLayoutFile(), {text, size});
  } catch (const std::exception& error) {
    spdlog::warn("The layout of the window wasn't saved. {}", error.what());
  }
}

void Deliver(const graphics::sokol::ImageReadback& readback, world::UiAutomationRequest& request) {
  if (readback.failed) {
    request.error = "Failed to read the window back from the GPU.";
  } else {
    request.pixels = readback.pixels;
    // The interface blends its transparent parts over nothing.
    for (auto& pixel : request.pixels) pixel.w = 255;
  }
  request.done = true;
}

}  // namespace

Interface::Context::Context() {
  IMGUI_CHECKVERSION();
  ImGui::CreateContext();
  // The formats must equal those of the surface's pass, in which simgui_draw runs.
  simgui_setup({.color_format = WindowSurface::kColorFormat, .depth_format = WindowSurface::kDepthFormat});
}

Interface::Context::~Context() { simgui_shutdown(); }

Interface::Interface(GLFWwindow* window, cgmath::Size<int> size) : window_(window), size_(size), surface_(window) {
  if (window_) {
    platform_.emplace(window_);
    user_input_.emplace(window_);
  }
  ImGuiIO& io = ImGui::GetIO();
  io.ConfigFlags |= ImGuiConfigFlags_NavEnableKeyboard;
  io.ConfigDragClickToInputText = true;
  // With no file name ImGui neither loads nor saves by itself; it only raises WantSaveIniSettings,
  // which EndFrame checks.
  io.IniFilename = nullptr;
  // ImGui's own reader goes past the end of an empty file.
  const auto layout = window_ ? util::ReadFile(GetLayoutFile()) : std::nullopt;
  if (layout) ImGui::LoadIniSettingsFromMemory(layout->c_str(), layout->size());
}

void Interface::Init(world::World& world) {
  auto& context = world.ctx();
  // Stored as a reference to the member, so Close has to take it out of the context again.
  context.emplace<thumbnails::ImTextureCache&>(textures_);
  context.emplace<FrameStats>();
  auto& scale = context.emplace<DpiScale>();
  scale.content_scale = GetContentScale();
  scale.user_scale = GetUsableScale(context.get<config::AppSettings>().desktop_scale_factor);
  SetupDpiScale(scale.GetScale());
  context.emplace<world::UiAutomation>().available = true;

  for (const char* resource : {"resources/cursors/picker.png", "resources/icons/sketchup_icon_32x32.png"}) {
    const auto texture = textures_.AddFromResource(resource);
    CHECK(texture != nullptr, "Failed to load resource: {}", resource);
  }

  const auto* host = context.find<config::HostAppDescriptor>();
  const bool standalone = !host || host->GetType() == config::HostAppDescriptor::Type::kStandalone;
  main_window_ = std::make_unique<ImMainWindow>(world, world::GetImageCache(world), textures_, standalone);
}

float Interface::GetContentScale() const {
  float scale = 1;
  if (window_) glfwGetWindowContentScale(window_, &scale, nullptr);
  return scale;
}

cgmath::Size<int> Interface::GetFramebufferSize() const {
  if (!window_) return size_;
  cgmath::Size<int> size;
  glfwGetFramebufferSize(window_, &size.width, &size.height);
  return size;
}

void Interface::UpdateScale(world::World& world) {
  auto& scale = world.ctx().get<DpiScale>();
  const float content_scale = GetContentScale();
  // Nothing is set up again unless reload was set or the content scale moved, for example from 1
  // to 1.5 when the window goes to a denser screen.
  if (!scale.reload && content_scale == scale.content_scale) return;
  scale.reload = false;
  scale.content_scale = content_scale;
  if (scale.preview) return PreviewDpiScale(scale.GetScale());
  SetupDpiScale(scale.GetScale());
}

double Interface::TickClock() {
  constexpr double kUsualFrame = 1.0 / 60;
  // Nobody watches: the same script always gives the same pictures.
  if (!window_) return kUsualFrame;

  const Clock::time_point now = Clock::now();
  const std::chrono::duration<double> passed = now - last_frame_.value_or(now - std::chrono::milliseconds(16));
  last_frame_ = now;
  // ImGui refuses frames that take no time.
  return std::max(passed.count(), 0.00001);
}

void Interface::BeginFrame(world::World& world) {
  textures_.BeginFrame();
  if (window_) glfwPollEvents();

  size_ = GetFramebufferSize();
  frame_active_ = size_.width > 0 && size_.height > 0;
  // A minimized window may have a 0x0 framebuffer. Draw and EndFrame then skip ImGui, whose frame
  // was not opened.
  if (!frame_active_) return;

  UpdateScale(world);
  if (platform_) platform_->UpdateCursor();
  if (user_input_) router_.BeginFrame(*user_input_);
  auto& requests = world.ctx().get<world::UiAutomation>();
  automation_.PrepareFrame(requests);
  requests.applying_input = automation_.IsApplyingInput();
  requests.held_by_user = false;
  router_.DispatchAutomation(automation_);
  imgui_input_.BeginFrame();
  // Comes last: ImGui works with the scale and the input that were set before its frame begins.
  simgui_new_frame({.width = size_.width, .height = size_.height, .delta_time = TickClock()});
}

// Returns whether the splash screen is on.
bool Interface::UpdateSplash(world::World& world) {
  const Clock::time_point now = Clock::now();
  if (const auto request = world::TakeRequest<world::ShowSplashScreen>(world)) {
    splash_active_ = true;
    std::random_device random;
    splash_message_ = std::uniform_int_distribution(0)(random);
    splash_until_ = now + std::chrono::seconds(request->min_seconds);
  } else if (world.ctx().erase<world::HideSplashScreen>()) {
    // A quick load asks for both at once, so the notice counts only from the frame after the start.
    splash_active_ = false;
  }
  // Both conditions matter: with min_seconds 2, a load done after 0.5 s keeps the splash until 2
  // s, and a load of 5 s keeps it until the hide request.
  return splash_active_ || now < splash_until_;
}

void Interface::Draw(world::World& world) {
  if (!frame_active_) return;
  if (UpdateSplash(world)) return splash_screen_.Draw(world, splash_message_);

  const Clock::time_point start = Clock::now();
  main_window_->Draw();
  auto& stats = world.ctx().get<FrameStats>();
  stats.last_draw_ms = std::chrono::duration<float, std::milli>(Clock::now() - start).count();
  ++stats.frame_count;
}

void Interface::EndFrame() {
  // Whatever was drawn on the GPU in this frame may be a picture in a panel.
  outdated_ |= sg_query_stats().cur_frame.num_passes > 0;
  bool drawn = false;
  if (frame_active_) {
    ImGui::Render();
    if (window_ && ImGui::GetIO().WantSaveIniSettings) SaveLayout();
    // Update stands first so that it runs in every active frame and compares with the active frame
    // directly before.
    outdated_ |= geometry_.Update(*ImGui::GetDrawData()) || size_ != surface_.GetSize();

    const auto capture = automation_.GetCaptureRequest();
    // While the window isn't shown, outdated_ stays set, so the change is drawn once it is visible
    // again or a capture asks.
    drawn = outdated_ && (capture || surface_.IsShown());
    if (drawn) DrawPicture();
    if (capture) {
      capture->framebuffer_size = size_;
      captures_.emplace_back(capture, surface_.CaptureFrame());
    }
    automation_.FinishFrame();
    frame_active_ = false;
  }

  sg_commit();
  graphics::sokol::ProcessReadbacks();
  DeliverCaptures();
  // Damaged window contents are restored by presenting the existing picture again, without drawing
  // it anew.
  if (drawn || (user_input_ && user_input_->TakeDamage())) surface_.Present();
}

void Interface::DrawPicture() {
  simgui_flush();
  surface_.BeginPass({.colors = {{SG_LOADACTION_CLEAR, kBackground}}}, size_);
  simgui_draw();
  sg_end_pass();
  outdated_ = false;
}

void Interface::DeliverCaptures() {
  // The predicate delivers as a side effect; std::erase_if calls it once per element, so no
  // request is answered twice.
  std::erase_if(captures_, [](const Capture& capture) {
    if (capture.second->done) Deliver(*capture.second, *capture.first);
    return capture.second->done;
  });
}

void Interface::Recover() {
  if (frame_active_) ImGui::ErrorCheckEndFrameRecover(nullptr);
}

void Interface::Close(world::World& world) {
  if (window_) SaveLayout();
  automation_.ReleaseInputs();
  // The main window was given the texture cache in Init, so it goes before the cache is emptied.
  main_window_.reset();
  textures_ = {};
  world.ctx().erase<world::UiAutomation>();
  world.ctx().erase<thumbnails::ImTextureCache>();
}

}  // namespace gui

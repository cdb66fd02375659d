#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "FrameGeometry.h"
#include "cgmath/Size.h"
#include "graphics/sokol/Readback.h"
#include "input/GlfwInputSource.h"
#include "input/ImGuiInputConsumer.h"
#include "input/InputRouter.h"
#include "input/UiAutomationController.h"
#include "main_window/ImMainWindow.h"
#include "main_window/ImSplashScreen.h"
#include "thumbnails/ImTextureCache.h"
#include "window/GlfwImGuiPlatform.h"
#include "window/WindowSurface.h"
#include "world/Forward.h"
#include "world/app/UiAutomation.h"

namespace gui {

// Everything that is drawn with Dear ImGui, from the input to the finished picture. Lives as long as the GPU device.
class Interface {
 public:
  // Without a window the interface is drawn into memory, `size` pixels large.
  Interface(GLFWwindow* window, cgmath::Size<int> size);

  void Init(world::World& world);

  // From Init on.
  ImMainWindow& GetMainWindow() { return *main_window_; }

  // The three steps of a frame.
  void BeginFrame(world::World& world);
  void Draw(world::World& world);
  void EndFrame();

  // Ends what an exception left open in the frame.
  void Recover();

  void Close(world::World& world);

 private:
  // Owns the ImGui context and the renderer that draws it.
  struct Context {
    Context();
    ~Context();
  };

  using Clock = std::chrono::steady_clock;

  float GetContentScale() const;
  cgmath::Size<int> GetFramebufferSize() const;
  void UpdateScale(world::World& world);
  double TickClock();
  bool UpdateSplash(world::World& world);
  void DrawPicture();
  void DeliverCaptures();

  GLFWwindow* window_;
  cgmath::Size<int> size_;  // of the picture

  // From here on each part needs the ones before it, and goes before them.
  WindowSurface surface_;
  Context context_;
  std::optional<GlfwImGuiPlatform> platform_;  // present with a window
  std::optional<GlfwInputSource> user_input_;
  ImGuiInputConsumer imgui_input_;
  InputRouter router_{{&imgui_input_}};
  UiAutomationController automation_{router_};
  thumbnails::ImTextureCache textures_;
  ImSplashScreen splash_screen_;
  std::unique_ptr<ImMainWindow> main_window_;

  bool frame_active_ = false;
  std::optional<Clock::time_point> last_frame_;

  bool splash_active_ = false;
  int splash_message_ = 0;
  Clock::time_point splash_until_{};

  // The picture is drawn anew only when something in it changed.
  FrameGeometry geometry_;
  bool outdated_ = true;

  using Capture =
      std::pair<std::shared_ptr<world::UiAutomationRequest>, std::shared_ptr<const graphics::sokol::ImageReadback>>;
  std::vector<Capture> captures_;
};

}  // namespace gui

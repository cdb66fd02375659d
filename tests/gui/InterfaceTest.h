#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "ContextValues.h"
#include "gui/GuiSystem.h"
#include "style/ImGui.h"
#include "world/World.h"
#include "world/app/UiAutomation.h"

// The whole interface, drawn into memory and driven by scripts. A test adds widgets of its own.
class InterfaceTest : public testing::Test {
 protected:
  using Draw = std::function<void()>;

  explicit InterfaceTest(cgmath::Size<int> size = {640, 480}) : gui(true, gui::UiCaptureOptions{.window_size = size}) {
    AddContextValues(world);
  }
  ~InterfaceTest() override {
    if (started_) gui.OnDestroy(world);
  }

  void DrawFrame(const Draw& draw = [] {}) {
    if (!started_) gui.OnInit(world);
    started_ = true;
    gui.PreUpdate(world);
    gui.OnUpdate(world);
    draw();
    gui.PostUpdate(world);
  }

  // Plays the steps and returns the answered request.
  std::shared_ptr<world::UiAutomationRequest> Play(
      std::vector<world::UiInputStep> steps, const Draw& draw = [] {}, bool capture = false) {
    DrawFrame(draw);  // so that there is something to click
    auto request = std::make_shared<world::UiAutomationRequest>();
    request->steps = std::move(steps);
    request->capture_window = capture;
    world.ctx().get<world::UiAutomation>().requests.push_back(request);
    for (int frame = 0; frame < 1000 && !request->done; ++frame) DrawFrame(draw);
    EXPECT_TRUE(request->done);
    return request;
  }

  static std::vector<world::UiInputStep> Click(float x, float y) {
    using enum world::UiInputStepType;
    return {{.type = kMove, .x = x, .y = y}, {.type = kButton, .down = true}, {.type = kButton, .down = false}};
  }

  // Reads a captured window with its top row first, as the user sees it.
  static cgmath::Tuple4<unsigned char> GetPixel(const world::UiAutomationRequest& capture, int x, int y) {
    const auto [width, height] = capture.framebuffer_size;
    return capture.pixels.at(static_cast<size_t>((height - 1 - y) * width + x));
  }

  world::World world;
  gui::GuiSystem gui;

 private:
  bool started_ = false;
};

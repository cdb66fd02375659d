#pragma once

#include <gtest/gtest.h>

#include <functional>

#include "ContextValues.h"
#include "User.h"
#include "gui/GuiSystem.h"
#include "style/ImGui.h"
#include "world/World.h"
#include "world/app/UiAutomation.h"

// The whole interface, drawn into memory and driven by scripts. A test adds widgets of its own.
class InterfaceTest : public testing::Test {
 protected:
  explicit InterfaceTest(cgmath::Size<int> size = {640, 480}) : gui(true, size) { AddContextValues(world); }
  ~InterfaceTest() override {
    if (started_) gui.OnDestroy(world);
  }

  void DrawFrame() {
    if (!started_) gui.OnInit(world);
    started_ = true;
    gui.PreUpdate(world);
    gui.OnUpdate(world);
    widgets();
    gui.PostUpdate(world);
  }

  // Reads a captured window with its top row first, as the user sees it.
  static cgmath::Tuple4<unsigned char> GetPixel(const world::UiAutomationRequest& capture, int x, int y) {
    const auto [width, height] = capture.framebuffer_size;
    return capture.pixels.at(static_cast<size_t>((height - 1 - y) * width + x));
  }

  world::World world;
  gui::GuiSystem gui;
  std::function<void()> widgets = [] {};  // drawn in each frame, after the main window
  User user{world, [this] { DrawFrame(); }};

 private:
  bool started_ = false;
};

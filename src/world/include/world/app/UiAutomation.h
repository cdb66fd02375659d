#pragma once

#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "cgmath/Size.h"
#include "cgmath/Tuple.h"

// How a program drives the window as a person would, and sees what it shows.
namespace world {

enum class UiInputStepType : int { kMove, kButton, kWheel, kKey, kText, kWait };

struct UiInputStep {
  UiInputStepType type = UiInputStepType::kWait;
  float x = 0;  // kMove: pixels of the framebuffer from the top left; kWheel: steps to the right
  float y = 0;  // kWheel: steps up
  int button = 0;
  bool down = false;  // kButton, kKey
  std::string text;   // kText: what is typed; kKey: name of the key, see world/Input.h
  int frames = 1;     // kWait
};

// One step a frame is played, then the picture is taken. Belongs to whoever asks; letting go of it cancels it.
struct UiAutomationRequest {
  std::vector<UiInputStep> steps;
  bool capture_window = false;

  // The answer, complete once `done` is set.
  bool done = false;
  std::string error;  // empty on success
  cgmath::Size<int> framebuffer_size;
  std::vector<cgmath::Tuple4<unsigned char>> pixels;  // RGBA, bottom row first
};

// Context value while there is an interface. Requests are served one at a time, oldest first.
struct UiAutomation {
  bool available = false;       // false when the window is hidden: then nobody posts requests
  bool applying_input = false;  // the interface shows that it is being driven
  bool held_by_user = false;    // the user is about to stop agents: no input begins. Set anew in each frame.
  std::deque<std::weak_ptr<UiAutomationRequest>> requests;
};

}  // namespace world

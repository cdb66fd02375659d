#pragma once

#include <deque>
#include <string>

#include "world/app/Input.h"

namespace gui {

// In a box for numbers a comma is a point, as half of Europe types it. Dear ImGui would leave it out.
std::string AdaptToInput(std::string text);

// Feeds input to Dear ImGui, which sees only states: what is down and where the pointer is when a frame begins. Events
// that would undo one another wait for the next frame, so that a quick click is never lost.
//
// Keys are indexed by world::input::Key in `ImGui::IsKeyDown` and the like.
class ImGuiInputConsumer final : public world::input::IInputConsumer {
 public:
  // For the current ImGui context.
  ImGuiInputConsumer();

  void OnInput(const world::input::Event& event) override { waiting_.push_back(event); }

  // Called right before each ImGui frame begins.
  void BeginFrame();

 private:
  std::deque<world::input::Event> waiting_;
};

}  // namespace gui

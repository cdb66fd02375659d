#pragma once

#include <deque>

#include "world/app/Input.h"

namespace gui {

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

#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <vector>

#include "input/InputRouter.h"
#include "world/app/Input.h"
#include "world/app/UiAutomation.h"

namespace gui {

// Plays the requests of UI automation, one input step a frame.
class UiAutomationController final : public world::input::IInputSource {
 public:
  explicit UiAutomationController(InputRouter& router) : router_(router) {}

  using Clock = std::chrono::steady_clock;

  // Makes the event of this frame. Called when the user's input has been routed.
  void PrepareFrame(world::UiAutomation& automation, Clock::time_point now = Clock::now());
  std::vector<world::input::Event> TakeEvents() override;

  // Whether a request with input is being played.
  bool IsApplyingInput() const;

  // The request that is at its end and wants a picture of this frame.
  std::shared_ptr<world::UiAutomationRequest> GetCaptureRequest() const;
  // Called when the frame is drawn.
  void FinishFrame();

  void ReleaseInputs();

 private:
  // Lets go of the current request and of what it holds down.
  void Stop();
  bool StartNext(world::UiAutomation& automation);

  InputRouter& router_;
  std::optional<Clock::time_point> last_user_input_;
  std::weak_ptr<world::UiAutomationRequest> current_;
  size_t next_step_ = 0;
  int wait_frames_ = 0;
  bool finished_ = false;
  std::vector<world::input::Event> events_;
};

}  // namespace gui

/*
 * Plays queued requests of scripted input and pictures. PrepareFrame makes the events of one step,
 * TakeEvents hands them over, GetCaptureRequest tells whether this frame is to be pictured, and
 * FinishFrame, after drawing, lets go of a request whose steps are over. The members next_step_,
 * wait_frames_ and finished_ describe the request in current_, which is held weakly, so playing
 * ends when its owner drops it. Input from the user interrupts scripted input.
 */
#include "input/UiAutomationController.h"

#include <algorithm>
#include <utility>

namespace gui {

using namespace world::input;
using world::UiAutomationRequest;
using world::UiInputStep;
using world::UiInputStepType;

namespace {

constexpr std::chrono::seconds kPauseAfterUserInput{2};

void Refuse(UiAutomationRequest& request, std::string reason) {
  request.error = std::move(reason);
  request.done = true;
}

// The first key step whose key doesn't exist.
const UiInputStep* FindUnknownKey(const UiAutomationRequest& request) {
  const auto found = std::ranges::find_if(request.steps, [](const UiInputStep& step) {
    return step.type == UiInputStepType::kKey && FindKey(step.text) == Key::kNone;
  });
  return found == request.steps.end() ? nullptr : &*found;
}

std::vector<Event> MakeEvents(const UiInputStep& step) {
  switch (step.type) {
    case UiInputStepType::kMove:
      return {PointerMove{step.x, step.y}};
    case UiInputStepType::kButton:
      return {MouseButton{step.button, step.down}};
    case UiInputStepType::kWheel:
      return {Scroll{step.x, step.y}};
    case UiInputStepType::kKey:
      return {KeyboardKey{FindKey(step.text), step.down}};
    case UiInputStepType::kText:
      return {Text{step.text}};
    case UiInputStepType::kWait:
      return {};
  }
  return {};
}

}  // namespace

void UiAutomationController::PrepareFrame(world::UiAutomation& automation, Clock::time_point now) {
  std::shared_ptr<UiAutomationRequest> request = current_.lock();

  // The user's hands come first.
  if (router_.IsUserActive()) {
    last_user_input_ = now;
    // A request without steps presses nothing, so the user's input doesn't break it off.
    if (request && !request->steps.empty()) {
      Refuse(*request, "Input sequence interrupted by user input.");
      return Stop();
    }
  }
  // Only a picture can be taken between two of their moves, or while they look for the button that stops an agent.
  const bool is_users_turn =
      automation.held_by_user || (last_user_input_ && now - *last_user_input_ < kPauseAfterUserInput);
  if (is_users_turn && !request) {
    // Expired entries go first, so that lock() below doesn't return null for the front one.
    std::erase_if(automation.requests, [](const auto& waiting) { return waiting.expired(); });
    if (!automation.requests.empty() && !automation.requests.front().lock()->steps.empty()) return Stop();
  }

  // Also reached when the owner dropped the request halfway: Stop then discards its events and
  // ends automation in the router.
  if (!request) {
    Stop();
    if (!StartNext(automation)) return;
    request = current_.lock();
  }

  if (wait_frames_ > 0) {
    --wait_frames_;
    return;
  }
  if (next_step_ < request->steps.size()) {
    const UiInputStep& step = request->steps[next_step_++];
    // This frame counts as the first of the wait: with 3 frames, 2 are left for the branch above,
    // and the next step plays in the fourth. 0 gives -1 and so waits as long as 1.
    if (step.type == UiInputStepType::kWait) wait_frames_ = step.frames - 1;
    events_ = MakeEvents(step);
    return;
  }

  // What is still held down is released first, and the interface gets a frame to react to that.
  if (router_.IsAutomationActive() && router_.IsAnythingPressed()) return ReleaseInputs();
  // A request without steps gets here in the frame in which it starts, so its picture needs no
  // extra frame.
  finished_ = true;
}

bool UiAutomationController::StartNext(world::UiAutomation& automation) {
  std::shared_ptr<UiAutomationRequest> request;
  // Requests whose owner has gone lock to null and are dropped on the way to the first live one.
  while (!request && !automation.requests.empty()) {
    request = automation.requests.front().lock();
    automation.requests.pop_front();
  }
  if (!request) return false;
  if (const UiInputStep* step = FindUnknownKey(*request)) {
    Refuse(*request, "Unknown key: " + step->text);
    return false;
  }

  current_ = request;
  next_step_ = 0;
  wait_frames_ = 0;
  router_.SetAutomationActive(!request->steps.empty());
  return true;
}

std::vector<Event> UiAutomationController::TakeEvents() { return std::exchange(events_, {}); }

bool UiAutomationController::IsApplyingInput() const {
  const auto request = current_.lock();
  return request && !request->steps.empty();
}

std::shared_ptr<UiAutomationRequest> UiAutomationController::GetCaptureRequest() const {
  const auto request = finished_ ? current_.lock() : nullptr;
  return request && request->capture_window ? request : nullptr;
}

void UiAutomationController::FinishFrame() {
  if (!finished_) return;
  const auto request = current_.lock();
  // A request with a picture isn't marked done here, although Stop lets go of it as well.
  if (request && !request->capture_window) request->done = true;
  Stop();
}

void UiAutomationController::ReleaseInputs() {
  events_.clear();
  router_.SetAutomationActive(false);
}

void UiAutomationController::Stop() {
  ReleaseInputs();
  current_.reset();
  finished_ = false;
}

}  // namespace gui

/*
 * Keeps a position in the list of capture targets and, for the current one, the count of ready
 * frames in a row and the time of its configuration. CompleteTarget clears both and moves on.
 */
#include "capture/UiCaptureSession.h"

#include <algorithm>
#include <utility>

namespace gui {

UiCaptureSession::UiCaptureSession(UiCaptureOptions options)
    : options_(std::move(options)), targets_(MakeUiCaptureTargets(options_)) {}

const UiCaptureTarget* UiCaptureSession::GetCurrentTarget() const {
  return current_index_ < targets_.size() ? &targets_[current_index_] : nullptr;
}

void UiCaptureSession::MarkTargetConfigured() {
  configured_at_ = std::chrono::steady_clock::now();
  // What this frame draws answers the requests of the configuration only in part.
  stable_frames_ = -1;
}

UiCaptureDecision UiCaptureSession::ObserveReadiness(bool ready) {
  constexpr int kStableFrames = 2;

  // From the -1 of MarkTargetConfigured, three ready frames count 0, 1, 2 and give kReady. A frame
  // that isn't ready sets 0, and from there two are enough.
  stable_frames_ = ready ? stable_frames_ + 1 : 0;
  if (stable_frames_ >= kStableFrames) return UiCaptureDecision::kReady;
  if (!configured_at_) return UiCaptureDecision::kNotReady;
  const auto waited =
      std::chrono::duration_cast<std::chrono::seconds>(std::chrono::steady_clock::now() - *configured_at_);
  return waited.count() >= options_.ready_timeout_seconds ? UiCaptureDecision::kPartial : UiCaptureDecision::kNotReady;
}

void UiCaptureSession::CompleteTarget() {
  current_index_ = std::min(current_index_ + 1, targets_.size());
  configured_at_.reset();
  stable_frames_ = 0;
  selected_asset_type.reset();
}

}  // namespace gui

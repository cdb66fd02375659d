#pragma once

#include <chrono>
#include <cstddef>
#include <optional>
#include <string>
#include <vector>

#include "gui/UiCaptureOptions.h"

namespace gui {

enum class UiCaptureDecision { kNotReady, kReady, kPartial };

// Walks the targets of a capture, and decides in which frame each is taken.
class UiCaptureSession {
 public:
  explicit UiCaptureSession(UiCaptureOptions options);

  const UiCaptureOptions& GetOptions() const { return options_; }
  // Null after the last one.
  const UiCaptureTarget* GetCurrentTarget() const;

  bool IsTargetConfigured() const { return configured_at_.has_value(); }
  // The time-out counts from here.
  void MarkTargetConfigured();
  // Something has changed, and the interface needs to settle again.
  void RestartStableFrames() { stable_frames_ = 0; }
  // Called once a frame. A target is taken when it has been ready for two.
  UiCaptureDecision ObserveReadiness(bool ready);
  void CompleteTarget();

  std::optional<asslib::AssetType> selected_asset_type;  // of the current target

 private:
  UiCaptureOptions options_;
  std::vector<UiCaptureTarget> targets_;
  std::size_t current_index_ = 0;
  int stable_frames_ = 0;
  std::optional<std::chrono::steady_clock::time_point> configured_at_;
};

}  // namespace gui

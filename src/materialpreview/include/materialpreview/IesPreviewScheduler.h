#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <optional>

#include "util/UUID.h"

namespace materialpreview {

struct IesPreviewJob {
  util::UUID uuid{0};         // of the light
  std::uint64_t version = 0;  // of its request

  friend bool operator==(const IesPreviewJob&, const IesPreviewJob&) = default;
};

// Debounces requests: hands out one job at a time, and that of a light only when it has been still for the delay.
class IesPreviewScheduler {
 public:
  using Clock = std::chrono::steady_clock;

  explicit IesPreviewScheduler(std::chrono::milliseconds delay) : delay_(delay) {}

  // Another version than the waiting one takes its place and begins the delay anew.
  void Request(const IesPreviewJob& job, Clock::time_point now);
  // The job that has been due for longest. No other is handed out until Complete.
  std::optional<IesPreviewJob> TakeReady(Clock::time_point now);
  void Complete() { in_flight_ = false; }

 private:
  struct Pending {
    std::uint64_t version;
    Clock::time_point due;
  };

  std::chrono::milliseconds delay_;
  std::map<util::UUID, Pending> pending_;
  bool in_flight_ = false;
};

}  // namespace materialpreview

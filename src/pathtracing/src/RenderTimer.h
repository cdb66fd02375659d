#pragma once

#include <chrono>
#include <mutex>

namespace engine {

// How long the current render has been running, without its pauses. It reads no clock: the caller says what time it is.
class RenderTimer {
 public:
  using Duration = std::chrono::microseconds;
  using TimePoint = std::chrono::time_point<std::chrono::system_clock, Duration>;

  static TimePoint Now() { return std::chrono::time_point_cast<Duration>(std::chrono::system_clock::now()); }

  void Start(TimePoint now);
  // Counts from now on; a pause goes on.
  void Restart(TimePoint now);
  void Pause(TimePoint now);
  void Resume(TimePoint now);
  // Keeps the elapsed time for GetRecorded.
  void Record(TimePoint now);

  Duration GetElapsed(TimePoint now) const;
  Duration GetRecorded() const;

 private:
  Duration GetElapsedLocked(TimePoint now) const;

  mutable std::mutex mutex_;
  TimePoint start_{};
  Duration paused_total_{};
  bool paused_ = false;
  TimePoint pause_start_{};
  Duration recorded_{};
};

}  // namespace engine

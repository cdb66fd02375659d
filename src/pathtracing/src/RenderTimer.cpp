/*
 * Turns time points given by the caller into render time without pauses, with the state shared
 * under one mutex.
 */
#include "RenderTimer.h"

namespace engine {

void RenderTimer::Start(TimePoint now) {
  std::lock_guard lock(mutex_);
  start_ = now;
  paused_total_ = {};
  paused_ = false;
  pause_start_ = {};
  recorded_ = {};
}

void RenderTimer::Restart(TimePoint now) {
  std::lock_guard lock(mutex_);
  start_ = now;
  paused_total_ = {};
  // Left at a time before the new start, the pause would make the elapsed time negative.
  if (paused_) pause_start_ = now;
  recorded_ = {};
}

void RenderTimer::Pause(TimePoint now) {
  std::lock_guard lock(mutex_);
  if (paused_) return;
  paused_ = true;
  pause_start_ = now;
}

void RenderTimer::Resume(TimePoint now) {
  std::lock_guard lock(mutex_);
  if (!paused_) return;
  paused_ = false;
  paused_total_ += now - pause_start_;
}

void RenderTimer::Record(TimePoint now) {
  std::lock_guard lock(mutex_);
  recorded_ = GetElapsedLocked(now);
}

RenderTimer::Duration RenderTimer::GetElapsed(TimePoint now) const {
  std::lock_guard lock(mutex_);
  return GetElapsedLocked(now);
}

RenderTimer::Duration RenderTimer::GetRecorded() const {
  std::lock_guard lock(mutex_);
  return recorded_;
}

RenderTimer::Duration RenderTimer::GetElapsedLocked(TimePoint now) const {
  // The caller holds the mutex. Started at 0 and paused from 10 to 14, a render at 20 has run 20 -
  // (0 + 4) = 16; during the pause it stays at 10.
  return (paused_ ? pause_start_ : now) - (start_ + paused_total_);
}

}  // namespace engine

#include "util/MainRunLoop.h"

#include <algorithm>
#include <thread>
#include <utility>
#include <vector>

namespace util {

using Clock = std::chrono::steady_clock;

// Shared with the loop while a call is under way, so that it outlives a timer that is destroyed in its callback.
struct MainRunLoopTimer::State {
  std::function<void()> callback;
  Clock::duration interval;
  Clock::time_point next_call;
};

namespace {

std::vector<std::shared_ptr<MainRunLoopTimer::State>>& GetTimers() {
  static std::vector<std::shared_ptr<MainRunLoopTimer::State>> timers;
  return timers;
}

}  // namespace

void PumpMainRunLoop(Seconds longest_wait) {
  auto wake_up = Clock::now() + std::chrono::duration_cast<Clock::duration>(longest_wait);
  for (const auto& timer : GetTimers()) wake_up = std::min(wake_up, timer->next_call);
  std::this_thread::sleep_until(wake_up);

  // A callback can add and destroy timers, and pump the loop itself: look again at each one before its turn.
  const auto now = Clock::now();
  const auto timers = GetTimers();
  for (const auto& timer : timers) {
    const bool is_alive = std::ranges::find(GetTimers(), timer) != GetTimers().end();
    if (!is_alive || timer->next_call > now) continue;
    const auto missed_calls = (now - timer->next_call) / timer->interval;
    timer->next_call += (missed_calls + 1) * timer->interval;
    timer->callback();
  }
}

MainRunLoopTimer::MainRunLoopTimer(Seconds interval, std::function<void()> callback) {
  const auto ticks = std::max(std::chrono::duration_cast<Clock::duration>(interval), Clock::duration(1));
  state_ = std::make_shared<State>(State{std::move(callback), ticks, Clock::now() + ticks});
  GetTimers().push_back(state_);
}

MainRunLoopTimer::~MainRunLoopTimer() { std::erase(GetTimers(), state_); }

}  // namespace util

#pragma once

#include <chrono>
#include <functional>
#include <memory>

// The process has one main loop, and whoever owns the main thread (a host, a modal dialog in it, the program itself)
// keeps it going by calling PumpMainRunLoop. All of this belongs to the main thread.
namespace util {

using Seconds = std::chrono::duration<double>;

// Calls every timer that is due once. When none is, waits for the next one, but not longer than `longest_wait`.
// May be called from inside a timer's callback.
void PumpMainRunLoop(Seconds longest_wait);

// Calls a function again and again from the main loop, until the timer is destroyed. The callback may do that itself.
// Calls that are missed, since the loop was busy, are left out.
class MainRunLoopTimer {
 public:
  MainRunLoopTimer(Seconds interval, std::function<void()> callback);
  ~MainRunLoopTimer();
  MainRunLoopTimer(const MainRunLoopTimer&) = delete;
  MainRunLoopTimer& operator=(const MainRunLoopTimer&) = delete;

  struct State;

 private:
  std::shared_ptr<State> state_;
};

}  // namespace util

#include "util/MainRunLoop.h"

#include <gtest/gtest.h>

#include <optional>
#include <thread>

using namespace std::chrono_literals;
using util::PumpMainRunLoop;

TEST(MainRunLoop, CallsATimerUntilItIsDestroyed) {
  int calls = 0;
  std::optional<util::MainRunLoopTimer> timer(std::in_place, 1ms, [&] { ++calls; });

  while (calls < 3) PumpMainRunLoop(10s);
  timer.reset();
  std::this_thread::sleep_for(2ms);
  PumpMainRunLoop(0s);

  EXPECT_EQ(calls, 3);
}

TEST(MainRunLoop, LetsATimerDieInItsOwnCallback) {
  const auto captured = std::make_shared<int>(0);
  std::optional<util::MainRunLoopTimer> timer;
  int depth = 0;
  const auto callback = [&, captured] {
    if (++depth == 1) {
      PumpMainRunLoop(10s);  // a modal dialog, in which the timer fires again and the user stops it
      EXPECT_FALSE(timer);
      EXPECT_GT(captured.use_count(), 1);
    } else {
      timer.reset();
    }
  };
  timer.emplace(1ms, callback);

  PumpMainRunLoop(10s);

  EXPECT_EQ(depth, 2);
  EXPECT_EQ(captured.use_count(), 2);  // this one and the one in `callback`
}

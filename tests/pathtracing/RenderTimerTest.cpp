/*
 * Checks a timer that is told the time with each call, so pauses of seconds can be tested without
 * waiting.
 */
#include "RenderTimer.h"

#include <gtest/gtest.h>

namespace engine {
namespace {

using namespace std::chrono_literals;

RenderTimer::TimePoint At(RenderTimer::Duration time) { return RenderTimer::TimePoint(time); }

TEST(RenderTimer, LeavesOutPauses) {
  RenderTimer timer;
  timer.Start(At(0s));
  timer.Pause(At(4s));
  timer.Pause(At(5s));  // goes on with the first pause
  EXPECT_EQ(timer.GetElapsed(At(7s)), 4s);

  timer.Resume(At(10s));
  timer.Resume(At(11s));
  // Four seconds before the pause and two since the first resume at 10. The second resume doesn't
  // count.
  EXPECT_EQ(timer.GetElapsed(At(12s)), 6s);
}

TEST(RenderTimer, RestartsWithinAPause) {
  RenderTimer timer;
  timer.Start(At(0s));
  timer.Pause(At(4s));
  // The elapsed time falls to zero but the pause goes on, so counting begins at 10.
  timer.Restart(At(6s));
  EXPECT_EQ(timer.GetElapsed(At(9s)), 0s);

  timer.Resume(At(10s));
  EXPECT_EQ(timer.GetElapsed(At(13s)), 3s);
}

TEST(RenderTimer, KeepsTheTimeOfTheLastRecord) {
  RenderTimer timer;
  EXPECT_EQ(timer.GetRecorded(), 0s);
  timer.Start(At(1s));
  timer.Record(At(3s));
  EXPECT_EQ(timer.GetRecorded(), 2s);
  timer.Start(At(5s));
  EXPECT_EQ(timer.GetRecorded(), 0s);
}

}  // namespace
}  // namespace engine

/*
 * Checks how jobs run on worker threads and how their outcomes come back. A TaskSpec goes in
 * through SubmitTask, its work runs on one of two workers, and OnUpdate calls on_success or
 * on_failure on the thread that runs the frames. The fixture's callbacks write to a list without a
 * lock, which works because they run there and not on the workers. The TaskHandle can be asked for
 * the outcome or used to request cancellation.
 */
#include "world/systems/TaskSystem.h"

#include <gmock/gmock.h>

#include <future>
#include <latch>
#include <memory>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "LogLines.h"
#include "world/World.h"

namespace world {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Optional;

struct TaskSystemTest : testing::Test {
  World world;
  TaskSystem tasks{2};
  std::vector<std::string> told;

  TaskSpec Spec(std::string name) {
    // The name is captured by value, so the callbacks can outlive this call.
    return {.name = name,
            .work = [] {},
            .cancellable_work = {},
            .on_success = [this, name] { told.push_back(name + " succeeded"); },
            .on_failure = [this, name](std::string error) { told.push_back(name + " failed: " + error); }};
  }

  // Runs frames until every outcome was told.
  void Finish() {
    while (tasks.HasRunningTasks()) tasks.OnUpdate(world);
  }
};

TEST_F(TaskSystemTest, TellsOutcomesInTheOrderOfSubmission) {
  std::latch others_done(2);
  TaskSpec first = Spec("first");
  // Keeps one worker busy until the other has run the second and third job. The first job thus
  // ends last, yet its outcome must be told first.
  first.work = [&] { others_done.wait(); };
  TaskSpec second = Spec("second");
  second.work = [&] {
    others_done.count_down();
    throw std::runtime_error("x");
  };
  TaskSpec third = Spec("third");
  third.work = [&] { others_done.count_down(); };
  // Two jobs that wait for each other run only when both workers are done with everything before.
  std::latch both_workers(2);
  const TaskSpec meeting{.name = "meeting",
                         .work = [&] { both_workers.arrive_and_wait(); },
                         .cancellable_work = {},
                         .on_success = {},
                         .on_failure = {}};

  // Puts the TaskSystemRef into the world's context; the other tests submit to the system
  // directly.
  tasks.OnInit(world);
  const auto& ref = world.ctx().get<TaskSystemRef>();
  const TaskHandle succeeded = ref.SubmitTask(first);
  const TaskHandle failed = ref.SubmitTask(second);
  ref.SubmitTask(third);
  ref.SubmitTask(meeting);
  ref.SubmitTask(meeting);
  // Finished jobs count as active until OnUpdate has told their outcome, so this is 5 however fast
  // the workers are.
  EXPECT_EQ(tasks.GetActiveTaskCount(), 5u);
  // Once both workers have met, the first three jobs are finished and a single OnUpdate can tell
  // all three outcomes.
  both_workers.wait();
  tasks.OnUpdate(world);
  tasks.WaitForAll();  // the jobs use the latches

  EXPECT_THAT(told, ElementsAre("first succeeded", "second failed: x", "third succeeded"));
  EXPECT_TRUE(succeeded.IsSuccess());
  EXPECT_EQ(succeeded.GetError(), std::nullopt);
  EXPECT_TRUE(failed.IsComplete());
  EXPECT_FALSE(failed.IsSuccess());
  EXPECT_THAT(failed.GetError(), Optional(std::string("x")));
  EXPECT_EQ(failed.GetName(), "second");
}

TEST_F(TaskSystemTest, AJobWithoutWorkFails) {
  TaskSpec empty = Spec("empty");
  // Calling an empty function throws std::bad_function_call, which is reported like an exception
  // from the work itself.
  empty.work = nullptr;
  tasks.SubmitTask(empty);
  Finish();
  EXPECT_THAT(told, ElementsAre(HasSubstr("empty failed: bad_function_call")));
}

TEST_F(TaskSystemTest, ACancelledJobFailsEvenWhenItReturnsNormally) {
  std::promise<void> gate;
  TaskSpec plain = Spec("plain");
  // A shared future can be copied along with the spec, which a plain std::future can't.
  plain.work = [opened = gate.get_future().share()] { opened.wait(); };
  TaskSpec cancellable = Spec("cancellable");
  cancellable.cancellable_work = [](std::stop_token stop) {
    while (!stop.stop_requested()) std::this_thread::yield();
  };

  // The gate is still shut, so the plain job can't end before its cancellation was requested. It
  // never looks at the request and returns normally, but still counts as cancelled.
  for (const TaskHandle& handle : {tasks.SubmitTask(plain), tasks.SubmitTask(cancellable)}) {
    handle.RequestCancellation();
    EXPECT_TRUE(handle.IsCancellationRequested());
  }
  gate.set_value();
  Finish();

  EXPECT_THAT(told,
              testing::UnorderedElementsAre("plain failed: Task cancelled", "cancellable failed: Task cancelled"));
}

TEST_F(TaskSystemTest, AThrowingCallbackDoesntStopTheNext) {
  TaskSpec throwing = Spec("throwing");
  // The exception must stay inside OnUpdate, or the next outcome would not be told.
  throwing.on_success = [] { throw std::runtime_error("callback"); };
  tasks.SubmitTask(throwing);
  tasks.SubmitTask(Spec("next"));
  Finish();
  EXPECT_THAT(told, ElementsAre("next succeeded"));
}

// Who gave a task tells of its failure, but of nothing that goes wrong in telling.
TEST_F(TaskSystemTest, TheConsoleShowsWhatCallbacksThrow) {
  // %n is the name of the logger and %v the message. So the text shows which logger was used:
  // "file only" for failed work, the one without a name for a failed callback.
  LogLines lines("[%n] %v");
  TaskSpec failing = Spec("failing");
  failing.work = [] { throw std::runtime_error("work"); };
  TaskSpec throwing = Spec("throwing");
  throwing.on_success = [] { throw std::runtime_error("callback"); };
  tasks.SubmitTask(failing);
  tasks.SubmitTask(throwing);
  Finish();

  const std::string text = lines.Take();
  EXPECT_THAT(text, HasSubstr("[file only] Task 'failing' failed with exception: work"));
  EXPECT_THAT(text, HasSubstr("[] Task 'throwing' success callback failed: callback"));
}

TEST_F(TaskSystemTest, ShutdownStopsRunningJobsAndDropsTheirCallbacks) {
  TaskSpec endless = Spec("endless");
  endless.cancellable_work = [](std::stop_token stop) {
    while (!stop.stop_requested()) std::this_thread::yield();
  };
  // Counts who still holds the callback's captures: 2 while the callback exists, 1 once it is
  // destroyed.
  const auto held = std::make_shared<int>();
  endless.on_failure = [this, held](std::string) { told.push_back("failed"); };
  const TaskHandle handle = tasks.SubmitTask(std::move(endless));

  // Must ask the job to stop and wait for it, since the job would otherwise spin forever. The
  // update after it shows that no outcome is told late.
  tasks.OnDestroy(world);
  tasks.OnUpdate(world);

  EXPECT_TRUE(handle.IsComplete());
  EXPECT_EQ(tasks.GetActiveTaskCount(), 0u);
  EXPECT_THAT(told, IsEmpty());
  EXPECT_EQ(held.use_count(), 1) << "what a callback holds must not stay with the handle";
}

TEST(TaskHandle, AnEmptyOneAnswersThatNothingHappened) {
  const TaskHandle handle;
  // Without a task behind the handle the request has no effect, not even on
  // IsCancellationRequested.
  handle.RequestCancellation();
  EXPECT_FALSE(handle.IsComplete() || handle.IsSuccess() || handle.IsCancellationRequested());
  EXPECT_EQ(handle.GetError(), std::nullopt);
  EXPECT_EQ(handle.GetName(), "");
}

}  // namespace
}  // namespace world

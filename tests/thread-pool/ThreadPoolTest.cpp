/*
 * Pins down what callers may rely on in BS::thread_pool: how results and exceptions come back,
 * when a closure is destroyed, the order of tasks, and what waiting and destruction do. Each test
 * builds its own pool.
 */
#include <gmock/gmock.h>

#include <BS_thread_pool.hpp>
#include <atomic>
#include <future>
#include <memory>
#include <stdexcept>
#include <vector>

namespace {

TEST(ThreadPool, GivesResultsAndExceptionsThroughTheFuture) {
  BS::thread_pool pool(2);
  auto result = pool.submit_task([value = std::make_unique<int>(41)] { return *value + 1; });
  auto failure = pool.submit_task([] { throw std::runtime_error("broken"); });

  EXPECT_EQ(result.get(), 42);
  EXPECT_THROW(failure.get(), std::runtime_error);
}

TEST(ThreadPool, ReleasesATaskThatHoldsItsOwnFuture) {
  struct Job {
    std::future<void> future;
  };
  std::weak_ptr<Job> released;
  {
    BS::thread_pool pool(1);
    const auto job = std::make_shared<Job>();
    released = job;
    // The task holds the job and the job holds the task's future, so the job can go only if the
    // pool destroys the closure.
    job->future = pool.submit_task([job] {});
  }
  EXPECT_TRUE(released.expired());
}

TEST(ThreadPool, RunsTasksInTheOrderOfTheirSubmission) {
  std::vector<int> order;
  // One worker makes the order certain and lets the tasks share the vector without a lock.
  BS::thread_pool pool(1);
  for (int i = 0; i < 20; ++i) pool.submit_task([&order, i] { order.push_back(i); });
  pool.wait();

  ASSERT_EQ(order.size(), 20u);
  EXPECT_TRUE(std::ranges::is_sorted(order));
}

TEST(ThreadPool, WaitsForRunningTasksAndRunsQueuedOnesBeforeItGoes) {
  std::atomic<int> done = 0;
  std::promise<void> gate;
  {
    BS::thread_pool pool(3);
    pool.submit_task([&, opened = gate.get_future()] {
      opened.wait();
      ++done;
    });
    // Must come before the wait, which would otherwise block forever on the task at the gate.
    gate.set_value();
    pool.wait();
    EXPECT_EQ(done, 1);

    for (int i = 0; i < 50; ++i) pool.submit_task([&done] { ++done; });
  }
  EXPECT_EQ(done, 51);
}

}  // namespace

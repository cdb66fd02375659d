/*
 * Runs tasks on a fixed set of threads that take them from one queue, in the order of submission.
 * One mutex guards the queue, the count of running tasks and the closing flag; tasks themselves
 * run without it.
 */
#pragma once

#include <algorithm>
#include <condition_variable>
#include <cstddef>
#include <deque>
#include <exception>
#include <future>
#include <mutex>
#include <thread>
#include <type_traits>
#include <utility>
#include <vector>

namespace BS {

class thread_pool {
 public:
  explicit thread_pool(std::size_t thread_count = std::thread::hardware_concurrency()) {
    // At least one thread, since hardware_concurrency may return 0.
    threads_.reserve(std::max<std::size_t>(thread_count, 1));
    while (threads_.size() < threads_.capacity()) threads_.emplace_back([this] { work(); });
  }
  thread_pool(const thread_pool&) = delete;
  thread_pool& operator=(const thread_pool&) = delete;

  ~thread_pool() {
    {
      // Without the lock, a worker between its check and its sleep could miss the notification,
      // and join would never return.
      const std::lock_guard lock(mutex_);
      closing_ = true;
    }
    task_waiting_.notify_all();
    for (std::thread& thread : threads_) thread.join();
  }

  // The future gives what the function returns or throws. It doesn't keep the function alive, so a task may hold its
  // own future.
  template <class Function>
  auto submit_task(Function&& function) {
    std::promise<std::invoke_result_t<std::decay_t<Function>>> promise;
    auto future = promise.get_future();
    {
      const std::lock_guard lock(mutex_);
      // A promise can only be moved, and so can this lambda; std::packaged_task accepts that,
      // where std::function needs a copy. The task's own future is not used.
      queue_.emplace_back([promise = std::move(promise), function = std::forward<Function>(function)]() mutable {
        fulfil(promise, function);
      });
    }
    task_waiting_.notify_one();
    return future;
  }

  // Blocks until no task is queued or running.
  void wait() {
    // Must not be called from a task: that task counts as running, so it would wait for itself.
    std::unique_lock lock(mutex_);
    idle_.wait(lock, [this] { return queue_.empty() && running_ == 0; });
  }

 private:
  template <class Result, class Function>
  static void fulfil(std::promise<Result>& promise, Function& function) {
    try {
      if constexpr (std::is_void_v<Result>) {
        function();
        promise.set_value();
      } else {
        promise.set_value(function());
      }
    } catch (...) {
      promise.set_exception(std::current_exception());
    }
  }

  void work() {
    std::unique_lock lock(mutex_);
    while (true) {
      task_waiting_.wait(lock, [this] { return closing_ || !queue_.empty(); });
      // Closing alone doesn't end a worker, so tasks still queued run before the destructor
      // returns.
      if (queue_.empty()) return;

      std::packaged_task<void()> task = std::move(queue_.front());
      queue_.pop_front();
      // Counted before the lock is released, or wait() could see an empty queue and nothing
      // running while this task is about to start.
      ++running_;
      lock.unlock();

      task();
      task = {};  // what the task holds is released before it counts as done

      lock.lock();
      --running_;
      if (queue_.empty() && running_ == 0) idle_.notify_all();
    }
  }

  std::mutex mutex_;
  std::condition_variable task_waiting_;
  std::condition_variable idle_;
  std::deque<std::packaged_task<void()>> queue_;
  std::size_t running_ = 0;
  bool closing_ = false;
  // Declared last: the workers start during construction and use the members above.
  std::vector<std::thread> threads_;
};

}  // namespace BS

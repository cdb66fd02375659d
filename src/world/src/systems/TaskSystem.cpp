/*
 * Runs jobs on a thread pool and reports their outcome from OnUpdate, on the thread that calls it.
 * SubmitTask shares one TaskData between the worker, the active list and the returned handle. Run
 * records the result there, and OnUpdate picks out finished tasks, calls their callbacks and
 * releases them. `mutex_` guards the active list. OnDestroy and the destructor request
 * cancellation, wait for the workers and drop the callbacks still left, without calling them.
 */
#include "world/systems/TaskSystem.h"

#include <spdlog/spdlog.h>

#include <BS_thread_pool.hpp>
#include <chrono>
#include <exception>
#include <utility>

#include "logging/Log.h"
#include "systems/TaskData.h"
#include "util/SignalStack.h"
#include "world/World.h"

namespace world {

namespace {

using detail::TaskData;

// On a worker thread. Whoever gave the task tells the user of its failure.
void Run(TaskData& task, const std::function<void()>& work, const std::function<void(std::stop_token)>& cancellable) {
  // Exceptions turn into an error text, so that `complete` is set whether the work returns or
  // throws.
  try {
    // If both kinds of work are given, the cancellable one runs and the other is ignored.
    if (cancellable) {
      cancellable(task.stop_source.get_token());
    } else {
      work();
    }
    // A stop requested before this point makes the task a failure, even if the work ran to its
    // end.
    if (task.stop_source.stop_requested()) {
      task.error = "Task cancelled";
    } else {
      task.success = true;
    }
  } catch (const std::exception& exception) {
    task.error = exception.what();
    Log::FileOnly()->error("Task '{}' failed with exception: {}", task.name, task.error);
  } catch (...) {
    task.error = "Unknown exception";
    Log::FileOnly()->error("Task '{}' failed with unknown exception", task.name);
  }
  // Set last, so that whoever sees it finds `success` and `error` already settled.
  task.complete = true;
}

// Meant for finished tasks. Standard exceptions from a callback are logged here, so the other
// finished tasks still get their turn.
void TellOutcome(const TaskData& task) {
  if (task.success && task.on_success) {
    spdlog::debug("Task '{}' succeeded", task.name);
    try {
      task.on_success();
    } catch (const std::exception& exception) {
      spdlog::error("Task '{}' success callback failed: {}", task.name, exception.what());
    }
  } else if (!task.success && task.on_failure) {
    spdlog::debug("Task '{}' failed: {}", task.name, task.error);
    try {
      task.on_failure(task.error);
    } catch (const std::exception& exception) {
      spdlog::error("Task '{}' failure callback failed: {}", task.name, exception.what());
    }
  }
}

// What the callbacks hold belongs to the main thread, and a handle or the worker may keep the task longer.
void ReleaseCallbacks(TaskData& task) {
  task.on_success = nullptr;
  task.on_failure = nullptr;
}

}  // namespace

TaskSystem::TaskSystem(std::size_t worker_count) : pool_(std::make_unique<BS::thread_pool>(worker_count)) {
  spdlog::debug("TaskSystem created with {} worker threads", worker_count);
}

TaskSystem::~TaskSystem() {
  spdlog::debug("TaskSystem shutting down, waiting for tasks to complete...");
  // Comes before the wait, so that work watching its token can end early; other work is waited for
  // in full.
  RequestCancellationOfAll();
  WaitForAll();
}

void TaskSystem::OnInit(World& world) {
  world.ctx().emplace<TaskSystemRef>(this);
  spdlog::debug("TaskSystem initialized and registered as singleton component");
}

void TaskSystem::OnUpdate(World&) {
  std::vector<std::shared_ptr<TaskData>> done;
  {
    const std::lock_guard lock(mutex_);
    std::erase_if(active_, [&](const std::shared_ptr<TaskData>& task) {
      // A wait of zero only polls, so a long job doesn't hold up the update.
      const bool ready = task->future.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
      if (ready) done.push_back(task);
      return ready;
    });
  }

  // Without the lock: a callback may submit the next job.
  for (const auto& task : done) {
    TellOutcome(*task);
    ReleaseCallbacks(*task);
  }
}

void TaskSystem::OnDestroy(World&) {
  spdlog::debug("TaskSystem OnDestroy: waiting for all tasks to complete...");
  RequestCancellationOfAll();
  WaitForAll();
}

TaskHandle TaskSystem::SubmitTask(TaskSpec spec) {
  const auto task = std::make_shared<TaskData>();
  task->name = std::move(spec.name);
  task->on_success = std::move(spec.on_success);
  task->on_failure = std::move(spec.on_failure);
  spdlog::debug("Submitting task: '{}'", task->name);

  // The job holds its own share of the task, which therefore outlives a handle that the caller
  // throws away.
  task->future =
      pool_->submit_task([task, work = std::move(spec.work), cancellable_work = std::move(spec.cancellable_work)] {
        util::EnsureSignalStack();
        Run(*task, work, cancellable_work);
      });

  // The task joins the list only once its future is set, so OnUpdate doesn't poll an empty one. If
  // the worker has finished by now, the next OnUpdate finds it ready.
  const std::lock_guard lock(mutex_);
  active_.push_back(task);
  return TaskHandle(task);
}

// Tasks that OnUpdate has not collected by now lose their callbacks uncalled, even if they
// succeeded.
void TaskSystem::WaitForAll() {
  spdlog::debug("Waiting for all {} tasks to complete...", GetActiveTaskCount());
  // Waits without holding the lock, so that running work can still ask for the task count.
  pool_->wait();
  // Without the lock: what the callbacks hold may look at the tasks when it goes.
  std::vector<std::shared_ptr<TaskData>> dropped;
  {
    const std::lock_guard lock(mutex_);
    dropped.swap(active_);
  }
  for (const auto& task : dropped) ReleaseCallbacks(*task);
  spdlog::debug("All tasks completed");
}

void TaskSystem::RequestCancellationOfAll() {
  const std::lock_guard lock(mutex_);
  for (const auto& task : active_) task->stop_source.request_stop();
}

// A finished task counts until OnUpdate or WaitForAll takes it off the list, so HasRunningTasks
// may be true with idle workers.
std::size_t TaskSystem::GetActiveTaskCount() const {
  const std::lock_guard lock(mutex_);
  return active_.size();
}

bool TaskSystem::HasRunningTasks() const { return GetActiveTaskCount() > 0; }

}  // namespace world

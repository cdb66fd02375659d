#pragma once

#include <cstddef>
#include <memory>
#include <mutex>
#include <vector>

#include "world/systems/ISystem.h"
#include "world/systems/Task.h"

namespace BS {
class thread_pool;
}

namespace world {

// Runs jobs on worker threads and tells their outcome on the main thread, in the order of their submission.
class TaskSystem : public ISystem {
 public:
  explicit TaskSystem(std::size_t worker_count);
  ~TaskSystem() override;

  void OnInit(World& world) override;
  void OnUpdate(World& world) override;
  void OnDestroy(World& world) override;

  TaskHandle SubmitTask(TaskSpec spec);

  // Blocks until all jobs are done and drops their callbacks.
  void WaitForAll();

  // Jobs whose outcome wasn't told yet.
  std::size_t GetActiveTaskCount() const;
  bool HasRunningTasks() const;

 private:
  void RequestCancellationOfAll();

  mutable std::mutex mutex_;  // guards active_
  std::vector<std::shared_ptr<detail::TaskData>> active_;
  std::unique_ptr<BS::thread_pool> pool_;
};

// Context value: where systems submit their jobs.
struct TaskSystemRef {
  TaskSystem* task_system = nullptr;

  TaskHandle SubmitTask(const TaskSpec& spec) const { return task_system->SubmitTask(spec); }
};

}  // namespace world

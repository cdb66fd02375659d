#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>

namespace world {

namespace detail {
struct TaskData;
}

// A job in the background. The work must not touch the world: it takes copies along and leaves its result where the
// callbacks find it, which run on the main thread.
struct TaskSpec {
  std::string name;
  std::function<void()> work;
  std::function<void(std::stop_token)> cancellable_work;  // runs in place of `work` when it is set
  std::function<void()> on_success;
  std::function<void(std::string error)> on_failure;
};

// Follows a job. Copies follow the same one; an empty handle answers that nothing happened.
class TaskHandle {
 public:
  TaskHandle() = default;
  explicit TaskHandle(std::shared_ptr<detail::TaskData> data) : data_(std::move(data)) {}

  bool IsComplete() const;
  bool IsSuccess() const;

  // A job that was asked to stop counts as failed, even when it runs to its end.
  void RequestCancellation() const;
  bool IsCancellationRequested() const;

  std::optional<std::string> GetError() const;  // of a failed job
  const std::string& GetName() const;

  // Whether both follow the same job.
  friend bool operator==(const TaskHandle&, const TaskHandle&) = default;

 private:
  std::shared_ptr<detail::TaskData> data_;
};

}  // namespace world

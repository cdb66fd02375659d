#pragma once

#include <atomic>
#include <functional>
#include <future>
#include <stop_token>
#include <string>

namespace world::detail {

// What the main thread and the worker share about a job.
struct TaskData {
  std::string name;
  std::future<void> future;
  std::atomic<bool> complete = false;
  std::atomic<bool> success = false;
  std::stop_source stop_source;
  std::string error;  // written before `complete` is set, read after
  std::function<void()> on_success;
  std::function<void(std::string)> on_failure;
};

}  // namespace world::detail

/*
 * Lets the holder of a handle watch and cancel a job through the TaskData shared with the worker;
 * an empty handle reads as incomplete and nameless, and ignores cancellation.
 */
#include "world/systems/Task.h"

#include "systems/TaskData.h"

namespace world {

bool TaskHandle::IsComplete() const { return data_ && data_->complete; }

bool TaskHandle::IsSuccess() const { return IsComplete() && data_->success; }

// This is a request: work that doesn't look at its stop token carries on.
void TaskHandle::RequestCancellation() const {
  if (data_) data_->stop_source.request_stop();
}

bool TaskHandle::IsCancellationRequested() const { return data_ && data_->stop_source.stop_requested(); }

std::optional<std::string> TaskHandle::GetError() const {
  // Until `complete` is seen, the worker may still be writing the error.
  if (!IsComplete() || IsSuccess()) return std::nullopt;
  return data_->error;
}

const std::string& TaskHandle::GetName() const {
  static const std::string no_name;
  return data_ ? data_->name : no_name;
}

}  // namespace world

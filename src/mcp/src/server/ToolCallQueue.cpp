/*
 * Carries calls from other threads to the main thread and their results back through promises.
 * Call puts a call in pending_ under the mutex; Process moves it to active_, which needs no lock
 * as the main thread alone uses it, and polls it once a frame until it has a result. Finish
 * records the activity and fulfils the promise. Close answers what is waiting, and from then on
 * Call answers by itself until Reopen.
 */
#include "server/ToolCallQueue.h"

#include <spdlog/spdlog.h>

#include "world/World.h"
#include "world/app/AgentActivity.h"

namespace mcp {

using std::chrono::steady_clock;

std::future<ToolResult> ToolCallQueue::Call(ToolCallRequest request) {
  PendingCall call{std::move(request)};
  std::future<ToolResult> result = call.promise.get_future();

  const std::lock_guard lock(mutex_);
  if (closed_reason_) {
    call.promise.set_value(ToolResult::Error(*closed_reason_));
  } else {
    pending_.push_back(std::move(call));
  }
  return result;
}

void ToolCallQueue::Process(world::World& world) {
  TakePending();
  for (auto call = active_.begin(); call != active_.end();) {
    if (!call->running) Start(*call);
    call->progress.elapsed = steady_clock::now() - call->started;
    if (auto result = call->running->Poll(world, call->progress)) {
      Finish(world, *call, std::move(*result));
      call = active_.erase(call);
    } else {
      ++call;
    }
  }
  UpdateActiveCalls(world);
}

void ToolCallQueue::Close(const std::string& reason) {
  {
    // Held for this block only: TakePending locks the same mutex, which a thread can't lock twice.
    const std::lock_guard lock(mutex_);
    closed_reason_ = reason;
  }
  // Comes after the reason is set: a call handed in earlier is taken here, a later one sees the
  // reason, so none is left unanswered.
  TakePending();
  for (PendingCall& call : active_) call.promise.set_value(ToolResult::Error(reason));
  active_.clear();
}

void ToolCallQueue::Reopen() {
  const std::lock_guard lock(mutex_);
  closed_reason_.reset();
}

void ToolCallQueue::TakePending() {
  const std::lock_guard lock(mutex_);
  active_.splice(active_.end(), pending_);
}

void ToolCallQueue::Start(PendingCall& call) const {
  call.started = steady_clock::now();
  call.progress.text = call.request.tool.progress_label;
  // The lambda refers to the request inside its list node, which keeps its address while other
  // calls are added or erased. The arguments can be moved out because the start runs once.
  call.running.emplace([this, &request = call.request](world::World& world) {
    return registry_.Run(request.tool, world, std::move(request.arguments));
  });
}

void ToolCallQueue::Finish(world::World& world, PendingCall& call, ToolResult result) {
  const auto now = steady_clock::now();
  spdlog::info("MCP tool {} of {} took {} ms{}", call.request.tool.name, call.request.client_name,
               (now - call.started) / std::chrono::milliseconds(1), result.is_error ? " and failed" : "");

  auto& activity = world.ctx().emplace<world::AgentActivity>();
  activity.last_finished = now;
  activity.last_client = call.request.client_name;
  activity.last_label = call.request.tool.progress_label;
  // Last, so that the activity is recorded before the waiting thread wakes.
  call.promise.set_value(std::move(result));
}

void ToolCallQueue::UpdateActiveCalls(world::World& world) const {
  auto& calls = world.ctx().emplace<world::AgentActivity>().active_calls;
  calls.clear();
  for (const PendingCall& call : active_) {
    // The call is still polled and answered; it is just not listed.
    if (call.request.client.expired()) continue;
    calls.push_back(
        {call.request.session_id, call.request.client_name, call.progress.text, call.progress.fraction, call.started});
  }
}

}  // namespace mcp

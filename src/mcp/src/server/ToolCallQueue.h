#pragma once

#include <chrono>
#include <future>
#include <list>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "tools/ToolRegistry.h"

namespace mcp {

// Whoever waits for the result of a call.
struct ToolCallClient {};

struct ToolCallRequest {
  std::string session_id;
  std::string client_name;
  const Tool& tool;
  json arguments;
  std::weak_ptr<const ToolCallClient> client;  // once it is gone, the call isn't shown as running
};

// Brings calls from the server's threads into the frames, where alone tools may touch the world. Every call is answered
// exactly once. All functions but Call belong to the main thread.
class ToolCallQueue {
 public:
  explicit ToolCallQueue(const ToolRegistry& registry) : registry_(registry) {}

  // Hands a call in. Its result comes in a later frame, or at once while the queue is closed.
  std::future<ToolResult> Call(ToolCallRequest request);

  // Starts the new calls and polls those that wait, oldest first, and tells of them in world::AgentActivity.
  void Process(world::World& world);

  // Fails all calls with this text, also those that are yet to come.
  void Close(const std::string& reason);
  void Reopen();

 private:
  struct PendingCall {
    ToolCallRequest request;
    std::promise<ToolResult> promise;
    std::optional<RunningCall> running;  // once the main thread has taken it up
    ToolProgress progress;
    std::chrono::steady_clock::time_point started;
  };

  void TakePending();
  void Start(PendingCall& call) const;
  static void Finish(world::World& world, PendingCall& call, ToolResult result);
  void UpdateActiveCalls(world::World& world) const;

  const ToolRegistry& registry_;

  std::mutex mutex_;  // guards the next two
  std::list<PendingCall> pending_;
  std::optional<std::string> closed_reason_;

  std::list<PendingCall> active_;
};

}  // namespace mcp
